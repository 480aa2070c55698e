import type { QueryConfig } from "#data/queries/queryConfig";
import type { RecordModel } from "#toolkit/records/record";

/** What changed in the store of an association. */
export interface AssociatedRecords {
  newRecords: RecordModel[];
  updatedRecords: RecordModel[];
  removedRecords: RecordModel[];
}

/** The changes among the details that a query names, association by association, each with the detail model's name. */
export function associatedRecordsOf(
  record: RecordModel,
  queryConfig: QueryConfig | null | undefined,
): [modelName: string, changes: AssociatedRecords][] {
  const changes: [string, AssociatedRecords][] = [];
  queryConfig?.associationsConfig.eachKey((name) => {
    const association = record.associations.get(String(name));
    if (!association) return;
    const store = record.getAssociationStore(association.getName());
    const newRecords = store.getNewRecords();
    const updatedRecords = store.getUpdatedRecords();
    const removedRecords = [...store.getRemovedRecords()];
    changes.push([association.getAssociatedModel().getName(), { newRecords, updatedRecords, removedRecords }]);
  });
  return changes;
}

/** The detail records that were taken out of a record and exist outside still. */
export function removedDetailsOf<R extends RecordModel>(record: R): R[] {
  const stores = record.associations.getRange().map((association) => record.getAssociationStore(association.getName()));
  return stores.flatMap((store) => store.getRemovedRecords() as R[]);
}

/** Brings some of them back; answers whether there were any. */
export function restoreDetailsOf(record: RecordModel, isMeant: (detail: RecordModel) => boolean): boolean {
  const hasAny = removedDetailsOf(record).some(isMeant);
  for (const association of hasAny ? record.associations.getRange() : []) {
    const store = record.getAssociationStore(association.getName());
    const rows = store.getRemovedRecords().filter(isMeant);
    store.clearRemovedRecords(rows);
    store.add(rows);
  }
  return hasAny;
}

/** All detail records that a record holds, association by association. */
export function detailsOf<R extends RecordModel>(record: R): R[] {
  const details: R[] = [];
  record.associations.each((association) => {
    details.push(...(record.getAssociationStore(association.getName()).getRange() as R[]));
  });
  return details;
}
