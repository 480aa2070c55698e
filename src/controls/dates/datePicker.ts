import { areDatesEqual, daysInMonth } from "#core/dates/calendar";
import { getMonthNames } from "#core/texts/encodedList";
import { text } from "#core/texts/texts";
import { Container } from "#screen/container";
import type { ConfigOf } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { isDate, isPlainObject } from "#toolkit/objects";
import { Picker, type ToolbarSetting } from "../sheets/picker";
import type { PickerToolbar } from "../sheets/pickerToolbar";
import { Wheel, type WheelItem } from "./wheel";

/** The parts of a date and a time, each with a wheel of its own; months count from 1. */
export type DatePart = "day" | "month" | "year" | "hour" | "minute";
export type DateParts = { readonly [part in DatePart]?: number };

export interface WheelConfig extends ConfigOf<Wheel> {
  readonly name: DatePart;
}

const tablet = { left: null, right: null, bottom: null, maxWidth: 600, centered: true };

/** Wheels for day, month and year. Raises "change" (picker, date) when another day is chosen, and "clear" (picker). */
@published("Quovane.controls.DatePicker", { also: ["Quovane.DatePicker"], type: "qvdatepicker" })
export class DatePicker extends options(Picker, {
  toolbar: option<PickerToolbar | null, ToolbarSetting>({ clearButton: true, chooseButton: true }),
  useTitles: true,
  slotOrder: ["day", "month", "year"] as readonly DatePart[],
  yearFrom: 1900,
  yearTo: 2099,
  width: "100%",
}) {
  private readonly wheels = new Map<DatePart, Wheel>();
  /** The value that it was given. */
  protected given: unknown = null;

  /** On larger screens it stands in the middle, unless it is made otherwise. */
  protected override mergeTabletConfig(config: Record<string, unknown>): Record<string, unknown> {
    return { ...tablet, ...config, ...(config.tabletConfig as object | undefined) };
  }

  override initialize(): void {
    super.initialize();
    this.addCls("x-datetime-picker");
    const row = Container.create({ cls: "x-wheels", layout: "hbox" });
    for (const { name, title, ...config } of this.createSlots()) {
      const wheel = row.add(Wheel.create({ title: this.useTitles ? title : null, flex: 1, ...config }));
      this.wheels.set(name, wheel);
      if (name === "month" || name === "year") wheel.on("change", this.limitDays, this);
    }
    this.setConfig({ component: row });
    this.turnTo(new Date(environment.now()));
  }

  /** Scripts may hand the configuration on with the type of the toolbar. */
  override applyToolbar(setting: ToolbarSetting): PickerToolbar | null {
    return super.applyToolbar(isPlainObject(setting) ? { ...setting, xtype: null } : setting);
  }

  /** What each wheel is made of. */
  createSlots(): WheelConfig[] {
    return this.slotOrder.map((name) => dateSlots[name]?.(this)).filter((slot) => slot !== undefined);
  }

  /** A month has no more days than it has. */
  private limitDays(): void {
    const [month, year] = [this.wheels.get("month")?.getValue(), this.wheels.get("year")?.getValue()];
    if (month && year) this.wheels.get("day")?.setLimit(daysInMonth(month - 1, year));
  }

  /** Takes a date, or its parts. */
  setValue(value: unknown, animated = false): this {
    this.given = value;
    this.turnTo(value, animated);
    return this;
  }

  /** Shows a date without being given it: choosing the same is a choice then. */
  turnTo(value: unknown, animated = false): void {
    const parts = isDate(value) ? partsOf(value) : isPlainObject(value) ? (value as DateParts) : {};
    this.wheels.get("day")?.setLimit(31);
    // The day comes after what limits it, wherever its wheel stands.
    for (const name of ["year", "month", "day", "hour", "minute"] as const) {
      const part = parts[name];
      if (part !== undefined) this.wheels.get(name)?.setValue(part, animated);
    }
    this.limitDays();
  }

  /** What stands on the wheels; what has none is taken from now. */
  getParts(): Required<DateParts> {
    const parts = { ...partsOf(new Date(environment.now())) };
    for (const [name, wheel] of this.wheels) parts[name] = wheel.getValue() ?? parts[name];
    parts.day = Math.min(parts.day, daysInMonth(parts.month - 1, parts.year));
    return parts;
  }

  getValue(_useDom?: boolean): Date | null {
    const { year, month, day } = this.getParts();
    return new Date(year, month - 1, day);
  }

  override onChooseButtonTap(): void {
    const value = this.getValue();
    if (!this.isGiven(value)) this.fire("change", this, value);
    super.onChooseButtonTap();
  }

  protected isGiven(value: Date | null): boolean {
    return areDatesEqual(this.given as Date, value);
  }
}

const dateSlots: { readonly [part in DatePart]?: (picker: DatePicker) => WheelConfig } = {
  day: () => ({ name: "day", title: text("Sys.DatePicker.Day"), items: numbers(1, 31) }),
  month: () => ({
    name: "month",
    cls: "x-wheel-names",
    title: text("Sys.DatePicker.Month"),
    flex: 2,
    items: getMonthNames().map((text, index) => ({ value: index + 1, text })),
  }),
  year: ({ yearFrom, yearTo }) => ({
    name: "year",
    title: text("Sys.DatePicker.Year"),
    items: numbers(yearFrom, yearTo),
  }),
};

export function numbers(from: number, to: number, step = 1, digits = 1): WheelItem[] {
  const count = Math.floor((to - from) / step) + 1;
  return Array.from({ length: count }, (_, index) => {
    const value = from + index * step;
    return { value, text: String(value).padStart(digits, "0") };
  });
}

export function partsOf(date: Date): Required<DateParts> {
  return {
    day: date.getDate(),
    month: date.getMonth() + 1,
    year: date.getFullYear(),
    hour: date.getHours(),
    minute: date.getMinutes(),
  };
}
