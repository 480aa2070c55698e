import { within } from "#toolkit/numbers";

interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

const along: Record<string, number> = { l: 0, c: 0.5, r: 1, t: 0, b: 1 };

/**
 * Where a floating box stands beside its target: "tc-bc" puts its top centre at the target's bottom centre. It is kept
 * within the room.
 */
export function alignedPlace(
  size: { width: number; height: number },
  target: Box,
  room: Box,
  alignment?: string | null,
): { left: number; top: number } {
  const [own, other] = (alignment ?? "tc-bc").split("-").map(fractions) as [[number, number], [number, number]];
  const left = target.left + target.width * other[0] - size.width * own[0];
  const top = target.top + target.height * other[1] - size.height * own[1];
  return {
    left: within(left, room.left, room.left + room.width - size.width),
    top: within(top, room.top, room.top + room.height - size.height),
  };
}

/** The shares of width and height at a point such as "tc", "bl" or "c". */
function fractions(point = "c"): [x: number, y: number] {
  const [vertical = "c", horizontal = "c"] = point;
  return [along[horizontal] ?? 0.5, along[vertical] ?? 0.5];
}
