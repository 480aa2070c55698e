/**
 * Engines take a zero character for the end of a text, or of a statement. In the database two others stand in its place,
 * chosen so that texts keep their order.
 */
export function hideZeros(text: string): string {
  if (!text.includes("\0") && !text.includes("\x01")) return text;
  return text.replaceAll("\x01", "\x01\x02").replaceAll("\0", "\x01\x01");
}

export function showZeros(text: string): string {
  return text.includes("\x01") ? text.replaceAll("\x01\x01", "\0").replaceAll("\x01\x02", "\x01") : text;
}
