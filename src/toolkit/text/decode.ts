/** A percent-encoded text as it was. One in which a "%" encodes nothing was never encoded: it stays as it is. */
export function decodeText(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
