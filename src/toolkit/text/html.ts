const references: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;", "'": "&#39;" };

/** Writes a text so that markup shows it as it is, also between quotes of either kind. */
export function encodeHtml(text: unknown): string {
  return String(text ?? "").replace(/[&<>"']/g, (character) => references[character] as string);
}

/** The same for texts that stand between tags or double quotes: apostrophes stay. */
export function encodeText(text: unknown): string {
  return String(text ?? "").replace(/[&<>"]/g, (character) => references[character] as string);
}

/** The text that was encoded. */
export function decodeHtml(markup: string): string {
  return markup.replace(/&(?:amp|lt|gt|quot|#39);/g, (reference) => characters[reference] as string);
}

const characters = Object.fromEntries(
  Object.entries(references).map(([character, reference]) => [reference, character]),
);
