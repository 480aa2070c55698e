import { areDatesEqual } from "#core/dates/calendar";
import type { Scroller } from "#screen/scroller";
import { Base } from "#toolkit/classes/base";
import type { Schedule, SchedulePeriod } from "./schedule";

export const timeColumnWidth = 35;
const snapTime = 200;
/** The period follows when the days have come to rest. */
const periodDelay = 300;
/** Whoever moves the days by more than this share of one goes on to the next. */
const turningShare = 0.1;

/** Which day's edge the content rests at that was moved from one place to another. */
export function findRestingDay(from: number, to: number, dayWidth: number): number {
  const margin = dayWidth * turningShare;
  const index = to < from ? Math.floor((to + margin) / dayWidth) : Math.ceil((to - margin) / dayWidth);
  return Math.max(0, index);
}

/** Days that scroll sideways under the finger and come to rest at a whole one. */
export class DayScrolling extends Base {
  /** Makes as many days fit the screen as the period has. */
  updateWidth(this: Schedule): void {
    const width = this.element.getWidth();
    // Out of sight there is nothing to measure; coming into sight brings another call.
    if (!this.enableHorizontalScrolling || !this.period || width === 0) return;
    // What the user has scrolled to just now is what the new width is for.
    if (this.periodUpdate.isPending) this.updatePeriodOnScrollEnd();
    const dayWidth = (width - timeColumnWidth) / this.getVisibleDaysCount();
    const whole = `${dayWidth * this.getDayList().length}px`;
    this.regions.dayGrid.style.width = whole;
    this.regions.header.style.width = whole;
    this.getScrollable().scrollTo(this.getLeftPreRenderedDaysCount() * dayWidth, undefined);
    this.followScrolling();
  }

  /** The width of a day as it is laid out. */
  getItemWidth(this: Schedule): number {
    return Number.parseFloat(this.regions.dayGrid.style.width) / this.getDayList().length;
  }

  getLeftPreRenderedDaysCount(this: Schedule): number {
    return this.getDaysFromFirst(this.getMinDate());
  }

  /** The titles of the days go sideways with the days, and stay when the hours move. */
  followScrolling(this: Schedule): void {
    const { x } = this.getScrollable().getPosition();
    this.regions.header.style.transform = this.enableHorizontalScrolling ? `translateX(${-x}px)` : "";
  }

  /** Keys and screen readers don't get to the days beside the period, which a finger may bring into view. */
  updateReach(this: Schedule, isMoving = false): void {
    if (!this.enableHorizontalScrolling || !this.period) return;
    const first = this.getLeftPreRenderedDaysCount();
    const end = first + this.getVisibleDaysCount();
    for (const { children } of [this.regions.weekRow, this.regions.dayColumns]) {
      for (const [index, day] of [...children].entries())
        (day as HTMLElement).inert = !isMoving && (index < first || index >= end);
    }
  }

  /** The finger takes the days again, perhaps on their way to where they would have come to rest. */
  onScrollDragStart(this: Schedule): void {
    this.periodUpdate.cancel();
    this.restingDay = null;
    this.updateReach(true);
  }

  /** It may have moved nothing. */
  onScrollDragEnd(this: Schedule): void {
    if (this.enableHorizontalScrolling) this.periodUpdate.start(periodDelay);
  }

  /** Whatever moved them, days that stand between two places go to the nearer one. */
  onScrollEnd(this: Schedule, scroller: Scroller): void {
    if (!this.enableHorizontalScrolling || !this.period) return;
    this.restingDay = this.getStartDayIndexByScrollPosition();
    const place = this.restingDay * this.getItemWidth();
    const isThere = Math.abs(place - scroller.getPosition().x) < 1;
    if (isThere && this.periodUpdate.isPending) return;
    this.periodUpdate.start(periodDelay);
    if (!isThere) scroller.scrollTo(place, undefined, { duration: snapTime });
  }

  /** The first of the days that can be seen, or will be when they have come to rest. */
  getStartDayIndexByScrollPosition(this: Schedule): number {
    if (this.restingDay !== null) return this.restingDay;
    const scroller = this.getScrollable();
    return findRestingDay(scroller.dragStartPosition.x, scroller.getPosition().x, this.getItemWidth());
  }

  /** The days that can be seen. */
  getPeriodByScrollPosition(this: Schedule): SchedulePeriod {
    const days = this.getDayList();
    const count = this.getVisibleDaysCount();
    const index = Math.min(this.getStartDayIndexByScrollPosition(), days.length - count);
    return { start: days[index] as Date, due: days[index + count - 1] as Date };
  }

  /** The days on which the scrolling has come to rest become the period, unless a listener forbids it. */
  updatePeriodOnScrollEnd(this: Schedule): void {
    this.periodUpdate.cancel();
    this.followScrolledDays();
    this.updateReach();
  }

  private followScrolledDays(this: Schedule): void {
    const { period } = this;
    if (!period) return;
    const { start, due } = this.getPeriodByScrollPosition();
    this.restingDay = null;
    if (areDatesEqual(start, period.start) && areDatesEqual(due, period.due)) return;
    const isAtEnd = areDatesEqual(start, this.getFirstDate()) || areDatesEqual(due, this.getLastDate());
    this.keepHoursInPlace(() => {
      const isKept = !this.fire("visibleperiodchanged", this, start, due, isAtEnd);
      // A listener may have given a period of its own.
      if (isKept || this.period !== period) return;
      this.keepPeriod({ start, due });
      this.setMultiDayScheduleItemsPosition(this.getScheduleItemsDayMask().multi);
    });
  }
}
