interface Widths {
  /** Of the room between the groups. */
  readonly inner: number;
  readonly left: number;
  readonly right: number;
  readonly title: number;
}

/**
 * Where the title stands in the room between the groups, so that it is in the middle of the whole bar; what doesn't fit
 * is cut. None for a title that takes all the room.
 */
export function titlePlace({ inner, left, right, title }: Widths): { left: number; width: number | null } | null {
  if (title >= inner) return null;
  const place = Math.max(0, (inner + right - title - left) / 2);
  return { left: place, width: place + title > inner ? inner - place : null };
}
