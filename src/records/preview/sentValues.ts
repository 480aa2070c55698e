import { detailsOf } from "#data/models/associatedRecords";
import type { BaseModel } from "#data/models/baseModel";

/** What a record and its details held when they went to be saved. Their models' handlers may fill in more. */
export class SentValues {
  private readonly values: ReadonlyMap<BaseModel, Record<string, unknown>>;

  constructor(record: BaseModel) {
    this.values = new Map([record, ...detailsOf(record)].map((one) => [one, { ...one.data }]));
  }

  /** The columns that hold something else since this was last asked. */
  takeChanges(): [record: BaseModel, column: string][] {
    const changes: [BaseModel, string][] = [];
    for (const [record, known] of this.values) {
      for (const [column, value] of Object.entries(record.data)) {
        if (!record.isEqual(known[column], value)) changes.push([record, column]);
        known[column] = value;
      }
    }
    return changes;
  }
}
