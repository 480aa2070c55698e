import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { modelUtils } from "#data/models/modelUtils";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";

/** Brings records that pages hold up to date with one that was saved elsewhere. None of it counts as a change to be saved. */
@published("Quovane.RecordUpdater")
export class RecordUpdater extends Base {
  /** Takes the values of the same record, or of some of its columns; of another one, what lookups show of it. */
  update(sourceRecord: BaseModel, modifiedRecord: BaseModel, modifiedColumns?: readonly string[] | null): void {
    if (sourceRecord.getPrimaryColumnValue() !== modifiedRecord.getPrimaryColumnValue()) {
      const names = this.getModifiedLookupColumnNames(sourceRecord.self, modifiedRecord.self);
      this.updateLookupColumns(sourceRecord, modifiedRecord, names);
      return;
    }
    const { data } = modifiedRecord;
    const columns = Array.isArray(modifiedColumns) ? modifiedColumns : Object.keys(data);
    // What the saved record hasn't loaded says nothing of the column.
    const known = columns.filter((column) => data[column] !== undefined);
    const values = Object.fromEntries(known.map((column) => [column, data[column]]));
    sourceRecord.replaceValues({ ...sourceRecord.data, ...values });
  }

  /** Updates the records of the details as well. */
  updateWithAssociations(sourceRecord: BaseModel, modifiedRecord: BaseModel): void {
    this.update(sourceRecord, modifiedRecord);
    sourceRecord.associations.each((association) => {
      const model = association.getAssociatedModel() as BaseModelClass;
      const names = this.getModifiedLookupColumnNames(model, modifiedRecord.self);
      if (names.length === 0) return;
      for (const record of sourceRecord.getAssociationStore(association.getName()).getRange()) {
        this.updateLookupColumns(record as BaseModel, modifiedRecord, names);
      }
    });
  }

  /** The columns of a model that refer to the other one. */
  getModifiedLookupColumnNames(sourceModel: BaseModelClass, modifiedModel: BaseModelClass): string[] {
    const names: string[] = [];
    sourceModel.ColumnConfigs.eachKey((name, column) => {
      if (modelUtils.isLookupColumn(column) && column.modelName === modifiedModel.getName()) names.push(String(name));
    });
    return names;
  }

  updateLookupColumns(sourceRecord: BaseModel, modifiedRecord: BaseModel, columnNames: readonly string[]): void {
    const id = modifiedRecord.getPrimaryColumnValue();
    const referring = columnNames.filter((name) => {
      const value = sourceRecord.get(name);
      return isRecord(value) && value.getPrimaryColumnValue() === id;
    });
    if (referring.length === 0) return;
    const values = Object.fromEntries(referring.map((name) => [name, modifiedRecord]));
    sourceRecord.replaceValues({ ...sourceRecord.data, ...values });
  }
}
