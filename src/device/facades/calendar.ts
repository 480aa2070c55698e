import type { Answers } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { staticFacade } from "./facade";

/** Runs however the work has ended; after a failure without an answer, or with the one that says the least. */
interface Told<Answer extends unknown[] = []> {
  callback?: ((...answer: Partial<Answer>) => void) | null;
  scope?: unknown;
}

interface Period {
  startDate: Date;
  endDate: Date;
}

interface Place {
  location?: string;
  notes?: string;
}

/** Options are the phone's own, and go there as they are. */
export interface CalendarManager {
  hasReadWritePermission(config: Told<[boolean]>): void;
  requestReadWritePermission(): void;
  /** Of an event that says nothing else. */
  getCalendarOptions(): object;
  createCalendar(config: { name: string } & Answers<[calendarId: unknown]>): void;
  getCalendarsList(config: Told<[object[]]>): void;
  /** All events of a period. */
  findEventWithOptions(config: Period & { options?: object } & Told<[object[]]>): void;
  modifyEventWithOptions(
    config: Period &
      Place & { currentTitle: string; filterOptions?: object; newTitle: string; newOptions?: object } & Told,
  ): void;
  createEventWithOptions(config: Period & Place & { title: string; options?: object } & Told<[itemId: unknown]>): void;
  deleteEventById(id: unknown): void;
}

/** The phone's calendar, for configuration modules. */
@published("Quovane.nativeApi.Calendar")
export class Calendar extends staticFacade<CalendarManager>({
  calls: [
    "hasReadWritePermission",
    "requestReadWritePermission",
    "getCalendarOptions",
    "createCalendar",
    "getCalendarsList",
    "findEventWithOptions",
    "modifyEventWithOptions",
    "createEventWithOptions",
    "deleteEventById",
  ],
}) {}
