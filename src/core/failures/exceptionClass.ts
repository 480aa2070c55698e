import { type TextKey, text } from "#core/texts/texts";
import type { Base } from "#toolkit/classes/base";
import { type OptionMembers, type OptionTable, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { Exception } from "./exception";

/** A class of the tree: `instanceof` narrows to its fields, and `create` takes them. */
export interface ExceptionClass<E extends Exception> extends Pick<typeof Base, "create"> {
  readonly prototype: E;
  // biome-ignore lint/suspicious/noExplicitAny: the form that TypeScript asks of a class to derive from
  new (...bare: any[]): E;
}

interface Rules<E, Fields extends OptionTable> {
  /** The further name of the class. */
  also?: string;
  fields?: Fields;
  /** The text of an exception that was given none, or how a given one is shown. Looked up each time it is shown. */
  message?: TextKey | ((exception: E, own: string | null) => string | null);
  /** What the class tells besides the message, beginning with what its base class tells. */
  info?: (exception: E, inherited: string) => string;
}

/** Derives and publishes a class of exceptions. */
export function exceptionClass<E extends Exception, const Fields extends OptionTable = Record<never, never>>(
  base: ExceptionClass<E>,
  name: string,
  rules: Rules<E & OptionMembers<Fields>, Fields> = {},
): ExceptionClass<E & OptionMembers<Fields>> {
  const { also, fields = {}, message, info } = rules;
  type Own = E & OptionMembers<Fields>;
  const Class = class extends (options(base, fields) as ExceptionClass<Exception>) {};
  Object.defineProperty(Class, "name", { value: name.slice(name.lastIndexOf(".") + 1) });
  if (message) {
    Class.prototype.getMessage = function () {
      const own = (this.readOption("message") as string | null) || null;
      if (own && this.isRestored) return own;
      return typeof message === "function" ? message(this as Own, own) : (own ?? text(message));
    };
  }
  if (info) {
    Class.prototype.getAdditionalInfo = function () {
      return info(this as Own, base.prototype.getAdditionalInfo.call(this));
    };
  }
  return published(name, { also: also ? [also] : [] })(Class) as unknown as ExceptionClass<Own>;
}
