/*
 * Invents the people of a list of firms and the rows for further ways to reach them. The first
 * firm is taken as the company itself and staffed from the fixed colleagues, while the staff of
 * the others is drawn by seeded chance. On the way, makeContacts writes a primary contact into the
 * row of each customer firm, so the firms it is given change. findFirst and makeCommunications
 * work on the finished people. Draws come from one stream in a fixed order, so an added or moved
 * draw alters whatever is drawn after it.
 */
import type { Row } from "../../store/model";
import { communicationType } from "../ids";
import type { Firm } from "./accounts";
import { Chance, idOf } from "./chance";
import type { Days } from "./days";
import { type Language, languages, shown, written } from "./languages";
import { type Colleague, colleagues, office } from "./office";
import { phrases } from "./phrases";
import { stamps } from "./stamps";

export interface Person {
  readonly row: Row;
  /** As they are spoken of. */
  readonly firstName: string;
  readonly firm: Firm;
  /** What a portrait is drawn from. */
  readonly looks: "woman" | "man";
  readonly age: number;
}

/**
 * Those with whom each list of contacts begins, by who looks after them: whoever looks around for the first time opens one
 * of these, so there is more to see of them.
 */
export function findFirst(people: readonly Person[]): ReadonlyMap<Colleague, readonly Person[]> {
  // Lower case, because `<` compares character codes and would put capitals before small letters.
  const name = ({ row }: Person) => String(row["Name"]).toLowerCase();
  const customers = people
    .filter(({ firm }) => firm.domain !== office.domain)
    .sort((one, other) => (name(one) < name(other) ? -1 : 1));
  // The keys are the same colleague objects that firms hold as `owner`, since `===` compares
  // identity. A colleague without customers gets an empty list.
  return new Map(
    Object.values(colleagues).map((colleague) => [
      colleague,
      customers.filter(({ firm }) => firm.owner === colleague).slice(0, 12),
    ]),
  );
}

/** The people of a firm: its head first, then whoever else the sales office talks to. */
function makeStaff(firm: Firm, chance: Chance, days: Days, taken: Set<string>): Person[] {
  const { row: account, owner } = firm;
  const language: Language = languages[firm.language];
  // Grows with the square root of the headcount: 100 employees give 2 + floor(10 × 0.2 to 0.75),
  // so 4 to 9 people. There are at least two, and 400 employees can already reach the limit of 14.
  const count = Math.min(14, 2 + Math.floor(Math.sqrt(Number(account["Employees"])) * (0.2 + chance.next() * 0.55)));
  const jobs = [language.jobs[0] as string, ...chance.shuffled(language.jobs.slice(1))];
  return Array.from({ length: count }, (_, index) => {
    const looks = chance.is(0.5) ? "woman" : "man";
    let first: string;
    let family: string;
    let Name: string;
    // `looks` stays as drawn and only the names are tried again. Accepting a taken name in one
    // case of twenty also lets the loop end when a language has no unused name left.
    do {
      first = chance.pick(looks === "woman" ? language.women : language.men);
      family = chance.pick(language.families);
      Name = `${shown(first)} ${shown(family)}`;
      // So many people share few names in a small country that some names come twice.
    } while (taken.has(Name) && chance.is(0.95));
    taken.add(Name);
    // BirthDate goes back this many years and 1 to 364 days more, so that the two agree: 40 gives
    // 14610 days plus the rest, short of the 41st birthday.
    const age = chance.between(23, 66);
    // Drawn once, so that city, postcode and address are missing together; the country stays.
    const isWanderer = chance.is(0.05);
    return {
      firstName: shown(first),
      firm,
      looks,
      age,
      row: {
        Id: idOf(`Contact ${account.Id} ${index}`),
        Name,
        Photo: chance.is(0.88) ? idOf(`Photo ${account.Id} ${index}`) : null,
        Account: account.Id,
        JobTitle: jobs[index % jobs.length] as string,
        Owner: owner.id,
        MobilePhone: chance.is(0.75) ? chance.digits(firm.mobile) : null,
        Phone: String(account["Phone"]).replace(/\d{2}$/, () => String(chance.between(10, 99))),
        Email: `${written(first)}.${written(family)}@${firm.domain}`,
        BirthDate: chance.is(0.4) ? days.date(-Math.round(age * 365.25) - chance.between(1, 364)) : null,
        Country: account["Country"] as string,
        City: isWanderer ? null : (account["City"] as string),
        PostalCode: isWanderer ? null : (account["PostalCode"] as string),
        Address: isWanderer ? null : (account["Address"] as string),
        Confirmed: chance.is(0.85),
        Notes: chance.is(0.25) ? chance.pick(phrases[owner.writes].aboutPeople) : null,
        ...stamps(days, chance, owner.id, firm.since + 1),
      },
    };
  });
}

export function makeContacts(seed: number, days: Days, firms: readonly Firm[]): Person[] {
  const chance = new Chance(seed, "contacts");
  // Shared by the customer firms, so that a name is noticed across firms and not just within one.
  const taken = new Set<string>();
  const [ours, ...others] = firms as [Firm, ...Firm[]];
  const people = others.flatMap((firm) => {
    const staff = makeStaff(firm, chance, days, taken);
    // makeStaff returns at least two people, so there is always someone to pick, and the head is
    // among the candidates.
    firm.row.PrimaryContact = chance.pick(staff.slice(0, 3)).row.Id;
    return staff;
  });
  // Colleagues come first in the list but are drawn last, so their number has no effect on the
  // customers' people.
  return [...makeColleagues(ours, chance, days), ...people];
}

function makeColleagues(firm: Firm, chance: Chance, days: Days): Person[] {
  // Age times 365 leaves out leap days; the 20 days at least that are added make up for them to
  // the age of 80, and 340 at most stay short of the next birthday.
  return Object.entries(colleagues).map(([login, { id, name, job, looks, age, city }], index) => ({
    firstName: name.split(" ")[0] as string,
    firm,
    looks,
    age,
    row: {
      Id: id,
      Name: name,
      Photo: idOf(`Photo ${id}`),
      Account: office.id,
      JobTitle: job,
      Owner: colleagues.ann.id,
      MobilePhone: `+44 7700 90019${index}`,
      Phone: `+44 117 496 011${index}`,
      Email: `${login}@${office.domain}`,
      BirthDate: days.date(-age * 365 - chance.between(20, 340)),
      City: idOf(`City ${city}`),
      Confirmed: true,
      ...stamps(days, chance, colleagues.ann.id, firm.since + 1),
    },
  }));
}

/** How some can be reached besides, option by option. */
export function makeCommunications(seed: number, people: readonly Person[]): Row[] {
  const chance = new Chance(seed, "communications");
  return people.flatMap(({ firm, row: { Id, Phone, MobilePhone, CreatedOn, CreatedBy, ModifiedOn, ModifiedBy } }) => {
    const stamped = { CreatedOn, CreatedBy, ModifiedOn, ModifiedBy } as Record<string, string>;
    // The numbers are functions, so that digits are drawn only for an option that the person gets.
    const options = [
      [0.2, communicationType.secondaryPhone, () => chance.digits(firm.mobile)],
      [0.15, communicationType.homePhone, () => String(Phone).replace(/\d{2}$/, () => chance.digits("##"))],
      [0.25, communicationType.url, () => `www.${firm.domain}/team`],
    ] as const;
    return options.flatMap(([share, CommunicationType, makeNumber]) => {
      const made = chance.is(share) ? makeNumber() : null;
      // The last two digits of a home number can come out as those of the office phone; such a
      // repetition gives no row.
      if (!made || made === Phone || made === MobilePhone) return [];
      return { Id: idOf(`${CommunicationType} ${Id}`), Contact: Id, CommunicationType, Number: made, ...stamped };
    });
  });
}
