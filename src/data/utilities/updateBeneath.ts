import type { BaseModel } from "#data/models/baseModel";
import { hasOwnInput } from "#data/models/userInput";
import type { RecordModel } from "#toolkit/records/record";
import { RecordUpdater } from "./recordUpdater";

/**
 * Brings a record up to date with the same one as it was read or saved elsewhere. What was changed here and isn't saved lies
 * over the new values; what rules made of that input does so, too. Details that are gone go, but for those in which the user has
 * typed: these go once the user has been told (`isLossTold`), since with them nothing could be saved.
 */
export function updateBeneath(record: BaseModel, present: BaseModel, isLossTold = false): void {
  updateValues(record, present);
  for (const name of Object.keys(present.getAssociatedData())) {
    const store = record.getAssociationStore(name);
    const others = present.getAssociationStore(name);
    const erased = store.getRemovedRecords().map((row) => row.getId());
    const isLeft = (row: RecordModel) => row.phantom || (!isLossTold && hasOwnInput(row));
    const gone = store.getRange().filter((row) => !isLeft(row) && !others.getById(row.getId()));
    store.remove(gone);
    store.clearRemovedRecords(gone);
    for (const row of others.getRange()) {
      const held = store.getById(row.getId());
      if (held) updateValues(held as BaseModel, row as BaseModel);
      else if (!erased.includes(row.getId())) store.add(row);
    }
  }
}

function updateValues(record: BaseModel, present: BaseModel): void {
  const updater = RecordUpdater.create();
  const changed = Object.keys(record.modified).map((column) => [column, record.get(column)] as const);
  if (record.isAwaited()) {
    // What is on its way may be among the present values already.
    const others = Object.keys(present.data).filter((column) => !record.isModified(column));
    updater.update(record, present, others);
    return;
  }
  record.beginEdit();
  // What is saved by now is what a change counts against.
  for (const [column] of changed) record.rejectColumn(column);
  updater.update(record, present);
  for (const [column, value] of changed) record.set(column, value);
  record.endEdit();
}
