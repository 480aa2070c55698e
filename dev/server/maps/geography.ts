import type { Town } from "../company/company";

type Place = readonly [latitude: number, longitude: number];

/** Where an address is: near the town that it names last, and always at the same spot. None where it names no town. */
export function findPlace(towns: readonly Town[], address: string): Place | undefined {
  const text = address.toLowerCase();
  const named = towns.map((town) => ({ town, at: text.lastIndexOf(town.name.toLowerCase()) }));
  const [found] = named.filter(({ at }) => at >= 0).sort((one, other) => other.at - one.at);
  if (!found) return undefined;
  let hash = 0;
  for (const letter of text) hash = (hash * 31 + (letter.codePointAt(0) ?? 0)) % 1_000_003;
  const off = (part: number) => ((part % 997) / 997 - 0.5) * 0.024;
  return [found.town.latitude + off(hash), found.town.longitude + off(hash * 7)];
}

/** The ways from each stop to the next, along streets that run north and east. */
export function findWays(stops: readonly Place[]): Place[][] {
  return stops.slice(1).map((end, index) => {
    const start = stops[index] as Place;
    return [start, [start[0], end[1]], end];
  });
}
