import { areDatesEqual } from "#core/dates/calendar";
import { countDays, midnightOf } from "#core/dates/days";
import { BitMaskManager } from "#core/values/bitMaskManager";
import { nameOf } from "#core/vocabulary/enumeration";
import { ScheduleTimeScale } from "#core/vocabulary/pages";
import { Component } from "#screen/component";
import { ScreenElement } from "#screen/element";
import type { Gesture } from "#screen/gestures";
import { Selectable } from "#screen/lists/selection";
import { nodeFromMarkup, setMarkup } from "#screen/nodes";
import { type Scrollable, Scroller, scrollerOf } from "#screen/scroller";
import { mix } from "#toolkit/classes/mixin";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { createByName } from "#toolkit/classes/registry";
import { environment } from "#toolkit/environment";
import { within } from "#toolkit/numbers";
import { isDate } from "#toolkit/objects";
import type { RecordModel } from "#toolkit/records/record";
import type { Store } from "#toolkit/records/store";
import { Delay } from "#toolkit/timers";
import type { DatesSaving } from "./datesSaving";
import { DayScrolling } from "./dayScrolling";
import { dayColumnsMarkup, dayRowsMarkup, frameMarkup, timeColumnMarkup, weekRowMarkup } from "./gridMarkup";
import { ScheduleLayout } from "./layout";
import { ScheduleSaving } from "./saving";
import { type Rects, type ScheduleItem, ScheduleItemStatus } from "./scheduleItem";
import { TimeScalePicker } from "./timeScalePicker";
import { atMinute, endOf, minutesOf, moveBySteps, type Span } from "./times";

export interface SchedulePeriod {
  start: Date;
  due: Date;
}

type Binding = string | ((record: RecordModel) => unknown);

export interface ItemValues {
  readonly title: string | null;
  readonly startDate: unknown;
  readonly dueDate: unknown;
  readonly status: ScheduleItemStatus;
  readonly readOnly: boolean;
}

/** The parts of the grid, by their style classes. */
const regionClasses = {
  header: "x-schedule-header",
  weekRow: "x-week-row",
  bandFrame: "x-multiday-outer",
  bandView: "x-schedule-multiday-scroll-view",
  band: "x-multiday-row",
  scrollView: "x-schedule-scroll-view",
  timeColumn: "x-time-column",
  dayGrid: "x-day-grid",
  dayRows: "x-day-rows",
  dayColumns: "x-day-columns",
  startTime: "x-schedule-item-start-time",
  finishTime: "x-schedule-item-finish-time",
};
type Regions = Readonly<Record<keyof typeof regionClasses, HTMLElement>>;

const minute = 60_000;
const bounce = { acceleration: 30, springTension: 0.3 };

/**
 * Records on a grid of days and hours. Items are tapped, held, moved and stretched; a long press on the grid asks for a new
 * record. What is placed where stands in the modules beside this one. Events: "itemtap" (schedule, null, item, record,
 * gesture), "itemhold" (schedule, record), "gridareatap" (gesture), "createrecordwithvalues" (schedule, values), "select" and
 * "deselect" (record), "itemvaluechange" (record, columns), "timescalechange" (schedule, scale), "scrollchange" (schedule,
 * scroller, x, y), and "visibleperiodchanged" (schedule, first day, last day, whether these are the last ones drawn), where
 * false keeps the period.
 */
@published("Quovane.controls.Schedule", { also: ["Quovane.Schedule"], type: "qvschedule" })
export class Schedule extends options(mix(Component, ScheduleLayout, ScheduleSaving, DayScrolling, Selectable), {
  baseCls: "x-schedule",
  scrollable: {
    direction: "vertical",
    momentumEasing: {
      x: { momentum: { acceleration: 1, friction: 0.5 }, bounce, minVelocity: 1 },
      y: { momentum: { acceleration: 30, friction: 0.5 }, bounce, minVelocity: 1 },
    },
  },
  /** How many minutes a row takes, and its height in pixels. */
  timeScale: ScheduleTimeScale.Fifteen as ScheduleTimeScale,
  rowHeight: 25,
  /** The hour that is seen first. */
  startHour: null as number | null,
  /** Where the values of an item come from: a column, or a function of its record. The columns of dates are written, too. */
  columnsBindingConfig: {
    title: "Title" as Binding,
    startDate: "StartDate" as Binding,
    dueDate: "DueDate" as Binding,
    status: (() => ScheduleItemStatus.New) as Binding,
    readOnly: ((record) => record.phantom) as Binding,
  },
  selectedCls: "x-selected",
  /** Whether taps on records that were never saved are told. */
  isFirePhantomItemEvents: false,
  /** Lets the days scroll sideways, by whole ones. */
  enableHorizontalScrolling: false,
  /** How many days are drawn before the period, and after it. */
  preRenderedDaysCount: 0 as number | (() => number),
  itemClassName: "Quovane.ScheduleItem",
  readOnly: false,
  store: option<Store | null, Store | string | null>(null),
  period: null as SchedulePeriod | null,
}) {
  declare regions: Regions;
  /** By the identifiers of their records, in the order of their beginnings. */
  items = new Map<unknown, ScheduleItem>();
  haveItemsAppeared = false;
  timeMasks: BitMaskManager | null = null;
  periodMasks: BitMaskManager | null = null;
  /** The schedule itself is writing dates into a record. */
  isWritingDates = false;
  /** What was being saved at some time since the records were asked for that are being read. */
  readonly savedMeanwhile = new Set<DatesSaving>();
  readonly periodUpdate = new Delay(() => this.updatePeriodOnScrollEnd());
  /** The place in the day list to which the days are going by themselves. */
  restingDay: number | null = null;
  private dayList: readonly Date[] = [];
  private isRendered = false;
  /** The days, or the records, have changed while they couldn't be drawn. */
  private isGridOutdated = false;
  private areItemsOutdated = false;
  private isKeepingPeriod = false;
  /** The scale that the rows have. */
  private drawnScale: ScheduleTimeScale | null = null;
  /** What was to be at the top as the present scale was chosen. */
  private topMinute = Number.NaN;
  private bandScroller: Scroller | null = null;
  private editableItem: ScheduleItem | null = null;
  /** Where the last long press was: the tap that follows it isn't meant. */
  private pressedElement: EventTarget | null = null;
  private readonly clock = new Delay(() => this.followTime());
  private timeScalePicker: TimeScalePicker | null = null;

  protected override createElement(): HTMLElement {
    const element = nodeFromMarkup(`<div>${frameMarkup}</div>`);
    this.regions = findRegions(element);
    return element;
  }

  override initialize(): void {
    super.initialize();
    const { element } = this;
    element.on("touchstart", () => {
      this.pressedElement = null;
    });
    for (const [name, cls, handler] of touches) element.on(name, handler, this, { delegate: cls });
    element.on("tap", (gesture: Gesture) => gesture.stop());
    // Moved to another column, it would appear again.
    element.on("animationend", ({ target }: Event) => (target as Element).classList.remove("x-appearing"));
    this.getMultiDayScrollable();
    this.on("painted", "onPainted", this);
    this.on("resize", () => this.updateWidth());
    const scroller = this.getScrollable();
    scroller.on("scroll", "onScroll", this);
    scroller.on("scrollend", "onScrollEnd", this);
    scroller.element.on("dragstart", "onScrollDragStart", this);
    scroller.element.on("dragend", "onScrollDragEnd", this);
    this.render();
  }

  // Options

  override applyScrollable(given: Scrollable, old?: Scroller | null): Scroller | null {
    return scrollerOf(given, ScreenElement.of(this.regions.scrollView), old);
  }

  /** The scroll view of the hours. */
  getScrollable(): Scroller {
    return this.readOption("scrollable") as Scroller;
  }

  /** That of the band above them. */
  getMultiDayScrollable(): Scroller {
    this.bandScroller ??= Scroller.create({ element: ScreenElement.of(this.regions.bandView) });
    return this.bandScroller;
  }

  updateEnableHorizontalScrolling(isEnabled: boolean): void {
    this.element.toggleCls("x-horizontal-scroll-enabled", isEnabled);
    this.getScrollable().setConfig({ autoSwitchDirection: isEnabled });
  }

  applyTimeScale(scale: ScheduleTimeScale): ScheduleTimeScale | undefined {
    return nameOf(ScheduleTimeScale, scale) ? scale : undefined;
  }

  updateTimeScale(scale: ScheduleTimeScale): void {
    this.timeMasks = BitMaskManager.forWidth((24 * 60) / scale);
    this.redraw();
  }

  updateRowHeight(height: number): void {
    this.element.dom.style.setProperty("--row-height", `${height}px`);
    this.redraw();
  }

  updateReadOnly(): void {
    this.refreshItems();
  }

  // Days

  /** A period that lacks a date is none, and one of the same days no other. */
  applyPeriod(given: SchedulePeriod | null, old?: SchedulePeriod | null): SchedulePeriod | undefined {
    if (!given || !isTime(given.start) || !isTime(given.due)) return undefined;
    const { start, due } = given;
    const isSame = old && areDatesEqual(start, old.start) && areDatesEqual(due, old.due);
    if (isSame || midnightOf(due) < midnightOf(start)) return undefined;
    return Object.assign(given, { start: midnightOf(start), due: midnightOf(due) });
  }

  updatePeriod(period: SchedulePeriod): void {
    if (this.isKeepingPeriod) return;
    this.periodUpdate.cancel();
    this.restingDay = null;
    this.periodMasks = BitMaskManager.forWidth(this.getVisibleDaysCount());
    const { preRenderedDaysCount } = this;
    const before = typeof preRenderedDaysCount === "function" ? preRenderedDaysCount() : preRenderedDaysCount;
    const length = this.getVisibleDaysCount() + 2 * before;
    this.dayList = Array.from({ length }, (_, index) => midnightOf(period.start, index - before));
    this.redraw();
  }

  /** Takes over the days to which the user has scrolled, which are drawn already. */
  keepPeriod(period: SchedulePeriod): void {
    this.isKeepingPeriod = true;
    this.setConfig({ period });
    this.isKeepingPeriod = false;
  }

  getDayList(): readonly Date[] {
    return this.dayList;
  }

  getFirstDate(): Date | undefined {
    return this.dayList[0];
  }

  getLastDate(): Date | undefined {
    return this.dayList.at(-1);
  }

  getVisibleDaysCount(): number {
    const { start, due } = this.period as SchedulePeriod;
    return countDays(start, due) + 1;
  }

  getMinDate(): Date {
    return midnightOf((this.period as SchedulePeriod).start);
  }

  getMaxDate(): Date {
    return endOf((this.period as SchedulePeriod).due);
  }

  /** How many days after the first one drawn a date lies. */
  getDaysFromFirst(date: Date): number {
    return countDays(this.dayList[0] as Date, date);
  }

  getDayListIndex(date: Date): number | undefined {
    const index = this.getDaysFromFirst(date);
    return index >= 0 && index < this.dayList.length ? index : undefined;
  }

  /** One step of the time scale, at a row of the grid. */
  getSlot(day: Date, row: number): Span {
    const start = atMinute(day, within(row, 0, (24 * 60) / this.timeScale - 1) * this.timeScale);
    return { start, due: moveBySteps(start, 1, this.timeScale) };
  }

  // Drawing

  /** Draws the present days, if there are any, and their records. */
  render(): void {
    if (!this.period) return;
    this.renderGrid();
    if (this.store) this.renderScheduleItems(this.store);
  }

  private renderGrid(): void {
    const { weekRow, timeColumn, dayRows, dayColumns } = this.regions;
    const { timeScale, dayList } = this;
    setMarkup(weekRow, weekRowMarkup(dayList));
    setMarkup(dayColumns, dayColumnsMarkup(dayList));
    this.updateReach();
    if (timeColumn.childElementCount === 0 || timeScale !== this.drawnScale) {
      if (this.drawnScale) this.topMinute = this.getMinuteAtTop(this.drawnScale);
      this.drawnScale = timeScale;
      setMarkup(timeColumn, timeColumnMarkup(timeScale));
      setMarkup(dayRows, dayRowsMarkup(timeScale));
      this.regions = findRegions(this.element.dom);
      // The hour at the top stays there.
      if (this.topMinute >= 0) this.getScrollable().scrollTo(undefined, this.offsetOf(this.topMinute));
    }
    if (!this.isRendered && this.startHour) {
      this.topMinute = this.startHour * 60;
      this.getScrollable().startAt({ y: this.offsetOf(this.topMinute) });
    }
    this.isRendered = true;
    this.isGridOutdated = this.areItemsOutdated = false;
    this.followTime();
  }

  reRender(): void {
    this.clock.cancel();
    this.render();
    this.updateWidth();
  }

  /** Draws what has changed; out of sight, when it is next seen. */
  private redraw(): void {
    // All that it is made with is drawn together.
    if (this.isConfiguring) return;
    if (!this.isRendered) this.render();
    else if (this.isPainted()) this.reRender();
    else this.isGridOutdated = true;
  }

  private refreshItems(): void {
    const { store } = this;
    if (!this.isRendered || !store) return;
    // What the finger holds stays until it is let go.
    this.areItemsOutdated = this.editableItem?.getIsDragging() === true;
    if (this.areItemsOutdated) return;
    const render = () => this.renderScheduleItems(store);
    const { y } = this.getScrollable().getPosition();
    // The first ones come while the schedule still begins with the hour that is wanted, unless there was no room for it.
    if (this.haveItemsAppeared || y < this.offsetOf(this.topMinute)) this.keepHoursInPlace(render);
    else render();
  }

  refreshOutdatedItems(): void {
    if (this.areItemsOutdated) this.refreshItems();
  }

  onPainted(): void {
    if (this.isGridOutdated) this.reRender();
    else {
      this.updateWidth();
      this.followTime();
    }
  }

  /** Moves the line of the present moment, each minute. What has ended meanwhile may have another status. */
  private followTime(): void {
    if (!this.isRendered) return;
    const now = new Date(environment.now());
    this.element.dom.style.setProperty("--now", `${this.getPositionByDate(now)}px`);
    for (const { children } of [this.regions.weekRow, this.regions.dayColumns]) {
      for (const [index, day] of this.dayList.entries()) {
        children[index]?.classList.toggle("x-today", areDatesEqual(day, now));
      }
    }
    for (const item of this.items.values()) {
      const record = this.getRecordFromItem(item);
      if (record) this.updateScheduleItemStatusByRecord(item, record);
    }
    this.clock.start(minute);
  }

  setWeekRowHidden(isHidden: boolean): void {
    this.element.toggleCls("x-week-row-hidden", isHidden);
  }

  // Scrolling

  /** In a scale that shows most of the day, the hour that was to be at the top may not have got there. */
  private getMinuteAtTop(scale: ScheduleTimeScale): number {
    const scroller = this.getScrollable();
    const { y } = scroller.getPosition();
    const wanted = Math.min((this.topMinute / scale) * this.rowHeight + 1, scroller.getMaxPosition().y);
    return Math.abs(wanted - y) < 1 ? this.topMinute : ((y - 1) / this.rowHeight) * scale;
  }

  private offsetOf(minutes: number): number {
    return (minutes / this.timeScale) * this.rowHeight + 1;
  }

  /** Puts the time of a date at the top. */
  scrollToDate(date: Date): void {
    const y = this.offsetOf(minutesOf(date));
    if (this.isPainted()) this.getScrollable().scrollTo(undefined, y);
    else this.getScrollable().startAt({ y });
  }

  onScroll(scroller: Scroller, x: number, y: number): void {
    if (this.enableHorizontalScrolling) this.followScrolling();
    this.fire("scrollchange", this, scroller, x, y);
  }

  /** Lets the band above the grid change its height without moving the hours. */
  keepHoursInPlace(change: () => void): void {
    const { bandFrame } = this.regions;
    const before = bandFrame.offsetHeight;
    change();
    const grown = bandFrame.offsetHeight - before;
    if (grown !== 0) this.getScrollable().scrollTo(undefined, this.getScrollable().getPosition().y + grown);
  }

  // Places on the grid

  /** The measures of the grid on the page; none while it can't be seen. */
  getRects(): Rects | null {
    const box = this.regions.dayColumns.firstElementChild?.getClientRects()[0];
    if (!box) return null;
    const { width } = box;
    // Where lines run to the left, so do the days.
    const isReversed = getComputedStyle(this.element.dom).direction === "rtl";
    return {
      top: box.top + window.scrollY,
      left: (isReversed ? box.right : box.left) + window.scrollX,
      columnWidth: isReversed ? -width : width,
      scrollPositionY: this.getScrollable().getPosition().y,
    };
  }

  /** The column under a place on the page. */
  getX(pageX: number, { left, columnWidth }: Rects): number {
    return Math.floor((pageX - left) / columnWidth);
  }

  /** The row; below 0 above the first one. */
  getY(pageY: number, { top }: Rects): number {
    return Math.floor((pageY - top) / this.rowHeight);
  }

  /** In percent. */
  getColumnWidth(): number {
    return 100 / this.dayList.length;
  }

  // Touches

  private itemAt(element: Element): ScheduleItem | undefined {
    return [...this.items.values()].find((item) => item.element.dom === element);
  }

  /** A long press is followed by a tap, which is no wish of its own. */
  private endsLongPress({ target }: Gesture): boolean {
    const isSame = this.pressedElement !== null && this.pressedElement === target;
    this.pressedElement = null;
    return isSame;
  }

  private touchItem(element: Element, tell: (item: ScheduleItem, record: RecordModel) => void): void {
    const item = this.itemAt(element);
    const record = item && this.getRecordFromItem(item);
    if (!item || !record) return;
    this.selectByTap(record);
    if (!record.phantom || this.isFirePhantomItemEvents) tell(item, record);
  }

  onItemLongPress(gesture: Gesture, element: Element): void {
    this.pressedElement = gesture.target;
    gesture.stop();
    this.touchItem(element, (_item, record) => this.fire("itemhold", this, record));
  }

  onItemTap(gesture: Gesture, element: Element): void {
    gesture.stop();
    if (this.endsLongPress(gesture)) return;
    this.touchItem(element, (item, record) => this.fire("itemtap", this, null, item, record, gesture));
  }

  onGridTap(gesture: Gesture): void {
    gesture.stop();
    if (this.endsLongPress(gesture)) return;
    this.deselectItems();
    this.fire("gridareatap", gesture);
  }

  onGridLongPress(gesture: Gesture): void {
    this.pressedElement = gesture.target;
    gesture.stop();
    const rects = this.readOnly ? null : this.getRects();
    const day = rects && this.dayList[this.getX(gesture.pageX, rects)];
    if (!day) return;
    const { start, due } = this.getSlot(day, this.getY(gesture.pageY, rects));
    const [startColumn, dueColumn] = this.getDateColumns();
    this.fire("createrecordwithvalues", this, { [startColumn]: start, [dueColumn]: due });
  }

  onTimeColumnTap(gesture: Gesture): void {
    gesture.stop();
    if (!this.endsLongPress(gesture)) this.deselectItems();
  }

  onTimeColumnLongPress(gesture: Gesture): void {
    this.pressedElement = gesture.target;
    gesture.stop();
    this.showTimeScalePicker();
  }

  showTimeScalePicker(): void {
    this.timeScalePicker ??= TimeScalePicker.create({
      listeners: { scaleselected: (scale: ScheduleTimeScale) => this.onTimeScaleSelected(scale) },
    });
    this.timeScalePicker.showScale(this.timeScale);
  }

  onTimeScaleSelected(scale: ScheduleTimeScale): void {
    if (scale === this.timeScale) this.reRender();
    else this.setConfig({ timeScale: scale });
    this.fire("timescalechange", this, scale);
  }

  // Selection

  override onItemSelect(record: RecordModel): void {
    this.markItem(record);
  }

  markItem(record: RecordModel): void {
    const item = this.getItemByRecord(record);
    if (!item) return;
    item.addCls(this.selectedCls);
    this.setEditableItem(item);
    this.updateScheduleItemTimeElements(item, true);
  }

  override onItemDeselect(record: RecordModel): void {
    const item = this.getItemByRecord(record);
    if (!item) return;
    this.updateScheduleItemTimeElements(item, false);
    item.removeCls(this.selectedCls);
  }

  override deselectAll(isSilent = false): void {
    this.setEditableItem(null);
    super.deselectAll(isSilent);
  }

  deselectItems(): void {
    this.deselectAll();
  }

  /** At most one item can be moved: the given one, unless it is read-only, or none. */
  setEditableItem(item: ScheduleItem | null): void {
    if (item?.readOnly) return;
    const former = this.editableItem === item ? null : this.editableItem;
    const isHeld = former?.getIsDragging() === true;
    former?.setEditable(false);
    item?.setEditable(true);
    this.editableItem = item;
    // It goes back to where its record is.
    if (isHeld) this.refreshItems();
  }

  // Records

  /** A schedule that has a store keeps it until it gets another one. */
  applyStore(given: Store | string | null): Store | undefined {
    if (typeof given === "string") return createByName<Store>(given, { autoDestroy: true });
    return given ?? undefined;
  }

  updateStore(store: Store, old?: Store | null): void {
    this.bindSelectionStore(store);
    old?.un("beforeload", "onStoreBeforeLoad", this);
    store.on("beforeload", "onStoreBeforeLoad", this);
    this.takeOverDates(store);
    this.refreshItems();
    if (old?.autoDestroy) old.destroy();
  }

  /** The columns that hold a record's start and its end. */
  getDateColumns(): readonly [start: string, due: string] {
    const { startDate, dueDate } = this.columnsBindingConfig;
    return [String(startDate), String(dueDate)];
  }

  /** What an item shows of its record. */
  getItemValues(record: RecordModel): ItemValues {
    const read = (binding: Binding) => (typeof binding === "function" ? binding(record) : record.get(binding));
    const { title, startDate, dueDate, status, readOnly } = this.columnsBindingConfig;
    return {
      title: read(title) as string | null,
      startDate: read(startDate),
      dueDate: read(dueDate),
      status: read(status) as ScheduleItemStatus,
      readOnly: this.readOnly || Boolean(read(readOnly)),
    };
  }

  /** Answers false where the same records come again: their items stay as they are. */
  override onSelectionStoreBeforeRefresh(_store?: Store, read: RecordModel[] = [], held: RecordModel[] = []): boolean {
    return (
      read.length !== held.length || read.some((record, index) => !this.isSameItem(record, held[index] as RecordModel))
    );
  }

  override onSelectionStoreRefresh(): void {
    super.onSelectionStoreRefresh();
    if (this.store) this.takeOverDates(this.store);
    this.refreshItems();
  }

  override onSelectionStoreAdd(store: Store, records: readonly RecordModel[]): void {
    super.onSelectionStoreAdd(store, records);
    this.takeOverDates(store);
    this.refreshItems();
  }

  override onSelectionStoreRemove(store: Store, records: readonly RecordModel[]): void {
    super.onSelectionStoreRemove(store, records);
    this.refreshItems();
  }

  override onSelectionStoreClear(): void {
    super.onSelectionStoreClear();
    this.refreshItems();
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    const { store } = this;
    this.clock.cancel();
    this.periodUpdate.cancel();
    this.isRendered = false;
    this.destroyScheduleItems();
    this.dayList = [];
    this.bandScroller?.destroy();
    this.timeScalePicker?.destroy();
    super.destroy();
    if (store?.autoDestroy) store.destroy();
  }
}

/** What a touch on a part of the grid does; on an item before all else. */
const touches = [
  ["longpress", "x-schedule-item", "onItemLongPress"],
  ["tap", "x-schedule-item", "onItemTap"],
  ["longpress", "x-day-grid", "onGridLongPress"],
  ["tap", "x-day-grid", "onGridTap"],
  ["longpress", "x-time-column", "onTimeColumnLongPress"],
  ["tap", "x-time-column", "onTimeColumnTap"],
] as const;

function findRegions(element: HTMLElement): Regions {
  const found = Object.entries(regionClasses).map(([name, cls]) => [name, element.querySelector(`.${cls}`)]);
  return Object.fromEntries(found) as Regions;
}

const isTime = (value: unknown): boolean => isDate(value) && !Number.isNaN(value.getTime());
