/*
 * Answers read operations from an array of records, with filters and paging. `read` puts the
 * result on the operation and then calls back, all before it returns. `passes` decides for one
 * record and calls itself for nested filters.
 */
import { Cloneable } from "../../src/core/serializing/cloneable";
import { FilterLogicalOperations } from "../../src/core/vocabulary/enums";
import type { Filter } from "../../src/data/filters/filter";
import { isRecord } from "../../src/data/models/converters";
import type { DataOperation } from "../../src/data/proxies/dataOperation";
import { mix } from "../../src/toolkit/classes/mixin";
import { options } from "../../src/toolkit/classes/options";
import { DataProxy, type OperationCallback } from "../../src/toolkit/records/proxy";
import type { RecordModel } from "../../src/toolkit/records/record";

/** Answers from records in memory. Conditions compare how a text begins. */
export class MemoryProxy extends options(mix(DataProxy, Cloneable), { records: [] as readonly RecordModel[] }) {
  override read(operation: DataOperation, callback?: OperationCallback | null, scope?: unknown): void {
    const { filters, start = 0, limit = 25 } = operation;
    const found = this.records.filter((record) => !filters || passes(record, filters));
    // A limit of zero or less means no paging. With 60 matches, a start of 50 and the default
    // limit of 25, this gives 10 records, while the total stays 60.
    const records = limit > 0 ? found.slice(start, start + limit) : found;
    operation.updateResultSet({ records, total: found.length });
    operation.resultSet = { records, total: found.length };
    // The result and the success must be set before the callback, which gets nothing but the
    // operation to read them from.
    operation.setSuccessful();
    callback?.call(scope, operation);
  }

  getTotalCount(operation: DataOperation, callback: () => void): void {
    this.read(operation, callback);
  }
}

function passes(record: RecordModel, { subfilters, logicalOperation, property, value }: Filter): boolean {
  if (!subfilters) {
    const held = record.get(property ?? "");
    // A lookup is compared by its record's id, not by the name it shows. Case doesn't matter: "an"
    // finds "Andrea".
    const text = String(isRecord(held) ? held.getId() : held);
    return text.toLowerCase().startsWith(String(value).toLowerCase());
  }
  const isOr = logicalOperation === FilterLogicalOperations.Or;
  // Whatever isn't Or counts as And. With an empty list of subfilters, And lets every record pass
  // and Or none.
  return isOr ? subfilters.some((one) => passes(record, one)) : subfilters.every((one) => passes(record, one));
}
