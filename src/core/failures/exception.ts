import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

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

  /** The text to show. A class may have a text of its own for exceptions that were given none. */
  getMessage(): string | null {
    return this.readOption("message") as string | null;
  }

  /** What the log and error reports tell besides the message. */
  getAdditionalInfo(): string {
    return "";
  }
}
