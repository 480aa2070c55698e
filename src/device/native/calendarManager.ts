/*
 * Reads and changes the phone's calendar through the QVCalendar service of the web view. Nearly
 * all operations share one helper, which runs the same callback after success and after failure
 * and differs just in the arguments it passes. Creating a calendar stands apart, with separate
 * success and failure callbacks. Nothing is returned to the caller directly, apart from the empty
 * calendar options.
 */
import type { CalendarManager } from "#device/facades/calendar";
import { run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { callWebView } from "./webView";

/**
 * Takes the parameter type from the facade, so a change there shows up here as a type error.
 */
type Given<Operation extends keyof CalendarManager> = Parameters<CalendarManager[Operation]>[0];

/** The phone's own calendar. But for a calendar that can't be made, nobody hears why something failed. */
class HybridCalendarManager extends Base implements CalendarManager {
  hasReadWritePermission(config: Given<"hasReadWritePermission">): void {
    // The last argument is what the callback gets after a failure: a permission that can't be read
    // counts as not given.
    ask("hasReadWritePermission", [], config, false);
  }

  requestReadWritePermission(): void {
    ask("requestReadWritePermission", []);
  }

  getCalendarOptions(): object {
    return {};
  }

  createCalendar({ name, success, failure, scope }: Given<"createCalendar">): void {
    callWebView("QVCalendar", "createCalendar", name).then(
      (id) => run(success, scope, [id]),
      (error) => run(failure, scope, [error]),
    );
  }

  getCalendarsList(config: Given<"getCalendarsList">): void {
    // The trailing empty list is one value for the callback, so a failure looks like a phone
    // without calendars.
    ask("listCalendars", [], config, []);
  }

  findEventWithOptions({ startDate, endDate, options, ...told }: Given<"findEventWithOptions">): void {
    // Title, location and notes are sent empty, so the request carries just the dates and options.
    // After a failure the callback runs without an argument, unlike a search that answers.
    ask("findEvents", [{ title: "", location: "", notes: "", startDate, endDate, options }], told);
  }

  modifyEventWithOptions(given: Given<"modifyEventWithOptions">): void {
    // What remains in the rest, such as the dates, goes into both objects. The first describes the
    // event under its current title with the filter options, the second the same event under its
    // new title with the new options; the plugin gets them in this order.
    const { currentTitle, newTitle, filterOptions, newOptions, callback, scope, ...event } = given;
    const events = [
      { ...event, title: currentTitle, options: filterOptions },
      { ...event, title: newTitle, options: newOptions },
    ];
    // The wrapper withholds the native answer, so the callback runs without arguments whether the
    // change succeeded or failed.
    ask("modifyEvent", events, { callback: () => run(callback, scope, []) });
  }

  createEventWithOptions({ callback, scope, ...event }: Given<"createEventWithOptions">): void {
    ask("createEvent", [event], { callback, scope });
  }

  deleteEventById(id: unknown): void {
    ask("deleteEvent", [id]);
  }
}

interface Told {
  // biome-ignore lint/suspicious/noExplicitAny: each operation has an answer of its own
  callback?: ((answer?: any) => void) | null | undefined;
  scope?: unknown;
}

/**
 * The values after the third parameter are collected into a list and become the callback's
 * arguments after a failure; with none given, it runs without any.
 */
function ask(action: string, args: unknown[], { callback, scope }: Told = {}, ...afterFailure: unknown[]): void {
  callWebView("QVCalendar", action, ...args).then(
    (value) => run(callback, scope, [value]),
    () => run(callback, scope, afterFailure),
  );
}

singleton(HybridCalendarManager, "Quovane.nativeApi.HybridCalendarManager", {
  also: ["Quovane.HybridCalendarManager"],
});
