import type { BitMaskManager } from "#core/values/bitMaskManager";

export type Mask = ReturnType<BitMaskManager["getMask"]>;

/** Where an appointment stands among those that it overlaps: shares of the day's width, in percent. */
export interface LanePlace<T> {
  readonly item: T;
  readonly left: number;
  readonly width: number;
  /** The appointments of a day appear one after the other, those of lanes side by side together. */
  readonly order: number;
}

interface Lane<T> {
  mask: Mask;
  readonly entries: (readonly [item: T, mask: Mask])[];
}

/**
 * Sets the appointments of a day side by side where they overlap, directly or through others. They come in the order of
 * their beginnings, each with the slots that it takes.
 */
export function placeInLanes<T>(entries: Iterable<readonly [T, Mask]>, masks: BitMaskManager): LanePlace<T>[] {
  const groups: Lane<T>[][] = [];
  let taken: Mask = 0;
  for (const [item, mask] of entries) {
    if (groups.length === 0 || !masks.isIntersected(taken, mask)) groups.push([]);
    taken = masks.or(taken, mask);
    enterFirstFree(groups.at(-1) as Lane<T>[], item, mask, masks);
  }
  return groups.flatMap((lanes, group) => {
    const share = 100 / lanes.length;
    return lanes.flatMap(({ entries }, lane) =>
      entries.map(([item, mask], place) => {
        // It spreads over the lanes beside it as far as they are free.
        const next = lanes.findIndex((other, index) => index > lane && masks.isIntersected(other.mask, mask));
        const width = share * ((next < 0 ? lanes.length : next) - lane);
        return { item, left: share * lane, width, order: group + place };
      }),
    );
  });
}

/** Puts what lasts for days into as few rows as it needs; answers the items of each row. */
export function placeInRows<T>(entries: Iterable<readonly [T, Mask]>, masks: BitMaskManager): T[][] {
  const rows: Lane<T>[] = [];
  for (const [item, mask] of entries) enterFirstFree(rows, item, mask, masks);
  return rows.map(({ entries }) => entries.map(([item]) => item));
}

function enterFirstFree<T>(lanes: Lane<T>[], item: T, mask: Mask, masks: BitMaskManager): void {
  let lane = lanes.find((other) => !masks.isIntersected(other.mask, mask));
  if (!lane) {
    lane = { mask: 0, entries: [] };
    lanes.push(lane);
  }
  lane.mask = masks.or(lane.mask, mask);
  lane.entries.push([item, mask]);
}
