import { compareValues, comparison, type Sorter } from "../collections/keyedCollection";
import type { RecordModel } from "./record";

export interface Grouper {
  /** The column whose values make the groups. */
  property?: string;
  /** The column by which the groups are ordered; else by their own values. */
  sortProperty?: string;
  direction?: "ASC" | "DESC";
  groupFn?: (record: RecordModel) => unknown;
}

export interface Group {
  readonly name: string;
  readonly records: RecordModel[];
}

/** The records in the order of their groups, then of the sorters; without either as they stand. */
export function ordered(
  records: RecordModel[],
  sorters: readonly Sorter<RecordModel>[],
  grouper: Grouper | null,
): RecordModel[] {
  const all = [...sorters];
  if (grouper) {
    const { property = "", sortProperty, direction = "ASC", groupFn } = grouper;
    const rankOf = sortProperty || !groupFn ? (record: RecordModel) => record.get(sortProperty || property) : groupFn;
    all.unshift({ direction, sorterFn: (a, b) => compareValues(rankOf(a), rankOf(b)) });
  }
  return all.length > 0 ? [...records].sort(comparison(all)) : records;
}

export function groupName(record: RecordModel, grouper: Grouper | null): string {
  const { groupFn, property = "" } = grouper ?? {};
  return String((groupFn ? groupFn(record) : record.get(property)) ?? "");
}

export function groupsOf(records: readonly RecordModel[], grouper: Grouper | null): Group[] {
  const groups = new Map<string, Group>();
  for (const record of records) {
    const name = groupName(record, grouper);
    const group = groups.get(name) ?? { name, records: [] };
    groups.set(name, group);
    group.records.push(record);
  }
  return [...groups.values()];
}
