/*
 * Turns exceptions into labelled lines of text. One method writes a single exception; the other
 * follows `innerException` from the outermost inwards and joins what the first gives for each. The
 * caller's symbols decide how lines end.
 */
import { type SpecialSymbols, SpecialSymbolTypes } from "#core/vocabulary/enums";
import { classNameOf, enter } from "#toolkit/classes/registry";
import type { Exception } from "./exception";
import { json } from "./json";

/** The one text form of exceptions: for the log, for reports and for the synchronization error log. */
export const exceptionFormatter = {
  /** An exception with all those inside it. */
  getFormattedException(exception: Exception | null | undefined, format?: SpecialSymbols | null): string {
    const seen = new Set<Exception>();
    let text = "";
    // The set stops a chain that leads back into itself: A, B, A gives A and B one time each.
    for (let at = exception; at && !seen.has(at); at = at.innerException) {
      seen.add(at);
      text += this.formatException(at, format);
    }
    return text;
  },

  formatException(exception: Exception, format?: SpecialSymbols | null): string {
    const end = lineEnd(format ?? SpecialSymbolTypes.Email);
    const lines = [`Type: ${classNameOf(exception)}`, `Message: ${exception.getMessage()}`];
    const info = exception.getAdditionalInfo();
    if (info) lines.push(`AdditionalInfo: ${info}`);
    if (exception.data) lines.push(`Data: ${json(exception.data, "\t")}`);
    // Frames are parted by the same line end; without a trace an empty line closes the entry.
    if (exception.stackTrace) lines.push("Stack trace: ", exception.stackTrace.join(end));
    else lines.push("");
    return lines.map((line) => line + end).join("");
  },
};
enter(exceptionFormatter, ["Quovane.ExceptionFormatter"]);

function lineEnd({ carriageReturn, lineFeed }: SpecialSymbols): string {
  return carriageReturn + lineFeed;
}
