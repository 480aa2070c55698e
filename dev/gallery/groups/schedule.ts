/*
 * Shows a schedule for a day, for a week and for a week with more long entries, all written as
 * short tuples. `show` has the tuples made into activity records in a store, and reads the
 * period's ends in the same notation. An entry's status name travels in the record's Notes, from
 * where `status` turns it back into the enum's value for the schedule.
 */
import type { BaseModel } from "../../../src/data/models/baseModel";
import { Schedule } from "../../../src/rich/schedule/schedule";
import { ScheduleItemStatus } from "../../../src/rich/schedule/scheduleItem";
import type { ConfigOf } from "../../../src/toolkit/classes/base";
import { Store } from "../../../src/toolkit/records/store";
import { companyRecord } from "../company";
import type { Group } from "../gallery";
import { showFields } from "../page";

/** In a week of January 2027, from Monday on: title, day and time of the start and of the end, status. */
type Entry = readonly [title: string, start: string, due: string, status?: keyof typeof ScheduleItemStatus];

/**
 * The first three share the time from 09:30 to 09:45. The last starts before the one above it, so
 * the entries aren't sorted by time. One without a status becomes "New".
 */
const day: readonly Entry[] = [
  ["Sales meeting", "1 09:00", "1 09:45", "Done"],
  ["Call Andrea about the pallets", "1 09:30", "1 10:30", "Overdue"],
  ["Offer for Halden & Sons", "1 09:30", "1 10:00", "Canceled"],
  ["Lunch with Claire", "1 12:10", "1 13:05"],
  ["Show the new pallets", "1 10:45", "1 11:30"],
];

/**
 * Adds the edge cases: an entry without length, one past midnight, a full day, one over several
 * days, and a holiday that began before the period.
 */
const week: readonly Entry[] = [
  ...day,
  ["Visit Officina Moretti", "2 08:30", "2 11:00", "Overdue"],
  ["Check the delivery", "2 10:00", "2 10:00"],
  ["Prepare the workplace fair", "2 09:30", "2 12:00"],
  ["Coffee with Mei", "3 10:00", "3 10:30"],
  ["Plan next week's visits", "5 11:30", "5 12:30"],
  ["Stocktaking", "3 00:00", "3 23:59"],
  ["Workplace fair", "4 08:00", "6 18:00"],
  ["Night delivery", "3 22:30", "4 01:15"],
  ["Holiday", "-3 00:00", "2 23:59"],
];

const band: readonly Entry[] = [
  ...week,
  ["Summer fair", "5 00:00", "11 23:59"],
  ["Training", "4 09:00", "5 17:00", "Done"],
  ["Server maintenance", "4 20:00", "5 06:00", "Canceled"],
];

/** The date that an entry names: "2 08:30" is half past eight on Tuesday. */
function dateOf(text: string): Date {
  // The minus sign is no separator, so "-3 00:00" gives -3, 0 and 0: 7 January, four days before
  // the Monday, which is the 11th.
  const [date, hours, minutes] = text.split(/[ :]/).map(Number) as [number, number, number];
  return new Date(2027, 0, 10 + date, hours, minutes);
}

function makeStore(entries: readonly Entry[]): Store {
  const model = companyRecord("Activity").self;
  const data = entries.map(([Title, start, due, status = "New"], index) => {
    // The index makes the id unique within one store: entry 3 ends in 000000000003.
    const Id = `a0000000-0000-4000-8000-${String(index).padStart(12, "0")}`;
    const record = model.create({ Id, Title, StartDate: dateOf(start), DueDate: dateOf(due), Notes: status });
    record.commit();
    return record;
  });
  return Store.create({ model, data, autoDestroy: true });
}

const status = (record: BaseModel) => ScheduleItemStatus[record.get("Notes") as keyof typeof ScheduleItemStatus];

function show(entries: readonly Entry[], days: [string, string], config: ConfigOf<Schedule>): Schedule {
  // `config` is spread last, so a caller can replace any setting above it, such as the start hour.
  return Schedule.create({
    store: makeStore(entries),
    period: { start: dateOf(days[0]), due: dateOf(days[1]) },
    columnsBindingConfig: { status: status as never },
    startHour: 8,
    ...config,
  });
}

export const group: Group = {
  title: "Schedule",
  page: () =>
    showFields("Schedule", {
      "A day": [show(day, ["1 00:00", "1 00:00"], { id: "day", height: 420 })],
      "A week": [show(week, ["1 00:00", "7 00:00"], { id: "week", height: 420, timeScale: 30 })],
      "Whole days": [show(band, ["1 00:00", "7 00:00"], { id: "band", height: 240, timeScale: 60 })],
    }),
};
