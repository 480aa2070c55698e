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

/** A line of that width with round ends, as one outline: there along its one side, and back along the other. */
export function line(width: number, ...points: Point[]): Shape {
  const half = width / 2;
  const heading = (from: Point, to: Point) => Math.atan2(to[1] - from[1], to[0] - from[0]);
  const side = (path: readonly Point[]) =>
    path.flatMap((point, index): Point[] => {
      const [before, after] = [path[index - 1], path[index + 1]];
      const comes = before ? heading(before, point) : heading(point, after as Point);
      if (!after)
        return round(...point, half, half, (comes / turn) * 360 - 90, (comes / turn) * 360 + 90)[0]?.slice(0, -1) ?? [];
      const bend = Math.atan2(Math.sin(heading(point, after) - comes), Math.cos(heading(point, after) - comes));
      const angle = comes + bend / 2 - turn / 4;
      const reach = half / Math.cos(bend / 2);
      return [[point[0] + Math.cos(angle) * reach, point[1] + Math.sin(angle) * reach]];
    });
  return [[...side(points), ...side([...points].reverse())]];
}

/** A circle's rim, or a part of it, as a line. */
export function arc(x: number, y: number, radius: number, width: number, from = 0, to = 360): Shape {
  if (to - from < 360) return line(width, ...(round(x, y, radius, radius, from, to)[0]?.slice(0, -1) ?? []));
  const [outer, inner] = [round(x, y, radius + width / 2), round(x, y, radius - width / 2)];
  // Drawn the other way round, the inner circle is a hole.
  return [...outer, ...inner.map((outline) => [...outline].reverse())];
}

export const turned = (shape: Shape, degrees: number, x = 50, y = 50): Shape => {
  const [cos, sin] = [Math.cos((degrees / 360) * turn), Math.sin((degrees / 360) * turn)];
  return shape.map((outline) =>
    outline.map(([px, py]): Point => [x + (px - x) * cos - (py - y) * sin, y + (px - x) * sin + (py - y) * cos]),
  );
};
