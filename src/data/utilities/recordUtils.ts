import { logger } from "#core/log/logger";
import { type PageType, PageTypes } from "#core/vocabulary/pages";
import type { BaseModel } from "#data/models/baseModel";
import type { ColumnConfig } from "#data/models/columns";
import { isRecord } from "#data/models/converters";
import { modelUtils } from "#data/models/modelUtils";
import type { DataOperation } from "#data/proxies/dataOperation";
import { replaceable } from "#toolkit/classes/replaceable";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import type { OperationAction } from "#toolkit/records/operation";

/** Tells the pages further back what was saved or erased. */
export interface OperationConfig {
  action: OperationAction;
  /** A copy. */
  record: BaseModel;
  modifiedColumns?: string[] | undefined;
  pageType?: PageType | undefined;
  /** Whether a page takes this record in place of its own. */
  useSourceRecord: boolean;
}

export const { getRecordColumnConfigByPath, getOperationConfigByOperation, createRecordCollection } = replaceable(
  "Quovane.util",
  {
    /** What the model says of the last column of a path that leads through the record's lookups. */
    getRecordColumnConfigByPath(record: BaseModel, columnPath: string): ColumnConfig | undefined {
      const isDirect = !modelUtils.isLookupSubColumn(columnPath);
      const owner = isDirect ? record : record.get(modelUtils.getRecordColumnFromLookupPath(columnPath));
      const column = modelUtils.getColumnNameFromLookupPath(columnPath);
      return isRecord(owner) ? (owner as BaseModel).self.ColumnConfigs.get(column) : undefined;
    },

    getOperationConfigByOperation(
      operation: DataOperation | null | undefined,
      modifiedColumns?: string[],
      pageType?: PageType,
    ): OperationConfig | null {
      if (!operation) return null;
      const [record] = operation.records as BaseModel[];
      if (!record) {
        logger.warn("Operation does not have record");
        return null;
      }
      const useSourceRecord = pageType === PageTypes.Preview || pageType === PageTypes.Edit;
      return { action: operation.action, record: record.clone(), modifiedColumns, pageType, useSourceRecord };
    },

    /** Records by their identifiers, or by a column; a lookup's record stands for its identifier. */
    createRecordCollection(records: readonly BaseModel[], keyColumn?: string | null): KeyedCollection<BaseModel> {
      const collection = KeyedCollection.create() as KeyedCollection<BaseModel>;
      for (const record of records) {
        const key = keyColumn ? record.get(keyColumn) : record.getId();
        collection.add((isRecord(key) ? key.getId() : key) as string, record);
      }
      return collection;
    },
  },
);
