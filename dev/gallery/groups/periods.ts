/*
 * Shows the same period in several calendars with different settings, and below them a month that
 * is given this period too.
 */
import { Calendar } from "../../../src/rich/calendar/calendar";
import { CalendarComponent } from "../../../src/rich/calendar/calendarComponent";
import { Component } from "../../../src/screen/component";
import type { Group } from "../gallery";
import { showFields } from "../page";

/**
 * Months count from zero, so `day(3)` is 3 March 2026 at midnight, local time. Each call makes a
 * new date.
 */
const day = (date: number) => new Date(2026, 2, date);

function makeFields(): Element {
  const dates = { startDate: day(3), dueDate: day(10) };
  return showFields("Periods", {
    "A period in one line": [
      Calendar.create({ id: "period", ...dates }),
      Component.create({ height: 12 }),
      Calendar.create({ id: "filter", ...dates, periodButton: false, calendarPickerConfig: single }),
      Component.create({ height: 12 }),
      Calendar.create({
        id: "day",
        startDate: day(3),
        displaySingleDate: true,
        nextButton: true,
        previousButton: true,
      }),
      Component.create({ height: 12 }),
      Calendar.create({ id: "empty" }),
    ],
    "The days of a month": [
      CalendarComponent.create({ id: "month", currentMonth: day(1), period: { from: day(3), to: day(10) } }),
    ],
  });
}

/**
 * `makeFields` can name this although it stands further up, because it runs when the page is
 * opened, after the whole module was evaluated.
 */
const single = { component: { xtype: "qvcalendarcomponent", ...{ selectMode: "single" } }, toolbar: false };

export const group: Group = { title: "Periods", page: makeFields };
