/**
 * Measures the descendants of a laid-out row and returns an SVG data URL wrapped as a CSS url()
 * value. Each element becomes one rectangle, several or none, in viewport coordinates that are
 * then made relative to the row. Sizes and colours come from computed styles, so the row has to be
 * rendered when this runs.
 */
const transparent = "rgba(0, 0, 0, 0)";

/** A picture of a row that has nothing to say yet: bars in place of its lines of text, and the shapes of what is coloured. */
export function outlineOf(row: HTMLElement): string {
  const frame = row.getBoundingClientRect();
  const colour = getComputedStyle(row).getPropertyValue("--surface-sunken");
  const size = `width="${frame.width}" height="${frame.height}"`;
  const shapes = [...row.querySelectorAll("*")].flatMap(shapesOf).map(({ x, y, width, height, radius }) => {
    const place = `x="${x - frame.x}" y="${y - frame.y}"`;
    return `<rect ${place} width="${width}" height="${height}" rx="${radius}"/>`;
  });
  const end = `<rect y="${frame.height - 1}" width="${frame.width}" height="1"/>`;
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" ${size} fill="${colour}">${shapes.join("")}${end}</svg>`;
  // Encoding keeps the quotes and any # in the markup from ending the url() or the data early.
  return `url("data:image/svg+xml,${encodeURIComponent(picture)}")`;
}

interface Shape {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly radius: number;
}

function shapesOf(element: Element): Shape[] {
  const { backgroundColor, borderRadius, lineHeight } = getComputedStyle(element);
  const { x, y, width, height, right } = element.getBoundingClientRect();
  if (width === 0) return [];
  if (backgroundColor !== transparent) return [{ x, y, width, height, radius: Number.parseFloat(borderRadius) }];
  if (!holdsLines(element)) return [];
  const range = document.createRange();
  range.selectNodeContents(element);
  const text = range.getBoundingClientRect();
  // Text can overflow its element, so bars are cut to the element's box on both sides.
  const start = Math.max(x, text.x);
  // Text 40px high with a 20px line height gives 2 bars, each 10px high, starting 5px and 25px
  // down.
  const count = Math.max(1, Math.round(text.height / Number.parseFloat(lineHeight)));
  const step = text.height / count;
  return Array.from({ length: count }, (_, line) => ({
    x: start,
    y: text.y + (line + 0.25) * step,
    width: Math.min(right, text.right) - start,
    height: step / 2,
    radius: step / 4,
  }));
}

/** Whether an element holds text, and nothing that stands apart from it. */
function holdsLines(element: Element): boolean {
  const isInline = (inner: Element) => getComputedStyle(inner).display === "inline";
  // Inline elements are refused because the block around them already counts their text.
  return Boolean(element.textContent?.trim()) && !isInline(element) && [...element.children].every(isInline);
}
