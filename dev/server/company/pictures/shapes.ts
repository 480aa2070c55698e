import type { Point, Shape } from "./canvas";

const turn = Math.PI * 2;

/** An ellipse, or the part of a pie between two angles in degrees; 0 points right, 90 down. */
export function round(x: number, y: number, width: number, height = width, from = 0, to = 360): Shape {
  const steps = Math.max(8, Math.round((to - from) / 9));
  const points = Array.from({ length: steps + 1 }, (_, step): Point => {
    const angle = ((from + ((to - from) * step) / steps) / 360) * turn;
    return [x + Math.cos(angle) * width, y + Math.sin(angle) * height];
  });
  return [to - from < 360 ? [...points, [x, y]] : points.slice(0, -1)];
}

export const box = (x: number, y: number, width: number, height: number): Shape => [
  [
    [x, y],
    [x + width, y],
    [x + width, y + height],
    [x, y + height],
  ],
];

export const polygon = (...points: Point[]): Shape => [points];

/** A soft outline through these points. */
export function soft(...points: Point[]): Shape {
  const at = (index: number) => points[(index + points.length) % points.length] as Point;
  const outline = points.flatMap((_, index) => {
    const [before, from, to, after] = [at(index - 1), at(index), at(index + 1), at(index + 2)];
    return Array.from({ length: 6 }, (_, step): Point => {
      const t = step / 6;
      const along = (part: 0 | 1) =>
        0.5 *
        (2 * from[part] +
          (to[part] - before[part]) * t +
          (2 * before[part] - 5 * from[part] + 4 * to[part] - after[part]) * t * t +
          (3 * from[part] - before[part] - 3 * to[part] + after[part]) * t * t * t);
      return [along(0), along(1)];
    });
  });
  return [outline];
}

/** A line of that width with round ends. */
export function line(width: number, ...points: Point[]): Shape {
  const half = width / 2;
  return points.flatMap(([x, y], index) => {
    const dot = round(x, y, half);
    const next = points[index + 1];
    if (!next) return dot;
    const length = Math.hypot(next[0] - x, next[1] - y) || 1;
    const [across, up] = [((next[1] - y) / length) * half, ((next[0] - x) / length) * half];
    const bar: Point[] = [
      [x + across, y - up],
      [next[0] + across, next[1] - up],
      [next[0] - across, next[1] + up],
      [x - across, y + up],
    ];
    return [...dot, bar];
  });
}

/** Part of a circle's rim as a line. */
export const arc = (x: number, y: number, radius: number, width: number, from: number, to: number): Shape =>
  line(width, ...(round(x, y, radius, radius, from, to)[0] as Point[]).slice(0, to - from < 360 ? -1 : undefined));

export const turned = (shape: Shape, degrees: number, x = 50, y = 50): Shape => {
  const [cos, sin] = [Math.cos((degrees / 360) * turn), Math.sin((degrees / 360) * turn)];
  return shape.map((outline) =>
    outline.map(([px, py]): Point => [x + (px - x) * cos - (py - y) * sin, y + (px - x) * sin + (py - y) * cos]),
  );
};
