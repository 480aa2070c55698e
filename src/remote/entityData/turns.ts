import { environment } from "#toolkit/environment";

/** Writes under way, by their records. */
const underWay = new WeakMap<object, Promise<unknown>>();

/** Whoever waits for a write commits its record before the next one begins. */
const pause = () => new Promise<void>((next) => environment.setTimeout(next, 0));

/**
 * Has the writes of a record follow one another: at once on their way, they could arrive in any order. `isLater`: there was one
 * to wait for.
 */
export function inTurn(record: object, write: (isLater: boolean) => Promise<void>): Promise<void> {
  const before = underWay.get(record);
  const written = before ? before.then(pause).then(() => write(true)) : write(false);
  const end = written.catch(() => {});
  underWay.set(record, end);
  void end.then(() => underWay.get(record) === end && underWay.delete(record));
  return written;
}
