import type { Select } from "#controls/fields/select";
import type { ColumnSet } from "#controls/record/columnSet";
import { EmbeddedDetail } from "#controls/record/embeddedDetail";
import type { RecordField } from "#controls/record/fields";
import { openEditPage } from "#core/application/pageOpening";
import type { CardViewMode } from "#core/vocabulary/enums";
import { detailsOf } from "#data/models/associatedRecords";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { noteInput } from "#data/models/userInput";
import type { BaseStore } from "#data/stores/baseStore";
import type { Values } from "#pages/defaults/evaluatedColumns";
import { controlUtils } from "#screen/helpers/controlUtils";
import { componentRegistry } from "#screen/registry";
import { recordPage } from "#sdk/recordPage";
import { BusinessRuleEvents } from "#sdk/rules/vocabulary";
import { answer } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import type { BaseRecordPage } from "./baseRecordPage";
import { detailRecordOf } from "./fieldChanges";
import { setPicture } from "./recordPictures";
import { findWantedValues } from "./wantedValues";

/** What records got while no page showed them, by column: its rules still have to run. */
const unheard = new WeakMap<BaseModel, string[]>();

/** The fields of a record page: how they are found, and what the user changes in them. */
export class RecordFields extends Base {
  /** The component that shows a column of the page's record or, with a detail record, of that, whose item is made for it. */
  getFieldByColumnNameAndMode(
    this: BaseRecordPage,
    column: string,
    record: BaseModel | null | undefined,
    mode: CardViewMode | undefined,
  ): RecordField | undefined {
    const view = this.getView();
    if (!view) return undefined;
    const isOwn = !record || record === this.record || record.getId() === this.record?.getId();
    const recordId = isOwn ? null : String(record.getId());
    const id = controlUtils.getFieldId(view.id ?? "", column, mode ?? "", recordId);
    if (!isOwn && !componentRegistry.get(id)) this.findAwaitingDetail(record)?.awaited.makeItemOf(record);
    return componentRegistry.get(id);
  }

  getFieldByColumnName(this: BaseRecordPage, column: string, record?: BaseModel | null): RecordField | undefined {
    return this.getFieldByColumnNameAndMode(column, record, this.getViewMode());
  }

  getColumnSetByColumnName(this: BaseRecordPage, column: string, record: BaseModel): ColumnSet | undefined {
    // Several details may have records of one model.
    const field = record === this.record ? null : this.getFieldByColumnName(column, record);
    const detail = field?.up((one) => one instanceof EmbeddedDetail);
    if (detail) return detail as EmbeddedDetail;
    const modelName = this.getModelName();
    const config = recordPage.getColumnSetConfigByColumnName(column, modelName, record.modelName);
    if (!config) return undefined;
    return componentRegistry.get(controlUtils.getColumnSetId(modelName, config.name, this.getViewMode() ?? ""));
  }

  onFieldValueChange(this: BaseRecordPage, field: RecordField, value: unknown): void {
    this.doChangeField(field, value, this.onValueChangeBusinessRuleExecuted);
  }

  /** Takes over what the user has changed, and has the rules of the column run. */
  doChangeField(
    this: BaseRecordPage,
    field: RecordField,
    value: unknown,
    callback?: ((isValid: boolean) => void) | null,
  ): void {
    const record = detailRecordOf(field) ?? this.record;
    const { name, displayColumn } = field;
    if (!record || !name || field.changingFromRecord || this.unreadableInput.refuses(field)) return;
    if (name === recordPage.getImageColumn(record.modelName)) {
      noteInput(record, recordPage.getImageConfig(record.modelName)?.column ?? name);
      this.onImageFieldValueChange(value, record);
      return;
    }
    if (!this.columnValueChangedFromBusinessRule) noteInput(record, name);
    if (displayColumn) record.set(displayColumn, field.displayValue);
    record.set(name, field.isSelect ? field.getRecord?.() : value);
    // Scripts that put a rule's value into a field say so: its rules have run.
    if (this.columnValueChangedFromBusinessRule) {
      this.columnValueChangedFromBusinessRule = false;
      return;
    }
    this.executeRulesForRecord({
      record,
      columnName: name,
      event: BusinessRuleEvents.ValueChanged,
      success: callback,
    });
  }

  /** Runs after the rules of a column that the user has changed. */
  onValueChangeBusinessRuleExecuted(this: BaseRecordPage, _isValid: boolean): void {}

  onImageFieldValueChange(this: BaseRecordPage, value: unknown, record: BaseModel): void {
    setPicture(record, value);
  }

  /** Without a connection a lookup offers what is kept on the device. */
  onLookupStoreBeforeLoad(this: BaseRecordPage, _field: RecordField, store: BaseStore): void {
    store.setConfig({ purpose: "offer" });
  }

  /** A record that the user adds from a lookup begins as one that the lookup offers, and becomes its value. */
  onLookupAddButtonTap(this: BaseRecordPage, lookupField: RecordField & { store: BaseStore }): void {
    const findRecord = () => detailRecordOf(lookupField) ?? this.record;
    const record = findRecord();
    const { name } = lookupField;
    const onDataSaved = (saved: BaseModel) => {
      if (!lookupField.isDestroyed && findRecord() === record) lookupField.setConfig({ value: saved });
      else if (record && name) {
        // The page above was of the same kind. Back on this one, its fields are filled from the record as it is by now.
        record.set(name, saved);
        noteInput(record, name);
        unheard.set(record, [...(unheard.get(record) ?? []), name]);
      }
    };
    const open = this.lookupAdditions.begin().only((defaultRecordData: Values) => {
      const model = lookupField.store.getModel() as BaseModelClass;
      openEditPage(model, { openPreviewPageOnSave: false, defaultRecordData, onDataSaved });
    });
    answer({ success: open }, () => findWantedValues(lookupField as unknown as Select, [record, this.record]));
  }

  /** Has the rules run for what was chosen for a record before the page showed it again. */
  executeMissedRules(this: BaseRecordPage, record: BaseModel): void {
    for (const one of [record, ...detailsOf(record)]) {
      for (const columnName of unheard.get(one) ?? []) {
        this.executeRulesForRecord({ record: one, columnName, event: BusinessRuleEvents.ValueChanged });
      }
      unheard.delete(one);
    }
  }
}
