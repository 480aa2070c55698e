/*
 * Adds, wires up and expands the details embedded in a record page. The methods are mixed into the
 * page and run with it as `this`, so they work on its current record, view and record listeners. A
 * tap on add makes a record with default values and hands it to the detail; once an item is
 * applied, the record gets its `Load` rules. Expanding opens a grid page, filtered by the record
 * shown.
 */
import { messageBox } from "#controls/messages/messageBox";
import type { DetailItem } from "#controls/record/detailItems";
import { EmbeddedDetail } from "#controls/record/embeddedDetail";
import { openGridPage } from "#core/application/pageOpening";
import { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { BusinessRuleEvents } from "#sdk/rules/vocabulary";
import { applicationConfig } from "#structure/applicationConfig";
import type { ColumnSet } from "#structure/pageSettings";
import { Base } from "#toolkit/classes/base";
import { Turns } from "#toolkit/turns";
import type { BaseRecordPage } from "./baseRecordPage";

/** What a list needs to know to show all records of an embedded detail; the configuration itself stays as it is. */
export function listOf(detail: ColumnSet, parentRecord: BaseModel) {
  // Defaults fill in only what is undefined: with `foreignKey` "Account" and no
  // `parentColumnName`, the latter becomes "Account" too.
  const { foreignKey = "", primaryKey, parentColumnName = foreignKey, masterColumnName = primaryKey } = detail;
  // Without a master column, the parent's id property supplies the value, while the returned
  // `masterColumnName` stays undefined.
  const value = parentRecord.getLookupPrimaryColumnValue(masterColumnName ?? parentRecord.getIdProperty());
  const parentFilter = Filter.create({ property: foreignKey, value });
  return { ...detail, parentColumnName, masterColumnName, parentFilter, parentRecord };
}

/** The details that a record page shows among its fields. */
export class RecordDetails extends Base {
  onEmbeddedDetailAddButtonTap(this: BaseRecordPage, detail: EmbeddedDetail): void {
    this.createEmbeddedDetailItem(detail);
  }

  createEmbeddedDetailItem(this: BaseRecordPage, detail: EmbeddedDetail): void {
    const { record } = this;
    const model = detail.store?.getModel() as BaseModelClass;
    const turn = new Turns(this).begin(this);
    const end = () => turn.end();
    model.createWithDefaultValues(
      turn.only((made) => {
        // The defaults arrive later, when the detail may be destroyed or the page may show another
        // record, to which the new one wouldn't belong.
        if (!detail.isDestroyed && this.record === record) detail.addRecord(made);
        end();
      }),
      turn.only((exception) => {
        messageBox.showException(exception);
        end();
      }),
      this,
      { cancellationId: this.getCancellationId("createDetail"), cancelled: end },
    );
  }

  /** The detail in which a record waits for its item. */
  findAwaitingDetail(this: BaseRecordPage, record: BaseModel): EmbeddedDetail | undefined {
    const details = Object.values(this.getView()?.panel?.getColumns().association ?? {});
    // Association columns may hold other components, so the type is checked before `awaited` is
    // read.
    return details.filter((detail) => detail instanceof EmbeddedDetail).find(({ awaited }) => awaited.has(record));
  }

  onEmbeddedDetailItemApplied(this: BaseRecordPage, record: BaseModel, item: DetailItem): void {
    this.doEmbeddedDetailItemAdd(record);
    // Only new records move the view. The scroll is delayed, so of several applied in quick
    // succession the last one wins.
    if (record.phantom) this.getView()?.scrollToElement(item.element);
  }

  doEmbeddedDetailItemAdd(this: BaseRecordPage, record: BaseModel): void {
    // Listeners are attached before the `Load` rules are started.
    if (record.phantom) this.changeListenersOnRecordEvents(record);
    this.executeRulesForRecord({ record, event: BusinessRuleEvents.Load });
  }

  onEmbeddedDetailItemBeforeDelete(this: BaseRecordPage, record: BaseModel): void {
    this.changeListenersOnRecordEvents(record, true);
  }

  onEmbeddedDetailExpandButtonTap(this: BaseRecordPage, detail: EmbeddedDetail): void {
    const columnSet = applicationConfig.getModelConfig(this.modelClass).columnSets.get(detail.name ?? "");
    if (!columnSet?.modelName || !this.record) return;
    openGridPage(columnSet.modelName, { detailConfig: listOf(columnSet, this.record) });
  }
}
