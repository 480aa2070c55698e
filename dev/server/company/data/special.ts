/*
 * Builds hand-written edge cases that sit beside the generated data: names with markup, quotes or
 * great length, references that lead nowhere, records with hardly a value, and files of awkward
 * name or size. The rows come back grouped by kind, so that makeRows can append each group to its
 * model. Nothing here draws on chance: the result follows from the day and the firms passed in.
 * The calendar part is laid out relative to the current week, so it moves along with the day.
 */
import type { Row } from "../../store/model";
import { activityCategory, activityStatus, communicationType } from "../ids";
import type { Firm } from "./accounts";
import { idOf } from "./chance";
import type { Days } from "./days";
import { colleagues, office } from "./office";

/** Records of the kind that seldom comes up and then breaks something. */
export function makeSpecial(days: Days, firms: readonly Firm[]) {
  const { ann, ben, eva } = colleagues;
  const stamp = {
    CreatedOn: days.at(-400, 10).toISOString(),
    CreatedBy: ann.id,
    ModifiedOn: days.at(-40, 15).toISOString(),
    ModifiedBy: ann.id,
  };
  // The name is the seed of the identifier and is not stored, so two records with the same name
  // would get the same Id. The stamp is spread last and wins over values of the same key.
  const record = <Values extends Record<string, Row[string]>>(name: string, values: Values) => ({
    Id: idOf(name),
    ...values,
    ...stamp,
  });
  // Takes the second and third of Ann's firms. The cast promises that both exist, so Ann must own
  // at least three firms, or reading firm.row or other.row throws. Owners are compared as objects,
  // so a firm must hold the very object from colleagues.
  const [firm, other] = firms.filter(({ owner }) => owner === ann).slice(1) as [Firm, Firm];

  // Kept apart from the other contacts because the phone numbers and files below attach to its Id.
  const couple = record("couple", {
    Name: "Kit & Ada Fenwright",
    Account: firm.row.Id,
    JobTitle: "Caretakers",
    Owner: ann.id,
    Photo: idOf("Photo Kit & Ada"),
    MobilePhone: "+44 7700 900300",
    BirthDate: "1961-02-28",
  });
  // One contact refers to an account identifier for which no account is made here, and the last
  // has neither account nor owner.
  const contacts: Row[] = [
    couple,
    record("markup", { Name: "Mara <b>Quist</b>", Account: firm.row.Id, JobTitle: "Web design", Owner: ann.id }),
    record("quotes", { Name: 'Tomás "Tom" Figueroa', Account: other.row.Id, JobTitle: "Buyer", Owner: ann.id }),
    record("apostrophe", { Name: "Niamh O'Shea", Account: other.row.Id, JobTitle: "Buyer", Owner: ann.id }),
    record("percent", { Name: "Marlene Vogt (50 %)", Account: office.id, JobTitle: "Buchhaltung", Owner: ben.id }),
    record("long name", {
      Name: "Wilhelmina Theodora van der Hoogenbosch-Wetherington",
      Account: firm.row.Id,
      JobTitle: "Deputy assistant to the head of furniture, lighting and acoustics procurement",
      Owner: eva.id,
    }),
    record("account that is gone", { Name: "Harvey Lowell", Account: idOf("no account"), Owner: ann.id }),
    record("nothing but a name", { Name: "Unknown caller" }),
  ];

  const accounts: Row[] = [
    record("no such address", {
      Name: "The Old Ferry Landing",
      Logo: idOf("broken picture"),
      // Nobody's: it is missing on the map of whoever takes it over.
      Address: "Behind the boathouse, ask for Pat",
    }),
    record("account without anything", { Name: "Unnamed branch" }),
  ];

  // Floor 0 is falsy and so becomes the one second phone, while the other eleven are of the type
  // for other phones. Padding keeps the numbers equally long: floor 3 gives +44 7700 900203 and
  // floor 11 gives +44 7700 900211.
  const numbers = Array.from({ length: 12 }, (_, floor) =>
    record(`Number ${floor}`, {
      Contact: couple.Id,
      CommunicationType: floor ? communicationType.otherPhone : communicationType.secondaryPhone,
      Number: `+44 7700 9002${String(floor).padStart(2, "0")}`,
    }),
  );

  // The second value is a recipe for makeFile, so the 10 MiB of "zeros/10485760" take no room
  // here, and "zeros/0" stands for an empty file. The link has null for Data, which stays null
  // because the defaults in the destructuring replace undefined alone.
  const files: Row[] = [
    ["Plans/Second floor.pdf", "document/Second floor"],
    ["Offer.final.pdf", "document/Offer, final"],
    ["https://hollinwren.example/price-list", null],
    ["Minutes of the meeting about lamps, blinds and carpets 2.pdf", "document/Minutes"],
    ["Empty.txt", "zeros/0"],
    ["Staff room.png", "portrait/woman/61/4"],
    ["Building model.bin", "zeros/10485760"],
  ].map(([Name = null, Data = null]) => record(`File ${Name}`, { Name, Contact: couple.Id, Data }));

  const deals: Row[] = [record("deal without anything", { Name: "To be named" })];
  return { contacts, accounts, numbers, files, deals, activities: makeDates(days, firm) };
}

/** What stands fixed in Ann's calendar: every week's meetings, and entries of all lengths in this week and the next. */
function makeDates(days: Days, { row: account }: Firm): Row[] {
  const { ann } = colleagues;
  // An offset in days from today, not a date. If weekday gives 2, monday is -2, and monday + 8 is
  // day 6, in the next week.
  const monday = -days.weekday(0);
  // The start is part of the Id because weekly entries share a title. Values come after the
  // defaults and can replace Category or Account, but not the stamps that follow them. An entry
  // due before days.at(0) is done; one due at that moment or later is planned.
  const entry = (Title: string, start: Date, due: Date, values: Record<string, string> = {}): Row => ({
    Id: idOf(`${Title} ${start.toISOString()}`),
    Title,
    StartDate: start.toISOString(),
    DueDate: due.toISOString(),
    Category: activityCategory.meeting,
    Status: due < days.at(0) ? activityStatus.done : activityStatus.planned,
    Owner: ann.id,
    Account: office.id,
    ...values,
    CreatedOn: days.at(-120, 10).toISOString(),
    CreatedBy: ann.id,
    ModifiedOn: days.at(-120, 10).toISOString(),
    ModifiedBy: ann.id,
  });
  // Covers fourteen weeks, from nine back to four ahead, with week 9 as the current one. With
  // monday at -2, the first week starts on day -65 and the last on day 26.
  const every = Array.from({ length: 14 }, (_, week) => monday + (week - 9) * 7).flatMap((first) => [
    entry("Sales meeting", days.at(first, 9), days.at(first, 9, 45), { Location: "Video call" }),
    entry("Plan next week's visits", days.at(first + 4, 16, 30), days.at(first + 4, 17), {
      Category: activityCategory.task,
    }),
  ]);
  // The fire drill lies wholly within the lunch, the night delivery runs past midnight, and the
  // fair spans three days. The last row bypasses entry on purpose of its shape: it has no owner,
  // status, category or stamps.
  return [
    ...every,
    entry("Lunch with Claire", days.at(monday + 1, 12), days.at(monday + 1, 13)),
    entry("Fire drill", days.at(monday + 1, 12, 30), days.at(monday + 1, 12, 45)),
    entry("Stocktaking", days.at(monday + 2), days.at(monday + 2, 23, 59), { Location: "Our showroom" }),
    entry("Night delivery", days.at(monday + 3, 22, 30), days.at(monday + 4, 1, 15), { Account: account.Id }),
    entry("Workplace fair", days.at(monday + 8, 8), days.at(monday + 10, 18), { Location: "Exhibition Hall 3, Leeds" }),
    {
      Id: idOf("activity without anything"),
      Title: "Ask about the key",
      StartDate: days.at(-150, 9).toISOString(),
      DueDate: days.at(-150, 9).toISOString(),
    },
  ];
}
