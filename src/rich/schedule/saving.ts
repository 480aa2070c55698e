import { areEqual } from "#core/dates/calendar";
import type { BaseModel } from "#data/models/baseModel";
import type { DataOperation } from "#data/proxies/dataOperation";
import type { BaseStore } from "#data/stores/baseStore";
import { pageNavigator } from "#pages/navigation/pageNavigator";
import { Base } from "#toolkit/classes/base";
import { isDate } from "#toolkit/objects";
import type { RecordModel } from "#toolkit/records/record";
import type { Store } from "#toolkit/records/store";
import { DatesSaving } from "./datesSaving";
import type { Schedule } from "./schedule";
import type { ScheduleItem } from "./scheduleItem";

/** Keeps records and their items in step, in both directions. */
export class ScheduleSaving extends Base {
  /** An item was let go: its record gets the item's dates, and is saved with them. */
  doScheduleItemDateChange(this: Schedule, recordId: unknown, start: Date, due: Date, item: ScheduleItem): void {
    const record = this.store?.getById(recordId) as BaseModel | undefined;
    if (record) this.changeDates(record, start, due, item);
    this.refreshOutdatedItems();
  }

  changeDates(this: Schedule, record: BaseModel, start: Date, due: Date, item: ScheduleItem): void {
    record.setProxyType((this.store as BaseStore).proxyType ?? null);
    const columns = this.getDateColumns();
    const [formerStart, formerDue] = columns.map((column) => record.get(column) as Date) as [Date, Date];
    this.updateScheduleItemDates(item, start, due, formerStart, formerDue);
    if (areEqual(start, formerStart) && areEqual(due, formerDue)) return;
    this.isWritingDates = true;
    const saving = DatesSaving.of(record, this, { start: formerStart, due: formerDue });
    saving.moveTo({ start, due });
    if (this.store?.isLoading()) this.savedMeanwhile.add(saving);
    this.updateScheduleItemStatusByRecord(item, record);
    saving.run();
    this.isWritingDates = false;
  }

  /** Records that are asked for now may be read without the dates that are on their way. */
  onStoreBeforeLoad(this: Schedule, store: Store): void {
    if (!store.isLoading()) this.savedMeanwhile.clear();
    for (const saving of DatesSaving.getRunning()) this.savedMeanwhile.add(saving);
  }

  /** Gives records that were read the dates to which the user has moved them since they were asked for. */
  takeOverDates(this: Schedule, store: Store): void {
    for (const saving of new Set([...this.savedMeanwhile, ...DatesSaving.getRunning()])) {
      const record = store.getById(saving.recordId) as BaseModel | undefined;
      if (record) saving.takeOver(record, this);
    }
    if (!store.isLoading()) this.savedMeanwhile.clear();
  }

  onDatesSaved(this: Schedule, record: BaseModel, ...operation: DataOperation[]): void {
    // Its page has gone, and nobody else knows which others show the record by now.
    if (this.isDestroyed) pageNavigator.refreshAllPages();
    else this.fire("itemvaluechange", record, [...this.getDateColumns()], ...operation);
  }

  /** A record has changed elsewhere. */
  onSelectionStoreUpdate(this: Schedule, _store: Store, record: RecordModel): void {
    const item = this.isWritingDates ? undefined : this.getItemByRecord(record);
    if (!item || item.getIsDragging()) return;
    const { title, readOnly, startDate: start, dueDate: due } = this.getItemValues(record);
    if (!isDate(start) || !isDate(due)) return;
    item.setConfig({ title, readOnly });
    const { startDate: formerStart, dueDate: formerDue } = item;
    if (!areEqual(start, formerStart) || !areEqual(due, formerDue)) {
      item.setConfig({ startDate: start, dueDate: due });
      item.setIsMultiDay(this.getIsMultiDayByDate(start, due));
      item.updatePosition();
      this.updateScheduleItemDates(item, start, due, formerStart, formerDue);
    }
    this.updateScheduleItemStatusByRecord(item, record);
    if (this.isSelected(record)) this.setEditableItem(item);
  }

  /** What a function says of the status may change with any value, or with the time. */
  updateScheduleItemStatusByRecord(this: Schedule, item: ScheduleItem, record: RecordModel): void {
    const { status } = this.columnsBindingConfig;
    if (typeof status === "function") item.setConfig({ status: status(record) as never });
  }
}
