/*
 * Holds the settings of one query and, by path, the descriptions of the columns it asks for.
 * Unless told otherwise it is a `SELECT` without a limit on the records. Columns are added one at
 * a time by `addColumn`, into a collection that belongs to the instance.
 */
import { enumeration, type OneOf } from "#core/vocabulary/enumeration";
import { AllRecords } from "#data/stores/paging";
import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";

export const EntitySchemaQueryOperationType = enumeration(["Quovane.EntitySchemaQueryOperationType"], {
  SELECT: 0,
  INSERT: 1,
  UPDATE: 2,
  DELETE: 3,
  BATCH: 4,
});
export type EntitySchemaQueryOperationType = OneOf<typeof EntitySchemaQueryOperationType>;

/** Asks the server's data service for columns of all records of a model, in its older form. */
@published("Quovane.EntitySchemaQuery")
export class EntitySchemaQuery extends options(Base, {
  modelName: null as string | null,
  isDistinct: false,
  rowCount: AllRecords as number,
  isHierarchical: false,
  requestAllColumns: false,
  operationType: EntitySchemaQueryOperationType.SELECT as EntitySchemaQueryOperationType,
  /** How the server keeps the answer. */
  serverESQCacheParameters: { cacheLevel: 0, cacheGroup: "", cacheItemName: "" },
}) {
  /** Descriptions by column path. */
  readonly columns = KeyedCollection.create() as KeyedCollection<object>;

  /**
   * Writes the description out as a plain object, in the shape that `BaseQueryColumn` serializes
   * but without an alias. The -1 keeps the column out of the ordering.
   */
  addColumn(columnPath: string): object {
    return this.columns.add(columnPath, {
      caption: "",
      orderDirection: 0,
      orderPosition: -1,
      isVisible: true,
      expression: { expressionType: 0, columnPath },
    });
  }
}
