/*
 * Shows one month as a grid of day buttons and keeps the run of days chosen in it. Setting
 * currentMonth leads through updateCurrentMonth, which fixes the date of the first cell, writes
 * the dates into the cells and marks the period again. Taps and drags turn a cell back into a date
 * and set period, and updatePeriod then changes the marks. Both paths count cells from
 * monthStartDate, so it has to be set before anything is written or marked. The cells are made
 * once and reused, which lets a drag go on while the page turns beneath it.
 */
import { add, areDatesEqual } from "#core/dates/calendar";
import { countDays, midnightOf } from "#core/dates/days";
import { system } from "#core/platform/system";
import { decodeLocalizableString } from "#core/texts/encodedList";
import { enumeration, type OneOf } from "#core/vocabulary/enumeration";
import { ScreenAnimation } from "#screen/animations";
import { Button } from "#screen/button";
import { Component } from "#screen/component";
import { Container } from "#screen/container";
import type { Gesture } from "#screen/gestures";
import { Label } from "#screen/label";
import { node } from "#screen/nodes";
import { Toolbar } from "#screen/toolbar";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { formatDate } from "#toolkit/text/dates";
import { Delay } from "#toolkit/timers";

export const CalendarSelectMode = enumeration(["Quovane.CalendarSelectMode"], { Single: "single", Multi: "multi" });

/**
 * Both days belong to the period, so a single day has the same date twice. getPeriodRange expects
 * from not to be later than to; selectDays swaps the two where needed.
 */
export interface Period {
  from: Date;
  to: Date;
}

/** Places of cells, both ends included. */
interface Range {
  readonly start: number;
  readonly end: number;
}

const daysInWeek = 7;

/**
 * The days of a month, to choose one or a run of them. Raises "dateselected" after a tap on a day. A finger that rests at the
 * edge of the grid turns the page.
 */
@published("Quovane.controls.CalendarComponent", { also: ["Quovane.CalendarComponent"], type: "qvcalendarcomponent" })
export class CalendarComponent extends options(Container, {
  cls: "x-calendar-component",
  selectMode: CalendarSelectMode.Multi as OneOf<typeof CalendarSelectMode>,
  monthFormat: "F Y",
  daySelectedCls: "x-day-selected",
  dayBeyondCls: "x-day-beyond",
  todayCls: "x-today",
  monthPanel: option<Toolbar | null, boolean>(true),
  weekPanel: option<Container | null, boolean>(true),
  daysPanel: option<Component | null, boolean>(true),
  /** The first day of the month shown. */
  currentMonth: null as Date | null,
  period: null as Period | null,
}) {
  /**
   * Six full weeks. Five would not do: a month of 31 days that begins in the last column needs 6 +
   * 31 = 37 cells.
   */
  calendarDaysCount = 42;
  /**
   * How long a finger has to rest on an edge column before the page turns.
   */
  touchEndTimeoutDuration = 1000;
  /** The date of the first cell. */
  monthStartDate: Date | null = null;
  /**
   * A date and not a cell, because the cells get other dates when the page turns during a drag. A
   * run can so reach from one month into another.
   */
  touchStartDate: Date | null = null;
  /** The cell last handled while the finger moves. */
  currentTouchTarget: Element | null = null;
  /**
   * Set by the last move of the finger and read when the delay ends: -1 back, 1 on, 0 for no turn.
   */
  private monthsToTurn = 0;
  private readonly touchEndTimeout = new Delay(() => this.showMonth(this.monthsToTurn));
  private cells: HTMLElement[] = [];

  override initialize(): void {
    super.initialize();
    this.own(() => this.touchEndTimeout.cancel());
    // It may come back on another day.
    this.on("painted", () => this.markToday());
  }

  private get isMulti(): boolean {
    // Whatever is not Single counts as multi.
    return this.selectMode !== CalendarSelectMode.Single;
  }

  // Month bar

  applyMonthPanel(isShown: boolean): Toolbar | null {
    if (isShown !== true) return null;
    // DatePeriodList reads the same list: places 6 and 8 go with its "-31" and "+31", the month
    // before and the month after.
    const names = decodeLocalizableString("Sys.Calendar.Periods") as string[];
    const panel = Toolbar.create({ cls: "x-month-panel", minHeight: "40px", title: "" });
    const buttons = [
      {
        docked: "left",
        iconCls: "x-month-previous",
        accessibleName: names[6] ?? null,
        tap: "onPreviousMonthButtonTap",
      },
      { docked: "right", iconCls: "x-month-next", accessibleName: names[8] ?? null, tap: "onNextMonthButtonTap" },
    ] as const;
    // The tap entry names a method of this class, so it is split off and the button gets only its
    // own settings.
    for (const { tap, ...config } of buttons) {
      const button = panel.add(Button.create(config));
      button.on("tap", (_button: Button, event: Gesture) => this[tap](event));
    }
    return panel;
  }

  updateMonthPanel(panel: Toolbar | null): void {
    if (!panel) return;
    this.add(panel);
    panel.element.on("swipe", "onMonthPanelSwipe", this);
    // A tap on the bar chooses a whole month, which makes no sense where just one day may be
    // chosen.
    if (this.isMulti) panel.element.on("tap", "onMonthPanelTap", this);
  }

  onPreviousMonthButtonTap(event?: Gesture): void {
    // The button lies inside the month bar, whose own tap chooses the whole month. Without the
    // stop, turning the page could choose a month as well. Calls from code may leave the event
    // out.
    event?.stop();
    this.showPreviousMonth();
  }

  onNextMonthButtonTap(event?: Gesture): void {
    event?.stop();
    this.showNextMonth();
  }

  onMonthPanelSwipe({ direction }: Gesture): void {
    if (direction === "right") this.showPreviousMonth();
    if (direction === "left") this.showNextMonth();
  }

  /** Chooses the whole month. */
  onMonthPanelTap(): void {
    const { currentMonth: from } = this;
    // Counts on currentMonth being the first of its month: from 1 March, one month on is 1 April,
    // and one day back is 31 March. No "dateselected" is raised here.
    if (from) this.period = { from, to: midnightOf(add(from, "month", 1), -1) };
  }

  /** The old title slides away first, where that runs smoothly. */
  setMonthTitle(month: Date, old?: Date | null): void {
    const title = this.monthPanel?.title;
    const show = () => title?.setConfig({ text: formatDate(month, this.monthFormat) });
    // The text is replaced at once when there is no earlier month to leave, on Android, or while
    // the title is not painted. Otherwise show runs after the slide, so the old text is still
    // there while it moves out.
    if (!title || !old || system.name === "Android" || !title.isPainted()) return void show();
    const direction = month > old ? "left" : "right";
    ScreenAnimation.create({ type: "slide", direction, out: true, duration: 120 }).run(title.element.dom, show);
  }

  // Days

  applyWeekPanel(isShown: boolean): Container | null {
    if (isShown !== true) return null;
    return Container.create({ cls: "x-week-panel", layout: "hbox", items: this.getWeekItems() });
  }

  getWeekItems(): Component[] {
    const { dayNames = [] } = decodeLocalizableString("Sys.DateFormat.DateNames") as Record<string, string[]>;
    // Just the first seven names are used. They have to begin with Sunday, because
    // updateCurrentMonth starts the grid on the day for which getDay() is 0.
    return dayNames.slice(0, daysInWeek).map((text) => Label.create({ text }));
  }

  updateWeekPanel(panel: Container | null): void {
    if (panel) this.add(panel);
  }

  applyDaysPanel(isShown: boolean): Component | null {
    return isShown === true ? Component.create({ cls: "x-days-panel" }) : null;
  }

  updateDaysPanel(panel: Component | null): void {
    if (!panel) return;
    this.add(panel);
    panel.element.on("tap", "onDaysPanelTap", this);
    // In single mode the drag handlers are left out, so there is neither a run of days nor a page
    // turn at the edge.
    if (!this.isMulti) return;
    panel.addCls("x-days-draggable");
    panel.element.on("dragstart", "onDaysPanelDragStart", this);
    panel.element.on("drag", "onDaysPanelDragDate", this);
    panel.element.on("dragend", "onDaysPanelDragEnd", this);
  }

  /**
   * Gives undefined for no month and for the day already shown, so updateCurrentMonth can count on
   * a real date.
   */
  applyCurrentMonth(month: Date | null, old?: Date | null): Date | undefined {
    return !month || areDatesEqual(month, old) ? undefined : month;
  }

  updateCurrentMonth(month: Date, old?: Date | null): void {
    // Goes back to the Sunday on or before the given day. If the first is a Wednesday, getDay() is
    // 3 and the grid begins three days earlier; if it is a Sunday, it begins on the first itself.
    this.monthStartDate = midnightOf(month, -month.getDay());
    this.setMonthTitle(month, old);
    this.renderCalendar(month);
    // Has to come after renderCalendar, which takes the mark off each cell.
    this.reselectPeriod();
  }

  /** Writes the days of a month into the cells, which are made once. */
  renderCalendar(month: Date): void {
    if (this.cells.length === 0) {
      this.cells = this.getDayItems();
      this.daysPanel?.element.dom.append(...this.cells);
    }
    for (const [index, cell] of this.cells.entries()) {
      const date = midnightOf(this.monthStartDate as Date, index);
      cell.textContent = String(date.getDate());
      // Month (counted from 0), year and the text of the cell together are its date;
      // getDateFromTarget reads them back, so both have to change together.
      cell.setAttribute("month", String(date.getMonth()));
      cell.setAttribute("year", String(date.getFullYear()));
      // The visible number alone doesn't tell the month, least of all for the days beyond it.
      cell.ariaLabel = formatDate(date, `j ${this.monthFormat}`);
      cell.classList.toggle(this.dayBeyondCls, date.getMonth() !== month.getMonth());
      // The cell now stands for another date, so its old mark no longer holds.
      this.markCell(cell, false);
    }
    this.markToday();
  }

  getDayItems(): HTMLElement[] {
    return Array.from({ length: this.calendarDaysCount }, () => {
      const cell = node("button", "x-day");
      // A button without a type would submit a form around it.
      cell.type = "button";
      return cell;
    });
  }

  private markToday(): void {
    const today = new Date(environment.now());
    for (const cell of this.cells) {
      const isToday = areDatesEqual(this.getDateFromTarget(cell), today);
      cell.classList.toggle(this.todayCls, isToday);
      cell.ariaCurrent = isToday ? "date" : null;
    }
  }

  showNextMonth(): void {
    this.showMonth(1);
  }

  showPreviousMonth(): void {
    this.showMonth(-1);
  }

  showMonth(count: number): void {
    // Does nothing before a first month is set. A negative count goes back.
    if (this.currentMonth) this.currentMonth = midnightOf(add(this.currentMonth, "month", count));
  }

  // Period

  /** The same days again are no other period. */
  applyPeriod(period: Period | null, old?: Period | null): Period | null | undefined {
    // With no period on either side this is not the same, so clearing goes through. A missing
    // period becomes null, since undefined stands for no change.
    const isSame = period && old && areDatesEqual(period.from, old.from) && areDatesEqual(period.to, old.to);
    return isSame ? undefined : (period ?? null);
  }

  /** Only the cells whose mark changes are touched. */
  updatePeriod(period: Period | null, old?: Period | null): void {
    // Both ranges are counted on the month now shown. If cells 3 to 10 were marked and 5 to 12 are
    // wanted, 3 and 4 lose the mark, 11 and 12 get it, and 5 to 10 stay as they are. Before a
    // month is set both ranges are null, and reselectPeriod marks the days later.
    const range = this.getPeriodRange(period);
    const before = this.getPeriodRange(old);
    for (const part of this.mergeRanges(before, range)) this.deselectPeriodByRange(part);
    for (const part of this.mergeRanges(range, before)) this.selectPeriodByRange(part);
  }

  /** The cells that a period takes of those shown. */
  getPeriodRange(period?: Period | null): Range | null {
    if (!period || !this.monthStartDate) return null;
    // May be negative. A period of five days that begins three days before the first cell gives
    // start -3 and end -3 + 4 = 1, which is cut to cells 0 to 1.
    const start = countDays(this.monthStartDate, period.from);
    const end = start + countDays(period.from, period.to);
    const last = this.calendarDaysCount - 1;
    if (end < 0 || start > last) return null;
    return { start: Math.max(start, 0), end: Math.min(end, last) };
  }

  /** What a range has beyond another one. */
  mergeRanges(range: Range | null, other: Range | null): Range[] {
    if (!range || !other) return range ? [range] : [];
    // The part before the other range and the part after it. For 3 to 10 against 5 to 7 these are
    // 3 to 4 and 8 to 10. A part that doesn't exist ends before it starts and is filtered out; two
    // equal ranges leave nothing.
    const parts = [
      { start: range.start, end: Math.min(range.end, other.start - 1) },
      { start: Math.max(range.start, other.end + 1), end: range.end },
    ];
    return parts.filter(({ start, end }) => start <= end);
  }

  reselectPeriod(): void {
    const range = this.getPeriodRange(this.period);
    if (range) this.selectPeriodByRange(range);
  }

  selectPeriodByRange(range: Range): void {
    this.updatePeriodByRange(range, true);
  }

  deselectPeriodByRange(range: Range): void {
    this.updatePeriodByRange(range, false);
  }

  updatePeriodByRange({ start, end }: Range, isSelected: boolean): void {
    // The end of a range is included, but slice leaves its own end out.
    for (const cell of this.cells.slice(start, end + 1)) this.markCell(cell, isSelected);
  }

  private markCell(cell: HTMLElement, isSelected: boolean): void {
    cell.classList.toggle(this.daySelectedCls, isSelected);
    cell.ariaPressed = String(isSelected);
  }

  // Touches

  onDaysPanelTap({ target }: Gesture): void {
    if (!this.isDayItem(target)) return;
    this.selectDays(this.getDateFromTarget(target));
    // Raised even if the same day is tapped again and the period stays as it is.
    this.fire("dateselected");
  }

  private selectDays(from: Date, to = from): void {
    // A finger may move backwards from where it began, so the earlier date is put first.
    this.period = from <= to ? { from, to } : { from: to, to: from };
  }

  onDaysPanelDragStart({ target }: Gesture): void {
    // Cleared before the check, so a drag that begins outside the cells chooses no days with the
    // start of an earlier one.
    this.currentTouchTarget = null;
    this.touchStartDate = null;
    if (!this.isDayItem(target)) return;
    this.currentTouchTarget = target;
    this.touchStartDate = this.getDateFromTarget(target);
    this.selectDays(this.touchStartDate);
  }

  onDaysPanelDragDate({ touched }: Gesture): void {
    // Each move stops the delay and may start it anew below, so the page turns only under a finger
    // that rests.
    this.touchEndTimeout.cancel();
    if (!this.isDayItem(touched)) return;
    this.monthsToTurn = this.getDateSidePosition(touched);
    if (this.monthsToTurn !== 0) this.touchEndTimeout.start(this.touchEndTimeoutDuration);
    // Comes after the delay is handled: small moves within one cell still count for the page turn,
    // but don't set the period again.
    if (!this.touchStartDate || touched === this.currentTouchTarget) return;
    this.currentTouchTarget = touched;
    this.selectDays(this.touchStartDate, this.getDateFromTarget(touched));
  }

  /** -1 for a cell of the first column, 1 for one of the last. */
  getDateSidePosition(cell: Element): number {
    // Cell 14 gives 14 % 7 = 0, the first column, and cell 20 gives 6, the last. Callers check
    // with isDayItem first.
    const column = this.cells.indexOf(cell as HTMLElement) % daysInWeek;
    return column === 0 ? -1 : column === daysInWeek - 1 ? 1 : 0;
  }

  onDaysPanelDragEnd(): void {
    // Without this the page could still turn after the finger is lifted. The chosen run stays in
    // period; a drag raises no "dateselected".
    this.touchEndTimeout.cancel();
    this.currentTouchTarget = null;
  }

  isDayItem(target: unknown): target is HTMLElement {
    return this.cells.includes(target as HTMLElement);
  }

  getDateFromTarget(cell: Element): Date {
    const [year, month] = ["year", "month"].map((name) => Number(cell.getAttribute(name)));
    return new Date(year as number, month as number, Number(cell.textContent));
  }
}
