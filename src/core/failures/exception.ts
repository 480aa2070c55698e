import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { stackTrace } from "./stackTrace";

/** Every failure of the system: handed to the `failure` callback of what failed, shown and logged at the end of the chain. */
@published("Quovane.Exception")
export class Exception extends options(Base, {
  message: null as string | null,
  innerException: null as object | null,
  /** The frames of the call stack. */
  stackTrace: null as readonly string[] | null,
  /** Anything that tells more about the failing call. */
  data: null as unknown,
}) {
  /** The failure that caused this one. */
  declare innerException: Exception | null;
  /** Came from another script context: its message is the whole text that was shown there. */
  isRestored = false;

  /** Scripts also hand over errors of the script engine as they caught them. */
  protected applyInnerException(inner: Exception | Error | null): object | null {
    return inner instanceof Error ? createExceptionByError(inner) : inner;
  }

  /** The text to show. A class may have a text of its own for exceptions that were given none. */
  getMessage(): string | null {
    return this.readOption("message") as string | null;
  }

  /** What the log and error reports tell besides the message. */
  getAdditionalInfo(): string {
    return "";
  }
}

/** Turns an error of the script engine into an exception. Scripts may also throw a text, or nothing. */
export function createExceptionByError(
  error: { message?: string; stack?: string } | string | null | undefined,
): Exception {
  const { message, stack } = typeof error === "string" ? { message: error } : (error ?? {});
  return Exception.create({ message, stackTrace: stackTrace.formatStackTraceMessages(stack) });
}
