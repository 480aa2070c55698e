import type { Row } from "../../store/model";
import { activityCategory, activityStatus } from "../ids";
import { Chance, idOf } from "./chance";
import type { Person } from "./contacts";
import type { Days } from "./days";
import type { Sale } from "./deals";
import { type Colleague, colleagues, office } from "./office";
import { type Plan, phrases } from "./phrases";

type Category = keyof typeof activityCategory;

const usual: Record<Category, number> = { meeting: 34, call: 34, task: 20, email: 12 };
const quiet: Record<Category, number> = { meeting: 0, call: 0, task: 2, email: 1 };

/** On these days the office is closed. */
const isFree = (days: Days, day: number) => days.weekday(day) > 4 || /-(12-2[456]|01-01)$/.test(days.date(day));

/** How many things a colleague has to do on a day: more in the weeks around today. Ann is never quite without. */
function busyness(colleague: Colleague, days: Days, day: number, chance: Chance): number {
  const isNear = Math.abs(day) < 12;
  const isAnn = colleague === colleagues.ann;
  if (isFree(days, day)) return isAnn ? 1 : 0;
  if (isNear) return isAnn ? chance.between(5, 7) : chance.between(3, 5);
  return day > 0 ? chance.between(isAnn ? 1 : 0, 3) : chance.between(1, isAnn ? 5 : 4);
}

/** The working days of every colleague, from a past in which everything is settled to a future that fills slowly. */
export function makeActivities(
  seed: number,
  days: Days,
  people: readonly Person[],
  first: ReadonlyMap<Colleague, readonly Person[]>,
  sales: readonly Sale[],
): Row[] {
  const chance = new Chance(seed, "activities");
  return Object.values(colleagues).flatMap((colleague) => {
    const known = people.filter(({ firm }) => firm.owner === colleague && firm.domain !== office.domain);
    const deals = sales.filter(({ person }) => person.firm.owner === colleague);
    const open = deals.filter(({ isOpen }) => isOpen);
    const rows: Row[] = [];
    const turns = first.get(colleague) ?? [];
    for (let day = -235; day <= 60; day++) {
      // Every third day begins with one of those whom people look at first.
      const next = day % 3 === 0 ? turns[(day / 3 + 240) % turns.length] : undefined;
      let sale = next && deals.find(({ person, isOpen }) => person === next && (isOpen || day <= -30));
      let person = next;
      // The minutes since midnight at which the next thing can begin; on Mondays everybody meets first.
      let clock = (days.weekday(day) ? 8.5 : 10) * 60 + chance.between(0, 3) * 15;
      for (let left = busyness(colleague, days, day, chance); left > 0 && clock < 17 * 60; left--) {
        const activity = makeActivity(colleague, person ?? chance.pick(known), sale, days, day, clock, chance);
        rows.push(activity.row);
        sale = chance.is(0.5) ? chance.pick(day > -30 ? open : deals) : undefined;
        person = sale?.person;
        clock += activity.minutes + chance.pick([0, 0, 15, 15, 30, 45, 60]);
        // Nobody plans anything over lunch.
        if (clock > 12 * 60 && clock < 13 * 60) clock = 13 * 60 + 15;
      }
    }
    return rows;
  });
}

function makeActivity(
  colleague: Colleague,
  { firm, firstName, row: contact }: Person,
  sale: Sale | undefined,
  days: Days,
  day: number,
  clock: number,
  chance: Chance,
) {
  const words = phrases[colleague.writes];
  const category = chance.weighted(isFree(days, day) ? quiet : usual);
  let plan: Plan;
  do plan = chance.pick(words[category]);
  while (plan.subject.includes("{deal}") && !sale);
  const { minutes, subject, result } = plan;
  const title = subject
    .replace("{who}", firstName)
    .replace("{firm}", firm.row.Name)
    .replace("{deal}", String(sale?.row["Name"]));
  const status = statusOn(day, chance);
  const created = Math.min(day, 0) - chance.between(1, 14);
  const modified = Math.min(day, -1);
  // What concerns the firm as a whole happens on its premises.
  const place = subject.includes("{firm}") ? "there" : chance.pick(["there", "online", "showroom"] as const);
  const row: Row = {
    Id: idOf(`Activity ${colleague.id} ${day} ${clock}`),
    Title: title,
    StartDate: days.at(day, 0, clock).toISOString(),
    DueDate: days.at(day, 0, clock + minutes).toISOString(),
    Category: activityCategory[category],
    Status: activityStatus[status],
    Owner: colleague.id,
    Contact: contact.Id,
    Account: firm.row.Id,
    Deal: sale?.row.Id ?? null,
    Location: category !== "meeting" ? null : place === "there" ? `${firm.row["Address"]}, ${firm.city}` : words[place],
    Result: status === "done" ? result : null,
    CreatedOn: days.at(created, chance.between(8, 11), chance.between(0, 59)).toISOString(),
    CreatedBy: colleague.id,
    ModifiedOn: days.at(Math.max(created, modified), chance.between(17, 19), chance.between(0, 59)).toISOString(),
    ModifiedBy: colleague.id,
  };
  return { row, minutes };
}

function statusOn(day: number, chance: Chance): keyof typeof activityStatus {
  if (day > 0) return chance.is(0.9) ? "planned" : "waiting";
  if (day === 0) return chance.is(0.8) ? "planned" : "inProgress";
  // What was left lying is not older than two weeks.
  if (day > -14 && chance.is(0.12)) return chance.pick(["planned", "waiting", "inProgress"]);
  return chance.is(0.95) ? "done" : "cancelled";
}
