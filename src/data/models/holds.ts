import type { RecordModel } from "#toolkit/records/record";
import { detailsOf } from "./associatedRecords";
import { hasInput } from "./userInput";

/** A script of the configuration, a rule or a model's handler, was called for records and hasn't answered yet. */
export interface Hold {
  readonly records: readonly RecordModel[];
  /** Ends the script as its own `cancelled` does, and with it what waits for it. */
  end(): void;
  /** Comes when the script has answered, or was ended. */
  readonly ended: Promise<void>;
}

const holds = new Set<Hold>();
const hearers = new Set<() => void>();
const tell = () => {
  for (const hear of hearers) hear();
};

/** Notes that what is to become of records waits for a script, until what this answers is called. */
export function hold(records: readonly RecordModel[], end: () => void): () => void {
  let release = () => {};
  const ended = new Promise<void>((resolve) => {
    release = resolve;
  });
  const held: Hold = { records, end, ended };
  holds.add(held);
  tell();
  return () => {
    holds.delete(held);
    release();
    tell();
  };
}

/** The script for which a record or one of its details waits. */
export function findHold(record: RecordModel): Hold | undefined {
  const isOwn = (one: RecordModel) => one === record || detailsOf(record).includes(one);
  return [...holds].find(({ records }) => records.some(isOwn));
}

/** Waits until scripts have let what the user has typed be written. */
export async function letWrite(record: RecordModel): Promise<void> {
  const find = () => (hasInput(record) ? findHold(record) : undefined);
  for (let held = find(); held; held = find()) await held.ended;
}

/** Nobody waits any more for what is to become of a record. */
export function endHolds(record: RecordModel): void {
  for (let held = findHold(record); held; held = findHold(record)) held.end();
}

/** Calls a function each time that a script begins or ceases to hold something, until what this answers is called. */
export function hearHolds(hear: () => void): () => void {
  hearers.add(hear);
  return () => hearers.delete(hear);
}
