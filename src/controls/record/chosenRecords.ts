import type { Exception } from "#core/failures/exception";
import { logger } from "#core/log/logger";
import type { BaseModel } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { isNone, readLookup } from "#sdk/rules/columns";
import { isSilence } from "#toolkit/answer";
import type { RecordOwner } from "#toolkit/records/valueRecord";

/** Who shows a record, with columns of others to which that refers. */
interface RecordShower {
  /** The paths of these columns, such as "Contact.Phone". */
  getChosenColumns(): readonly string[];
  /** What the record knows of them has changed. */
  showChosenColumns(paths: readonly string[]): void;
}

/**
 * What is shown of a chosen record follows the choice, whoever makes it. A record that was just chosen seldom knows those
 * columns: they are read, and until then there is nothing to show.
 */
export class ChosenRecords implements RecordOwner {
  private record: BaseModel | null = null;
  /** Chosen records whose columns are being read. */
  private readonly awaited = new Set<BaseModel>();

  constructor(private readonly shower: RecordShower) {}

  /** The shower shows another record, the same one anew, or none any more. */
  follow(record: BaseModel | null): void {
    this.record?.unjoin(this);
    this.record = record;
    record?.join(this);
    if (record) this.readUnknown(this.shower.getChosenColumns());
  }

  onRecordChange(_record: BaseModel, columns: readonly string[]): void {
    const paths = this.shower.getChosenColumns().filter((path) => columns.includes(lookupOf(path)));
    if (paths.length === 0) return;
    this.shower.showChosenColumns(paths);
    this.readUnknown(paths);
  }

  private readUnknown(paths: readonly string[]): void {
    for (const lookup of new Set(paths.map(lookupOf))) {
      const chosen = this.record?.get(lookup);
      if (!isRecord(chosen) || isNone(chosen)) continue;
      const further = paths.filter((path) => lookupOf(path) === lookup).map((path) => path.slice(lookup.length + 1));
      const unknown = further.filter((path) => isUnknown(chosen, path));
      if (unknown.length > 0) void this.read(lookup, chosen as BaseModel, unknown);
    }
  }

  /** What comes late completes its record, which may not be the chosen one any more. */
  private async read(lookup: string, chosen: BaseModel, columns: string[]): Promise<void> {
    const { record } = this;
    if (!record || this.awaited.has(chosen)) return;
    this.awaited.add(chosen);
    try {
      const read = await readLookup(record, lookup, columns);
      if (read) for (const path of columns) complete(chosen, read, path);
    } catch (error) {
      if (isSilence(error)) throw error;
      logger.error(error as Exception);
    } finally {
      this.awaited.delete(chosen);
    }
    if (record === this.record && chosen === record.get(lookup)) {
      this.shower.showChosenColumns(columns.map((path) => `${lookup}.${path}`));
    }
  }
}

/** Whether a column is one of a record to which a lookup refers. */
export function isChosenColumn(column: unknown): column is string {
  return typeof column === "string" && column.includes(".");
}

const lookupOf = (path: string) => path.split(".", 1)[0] as string;

/** Whether nobody has read yet what a path leads to. Behind an empty lookup there is nothing. */
function isUnknown(value: unknown, path: string): boolean {
  if (value === undefined || !path) return value === undefined;
  const name = lookupOf(path);
  return isRecord(value) && !isNone(value) && isUnknown(value.get(name), path.slice(name.length + 1));
}

/** Takes over what another reading of a record knows behind a path. The device keeps of a lookup what counts as changed. */
function complete(record: BaseModel, read: BaseModel, path: string): void {
  const name = lookupOf(path);
  const [known, value] = [record.get(name), read.get(name)];
  if (isRecord(known) && isRecord(value) && name !== path) {
    complete(known as BaseModel, value as BaseModel, path.slice(name.length + 1));
  } else if (value !== undefined) {
    record.replaceValues({ ...record.data, [name]: value });
    record.markModified(name);
  }
}
