/** From a moment on, clocks here are that many minutes ahead of UTC. */
interface ClockChange {
  /** As the database stores moments. */
  readonly from: string;
  readonly offset: number;
}

const second = 1000;
const week = 7 * 86_400 * second;
/** Records have no date-times before; for those after, clocks stay as they are then. */
const [first, last] = [Date.UTC(1902, 0), Date.UTC(2100, 0)];

const offsetAt = (time: number) => -new Date(time).getTimezoneOffset();

function findChanges(): ClockChange[] {
  const changes = [{ from: "", offset: offsetAt(first) }];
  for (let time = first; time < last; time += week) {
    let [before, after] = [time, time + week];
    if (offsetAt(before) === offsetAt(after)) continue;
    while (after - before > second) {
      const middle = Math.floor((before + after) / 2 / second) * second;
      if (offsetAt(middle) === offsetAt(before)) before = middle;
      else after = middle;
    }
    changes.push({ from: new Date(after).toISOString().slice(0, 19).replace("T", " "), offset: offsetAt(after) });
  }
  return changes;
}

let known: { zone: string; changes: readonly ClockChange[] } | undefined;

function changesHere(): readonly ClockChange[] {
  const zone = Intl.DateTimeFormat().resolvedOptions().timeZone;
  if (!known || known.zone !== zone) known = { zone, changes: findChanges() };
  return known.changes;
}

/**
 * What a date function of the engine needs besides a date-time column to see the time that clocks here showed at its moment.
 * The engine's own local time may be that of another zone.
 */
export function localModifier(column: string, changes = changesHere()): string {
  if (changes.length === 1) return `'${changes[0]?.offset} minutes'`;
  const middle = Math.floor(changes.length / 2);
  const [earlier, later] = [changes.slice(0, middle), changes.slice(middle)];
  const [before, after] = [earlier, later].map((part) => localModifier(column, part));
  return `CASE WHEN ${column} < '${later[0]?.from}' THEN ${before} ELSE ${after} END`;
}
