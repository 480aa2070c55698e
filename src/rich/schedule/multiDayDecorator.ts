/*
 * Turns sideways movement of an item into changes of whole days, and draws the item as a share of
 * the width of all drawn days. A stretch begins with startResize, which notes the column that
 * resizeTop and resizeBottom count from; both work from the dates held in the drag and pass
 * accepted ones to resizeTo. The drawing methods cut the item to the schedule's period, and the
 * title names the ends that were cut.
 */
import { midnightOf } from "#core/dates/days";
import { getDateTimeFormat } from "#core/dates/formats";
import type { Gesture } from "#screen/gestures";
import { node } from "#screen/nodes";
import { published } from "#toolkit/classes/publish";
import { formatDate } from "#toolkit/text/dates";
import { ScheduleItemDecorator } from "./itemDecorator";
import { endOf, lastDayOf, takesWholeDays } from "./times";

/** An item in the band above the days: it moves and is stretched by whole days. */
@published("Quovane.controls.ScheduleItemMultiDayDecorator")
export class MultiDayDecorator extends ScheduleItemDecorator {
  /**
   * The column last accepted, so that further movement within it changes nothing.
   */
  private resizedColumn = 0;
  /**
   * Where the stretch began. Steps are counted from here and added to the drag's first dates, so
   * they don't add up twice.
   */
  private fromColumn = 0;
  /** Says on which day the item ends, where that can't be seen. */
  private rightElement: HTMLElement | null = null;

  /**
   * The limits are those of the period, not of the drawn days, which may reach further on both
   * sides.
   */
  getMinDate(): Date {
    return this.schedule.getMinDate();
  }

  getMaxDate(): Date {
    return this.schedule.getMaxDate();
  }

  // Moving

  /** What takes whole days begins with its new day, whenever clocks let that begin. */
  override getDateByXDiff(date: Date, days: number): Date {
    // Compares the Date object itself, not its time: only the very start held by the drag goes to
    // midnight.
    const { from } = this.component.getDrag() ?? {};
    return from?.start === date && takesWholeDays(from) ? midnightOf(date, days) : super.getDateByXDiff(date, days);
  }

  override onXChange(x: number, days: number): void {
    super.onXChange(x, days);
    this.component.updatePosition();
  }

  override updateDateOnDrag(): void {
    // The item then fills just the day it starts on; its former length isn't kept.
    const day = this.component.startDate as Date;
    this.moveTo({ start: midnightOf(day), due: endOf(day) });
  }

  // Stretching

  override startResize(gesture: Gesture): void {
    super.startResize(gesture);
    if (!this.component.getDrag()) return;
    // The place before the movement so far, as the finger may already have moved.
    this.resizedColumn = this.getColumn(gesture.pageX - gesture.deltaX);
    this.fromColumn = this.resizedColumn;
  }

  /** An end of the item lies on the line between two days: the nearer one is meant. */
  private getColumn(pageX: number): number {
    // With columns 100 wide from 0, 260 becomes 310 and gives column 3, while 240 becomes 290 and
    // gives 2.
    return this.component.getX(pageX + (this.component.scheduleRects?.columnWidth ?? 0) / 2);
  }

  override resizeTop(gesture: Gesture): void {
    const column = this.getColumn(gesture.pageX);
    const from = this.component.getDrag()?.from;
    if (!from || column === this.resizedColumn) return;
    const start = this.getDateByXDiff(from.start, column - this.fromColumn);
    // A refused step leaves resizedColumn alone, so the item keeps its last accepted dates.
    if (start >= from.due || start < this.getMinDate()) return;
    this.resizeTo(column, { start, due: from.due });
  }

  override resizeBottom(gesture: Gesture): void {
    const column = this.getColumn(gesture.pageX);
    const from = this.component.getDrag()?.from;
    if (!from || column === this.resizedColumn) return;
    const due = this.getDateByXDiff(from.due, column - this.fromColumn);
    // The last day covered is what must lie within the period, not the due date itself.
    if (due <= from.start || lastDayOf({ start: from.start, due }) > this.getMaxDate()) return;
    this.resizeTo(column, { start: from.start, due });
  }

  private resizeTo(column: number, dates: { start: Date; due: Date }): void {
    this.resizedColumn = column;
    this.moveTo(dates);
    this.component.updatePosition();
  }

  // Place and look

  override fitComponent(): void {
    Object.assign(this.component.element.dom.style, { height: "100%", top: "0" });
  }

  override unfitComponent(): void {
    this.setDefaultHeight();
  }

  setDefaultHeight(): void {
    this.component.element.dom.style.height = `${this.schedule.rowHeight}px`;
  }

  override updateStartPosition(start: Date, due?: Date | null): void {
    const { schedule } = this;
    const first = this.getMinDate();
    const isCut = start < first && due && due > first;
    // Counted from the first drawn day: with 7 days drawn before a period of 7 and 7 after it, a
    // cut item begins at 700 / 21, about 33.3%.
    const days = schedule.getDaysFromFirst(isCut ? first : start);
    const left = (Math.max(0, days) * 100) / schedule.getDayList().length;
    this.component.element.dom.style.insetInlineStart = `${left}%`;
  }

  override updateEndPosition(start: Date | null, due: Date): void {
    if (!start) return;
    const { schedule } = this;
    const [first, last] = [this.getMinDate(), this.getMaxDate()];
    // An item wholly outside the period isn't cut, so it keeps its place among the extra days.
    const from = start < first && due >= first ? first : start;
    const end = lastDayOf({ start, due });
    const to = end > last && start <= last ? last : end;
    // Both end days count: places 7 to 9 make 3 days, or 300 / 21, about 14.3%.
    const days = Math.max(1, schedule.getDaysFromFirst(to) - schedule.getDaysFromFirst(from) + 1);
    this.component.element.dom.style.width = `${(days * 100) / schedule.getDayList().length}%`;
  }

  /** Where the period cuts the item, its real first and last day are written. */
  override updateDateTimeTitle(): void {
    const { startDate: start, dueDate: due } = this.component;
    const [first, last] = [this.getMinDate(), this.getMaxDate()];
    const isStartCut = start !== null && due !== null && start < first && due >= first;
    const end = start && due && lastDayOf({ start, due });
    const isEndCut = start !== null && end !== null && end > last && start <= last;
    const { timeElement, bodyElement } = this.component;
    // Made on the first call and then reused; later calls change only its text and visibility.
    if (!this.rightElement) {
      this.rightElement = node("span", "x-schedule-item-datetime x-datetime-right");
      bodyElement.append(" ", this.rightElement);
    }
    const [left, right] = [isStartCut ? formatDate(start, "d, D") : "", isEndCut ? formatDate(end, "d, D") : ""];
    timeElement.textContent = left;
    timeElement.hidden = !isStartCut;
    this.rightElement.textContent = right;
    this.rightElement.hidden = !isEndCut;
    const dates = [start, due].map((date) => (date ? formatDate(date, getDateTimeFormat()) : ""));
    this.component.setNames(left, right, dates.join(" - "));
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    super.destroy();
    this.rightElement?.remove();
  }
}
