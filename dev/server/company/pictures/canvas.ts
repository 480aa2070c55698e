import { crc32, deflateSync } from "node:zlib";

export type Point = readonly [x: number, y: number];
/** Closed outlines. Where some overlap that are drawn the same way round, they are one; the other way round is a hole. */
export type Shape = readonly (readonly Point[])[];
export type Color = readonly [red: number, green: number, blue: number];

/** A square picture of that many pixels, showing a square part of the drawing: its corner and its width. */
export class Canvas {
  private readonly pixels: Uint8Array;
  /** For each pixel how much more of it lies in a shape than of the one before; empty between shapes. */
  private readonly steps: Float32Array;

  constructor(
    private readonly size: number,
    private readonly part = { x: 0, y: 0, width: 100 },
  ) {
    this.pixels = new Uint8Array(size * size * 3);
    this.steps = new Float32Array(size * (size + 2));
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
    const { size, pixels, steps, part } = this;
    const scale = size / part.width;
    let [left, right, top, bottom] = [size, 0, size, 0];
    for (const outline of shape) {
      const [lastX, lastY] = outline[outline.length - 1] as Point;
      let [fromX, fromY] = [(lastX - part.x) * scale, (lastY - part.y) * scale];
      for (const [x, y] of outline) {
        const [toX, toY] = [(x - part.x) * scale, (y - part.y) * scale];
        this.trace(fromX, fromY, toX, toY);
        [fromX, fromY] = [toX, toY];
        [left, right] = [Math.min(left, toX), Math.max(right, toX)];
        [top, bottom] = [Math.min(top, toY), Math.max(bottom, toY)];
      }
    }
    for (let row = Math.max(0, Math.floor(top)); row < Math.min(size, bottom); row++) {
      let covered = 0;
      for (let x = Math.max(0, Math.floor(left)); x < Math.min(size, right); x++) {
        covered += steps[row * (size + 2) + x] as number;
        const share = Math.min(1, Math.abs(covered)) * strength;
        if (share < 0.002) continue;
        const index = (row * size + x) * 3;
        pixels[index] = blend(pixels[index] as number, color[0], share);
        pixels[index + 1] = blend(pixels[index + 1] as number, color[1], share);
        pixels[index + 2] = blend(pixels[index + 2] as number, color[2], share);
      }
      steps.fill(0, row * (size + 2), (row + 1) * (size + 2));
    }
    return this;
  }

  /** Notes for each row that an edge crosses where the shape begins or ends there. */
  private trace(fromX: number, fromY: number, toX: number, toY: number): void {
    if (fromY === toY) return;
    const { size, steps } = this;
    const slope = (toX - fromX) / (toY - fromY);
    const [top, bottom] = [Math.min(fromY, toY), Math.max(fromY, toY)];
    const within = (y: number) => Math.min(size, Math.max(0, fromX + (y - fromY) * slope));
    for (let row = Math.max(0, Math.floor(top)); row < Math.min(size, bottom); row++) {
      const [upper, lower] = [Math.max(row, top), Math.min(row + 1, bottom)];
      const height = fromY < toY ? lower - upper : upper - lower;
      const [one, other] = [within(upper), within(lower)];
      const left = Math.min(one, other);
      const width = Math.max(Math.abs(other - one), 1e-6);
      // How far the pixels up to a place lie to the right of the edge, on an average of its height in this row.
      const beyond = (x: number) =>
        x <= left ? 0 : x < left + width ? (x - left) ** 2 / 2 / width : x - left - width / 2;
      let before = 0;
      for (let x = Math.floor(left); before < 1 && x <= size; x++) {
        const share = x >= left + width ? 1 : beyond(x + 1) - beyond(x);
        steps[row * (size + 2) + x] = (steps[row * (size + 2) + x] as number) + height * (share - before);
        before = share;
      }
    }
  }

  png(): Buffer {
    const width = this.size * 3;
    const rows = Buffer.alloc((width + 1) * this.size);
    for (let y = 0; y < this.size; y++) {
      const start = y * (width + 1);
      // Each row is told by how it differs from the one above, which is mostly not at all.
      rows[start] = 2;
      for (let x = 0; x < width; x++) {
        rows[start + 1 + x] =
          (this.pixels[y * width + x] as number) - (y && (this.pixels[(y - 1) * width + x] as number));
      }
    }
    const head = Buffer.alloc(13);
    head.writeUInt32BE(this.size, 0);
    head.writeUInt32BE(this.size, 4);
    // Eight bits for each of red, green and blue.
    head.set([8, 2, 0, 0, 0], 8);
    const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
    const data = deflateSync(rows, { level: 4 });
    return Buffer.concat([signature, chunk("IHDR", head), chunk("IDAT", data), chunk("IEND")]);
  }
}

const blend = (one: number, other: number, share: number) => Math.round(one + (other - one) * share);

function chunk(type: string, data = Buffer.alloc(0)): Buffer {
  const body = Buffer.concat([Buffer.from(type, "latin1"), data]);
  const frame = Buffer.alloc(body.length + 8);
  frame.writeUInt32BE(data.length, 0);
  frame.set(body, 4);
  frame.writeUInt32BE(crc32(body), frame.length - 4);
  return frame;
}
