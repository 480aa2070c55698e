/*
 * Replaces a macro by a constant: an identifier of the asker, or the current moment moved by days
 * or hours. The argument is read only for macros that move the moment, so the others work without
 * one.
 */
import type { Asker } from "../../store/query";
import { type Given, given, unreadable } from "./json";
import { type Constant, readParameter } from "./values";

const hour = 3_600_000;

interface Moment {
  readonly asker: Asker;
  readonly now: number;
}

/** Values that depend on who asks, and when. A filter that means the day alone says so itself. */
export function readMacro({ macrosType, functionArgument }: Given, { asker, now }: Moment): Constant {
  // Days are passed as 24 hours each, so three days back are -72.
  const later = (hours: number): Constant => {
    const moment = new Date(now + hours * hour);
    // A count that is no number, or far too large, ends here; toISOString would throw a RangeError
    // instead.
    if (Number.isNaN(moment.getTime())) throw unreadable("A macro has no number of days or hours that leads to a date");
    return { value: moment.toISOString(), type: "datetime" };
  };
  const count = () => {
    const { parameter } = given(functionArgument, "number of days or hours");
    return Number(readParameter(given(parameter, "number of days or hours")).value);
  };
  switch (macrosType) {
    case 1:
      return { value: asker.userId, type: "guid" };
    case 2:
      return { value: asker.contactId, type: "guid" };
    case 4:
      return later(0);
    case 24:
      return later(24 * count());
    case 25:
      return later(-24 * count());
    case 26:
      return later(count());
    case 27:
      return later(-count());
    default:
      throw unreadable(`There is no macro ${JSON.stringify(macrosType)}`);
  }
}
