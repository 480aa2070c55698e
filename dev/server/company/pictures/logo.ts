/*
 * Draws a square logo as PNG bytes from a design number and a name. The number picks a scheme of
 * three colors and a mark, each by its own remainder, and the mark then paints on paper that is
 * already laid. Later fills cover or blend with earlier ones, so the order of calls in a mark is
 * part of its look. The name matters only to marks that ask `chance`.
 */
import { Chance } from "../data/chance";
import { Canvas, type Color, type Shape } from "./canvas";
import { arc, box, line, polygon, round, soft, turned } from "./shapes";

/** Paper, ink and a second ink. */
const schemes: readonly (readonly [Color, Color, Color])[] = [
  "eaf1f6 1f5f8b f2a03d",
  "14324a f4efe6 f08a5d",
  "f6f1e7 2e6f57 e0b04b",
  "2e6f57 ffffff f5d06f",
  "f6efec c8443f 2b2f3a",
  "c8443f ffffff ffd9b8",
  "f3eefb 5a3e8e f07ba4",
  "3d3566 ffffff 8fd6c7",
  "e6f2f1 137a7f f0a040",
  "f7c948 23303d ffffff",
  "e9f3f7 0f4c75 3cb0b5",
  "262a33 ffffff 7fc8f8",
  "eff3e4 6b8e3d 2d4a2b",
  "fbe4dc 8c2f39 e88873",
  "0b7a75 ffffff d7f9f1",
  "eceefb 3b4cca ff6b6b",
].map((scheme) => scheme.split(" ").map(parse) as unknown as readonly [Color, Color, Color]);

/**
 * Takes six hex digits apart by shifts: c8443f gives 200, 68, 63. It has to stay a hoisted
 * function, because `schemes` calls it from above while the module loads.
 */
function parse(color: string): Color {
  const value = Number.parseInt(color, 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}

type Draw = (canvas: Canvas, ink: Color, second: Color, paper: Color, chance: Chance) => void;

/** The shape again and again around the middle. */
const ring = (shape: Shape, times: number, start = 0): Shape =>
  Array.from({ length: times }, (_, index) => turned(shape, start + (index * 360) / times)).flat();

/**
 * A mark's place in the list decides which designs show it, so adding or moving one changes the
 * logos of existing numbers. The functions run only once `logo` is called, which is why they can
 * use `round6` from further down.
 */
const marks: readonly Draw[] = [
  // Two that meet.
  (canvas, ink, second) => canvas.fill(round(40, 50, 21), ink, 0.92).fill(round(60, 50, 21), second, 0.85),
  // A flower.
  (canvas, ink, second, _, chance) =>
    canvas.fill(ring(round(50, 33, 9, 16), chance.between(5, 7)), ink).fill(round(50, 50, 8), second),
  // Mountains with the sun.
  (canvas, ink, second, paper) =>
    canvas
      .fill(round(66, 34, 8), second)
      .fill(polygon([16, 72], [42, 30], [68, 72]), ink)
      .fill(polygon([46, 72], [64, 46], [84, 72]), ink, 0.7)
      .fill(polygon([34, 41], [42, 29], [50, 41], [42, 46]), paper),
  // Waves.
  (canvas, ink, second) => {
    for (const [index, y] of [36, 50, 64].entries()) {
      // The 33 points run from x 18 to 82; 32 / 5.1 is about 6.27, so the sine makes almost one
      // full turn.
      const wave = Array.from({ length: 33 }, (_, step) => [18 + step * 2, y + Math.sin(step / 5.1) * 5] as const);
      canvas.fill(line(6.5, ...wave), index === 1 ? second : ink);
    }
  },
  // A leaf.
  (canvas, ink, second, paper) => {
    const leaf = soft([50, 18], [68, 36], [68, 60], [50, 80], [32, 60], [32, 36]);
    // Leaf and rib turn by the same angle around the same middle, which keeps them together. The
    // rib runs to 88, past the leaf's tip at 80, but in the paper's color that end does not show.
    canvas.fill(turned(leaf, 32), ink).fill(turned(line(2.5, [50, 28], [50, 88]), 32), paper);
    canvas.fill(round(30, 30, 6), second);
  },
  // Quarters of circles, like tiles.
  (canvas, ink, second, _, chance) => {
    for (const [index, [x, y]] of (
      [
        [26, 26],
        [50, 26],
        [26, 50],
        [50, 50],
      ] as const
    ).entries()) {
      const corner = chance.between(0, 3);
      // The circle's middle lies in one corner of the tile and the quarter opens inwards: corner 2
      // of the first tile gives the middle 50, 50 and the angles 180 to 270, left and up.
      const [cx, cy] = [x + (corner === 1 || corner === 2 ? 24 : 0), y + (corner > 1 ? 24 : 0)];
      canvas.fill(round(cx, cy, 24, 24, corner * 90, corner * 90 + 90), index === 1 ? second : ink);
    }
  },
  // Houses, or books on a shelf.
  (canvas, ink, second) =>
    canvas
      .fill(box(26, 40, 13, 34), ink)
      .fill(box(43, 26, 13, 48), second)
      .fill(box(60, 48, 13, 26), ink),
  // An orbit.
  (canvas, ink, second) =>
    canvas
      .fill(arc(50, 50, 25, 7, 300, 590), ink)
      .fill(round(50, 50, 9), ink)
      .fill(round(67, 31, 7), second),
  // Arrows forward.
  (canvas, ink, second) =>
    canvas.fill(line(9, [30, 30], [48, 50], [30, 70]), second).fill(line(9, [50, 30], [68, 50], [50, 70]), ink),
  // A honeycomb's cell.
  (canvas, ink, second, paper) => canvas.fill(round6(31), ink).fill(round6(19), paper).fill(round6(11), second),
  // A windmill.
  (canvas, ink, second) =>
    canvas.fill(ring(round(50, 50, 30, 30, 180, 250), 4), ink).fill(ring(round(50, 50, 16, 16, 250, 270), 4), second),
  // Rays.
  (canvas, ink, second) => canvas.fill(ring(line(5, [50, 18], [50, 28]), 10), second).fill(round(50, 50, 15), ink),
  // Sunrise over a field.
  (canvas, ink, second) =>
    canvas
      .fill(round(50, 54, 22, 22, 180, 360), second)
      .fill(line(6, [24, 60], [76, 60]), ink)
      .fill(line(6, [34, 71], [66, 71]), ink),
  // A drop in a circle.
  (canvas, ink, second) =>
    canvas.fill(round(50, 50, 31), ink).fill(soft([50, 28], [60, 46], [62, 58], [50, 68], [38, 58], [40, 46]), second),
  // Corners of a frame.
  (canvas, ink, second) =>
    canvas
      .fill(line(8, [28, 52], [28, 28], [52, 28]), ink)
      .fill(line(8, [72, 48], [72, 72], [48, 72]), ink)
      .fill(box(43, 43, 14, 14), second),
];

const round6 = (radius: number): Shape => [
  Array.from({ length: 6 }, (_, index) => {
    // Starting at 30 degrees puts one corner at the top and one at the bottom.
    const angle = ((index * 60 + 30) / 180) * Math.PI;
    return [50 + Math.cos(angle) * radius, 50 + Math.sin(angle) * radius] as const;
  }),
];

/** So many logos differ: the numbers of schemes and marks have no common divisor, so that each meets each. */
export const logoDesigns = schemes.length * marks.length;

/** What a firm has on its door: the same for the same design and name. */
export function logo(name: string, design: number, size = 256): Buffer {
  // Design 17 takes scheme 1 and mark 2, and design 240 is design 0 again. A negative number that
  // leaves a remainder finds no scheme and throws here.
  const [paper, ink, second] = schemes[design % schemes.length] as (typeof schemes)[number];
  const canvas = new Canvas(size, { x: 6, y: 6, width: 88 }).paper(paper);
  marks[design % marks.length]?.(canvas, ink, second, paper, new Chance(7, name));
  return canvas.png();
}
