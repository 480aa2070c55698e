import { enter } from "#toolkit/classes/registry";

/** The frames of the call stack as texts, without blanks and without the folders of script addresses. */
export const stackTrace = {
  /** The number of frames that the script engine is asked to record. */
  StackTraceLimit: 100,

  /** The frames of the caller and of those who called it. */
  getStackTrace(): string[] {
    recordEnoughFrames();
    const lines = (new Error().stack ?? "").split("\n");
    const hasHeader = /^Error\b/.test(lines[0] ?? "");
    return this.formatStackTraceMessages(lines.slice(hasHeader ? 2 : 1).join("\n"));
  },

  formatStackTraceMessages(stack: string | null | undefined): string[] {
    if (!stack) return [];
    return stack.split("\n").map((line) => line.replace(/^\s*(?:at|callback)\b|\s|(?:ms-appx-web|file).+\//gi, ""));
  },
};
enter(stackTrace, ["Quovane.StackTrace"]);

/** Raises the number of frames that the script engine records with each error, where it has such a limit. */
export function recordEnoughFrames(): void {
  const engine = Error as { stackTraceLimit?: number };
  if (engine.stackTraceLimit !== undefined && engine.stackTraceLimit < stackTrace.StackTraceLimit) {
    engine.stackTraceLimit = stackTrace.StackTraceLimit;
  }
}
