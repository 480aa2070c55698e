/*
 * Builds activities for one colleague on the days around today. `makeOverlaps` picks a fixed list
 * of entries by weekday, and its inner `made` turns each entry into a row with times, an owner,
 * stamps and, where the title asks for one, a firm. Nothing is drawn at random here: the day
 * decides the entries and which of the known firms is named.
 */
import type { Row } from "../../store/model";
import { activityCategory, activityStatus } from "../ids";
import type { Firm } from "./accounts";
import { idOf } from "./chance";
import type { Days } from "./days";
import { colleagues, office } from "./office";

type Category = keyof typeof activityCategory;
type Entry = readonly [title: string, category: Category, start: string, due: string];

/** What Ann does at the same time; the days take turns. */
const pairs: readonly (readonly Entry[])[] = [
  [
    ["Go through the open offers", "task", "14:00", "15:30"],
    ["Call the warehouse back", "call", "14:30", "14:45"],
  ],
  [
    ["Showroom duty", "task", "13:00", "16:00"],
    ["Samples for {firm}", "meeting", "14:00", "14:45"],
  ],
  [
    ["Floor plan with {firm}", "meeting", "15:00", "16:15"],
    ["Answer what came by email", "email", "15:30", "16:00"],
  ],
  [
    ["Prepare the price list", "task", "13:30", "15:00"],
    ["Video call with Claire", "meeting", "14:10", "14:40"],
  ],
];

/** What can be done at home. */
const weekend: readonly Entry[] = [
  ["Go through the open offers", "task", "14:00", "15:30"],
  ["Answer what came by email", "email", "15:00", "15:30"],
];

/** Every day has something that overlaps, and today something without any length. */
export function makeOverlaps(days: Days, firms: readonly Firm[]): Row[] {
  const { ann } = colleagues;
  // This must leave at least one firm: with none, the index below is NaN and taking `row` from
  // undefined throws.
  const known = firms.filter(({ owner, domain }) => owner === ann && domain !== office.domain);
  // The id comes from the title before the firm is filled in, plus the date, so two entries with
  // the same title on one day would share an id.
  const made = (day: number, [title, category, start, due]: Entry): Row => {
    // Without `Math.abs` a past day would give a negative index. Days 3 and -3 therefore get the
    // same firm.
    const { row: account } = known[Math.abs(day) % known.length] as Firm;
    const [from, to] = [start, due].map((time) => {
      const [hours, minutes] = time.split(":").map(Number) as [number, number];
      return days.at(day, hours, minutes).toISOString();
    });
    // A past activity was created three days before it took place, one still to come three days
    // before today: day -5 gives -8, day 5 gives -3.
    const stamp = days.at(Math.min(day, 0) - 3, 9).toISOString();
    return {
      Id: idOf(`${title} ${days.date(day)}`),
      Title: title.replace("{firm}", String(account["Name"])),
      StartDate: from ?? null,
      DueDate: to ?? null,
      Category: activityCategory[category],
      Status: activityStatus[day < 0 ? "done" : "planned"],
      Owner: ann.id,
      Account: title.includes("{firm}") ? account.Id : null,
      CreatedOn: stamp,
      CreatedBy: ann.id,
      ModifiedOn: stamp,
      ModifiedBy: ann.id,
    };
  };
  // Indexes 0 to 56 become days -28 to 28. Weekdays above 4 take the weekend list; weekday 4
  // starts again with the first pair, as 4 % 4 is 0.
  const all = Array.from({ length: 57 }, (_, index) => index - 28).flatMap((day) =>
    (days.weekday(day) > 4 ? weekend : (pairs[days.weekday(day) % pairs.length] ?? [])).map((entry) =>
      made(day, entry),
    ),
  );
  return [...all, made(0, ["Send the contract to {firm}", "email", "16:30", "16:30"])];
}
