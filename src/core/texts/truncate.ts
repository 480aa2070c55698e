import { replaceable } from "#toolkit/classes/replaceable";
import { escapePattern } from "#toolkit/text/patterns";

export interface TruncateOptions {
  linesLimit?: number;
  truncateEmptyLines?: boolean;
}

export const { truncateSymbols, truncateEmptyLines, truncate, truncateLines } = replaceable("Quovane.util.String", {
  /** Cuts a text to a length, the ellipsis included. */
  truncateSymbols(value: string | null | undefined, limit: number, ellipsis = ""): string {
    if (!value) return "";
    if (value.length <= limit) return value;
    return ellipsis ? value.slice(0, Math.max(0, limit - ellipsis.length)).trim() + ellipsis : value.slice(0, limit);
  },

  /** Takes out lines that are empty or blank; the line after them loses its indentation. */
  truncateEmptyLines(value: string, lineFeedSymbol?: string | null): string {
    const lineFeed = lineFeedSymbol ?? "\n";
    const run = new RegExp(`(?:${escapePattern(lineFeed)}(?:[\\t \\u00a0]|&#9)*){2,}`, "g");
    return value.replace(run, () => lineFeed);
  },

  /** Cuts a text of one or several lines to a number of characters and of lines. */
  truncate(value: string, symbolsLimit: number, options?: TruncateOptions | null): string {
    const lineFeed = ["\n", "<br>"].find((symbol) => value?.includes(symbol));
    if (!lineFeed) return truncateSymbols(value, symbolsLimit);
    const text = options?.truncateEmptyLines ? truncateEmptyLines(value, lineFeed) : value;
    const lines = text.split(lineFeed);
    let left = symbolsLimit;
    for (const [lineIndex, line] of lines.entries()) {
      if (line.length >= left || lineIndex + 1 === options?.linesLimit) {
        return truncateLines({ lines, line, lineFeedSymbol: lineFeed, lineIndex, allowedTextLength: left });
      }
      left -= line.length;
    }
    return text;
  },

  /** The lines before one, and of this one as many characters as are allowed. */
  truncateLines(config: {
    lines?: readonly string[] | null;
    line: string;
    lineFeedSymbol: string;
    lineIndex: number;
    allowedTextLength: number;
  }): string {
    const { lines, line, lineFeedSymbol, lineIndex, allowedTextLength } = config;
    if (!lines?.length) return "";
    const before = lines.slice(0, lineIndex).join(lineFeedSymbol);
    const separator = before && allowedTextLength ? lineFeedSymbol : "";
    return before + separator + truncateSymbols(line, allowedTextLength);
  },
});
