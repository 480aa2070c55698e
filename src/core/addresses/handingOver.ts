import { environment } from "#toolkit/environment";

/** In milliseconds: a second tap so soon belongs to the first. */
const pause = 1000;

/** What has gone to other applications lately, with the time. */
const handedOver = new Map<string, number>();

/** Notes what goes to another application, such as an address, unless the same has just gone there: answers whether it has. */
export function wasJustHandedOver(what: string): boolean {
  const now = environment.now();
  for (const [other, time] of handedOver) if (Math.abs(now - time) >= pause) handedOver.delete(other);
  if (handedOver.has(what)) return true;
  handedOver.set(what, now);
  return false;
}
