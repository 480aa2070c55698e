import { Exception, InvalidParameterException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import type { Base } from "#toolkit/classes/base";
import { isEmpty, isPlainObject } from "#toolkit/objects";

/** An object, or the record from which it is made. */
export type Described<T extends Base> = T | object | null | undefined;

/**
 * The object that somebody means who gives it, describes it, or gives nothing. What can't be understood is logged and
 * left out.
 */
export function fromDescription<T extends Base>(given: unknown, isMade: boolean, make: (config: object) => T | null) {
  if (isMade) return given as T;
  if (isEmpty(given)) return null;
  if (isPlainObject(given)) return make(given);
  logger.error(InvalidParameterException.create({ parameter: "config" }));
  return null;
}

export function refuseType(kind: string, type: unknown): null {
  logger.error(Exception.create({ message: `${kind} type "${type}" is not supported` }));
  return null;
}
