/*
 * Draws a face as a PNG from looks, age and a name. `portrait` asks one `Chance` for colors, hair,
 * measures and extras, and paints from back to front: hair behind, neck, clothes, face, features,
 * hair in front, glasses. The order in which `chance` is asked is part of the result, so a
 * question added or moved can change existing faces. Coordinates are those of a drawing 100 wide,
 * with the face around x 50.
 */
import { Chance } from "../data/chance";
import { Canvas, type Color, type Point, type Shape } from "./canvas";
import { arc, box, line, polygon, round, soft } from "./shapes";

const hex = (text: string): Color[] =>
  text
    .split(" ")
    .map((color) => [0, 2, 4].map((at) => Number.parseInt(color.slice(at, at + 2), 16)) as unknown as Color);

/**
 * Ordered from light to dark; `paint` relies on these places.
 */
const skins = hex("fbe0cf f6cfb4 eebd9a dba37c c08a62 9f6b47 7b4f35 5b3a29");
const hairs = hex("2b2523 3d2b22 5a3a26 7c4f2c a86a35 c99650 e0bd7c 9c3f2a");
const greys = hex("a7a6a4 c9c6c1 e4e1dc 7f7e7c");
const clothes = hex("2f5d8a 3f7f74 b5533c d89a3a 5b4a8a 394150 8a9a5b c47a8f f2ede4 24323f a44a5f 5f86a8");
const papers = hex("cfe3ee f6d9c4 d9e8cf f3e0a8 e2d6ee f5cdd0 c9e6e0 e8ddd0 bfd4c8 f0c9a6");

/**
 * A share of 0 gives `one`, 1 gives `other`. The parts stay unrounded until the canvas blends
 * them.
 */
const mix = (one: Color, other: Color, share: number) =>
  one.map((part, index) => part + ((other[index] as number) - part) * share) as unknown as Color;
const black: Color = [20, 16, 24];
const white: Color = [255, 255, 255];

/** Colors for one way of drawing people. */
interface Paint {
  readonly paper: readonly [Color, Color];
  readonly skin: Color;
  readonly hair: Color;
  readonly cloth: Color;
  readonly ink: Color;
  /**
   * Strength of the red on the cheeks, of which `portrait` takes 0.4: 0.5 becomes 0.2.
   */
  readonly blush: number;
}

function paint(chance: Chance, age: number): Paint {
  // Grey grows likelier with age: never up to 38, half of the time at 58, certain from 78.
  const isGrey = chance.next() < (age - 38) / 40;
  const paper = chance.pick(papers);
  const cloth = chance.pick(clothes);
  // Kept as a number because more depends on it: tones 5 to 7 get a weaker blush and, unless grey,
  // one of the first three hair colors.
  const tone = Math.floor(chance.next() * skins.length);
  const skin = skins[tone] as Color;
  return {
    paper: [mix(paper, white, 0.25), paper],
    skin,
    hair: chance.pick(isGrey ? greys : tone > 4 ? hairs.slice(0, 3) : hairs),
    cloth,
    ink: mix(skin, black, 0.82),
    blush: tone > 4 ? 0.2 : 0.5,
  };
}

/** Mirrors points at the middle of the picture, so that a half of an outline is enough. */
const mirrored = (...half: Point[]): Shape =>
  soft(
    ...half,
    ...half
      .map(([x, y]): Point => [100 - x, y])
      .reverse()
      .filter(([x]) => x !== 50),
  );

/**
 * `behind` is painted before neck and face, `front` after the mouth and before the glasses.
 */
type Hair = { readonly behind?: Shape; readonly front?: Shape };

/**
 * Eight points make an outline of fourteen: the six beside the middle come back mirrored in
 * reverse order, while the two at x 50 are not doubled.
 */
const cap = mirrored([50, 17], [36, 20], [29, 32], [28, 46], [31, 46], [34, 36], [42, 31], [50, 30]);
const parted = soft(
  [40, 19],
  [30, 28],
  [27, 46],
  [31, 46],
  [34, 37],
  [41, 28],
  [55, 36],
  [67, 37],
  [69, 46],
  [73, 46],
  [71, 27],
  [58, 17],
);
const fringe = mirrored([50, 16], [36, 18], [28, 30], [27, 48], [31, 50], [33, 40], [40, 39], [50, 40]);

const women: readonly Hair[] = [
  { behind: mirrored([50, 16], [31, 20], [24, 40], [23, 62], [27, 76], [38, 78], [50, 70]), front: parted },
  { behind: mirrored([50, 16], [32, 19], [25, 36], [25, 54], [30, 65], [42, 66], [50, 60]), front: fringe },
  { behind: round(50, 15, 11, 10), front: cap },
  { behind: mirrored([50, 13], [33, 15], [22, 26], [19, 42], [23, 57], [33, 62], [50, 56]), front: cap },
  { behind: soft([66, 22], [80, 30], [84, 48], [80, 66], [74, 70], [72, 52], [66, 36]), front: parted },
  { front: fringe },
];
const men: readonly Hair[] = [
  { front: cap },
  { front: parted },
  {
    front: soft(
      [33, 22],
      [29, 33],
      [28, 44],
      [32, 44],
      [35, 35],
      [50, 33],
      [66, 35],
      [68, 44],
      [72, 44],
      [72, 30],
      [66, 15],
      [50, 13],
    ),
  },
  {
    front: [
      ...round(36, 26, 9),
      ...round(46, 20, 10),
      ...round(57, 21, 10),
      ...round(66, 28, 8),
      ...round(31, 35, 5),
      ...round(70, 37, 5),
    ],
  },
  // Only what is left at the sides.
  { front: [...soft([29, 36], [27, 46], [30, 54], [33, 44]), ...soft([71, 36], [73, 46], [70, 54], [67, 44])] },
  { behind: mirrored([50, 16], [32, 20], [26, 38], [26, 56], [33, 64], [50, 60]), front: parted },
];

/** A friendly face: the same for the same name. */
export function portrait(looks: string, age: number, name: string, size = 256): Buffer {
  const chance = new Chance(age, name);
  const { paper, skin, hair, cloth, ink, blush } = paint(chance, age);
  const isWoman = looks === "woman";
  const style = chance.pick(isWoman ? women : men);
  const wide = 19 + chance.next() * 2.5;
  const long = 23 + chance.next() * 2.5;
  // Shows x 7 to 93 and y 4 to 90, so the shoulders, which reach down to 118, run off the lower
  // edge.
  const canvas = new Canvas(size, { x: 7, y: 4, width: 86 }).paper(...paper);
  const shadow = mix(skin, ink, 0.22);

  if (style.behind) canvas.fill(style.behind, mix(hair, black, 0.12));
  // The neck ends at 82, lower than the clothes begin, so `dress` has to come afterwards to cover
  // its end.
  canvas.fill(box(42, 58, 16, 24), shadow);
  dress(canvas, chance, cloth, skin);
  canvas.fill(round(50 - wide, 49, 4, 5), skin).fill(round(50 + wide, 49, 4, 5), skin);
  canvas.fill(round(50, 46, wide, long), skin);

  const hasBeard = !isWoman && chance.is(0.34);
  if (hasBeard) {
    // The beard starts half a unit inside the face, whose width differs: with `wide` 20 its edge
    // is at 30.5.
    const edge = 50 - wide + 0.5;
    canvas.fill(mirrored([50, 73], [40, 71], [edge + 2, 61], [edge, 48], [edge + 4, 54], [41, 58], [50, 57]), hair);
  }
  if (blush)
    canvas
      .fill(round(39, 55, 4, 3), [232, 110, 100], blush * 0.4)
      .fill(round(61, 55, 4, 3), [232, 110, 100], blush * 0.4);

  const eyes = 8 + chance.next();
  const brow = hasBeard || !isWoman ? 1.7 : 1.2;
  for (const side of [-1, 1]) {
    canvas.fill(round(50 + side * eyes, 47.5, 1.9, 2.3), ink);
    canvas.fill(arc(50 + side * eyes, 46, 5, brow, 235, 305), mix(hair, ink, 0.5));
  }
  canvas.fill(arc(50, 51, 2.6, 1.2, 30, 150), shadow);
  // Angles from 0 to 180 are the lower half of a circle, so both mouths smile: one open and white
  // with a rim, the other a curved line.
  if (chance.is(0.4)) canvas.fill(round(50, 58.5, 6, 5, 0, 180), white).fill(arc(50, 58.5, 6, 1, 0, 180), ink);
  else canvas.fill(arc(50, 54.5, 7, 1.5, 40, 140), hasBeard ? mix(skin, ink, 0.6) : mix(ink, [190, 60, 60], 0.35));

  if (style.front) canvas.fill(style.front, hair);
  // The color is left to chance only if there are glasses, as earrings are only for women; the
  // others use up no number for it.
  if (chance.is(0.28)) glasses(canvas, eyes, chance.is(0.5) ? ink : mix(cloth, black, 0.3));
  if (isWoman && chance.is(0.35)) {
    canvas.fill(round(50 - wide - 1, 56, 1.5), [235, 190, 90]).fill(round(50 + wide + 1, 56, 1.5), [235, 190, 90]);
  }
  return canvas.png();
}

function glasses(canvas: Canvas, eyes: number, color: Color): void {
  for (const side of [-1, 1]) {
    canvas.fill(round(50 + side * eyes, 48, 6), white, 0.15).fill(arc(50 + side * eyes, 48, 6, 1.2), color);
    canvas.fill(line(1.2, [50 + side * (eyes + 6), 47], [50 + side * 20, 46]), color);
  }
  // The bridge spans the gap between lenses of radius 6: with `eyes` 8 it runs from 48 to 52. It
  // needs `eyes` above 6, and `portrait` gives 8 or more.
  canvas.fill(line(1.2, [50 - eyes + 6, 47.5], [50 + eyes - 6, 47.5]), color);
}

/** A jumper, a shirt with a collar, or a jacket. */
function dress(canvas: Canvas, chance: Chance, cloth: Color, skin: Color): void {
  const shoulders = mirrored([50, 76], [38, 78], [22, 83], [13, 96], [11, 112], [50, 118]);
  canvas.fill(shoulders, cloth);
  const dark = mix(cloth, black, 0.22);
  // One number decides: below 0.4 a jumper, below 0.7 a shirt, otherwise a jacket.
  const kind = chance.next();
  if (kind < 0.4) canvas.fill(round(50, 76, 9.5, 6), dark).fill(round(50, 75, 8, 5), mix(skin, black, 0.1));
  else if (kind < 0.7) {
    canvas.fill(polygon([42, 75], [58, 75], [50, 87]), mix(skin, black, 0.1));
    canvas.fill(polygon([41, 73], [50, 87], [43, 91], [36, 78]), mix(cloth, white, 0.35));
    canvas.fill(polygon([59, 73], [64, 78], [57, 91], [50, 87]), mix(cloth, white, 0.35));
  } else {
    // The white shirt comes first, since the dark lapels lie over its sides.
    canvas.fill(polygon([40, 75], [60, 75], [50, 102]), white);
    canvas.fill(polygon([40, 73], [50, 102], [43, 102], [33, 80]), dark);
    canvas.fill(polygon([60, 73], [67, 80], [57, 102], [50, 102]), dark);
  }
}
