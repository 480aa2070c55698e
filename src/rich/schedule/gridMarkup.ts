import { dateNames } from "#toolkit/text/dateNames";
import { formatDate } from "#toolkit/text/dates";
import { encodeText } from "#toolkit/text/html";

// The parts of the grid, each as one piece of markup: to make hundreds of elements, nothing is faster.

/** The parts that stay, whatever days and hours they show. */
export const frameMarkup = `
  <div class="x-empty-cell"></div>
  <div class="x-schedule-header">
    <div class="x-week-row-outer"><div class="x-week-row"></div></div>
    <div class="x-multiday-outer" hidden>
      <div class="x-schedule-multiday-scroll-view"><div class="x-multiday-row"></div></div>
    </div>
  </div>
  <div class="x-grid-scroll-wrapper">
    <div class="x-schedule-scroll-view">
      <div class="x-time-column"></div>
      <div class="x-day-grid"><div class="x-day-rows"></div><div class="x-day-columns"></div></div>
    </div>
  </div>`;

/** The minutes that are written beside the rows of each scale; the hours always are. */
const minuteLabels: Readonly<Record<number, readonly number[]>> = { 5: [15, 30, 45], 10: [30], 15: [30] };

/** The minutes that a scale writes beside its rows; none for scales that write only hours. */
export const labelsOf = (scale: number): readonly number[] | undefined => minuteLabels[scale];

export function timeColumnMarkup(scale: number): string {
  const labels = labelsOf(scale) ?? [];
  const write = (hour: number, minute: number) => (minute === 0 ? hour : labels.includes(minute) ? minute : "");
  return `${rowsMarkup(scale, write)}
    <div class="x-time-pointer"></div>
    <div class="x-schedule-item-start-time" hidden></div>
    <div class="x-schedule-item-finish-time" hidden></div>`;
}

export const dayRowsMarkup = (scale: number): string => rowsMarkup(scale, () => "");

function rowsMarkup(scale: number, write: (hour: number, minute: number) => string | number): string {
  let markup = "";
  for (let hour = 0; hour < 24; hour++) {
    for (let minute = 0; minute < 60; minute += scale) {
      markup += `<div class="x-row${minute === 0 ? " x-top" : ""}">${write(hour, minute)}</div>`;
    }
  }
  return markup;
}

/** Where one of several days stands: columns share the width. */
const place = (index: number, count: number) => `width:${100 / count}%;inset-inline-start:${(index * 100) / count}%`;

/** Such as "14, Mon". */
const titleOf = (day: Date) => encodeText(`${day.getDate()}, ${dateNames.days[day.getDay()]}`);

export function weekRowMarkup(days: readonly Date[]): string {
  return days
    .map((day, index) => `<div class="x-column" style="${place(index, days.length)}">${titleOf(day)}</div>`)
    .join("");
}

export function dayColumnsMarkup(days: readonly Date[]): string {
  return days
    .map((day, index) => {
      const cls = day.getDay() % 6 === 0 ? "x-column x-dayoff" : "x-column";
      const date = formatDate(day, "d-m-Y");
      const names = `role="group" aria-label="${titleOf(day)}"`;
      return `<div class="${cls}" index="${index}" date="${date}" ${names} style="${place(index, days.length)}"></div>`;
    })
    .join("");
}
