import { midnightOf } from "#core/dates/days";
import type { Gesture } from "#screen/gestures";
import { published } from "#toolkit/classes/publish";
import { formatDate } from "#toolkit/text/dates";
import { ScheduleItemDecorator } from "./itemDecorator";
import { endOf, keepLength, minutesOf, moveBySteps, type Span, slotsOf } from "./times";

/** An item in the column of its day: it moves and is stretched by the steps of the time scale, and stays within its day. */
@published("Quovane.controls.ScheduleItemSingleDayDecorator")
export class SingleDayDecorator extends ScheduleItemDecorator {
  /** The row under the finger, and how many rows the drag has moved the item by. */
  private resizedRow = 0;
  private movedRows = 0;

  getMinDate(): Date {
    return midnightOf(this.component.startDate as Date);
  }

  getMaxDate(): Date {
    return endOf(this.component.startDate as Date);
  }

  getDateByYDiff(date: Date, rows: number, rounding?: "floor" | "ceil"): Date {
    return moveBySteps(date, rows, this.schedule.timeScale, rounding);
  }

  // Moving

  override onXChange(x: number, days: number): void {
    const drag = this.component.getDrag();
    if (!drag) return;
    this.moveTo(this.getMoved(drag.from, days, this.movedRows));
    this.schedule.placeInColumn(this.component, x);
  }

  override onYChange(_y: number, rows: number): void {
    const drag = this.component.getDrag();
    if (!drag) return;
    const { start, due } = this.getMoved(drag.from, drag.x - drag.from.x, rows);
    if (start < this.getMinDate() || due > this.getMaxDate()) return;
    this.movedRows = rows;
    this.moveTo({ start, due });
    this.component.updatePosition();
  }

  /** Counted from the dates with which the drag began: what ended at midnight a minute early gets that minute back. */
  private getMoved(from: Span, days: number, rows: number): Span {
    const move = (date: Date) => {
      const moved = this.getDateByXDiff(date, days);
      return rows ? this.getDateByYDiff(moved, rows) : moved;
    };
    return keepLength({ start: move(from.start), due: move(from.due) }, from);
  }

  override updateDateOnDrag(): void {
    const { schedule, component } = this;
    const { x, y } = component.getDrag() as { x: number; y: number };
    const day = schedule.getDayList()[Math.min(Math.max(x, 0), component.getMaxX())] as Date;
    this.moveTo(schedule.getSlot(day, y));
  }

  // Stretching

  override startResize(gesture: Gesture): void {
    super.startResize(gesture);
    this.resizedRow = this.component.getDrag()?.y ?? 0;
  }

  override resizeTop(gesture: Gesture): void {
    const rows = this.getRowsToResize(gesture);
    const from = this.component.getDrag()?.from;
    if (rows === null || !from) return;
    const start = rows ? this.getDateByYDiff(from.start, rows, "floor") : from.start;
    if (start >= from.due || start < this.getMinDate()) return;
    this.resizeTo(gesture, { start, due: from.due });
  }

  override resizeBottom(gesture: Gesture): void {
    const rows = this.getRowsToResize(gesture);
    const from = this.component.getDrag()?.from;
    if (rows === null || !from) return;
    const due = rows ? this.getDateByYDiff(from.due, rows, "ceil") : from.due;
    if (due <= from.start || due > this.getMaxDate()) return;
    this.resizeTo(gesture, { start: from.start, due });
  }

  /** The rows from where the finger began; none while it is still in the row of the last step. */
  private getRowsToResize({ pageY }: Gesture): number | null {
    const row = this.component.getY(pageY);
    return row === this.resizedRow ? null : row - (this.component.getDrag()?.from.y ?? row);
  }

  private resizeTo({ pageY }: Gesture, dates: { start: Date; due: Date }): void {
    this.resizedRow = this.component.getY(pageY);
    this.moveTo(dates);
    this.component.updatePosition();
    this.component.updateScheduleItemTimeElements();
  }

  // Place and look

  /** A drag begins. */
  override fitComponent(): void {
    this.movedRows = 0;
    this.component.setLane(0, 100);
  }

  override updateStartPosition(start: Date): void {
    const { timeScale, rowHeight } = this.schedule;
    this.component.element.dom.style.top = `${Math.floor(minutesOf(start) / timeScale) * rowHeight}px`;
  }

  override updateEndPosition(start: Date | null, due: Date): void {
    if (!start) return;
    const { timeScale, rowHeight } = this.schedule;
    const [first, last] = slotsOf({ start, due }, timeScale);
    const rows = last - first + 1;
    const areTimesShown = rows > 1 && this.getIsVisibleTimeElement(start, due);
    this.component.setRoom(rows * rowHeight, areTimesShown);
  }

  /** The times are written where the grid doesn't tell them. */
  getIsVisibleTimeElement(start: Date, due: Date): boolean {
    const { timeScale } = this.schedule;
    return Boolean(this.component.title) && (minutesOf(start) % timeScale > 0 || minutesOf(due) % timeScale > 0);
  }

  override updateDateTimeTitle(): void {
    const { startDate, dueDate } = this.component;
    const written = `${startDate ? formatDate(startDate, "H:i-") : ""}${dueDate ? formatDate(dueDate, "H:i") : ""}`;
    // The line ends before a time that would be cut, and then has no dash.
    this.component.timeElement.textContent = `\u200b${written.replace("-", "\u200b-")}`;
    this.component.element.dom.setAttribute("time", written);
    this.component.setNames(written);
  }

  override onDateChange(): void {
    this.updateDateTimeTitle();
  }
}
