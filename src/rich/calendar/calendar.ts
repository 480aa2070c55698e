/*
 * Shows a period as one or two tappable dates and lets the user change it by a calendar picker, a
 * list of named periods or buttons that move it. The dates are held by a `DatePeriod`, whose
 * "change" event rewrites the text. Both pickers are made when first needed, and what was picked
 * in them is taken only when they hide. Changes by the user end in "periodchanged", while the
 * plain setters don't raise it here.
 */
import { SelectPicker } from "#controls/sheets/selectPicker";
import { add } from "#core/dates/calendar";
import { DatePeriod } from "#core/dates/datePeriod";
import type { DatePeriodCode } from "#core/dates/datePeriods";
import { getDateFormat } from "#core/dates/formats";
import { text } from "#core/texts/texts";
import { AnalyticsManagerEventNames } from "#core/vocabulary/enums";
import { Analytics } from "#device/facades/analytics";
import { Button } from "#screen/button";
import { Container } from "#screen/container";
import type { Gesture } from "#screen/gestures";
import { type Made, makeGiven, type Setting } from "#screen/make";
import { nodeFromMarkup } from "#screen/nodes";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { RecordModel } from "#toolkit/records/record";
import { formatDate } from "#toolkit/text/dates";
import { formatText } from "#toolkit/text/format";
import { encodeText } from "#toolkit/text/html";
import { Delay } from "#toolkit/timers";
import type { Period } from "./calendarComponent";
import { CalendarPicker } from "./calendarPicker";
import type { DatePeriodList } from "./datePeriodList";

type MaybeDate = Date | null;

/**
 * Not readonly, because `validateFn` returns nothing and corrects the dates in place.
 */
interface Dates {
  startDate: MaybeDate;
  dueDate: MaybeDate;
}

/**
 * A period in one line: its start and its end, each to be tapped and changed, and a button for named periods. Raises
 * "periodchanged" (start, due, field) after each change of the user's.
 */
@published("Quovane.controls.Calendar", { also: ["Quovane.Calendar"], type: "qvcalendar" })
export class Calendar extends options(Container, {
  cls: "x-calendar",
  layout: "hbox",
  pressingCls: "x-pressing",
  /** Else the user's own. */
  dateFormat: null as string | null,
  periodColumn: option<Container | null, Setting<Container>>(true),
  periodButton: option<Button | null, Setting<Button>>(true),
  nextButton: option<Button | null, Setting<Button>>(false),
  previousButton: option<Button | null, Setting<Button>>(false),
  /** Shows the start alone. */
  displaySingleDate: false,
  calendarPickerConfig: null as Made<CalendarPicker> | null,
  /** May change the dates picked before they are taken. */
  validateFn: null as ((dates: Dates) => void) | null,
  /** Where the dates go by the buttons before and after them. */
  scrollingDatesFn: null as ((start: MaybeDate, due: MaybeDate, isForward: boolean) => Dates) | null,
  startDate: null as MaybeDate,
  dueDate: null as MaybeDate,
  period: null as DatePeriodCode | null,
}) {
  /** The markup of the two dates. */
  declare leftDateTpl: string;
  declare rightDateTpl: string;
  /**
   * Reached through `getDatePeriod`, which makes a new one after `changePeriod` has dropped it; a
   * reference kept elsewhere can therefore be out of date.
   */
  private datePeriod: DatePeriod | null = null;
  private calendarPicker: CalendarPicker | null = null;
  private periodPicker: SelectPicker | null = null;
  /** Which of the dates the calendar picker changes. */
  isActiveStartDate = true;
  /** Whether the picker's period is to be taken as it closes. */
  shouldSavePeriodOnHide = false;
  /**
   * Null here means that the user cleared the dates, not that nothing was saved;
   * `shouldSavePeriodOnHide` tells the two apart.
   */
  private savedPeriod: Period | null = null;
  private readonly release = new Delay(() => this.removeCls(this.pressingCls));

  override initialize(): void {
    super.initialize();
    this.element.on("touchstart", () => {
      // A removal still pending from the last touch would otherwise take the class away in the
      // middle of this one.
      this.release.cancel();
      this.addCls(this.pressingCls);
    });
    // The class stays a little longer than the touch, so that even a short tap can be seen.
    this.element.on("touchend", () => this.release.start(300));
    this.own(() => this.release.cancel());
    // The days of a named period go on with the calendar.
    this.on("painted", () => this.getDatePeriod().getDate());
  }

  // Dates

  getDatePeriod(): DatePeriod {
    if (!this.datePeriod) {
      this.datePeriod = DatePeriod.create();
      // Attached to each new `DatePeriod`, so the text also follows changes made through the
      // setters.
      this.datePeriod.on("change", () => this.updatePeriodHtml());
    }
    return this.datePeriod;
  }

  getStartDate(): MaybeDate {
    return this.getDatePeriod().getDate().start;
  }

  setStartDate(start: MaybeDate): this {
    this.getDatePeriod().setDate({ start });
    return this;
  }

  getDueDate(): MaybeDate {
    return this.getDatePeriod().getDate().due;
  }

  setDueDate(due: MaybeDate): this {
    this.getDatePeriod().setDate({ due });
    return this;
  }

  getPeriod(): DatePeriodCode | null {
    return this.getDatePeriod().getPeriod();
  }

  setPeriod(period: DatePeriodCode | null): this {
    this.getDatePeriod().setPeriod(period);
    return this;
  }

  /**
   * For changes made by code: it raises no "periodchanged", which `changePeriod` adds for those
   * made by the user.
   */
  setDatePeriod(start: MaybeDate, due: MaybeDate, preventEvent = false): void {
    this.getDatePeriod().setDate({ start, due }, preventEvent);
  }

  /**
   * Where the calendar picker and the scroll buttons meet. Listeners are told last, when both the
   * held dates and the text are already new.
   */
  private changePeriod(start: MaybeDate, due: MaybeDate): void {
    // A period that was reset is gone: no list is to be narrowed by it any more.
    if (!start && !due) this.datePeriod = null;
    // After a reset this goes to a fresh `DatePeriod`, made by the getter.
    this.setDatePeriod(start, due);
    this.updatePeriodHtml();
    this.fire("periodchanged", start, due, this);
  }

  // Text

  getDateFormat(): string {
    // The fallback is the imported function of the same name, not this method, so there is no
    // recursion.
    return (this.readOption("dateFormat") as string | null) ?? getDateFormat();
  }

  updateDateFormat(_format: string | null, old?: string | null): void {
    if (old) this.updatePeriodHtml();
  }

  updateDisplaySingleDate(isSingle: boolean): void {
    this.element.toggleCls("x-single-date", isSingle);
    this.updatePeriodHtml();
  }

  /** Writes the dates: those given, or those held. Without a start there is its place to tap. */
  updatePeriodHtml(start = this.getStartDate(), due = this.getDueDate()): void {
    // A due date without a start still shows: the title stands in the start's place, followed by
    // the dash and the due date. With `displaySingleDate` the due date is left out of the text but
    // stays held.
    const shown = [this.makeDate(this.leftDateTpl, start)];
    if (due && !this.displaySingleDate) shown.push(" - ", this.makeDate(this.rightDateTpl, due));
    this.periodColumn?.innerElement.dom.replaceChildren(...shown);
  }

  private makeDate(template: string, date: MaybeDate): Node | string {
    const shown = date ? formatDate(date, this.getDateFormat()) : text("Sys.Calendar.PeriodTitle");
    // The text goes into markup, so it is encoded first; a "<" in a date format or a translation
    // would otherwise be read as a tag.
    return nodeFromMarkup(formatText(template, encodeText(shown)));
  }

  applyPeriodColumn(setting: Setting<Container>): Container | null {
    // The caller's config is spread over the defaults, so a `cls` of its own replaces this one.
    // The buttons below are made by the same rule.
    return makeGiven<Container>(setting, Container, (config) => ({ cls: "x-calendar-period-field", ...config }));
  }

  updatePeriodColumn(column: Container | null, old?: Container | null): void {
    if (old) this.remove(old);
    if (!column) return;
    this.insert(0, column);
    // Listens on the column rather than on the dates, whose nodes are replaced at each update.
    // `closest` also finds the date when something inside it was hit, and a tap beside the dates
    // does nothing.
    column.element.on("tap", ({ target }: Gesture) => {
      const date = (target as Element).closest(".x-left-date, .x-right-date");
      if (date) this.onDateTap(date.matches(".x-left-date"));
    });
  }

  // Named periods

  applyPeriodButton(setting: Setting<Button>): Button | null {
    const defaults = {
      docked: "left" as const,
      cls: "x-calendar-period-button",
      iconCls: "x-calendar-period-icon",
      accessibleName: text("Sys.Calendar.PeriodTitle"),
    };
    return makeGiven<Button>(setting, Button, (config) => ({ ...defaults, ...config }));
  }

  updatePeriodButton(button: Button | null, old?: Button | null): void {
    if (old) this.remove(old);
    if (button) this.add(button).on("tap", () => this.onPeriodButtonTap());
  }

  onPeriodButtonTap(): void {
    trackTap("calendar-choose-period-button");
    this.showPeriodPicker();
  }

  showPeriodPicker(): void {
    this.getPeriodPicker().show();
    this.addCls("x-period-picker-showed");
  }

  getPeriodPicker(): SelectPicker {
    if (!this.periodPicker) {
      // `deselectOnHide` is off because `onPeriodPickerHide` reads the selection once the picker
      // has hidden, and clears it itself.
      this.periodPicker = SelectPicker.create({
        component: { xtype: "qvdateperiodlist" },
        toolbar: { clearButton: false },
        deselectOnHide: false,
        title: text("Sys.Calendar.PeriodTitle"),
        cls: "x-calendar-period-picker",
      });
      this.periodPicker.on("hide", "onPeriodPickerHide", this);
    }
    return this.periodPicker;
  }

  onPeriodPickerHide(): void {
    this.removeCls("x-period-picker-showed");
    const list = this.getPeriodPicker().component as DatePeriodList;
    const [chosen] = list.getSelection() as RecordModel[];
    // Closed without a choice, so the dates stay and no event is raised.
    if (!chosen) return;
    const itemId = chosen.get("value") as DatePeriodCode;
    this.setPeriod(itemId);
    // The dates are read back after `setPeriod`, so listeners get those that the named period
    // stands for.
    this.fire("periodchanged", this.getStartDate(), this.getDueDate(), this);
    // Were the choice left selected, closing the list next time without a tap would apply it
    // again.
    list.deselectAll();
    trackTap("calendar-choose-period-button", { itemId });
  }

  // Single dates

  onDateTap(isStart: boolean): void {
    trackTap(isStart ? "calendar-left-period-date" : "calendar-right-period-date");
    // Set before the rest, as the highlighted side depends on it, and later so does the date that
    // the picked day replaces.
    this.isActiveStartDate = isStart;
    this.addCls(this.activeDateCls);
    this.showCalendarPicker(isStart ? this.getStartDate() : this.getDueDate());
  }

  /**
   * Worked out anew at each use, so `isActiveStartDate` must not change while the picker is open,
   * or the class added by the tap wouldn't be the one removed.
   */
  private get activeDateCls(): string {
    return this.isActiveStartDate ? "x-left-date-active" : "x-right-date-active";
  }

  showCalendarPicker(date: MaybeDate): void {
    const picker = this.getCalendarPicker();
    // The tapped date is given as both ends, so the picker starts from one day and not from the
    // whole period.
    picker.setDatePeriod(date, date);
    picker.show();
  }

  getCalendarPicker(): CalendarPicker {
    if (!this.calendarPicker) {
      const accessibleName = text("Sys.Calendar.PeriodTitle");
      // `calendarPickerConfig` is read only here; changing it once the picker exists has no effect
      // on that picker.
      this.calendarPicker = CalendarPicker.create({ accessibleName, ...this.calendarPickerConfig });
      // Only noted for now: `onCalendarPickerHide` applies it, so "periodsaved" has to come before
      // "hide".
      this.calendarPicker.on("periodsaved", (period: Period | null) => {
        this.savedPeriod = period;
        this.shouldSavePeriodOnHide = true;
      });
      this.calendarPicker.on("hide", "onCalendarPickerHide", this);
    }
    return this.calendarPicker;
  }

  onCalendarPickerHide(): void {
    this.removeCls(this.activeDateCls);
    // Hidden without saving, which leaves the dates as they were.
    if (!this.shouldSavePeriodOnHide) return;
    // Reset before the dates are applied, so that a later hide without saving doesn't take the old
    // period again.
    this.shouldSavePeriodOnHide = false;
    const dates = this.getPickedDates(this.savedPeriod);
    this.validateFn?.(dates);
    this.changePeriod(dates.startDate, dates.dueDate);
  }

  /** The date picked takes the other one along where that would lie on the wrong side. */
  private getPickedDates(period: Period | null): Dates {
    // With the 10th to the 12th held, picking the 15th as start gives the 15th to the 15th, and
    // picking the 8th as due date gives the 8th to the 8th. A missing due date is filled with the
    // picked start, but a missing start stays null when a due date is picked.
    const [start, due] = [this.getStartDate(), this.getDueDate()];
    if (!period) return { startDate: null, dueDate: null };
    const { from, to } = period;
    if (this.isActiveStartDate) return { startDate: from, dueDate: !due || due < from ? from : due };
    return { startDate: start && start > to ? to : start, dueDate: to };
  }

  // Moving on

  applyNextButton(setting: Setting<Button>): Button | null {
    return this.makeScrollButton(setting, "next", text("Sys.Calendar.NextButton.Caption"), "right");
  }

  applyPreviousButton(setting: Setting<Button>): Button | null {
    return this.makeScrollButton(setting, "previous", text("Sys.Calendar.PreviousButton.Caption"), "left");
  }

  private makeScrollButton(
    setting: Setting<Button>,
    way: "next" | "previous",
    accessibleName: string,
    docked: "left" | "right",
  ): Button | null {
    const own = { docked, cls: `x-calendar-${way}-button`, iconCls: `x-calendar-${way}-icon`, accessibleName };
    return makeGiven<Button>(setting, Button, (config) => ({ ...own, ...config }));
  }

  updateNextButton(button: Button | null, old?: Button | null): void {
    this.replaceScrollButton(true, button, old);
  }

  updatePreviousButton(button: Button | null, old?: Button | null): void {
    this.replaceScrollButton(false, button, old);
  }

  private replaceScrollButton(isForward: boolean, button: Button | null, old?: Button | null): void {
    // Scroll buttons sit in the period column, not in the calendar itself, so without a column at
    // this moment none is added.
    if (old) this.periodColumn?.remove(old);
    if (button) this.periodColumn?.add(button).on("tap", () => this.scrollDatePeriod(isForward));
  }

  getScrollingDatesFn(): NonNullable<Calendar["scrollingDatesFn"]> {
    // Both are returned unbound, which is why `scrollDatePeriod` passes `this` by `call`.
    return (this.readOption("scrollingDatesFn") as Calendar["scrollingDatesFn"]) ?? this.getDefaultScrollingDates;
  }

  /** A day on or back; a date that isn't set stays so. */
  getDefaultScrollingDates(start: MaybeDate, due: MaybeDate, isForward: boolean): Dates {
    // The 10th to the 12th becomes the 11th to the 13th going forward, so the length is kept.
    // `add` is the imported date function, not the container's method.
    const move = (date: MaybeDate) => date && add(date, "day", isForward ? 1 : -1);
    return { startDate: move(start), dueDate: move(due) };
  }

  scrollDatePeriod(isForward: boolean): void {
    const scroll = this.getScrollingDatesFn();
    const { startDate, dueDate } = scroll.call(this, this.getStartDate(), this.getDueDate(), isForward);
    // The moved dates are taken as they come; `validateFn` is asked only about dates from the
    // calendar picker.
    this.changePeriod(startDate, dueDate);
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    super.destroy();
    // The pickers are held in fields and were not added as items here, so they are ended by hand.
    // The fields are read instead of the getters, which would make a picker just to destroy it.
    this.calendarPicker?.destroy();
    this.periodPicker?.destroy();
  }
}

// The class only declares these two, so no instance field hides the prototype's values. `{0}`
// takes the encoded date, and the class names must match those that the column's tap handler and
// `onDateTap` go by.
Object.assign(Calendar.prototype, {
  leftDateTpl: '<button type="button" class="x-left-date">{0}</button>',
  rightDateTpl: '<button type="button" class="x-right-date">{0}</button>',
});

/**
 * Opening the list of periods and choosing from it are reported under the same control name; only
 * the choice carries an `itemId`.
 */
function trackTap(control: string, properties: object = {}): void {
  Analytics.trackEvent({ eventName: AnalyticsManagerEventNames.Tap, properties: { control, ...properties } });
}
