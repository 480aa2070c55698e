/*
 * Turns the records of a store into items and gives each its place, either in the band above the
 * days or in the column of its day. Rendering destroys the former items, builds new ones, sorts
 * them into the schedule's item map and splits that map into band and days, which are then laid
 * out separately. When an item's dates change later, the map is sorted again and just the band or
 * the days concerned are laid out anew. The methods run on the schedule itself and share its
 * items, masks and regions.
 */
import { areEqual } from "#core/dates/calendar";
import { countDays, midnightOf } from "#core/dates/days";
import type { BitMaskManager } from "#core/values/bitMaskManager";
import { Base } from "#toolkit/classes/base";
import { createByName } from "#toolkit/classes/registry";
import { isDate } from "#toolkit/objects";
import type { RecordModel } from "#toolkit/records/record";
import type { Store } from "#toolkit/records/store";
import { labelsOf } from "./gridMarkup";
import { type Mask, placeInLanes, placeInRows } from "./lanes";
import type { Schedule } from "./schedule";
import type { ScheduleItem } from "./scheduleItem";
import { isMultiDay, lastDayOf, meetsDays, minutesOf, slotsOf } from "./times";

/** Items appear one after the other the first time, each so many milliseconds later. */
const appearanceStep = 100;
/** The band's frame is higher than its rows. */
const frameHeight = 7;

/** The items of a schedule: those in the band above the days, and those of each day by its place in the day list. */
export interface ItemsByDay {
  /**
   * A day without items has no entry, so a lookup may give undefined.
   */
  readonly single: ReadonlyMap<number, ScheduleItem[]>;
  /**
   * Holds items from all the days drawn, also those outside the present period; laying out the
   * band hides these.
   */
  readonly multi: ScheduleItem[];
}

/** Where the items of a schedule stand. */
export class ScheduleLayout extends Base {
  getIsMultiDayByDate(start: unknown, due: unknown): boolean {
    return isMultiDay(start, due);
  }

  areDatesIntersected(start: Date, due: Date, firstDay: Date, lastDay: Date): boolean {
    return meetsDays({ start, due }, firstDay, lastDay);
  }

  /**
   * A row stands for timeScale minutes: at a scale of 15, 570 minutes give 38 row heights.
   */
  getPositionByDate(this: Schedule, date: Date): number {
    return (minutesOf(date) * this.rowHeight) / this.timeScale;
  }

  // The items

  /** Makes an item for each record that has dates on the days drawn. */
  renderScheduleItems(this: Schedule, store: Store): void {
    // Looked up before the items are destroyed, since the focus goes with their elements. The new
    // item is found again by its record's identifier, as the item object itself is replaced.
    const focused = [...this.items.values()].find(({ bodyElement }) => bodyElement === document.activeElement);
    this.destroyScheduleItems();
    const [first, last] = [this.getFirstDate(), this.getLastDate()];
    // The former items are gone by now, so without days the schedule stays empty.
    if (!first || !last) return;
    const items: ScheduleItem[] = [];
    for (const record of store.getRange()) {
      const values = this.getItemValues(record);
      const { startDate: start, dueDate: due } = values;
      // Later steps cast the dates of items without checking them; records that lack one of the
      // two are left out here.
      if (!isDate(start) || !isDate(due)) continue;
      if (!this.areDatesIntersected(start, due, first, last)) continue;
      items.push(
        createByName<ScheduleItem>(this.itemClassName, { schedule: this, recordId: record.getId(), ...values }),
      );
    }
    // Has to come before the split into band and days, which reads the map that is filled here.
    this.setItems(items);
    const { single, multi } = this.getScheduleItemsDayMask();
    this.setMultiDayScheduleItemsPosition(multi);
    for (const [index, items] of single) this.setScheduleItemsPosition(items, index);
    for (const item of items) item.on("multiplicitychange", "onScheduleItemMultiplicityChange", this);
    // Set after the layout, because letAppear stops animating once it is true. An empty store
    // leaves it false, so that the first records to arrive still appear one by one.
    if (store.getCount() > 0) this.haveItemsAppeared = true;
    for (const record of this.getSelection()) this.markItem(record);
    // Keys go on from where they were.
    if (focused) this.items.get(focused.recordId)?.bodyElement.focus({ preventScroll: true });
  }

  /** Keeps the items in the order of their beginnings. */
  setItems(this: Schedule, items: readonly ScheduleItem[]): void {
    // placeInLanes relies on this order, and the map hands it on, since it iterates as it was
    // filled. Sorting a copy leaves the caller's array as it was.
    const sorted = [...items].sort((a, b) => Number(a.startDate) - Number(b.startDate));
    this.items = new Map(sorted.map((item) => [item.recordId, item]));
  }

  destroyScheduleItems(this: Schedule): void {
    if (this.items.size === 0) return;
    // The editable item and the minutes beside the grid are reset while the items still exist, so
    // neither goes on referring to a destroyed one.
    this.setEditableItem(null);
    this.updateScheduleItemTimeElements(null, false);
    for (const item of this.items.values()) item.destroy();
    this.items.clear();
  }

  getScheduleItemsDayMask(this: Schedule): ItemsByDay {
    const single = new Map<number, ScheduleItem[]>();
    const multi: ScheduleItem[] = [];
    for (const item of this.items.values()) {
      if (item.getIsMultiDay()) {
        multi.push(item);
        continue;
      }
      // The start alone decides the column. An item whose start is on no drawn day is in neither
      // group.
      const index = this.getDayListIndex(item.startDate as Date);
      if (index === undefined) continue;
      const items = single.get(index);
      if (items) items.push(item);
      else single.set(index, [item]);
    }
    return { single, multi };
  }

  // Their places

  /** Lays out one day. */
  setScheduleItemsPosition(this: Schedule, items: readonly ScheduleItem[] | undefined, dayIndex: number): void {
    // A day that has just lost its last item comes in as undefined.
    if (!items?.length) return;
    const masks = this.timeMasks as BitMaskManager;
    const entries = items.map((item): [ScheduleItem, Mask] => {
      const span = { start: item.startDate as Date, due: item.dueDate as Date };
      return [item, masks.getMask(...slotsOf(span, this.timeScale))];
    });
    for (const { item, left, width, order } of placeInLanes(entries, masks)) {
      item.setLane(left, width);
      this.placeInColumn(item, dayIndex);
      this.letAppear(item, order);
    }
  }

  placeInColumn(this: Schedule, { element: { dom } }: ScheduleItem, dayIndex: number): void {
    const column = this.regions.dayColumns.children[dayIndex];
    // Appending an element that is already there would take it out and insert it again, which can
    // cost it the focus and restart its animation.
    if (column && dom.parentNode !== column) column.append(dom);
  }

  /** Lays out the band for the present period. */
  setMultiDayScheduleItemsPosition(this: Schedule, items: readonly ScheduleItem[]): void {
    // The band is laid out for the visible period, not for all the days drawn, so it has to be
    // done again whenever the period changes.
    const [first, last] = [this.getMinDate(), this.getMaxDate()];
    const masks = this.periodMasks as BitMaskManager;
    const entries: [ScheduleItem, Mask][] = [];
    for (const item of items) {
      const { startDate: start, dueDate: due } = item as { startDate: Date; dueDate: Date };
      const isShown = this.areDatesIntersected(start, due, first, midnightOf(last));
      item.setConfig({ hidden: !isShown });
      if (!isShown) continue;
      // Days count from 1 within the period: an item that starts two days after the first and ends
      // a day later takes 3 to 4.
      const firstDay = countDays(first, start) + 1;
      const lastDay = firstDay + countDays(start, lastDayOf({ start, due }));
      // An end beyond the period is cut to its last day, so in a period of 7 days a last day of 10
      // becomes 7.
      entries.push([item, masks.getMask(firstDay, Math.min(lastDay, this.getVisibleDaysCount()))]);
    }
    const rows = placeInRows(entries, masks);
    const { band } = this.regions;
    for (const [row, items] of rows.entries()) {
      for (const [place, item] of items.entries()) {
        item.element.dom.style.top = `${row * this.rowHeight}px`;
        // Row and place are added, so the items appear diagonally: the second of the first row
        // together with the first of the second.
        this.letAppear(item, row + place);
        if (item.element.dom.parentNode !== band) band.append(item.element.dom);
        item.updatePosition();
      }
    }
    this.removeCls(["x-multiday-rows-1", "x-multiday-rows-2", "x-multiday-rows-3"]);
    // The class stops at 3, while the height below follows the true number: five rows get
    // x-multiday-rows-3 and five row heights.
    if (rows.length > 0) this.addCls(`x-multiday-rows-${Math.min(rows.length, 3)}`);
    this.setBandRows(rows.length);
  }

  /**
   * With rows of 40 pixels, two rows make a band of 80 and a frame of 87. Without rows the frame
   * is hidden, so its remaining 7 pixels don't show.
   */
  setBandRows(this: Schedule, rows: number): void {
    const { band, bandFrame } = this.regions;
    const height = rows * this.rowHeight;
    band.style.height = `${height}px`;
    bandFrame.style.height = `${height + frameHeight}px`;
    bandFrame.hidden = rows === 0;
  }

  /** The first time that there are any, items appear one after the other. */
  letAppear(this: Schedule, { element: { dom } }: ScheduleItem, order: number): void {
    if (this.haveItemsAppeared) return;
    // Order 0 waits 100 ms, order 2 waits 300.
    dom.style.animationDelay = `${(order + 1) * appearanceStep}ms`;
    dom.classList.add("x-appearing");
  }

  // When an item changes

  /** Lays out anew what a change of dates has touched; the item has its new dates already. */
  updateScheduleItemDates(
    this: Schedule,
    item: ScheduleItem,
    start: Date,
    due: Date,
    formerStart: Date | null,
    formerDue: Date | null,
  ): void {
    // The new start may have changed the item's turn among the others, so the map is sorted before
    // the days are read from it.
    this.setItems([...this.items.values()]);
    const { single, multi } = this.getScheduleItemsDayMask();
    // The item knows just its new dates; whether it stood in the band before has to come from the
    // former ones.
    const [isMulti, wasMulti] = [item.getIsMultiDay(), this.getIsMultiDayByDate(formerStart, formerDue)];
    if (isMulti || wasMulti) this.setMultiDayScheduleItemsPosition(multi);
    const day = isMulti ? undefined : this.getDayListIndex(start);
    const formerDay = wasMulti || !formerStart ? undefined : this.getDayListIndex(formerStart);
    // Both days are laid out, since the neighbours left behind may now spread into the free lane.
    // The set keeps a move within one day from being laid out twice.
    for (const index of new Set([day, formerDay])) {
      if (index !== undefined) this.setScheduleItemsPosition(single.get(index), index);
    }
    // It has gone to a day that isn't drawn.
    if (!isMulti && day === undefined) item.element.detach();
    this.updateScheduleItemTimeElements(item, isDate(due));
  }

  /** An item has come into the band above the days, or left it. */
  onScheduleItemMultiplicityChange(this: Schedule, item: ScheduleItem, isMulti: boolean): void {
    const { band } = this.regions;
    const { dom } = item.element;
    // Hidden items don't count: they take no row. If another item is visible, the band keeps its
    // height here.
    const isAlone = ![...band.children].some((other) => other !== dom && !(other as HTMLElement).hidden);
    if (isAlone) this.keepHoursInPlace(() => this.setBandRows(isMulti ? 1 : 0));
    const index = this.getDayListIndex(item.startDate as Date);
    // Gives the element its new parent without reckoning lanes or rows.
    if (isMulti) band.append(dom);
    else if (index !== undefined) this.placeInColumn(item, index);
  }

  /** Shows an item's first and last minute beside the grid, where the grid doesn't tell them. */
  updateScheduleItemTimeElements(this: Schedule, item: ScheduleItem | null, isShown: boolean): void {
    // Without an item both elements are hidden, which destroyScheduleItems uses to clear them.
    const { startTime, finishTime } = this.regions;
    const labels = labelsOf(this.timeScale);
    for (const [element, date] of [
      [startTime, item?.startDate],
      [finishTime, item?.dueDate],
    ] as const) {
      const minute = date?.getMinutes() ?? 0;
      // At a scale of 15 the grid writes the hours and 30, so an item from 9:20 to 10:30 gets "20"
      // at its start and nothing at its end. Scales without minute labels show neither.
      const isNeeded = isShown && date && minute !== 0 && labels && !labels.includes(minute);
      element.hidden = !isNeeded;
      if (!isNeeded) continue;
      element.textContent = String(minute).padStart(2, "0");
      element.style.top = `${this.getPositionByDate(date)}px`;
    }
  }

  // The items of records

  getItemByRecord(this: Schedule, record: RecordModel | null | undefined): ScheduleItem | undefined {
    return this.items.get(record?.getId());
  }

  getRecordFromItem(this: Schedule, item: ScheduleItem): RecordModel | undefined {
    return this.store?.getById(item.recordId);
  }

  /** Whether two records look the same here, and are the same. */
  isSameItem(this: Schedule, record: RecordModel, other: RecordModel): boolean {
    if (record.getId() !== other.getId()) return false;
    const [values, others] = [this.getItemValues(record), this.getItemValues(other)];
    return (Object.keys(values) as (keyof typeof values)[]).every((key) => {
      const [value, other] = [values[key], others[key]];
      // Two Date objects for the same moment are not identical, so dates are compared by value and
      // everything else by identity.
      return isDate(value) && isDate(other) ? areEqual(value, other) : value === other;
    });
  }
}
