/**
 * Fills the places "{0}", "{1}" of a text with the arguments of those numbers, in one pass: an argument may itself hold
 * "{1}". An argument that is missing leaves its place empty; other braces stay.
 */
export function formatText(template: string | null | undefined, ...args: readonly unknown[]): string {
  if (!template) {
    // biome-ignore lint/suspicious/noConsole: the log stands above the toolkit
    console.warn("Format for string is undefined!");
    return `Undefined: ${args.join(" ")}`;
  }
  return template.replace(/\{(\d+)\}/g, (_place, index: string) => String(args[Number(index)] ?? ""));
}
