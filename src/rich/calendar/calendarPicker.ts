/*
 * Puts the month calendar into a sheet and reports the chosen period when the user is done.
 * setDatePeriod fills the calendar beforehand; the choose button, or in single mode the tap on a
 * day itself, goes through doChangeDate, which raises the event and then hides the sheet. The
 * calendar holds the only copy of the period, and savePeriod reads it from there.
 */
import { Picker, type ToolbarSetting } from "#controls/sheets/picker";
import type { PickerToolbar } from "#controls/sheets/pickerToolbar";
import type { Component } from "#screen/component";
import type { Item } from "#screen/containers/itemContainer";
import type { Sheet } from "#screen/sheet";
import type { ConfigOf } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { type CalendarComponent, CalendarSelectMode } from "./calendarComponent";

/** A sheet with a month's days. Raises "periodsaved" with the period chosen, or with none after a reset. */
@published("Quovane.controls.CalendarPicker", { also: ["Quovane.CalendarPicker"] })
export class CalendarPicker extends options(Picker, {
  component: option<Component | null, Item | null>({ xtype: "qvcalendarcomponent" }),
  centered: true,
  bottom: null,
  docked: "bottom",
  toolbar: option<PickerToolbar | null, ToolbarSetting>({ chooseButton: true }),
  tabletConfig: { bottom: null, centered: true } as ConfigOf<Sheet> | null,
}) {
  override initialize(): void {
    super.initialize();
    this.addCls("x-calendar-picker");
  }

  private get calendar(): CalendarComponent {
    return this.component as CalendarComponent;
  }

  override updateComponent(component: Component | null, old?: Component | null): void {
    super.updateComponent(component, old);
    // In multi mode a tap may be just the start of a choice, so the sheet stays open until the
    // button is tapped.
    component?.on("dateselected", () => {
      if (this.calendar.selectMode === CalendarSelectMode.Single) this.doChangeDate();
    });
  }

  /** Shows the month of the later date, or the present one; without both dates the period stays. */
  setDatePeriod(from: Date | null, to: Date | null): void {
    const shown = to ?? new Date(environment.now());
    // The first of the month, because the calendar reckons the grid and the whole month from that
    // day.
    this.calendar.currentMonth = new Date(shown.getFullYear(), shown.getMonth(), 1);
    // Copies, so the calendar does not share its Date objects with the caller.
    if (from && to) this.calendar.period = { from: new Date(from), to: new Date(to) };
  }

  savePeriod(): void {
    this.fire("periodsaved", this.calendar.period);
  }

  doChangeDate(): void {
    this.savePeriod();
    this.hide();
  }

  override onChooseButtonTap(): void {
    this.doChangeDate();
  }

  override onClearButtonTap(): void {
    // Cleared before savePeriod, which sends what the calendar holds at that moment.
    this.calendar.period = null;
    this.savePeriod();
    super.onClearButtonTap();
  }
}
