/*
 * Connects bodiless operations with the log and publishes the functions that class definitions use
 * as such bodies.
 */
import { createException } from "#core/failures/exceptions";
import { abstractFn, onAbstractCall } from "#toolkit/classes/define";
import { classNameOf, namespace } from "#toolkit/classes/registry";
import { replaceable } from "#toolkit/classes/replaceable";
import { logger } from "./logger";

// Importing the module registers this handler. It logs the exception without throwing it, so the
// caller goes on.
onAbstractCall((object, methodName) => {
  logger.error(createException("Quovane.NotImplementedException", { className: classNameOf(object), methodName }));
});
namespace("Quovane.util").abstractFn = abstractFn;

export const { emptyPromiseFn } = replaceable("Quovane", {
  /** The body of asynchronous operations that subclasses may write. */
  emptyPromiseFn: (): Promise<void> => Promise.resolve(),
});
replaceable("Quovane.util", { emptyPromiseFn });
