import { crc32, deflateSync } from "node:zlib";

export type Point = readonly [x: number, y: number];
/** Closed outlines; where they overlap, they are one. */
export type Shape = readonly (readonly Point[])[];
export type Color = readonly [red: number, green: number, blue: number];

/** Lines of a pixel that are looked at for its share of a shape. */
const lines = 5;

/** A square picture of that many pixels, showing a square part of the drawing: its corner and its width. */
export class Canvas {
  private readonly pixels: Uint8Array;

  constructor(
    private readonly size: number,
    private readonly part = { x: 0, y: 0, width: 100 },
  ) {
    this.pixels = new Uint8Array(size * size * 3);
  }

  /** Fills all of it, from one color above to another below. */
  paper(above: Color, below: Color = above): this {
    const { size, pixels } = this;
    for (let y = 0; y < size; y++) {
      const start = y * size * 3;
      for (let band = 0; band < 3; band++) pixels[start + band] = blend(above[band as 0], below[band as 0], y / size);
      for (let filled = 3; filled < size * 3; filled *= 2) {
        pixels.copyWithin(start + filled, start, start + Math.min(filled, size * 3 - filled));
      }
    }
    return this;
  }

  fill(shape: Shape, color: Color, strength = 1): this {
    const { size, pixels, part } = this;
    const scale = size / part.width;
    const placed = shape.map((outline) => outline.map(([x, y]): Point => [(x - part.x) * scale, (y - part.y) * scale]));
    const edges = placed.flatMap((outline) =>
      outline.map((from, index): Edge => [from, outline[(index + 1) % outline.length] as Point]),
    );
    const within = (along: 0 | 1) => {
      const places = edges.map(([from]) => from[along]);
      return [Math.max(0, Math.floor(Math.min(...places))), Math.min(size, Math.ceil(Math.max(...places)))] as const;
    };
    const [left, right] = within(0);
    const [top, bottom] = within(1);
    const row = new Float32Array(size);
    for (let y = top; y < bottom; y++) {
      row.fill(0, left, right);
      const near = edges.filter(([from, to]) => (from[1] < y + 1 || to[1] < y + 1) && (from[1] > y || to[1] > y));
      for (let line = 0; line < lines; line++) cover(row, near, y + (line + 0.5) / lines);
      for (let x = left; x < right; x++) {
        const share = Math.min(1, row[x] as number) * strength;
        if (share === 0) continue;
        const index = (y * size + x) * 3;
        pixels[index] = blend(pixels[index] as number, color[0], share);
        pixels[index + 1] = blend(pixels[index + 1] as number, color[1], share);
        pixels[index + 2] = blend(pixels[index + 2] as number, color[2], share);
      }
    }
    return this;
  }

  png(): Buffer {
    const width = this.size * 3;
    const rows = Buffer.alloc((width + 1) * this.size);
    for (let y = 0; y < this.size; y++) rows.set(this.pixels.subarray(y * width, (y + 1) * width), y * (width + 1) + 1);
    const head = Buffer.alloc(13);
    head.writeUInt32BE(this.size, 0);
    head.writeUInt32BE(this.size, 4);
    // Eight bits for each of red, green and blue.
    head.set([8, 2, 0, 0, 0], 8);
    const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
    return Buffer.concat([signature, chunk("IHDR", head), chunk("IDAT", deflateSync(rows)), chunk("IEND")]);
  }
}

const blend = (one: number, other: number, share: number) => Math.round(one + (other - one) * share);

type Edge = readonly [from: Point, to: Point];

/** Adds to each pixel what of it lies within the edges on this line. */
function cover(row: Float32Array, edges: readonly Edge[], height: number): void {
  const crossings: { x: number; turn: number }[] = [];
  for (const [from, to] of edges) {
    if (from[1] <= height === to[1] <= height) continue;
    const x = from[0] + ((height - from[1]) / (to[1] - from[1])) * (to[0] - from[0]);
    crossings.push({ x, turn: from[1] < to[1] ? 1 : -1 });
  }
  crossings.sort((one, other) => one.x - other.x);
  let depth = 0;
  let start = 0;
  for (const { x, turn } of crossings) {
    if (depth === 0) start = x;
    depth += turn;
    if (depth === 0) span(row, Math.max(0, start), Math.min(row.length, x));
  }
}

function span(row: Float32Array, from: number, to: number): void {
  for (let x = Math.floor(from); x < to; x++) {
    row[x] = (row[x] as number) + (Math.min(to, x + 1) - Math.max(from, x)) / lines;
  }
}

function chunk(type: string, data = Buffer.alloc(0)): Buffer {
  const body = Buffer.concat([Buffer.from(type, "latin1"), data]);
  const frame = Buffer.alloc(body.length + 8);
  frame.writeUInt32BE(data.length, 0);
  frame.set(body, 4);
  frame.writeUInt32BE(crc32(body), frame.length - 4);
  return frame;
}
