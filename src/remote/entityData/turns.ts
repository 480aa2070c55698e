import type { BaseModel } from "#data/models/baseModel";
import { environment } from "#toolkit/environment";

/** Writes under way, by their records: pages may have one of their own for the same. */
const underWay = new Map<string, Promise<unknown>>();

/** Whoever waits for a write commits its record before the next one begins. */
const pause = () => new Promise<void>((next) => environment.setTimeout(next, 0));

/**
 * Has the writes of a record follow one another: at once on their way, they could arrive in any order. `isLater`: there was one
 * to wait for. Rows that only filters select have no record.
 */
export function inTurn(
  record: BaseModel | null | undefined,
  write: (isLater: boolean) => Promise<void>,
): Promise<void> {
  if (!record) return write(false);
  const key = `${record.modelName} ${record.getId()}`;
  const before = underWay.get(key);
  const written = before ? before.then(pause).then(() => write(true)) : write(false);
  const end = written.catch(() => {});
  underWay.set(key, end);
  void end.then(() => underWay.get(key) === end && underWay.delete(key));
  return written;
}
