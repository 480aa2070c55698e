/*
 * Derives orders, files and visits from deals that are already made, and adds one record of a
 * merge. `makePapers` walks through the won deals once, and their position there sets the order
 * number and decides which rows get extras; a second loop adds floor plans for the contacts in
 * `first`. All random values come from one `Chance`, so adding, dropping or moving a draw changes
 * the values drawn after it.
 */
import type { Row } from "../../store/model";
import { Chance, idOf } from "./chance";
import type { Person } from "./contacts";
import type { Days } from "./days";
import type { Sale } from "./deals";
import type { Colleague } from "./office";
import { stamps } from "./stamps";

/** What won deals leave behind: an order with its signed copy, an offer among the customer's files, and a visit. */
export function makePapers(
  seed: number,
  days: Days,
  people: readonly Person[],
  first: ReadonlyMap<Colleague, readonly Person[]>,
  sales: readonly Sale[],
) {
  const chance = new Chance(seed, "papers");
  // A deal counts as won by its probability alone; the stage is not looked at.
  const won = sales.filter(({ row }) => row["Probability"] === 100);
  const orders: Row[] = [];
  const visits: Row[] = [];
  const files: Row[] = [];
  for (const [index, { row: deal, person }] of won.entries()) {
    const { row: account, owner } = person.firm;
    const stamped = stamps(days, chance, owner.id, -300);
    // The number follows the position among the won deals, from HW-2400 on. The ids of order,
    // offer and visit are built from it, so a deal added in the middle shifts all that come after.
    const number = `HW-${2400 + index}`;
    // One order in twenty replaces the one just before it: at index 9, HW-2409 points to HW-2408.
    // This works because orders are pushed in the same sequence as the index counts.
    orders.push({
      Id: idOf(`Order ${number}`),
      Number: number,
      Account: account.Id,
      Date: stamped.CreatedOn.slice(0, 10),
      Amount: deal["Amount"] as string,
      Replaces: index % 20 === 9 ? (orders[index - 1]?.Id ?? null) : null,
      SignedCopy: chance.is(0.3) ? `document/Order ${number}` : null,
      ...stamped,
    });
    files.push({
      Id: idOf(`Offer ${number}`),
      Name: `Offer ${number}.pdf`,
      Contact: person.row.Id,
      Data: `document/Offer ${number}, ${account.Name}`,
      ...stamped,
    });
    // Visits exist for indexes 0, 3, 6 and so on; anything placed below this line is skipped for
    // the other deals.
    if (index % 3 > 0) continue;
    // The stamps of a visit reuse its arrival, so it is never modified before it is created.
    const arrival = days.at(chance.between(-60, -1), chance.between(9, 15), 30).toISOString();
    visits.push({
      Id: idOf(`Visit ${number}`),
      Title: chance.pick(["Handover", "Complaint", "Maintenance", "Measuring"]),
      Account: account.Id,
      StartDate: arrival,
      Latitude: account["Latitude"] ?? null,
      Longitude: account["Longitude"] ?? null,
      Report: "All in order.",
      CreatedOn: arrival,
      CreatedBy: owner.id,
      ModifiedOn: arrival,
      ModifiedBy: owner.id,
    });
  }
  // The id hangs on the contact alone, so a contact listed twice in `first` would yield two files
  // with one id.
  for (const { row: contact, firm } of [...first.values()].flat()) {
    files.push({
      Id: idOf(`Floor plan for ${contact.Id}`),
      Name: `Floor plan, ${firm.city}.pdf`,
      Contact: contact.Id,
      Data: `document/Floor plan, ${firm.row.Name}`,
      ...stamps(days, chance, firm.owner.id, -300),
    });
  }
  // Two records of one person were merged into the one that is left.
  const merged = people[40] as Person;
  // The surviving record must exist: with fewer than 41 people, reading its `row` throws. The old
  // id is made from a fixed phrase and the new one is a contact from `people`.
  const history: Row = {
    Id: idOf("merged contact"),
    OldRecordId: idOf("a second record of the same contact"),
    NewRecordId: merged.row.Id,
    SchemaTableName: "Contact",
    CreatedOn: days.at(-3, 11).toISOString(),
    ModifiedOn: days.at(-3, 11).toISOString(),
  };
  return { orders, visits, files, history };
}
