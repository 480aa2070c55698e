import type { QueryConfig } from "#data/queries/queryConfig";
import type { RecordModel } from "#toolkit/records/record";

/** What changed in the store of an association. */
export interface AssociatedRecords {
  newRecords: RecordModel[];
  updatedRecords: RecordModel[];
  removedRecords: RecordModel[];
}

/** The changes among the details that a query names, by the name of the detail model; none when it names none. */
export function associatedRecordsOf(
  record: RecordModel,
  queryConfig: QueryConfig | null | undefined,
): Record<string, AssociatedRecords> | null {
  const changes: Record<string, AssociatedRecords> = {};
  queryConfig?.associationsConfig.eachKey((name) => {
    const association = record.associations.get(String(name));
    if (!association) return;
    const store = record.getAssociationStore(association.getName());
    changes[association.getAssociatedModel().getName()] = {
      newRecords: store.getNewRecords(),
      updatedRecords: store.getUpdatedRecords(),
      removedRecords: [...store.getRemovedRecords()],
    };
  });
  return Object.keys(changes).length > 0 ? changes : null;
}
