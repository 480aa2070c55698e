/** For whatever has no colour of its own: told apart also side by side. */
export const palette = [
  "#3a6bd6",
  "#16a394",
  "#f0a33c",
  "#d8556d",
  "#7d62cc",
  "#67a63c",
  "#e37b45",
  "#46a6d4",
] as const;

export const colorAt = (colors: readonly string[], index: number): string => colors[index % colors.length] as string;

const withDigits = /^#(?:[\da-f]{3}|[\da-f]{6})$/i;
const withParts = /^rgba\(([^,]+),([^,]+),([^,]+),/i;

/** The colour at an opacity. What is no colour stays as it is. */
export function withOpacity(color: string, alpha: number): string {
  const known = withParts.test(color) || withDigits.test(color) ? color : readColor(color);
  const parts = withParts.exec(known);
  if (parts) return `rgba(${parts.slice(1).join(",")}, ${alpha})`;
  if (!withDigits.test(known)) return color;
  const digits = known.length === 4 ? known.replace(/[\da-f]/gi, "$&$&") : known;
  const [red, green, blue] = [1, 3, 5].map((start) => Number.parseInt(digits.slice(start, start + 2), 16));
  return `rgba(${red}, ${green}, ${blue}, ${alpha})`;
}

let reader: CanvasRenderingContext2D | null = null;

/** What the browser makes of a colour in any of its forms: digits or an rgba text. */
function readColor(color: string): string {
  reader ??= document.createElement("canvas").getContext("2d");
  if (!reader || !CSS.supports("color", color)) return color;
  reader.fillStyle = color;
  return reader.fillStyle;
}
