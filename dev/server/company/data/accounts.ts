/*
 * Makes up the accounts of the demo data from a seed: the office itself first, then firms for each
 * country according to its share. For every firm a name is drawn in the language of its country,
 * and from the bare name follow its industry, its domain and its parent. Names, logo designs and
 * the first bearer of each name are kept in state that all countries share, so the order in which
 * firms are made matters. Beside the database row a firm carries plain values, such as owner and
 * city, which the makers of other records read.
 */
import { accountType } from "../ids";
import { logoDesigns } from "../pictures/logo";
import { Chance, idOf } from "./chance";
import { type Country, countries } from "./countries";
import type { Days } from "./days";
import { type Language, type LanguageName, languages, shown, written } from "./languages";
import { type Colleague, colleagues, office } from "./office";
import { phrases } from "./phrases";
import { stamps } from "./stamps";

/** An account with what others need to know of it. */
export interface Firm {
  /**
   * Only the reference is readonly, so columns can still be set later. Generated firms start with
   * PrimaryContact null.
   */
  readonly row: { Id: string; Name: string; PrimaryContact: string | null; [column: string]: string | number | null };
  readonly language: LanguageName;
  /**
   * A pattern whose # marks stand for digits, as in "+44 7700 900###", not a finished number.
   */
  readonly mobile: string;
  /**
   * Activities tell the office from its customers by this.
   */
  readonly domain: string;
  readonly city: string;
  /** Of its logo. */
  readonly design: number | undefined;
  /**
   * Compared by identity when activities are made, so it has to be the very object from colleagues
   * and not a copy.
   */
  readonly owner: Colleague;
  /** The day on which it became known, counted from today. */
  readonly since: number;
}

/**
 * The position counts: the trades of a language are read by the same index. The name counts too,
 * since the Id of an industry is made from it.
 */
export const industries = [
  "Health",
  "Education",
  "Hospitality",
  "Consulting and law",
  "Manufacturing",
  "Retail",
  "Transport",
  "Technology",
  "Culture",
  "Construction",
];

const sizes = [4, 7, 12, 20, 35, 60, 110, 220, 520];

/** Customers, prospects, partners and suppliers, country by country. */
export function makeAccounts(seed: number, days: Days, count: number): Firm[] {
  // The draws below, except the shuffling of logos, come from this one generator in turn. A draw
  // that is added or moved changes the values of those after it.
  const chance = new Chance(seed, "accounts");
  const names = new Map<LanguageName, { next: number; firms: string[] }>();
  // By the bare name, before a trade is added to it.
  const first = new Map<string, Firm>();
  // Each design is popped at most once, and the office's own is left out beforehand. When none are
  // left, pop gives undefined and the firm has no logo.
  const designs = new Chance(seed, "logos").shuffled(
    [...Array(logoDesigns).keys()].filter((one) => one !== office.design),
  );

  function name(language: LanguageName) {
    const { firms, trades }: Language = languages[language];
    const drawn = names.get(language) ?? { next: 0, firms: chance.shuffled(firms) };
    names.set(language, drawn);
    // With 30 names and next at 32, round is 1 and place is 2; only then does next become 33.
    const [round, place] = [Math.floor(drawn.next / firms.length), drawn.next++ % firms.length];
    const firm = drawn.firms[place] as string;
    // Name and place are the same in every round, so sister firms share the industry. Five letters
    // at place 8 give 13 % 10 = 3, "Consulting and law".
    const industry = (firm.length + place) % industries.length;
    // A name that comes again belongs to a sister firm, which does something else in the same industry.
    const kinds = (trades[industry] as string).split("/");
    // The round moves the choice on: of two kinds, place 4 takes the first in round 0 and the
    // second in round 1.
    const kind = kinds[(place + round) % kinds.length] as string;
    return { firm, industry, name: kind.replace("%", shown(firm)) };
  }

  function make(country: Country, index: number): Firm {
    const language: Language = languages[country.language];
    const owner = Object.values(colleagues).find((one) => one.countries.includes(country.code)) ?? colleagues.ann;
    const { firm, industry, name: Name } = name(country.language);
    const [city, latitude, longitude, postcode, phone] = chance.pick(country.cities);
    // Sister firms share a domain, as it is made from the bare name.
    const domain = `${written(firm)}.example`;
    const employees = Math.round(chance.pick(sizes) * (1 + chance.next()));
    // Drawn once for both coordinates, so that a firm never has a latitude without a longitude.
    const isMapped = chance.is(0.9);
    const near = (degrees: number) => (isMapped ? (degrees + (chance.next() - 0.5) * 0.03).toFixed(6) : null);
    const since = -chance.between(60, 2000);
    const type = chance.weighted({ customer: 60, prospect: 28, partner: 7, supplier: 5 });
    // Must stay below ten, because OpensAt puts a zero before it. Opening at 7 means closing at
    // 16:00:00.
    const opens = chance.between(7, 9);
    const design = chance.is(0.88) ? designs.pop() : undefined;
    const made: Firm = {
      language: country.language,
      mobile: country.mobile,
      domain,
      city,
      design,
      owner,
      since,
      row: {
        Id: idOf(`Account ${country.code} ${index}`),
        Name,
        Logo: design === undefined ? null : idOf(`Logo ${country.code} ${index}`),
        Type: accountType[type],
        Industry: idOf(`Industry ${industries[industry]}`),
        Parent: first.get(firm)?.row.Id ?? null,
        PrimaryContact: null,
        Owner: owner.id,
        Phone: chance.digits(phone),
        Email: `info@${domain}`,
        Web: `www.${domain}`,
        Country: idOf(`Country ${country.code}`),
        City: idOf(`City ${city}`),
        PostalCode: chance.digits(postcode),
        Address: language.address
          .replace("%", chance.pick(language.streets))
          .replace("#", String(chance.between(1, 90))),
        Latitude: near(latitude),
        Longitude: near(longitude),
        AnnualRevenue: chance.is(0.7) ? (employees * chance.between(55, 160) * 1000).toFixed(2) : null,
        Employees: employees,
        OpensAt: `0${opens}:${chance.pick(["00", "30"])}:00`,
        ClosesAt: `${opens + 9}:00:00`,
        Notes: chance.is(0.3) ? chance.pick(phrases[owner.writes].aboutFirms) : null,
        ...stamps(days, chance, owner.id, since),
        CreatedOn: days.at(since, 9, chance.between(0, 59)).toISOString(),
      },
    };
    // Set after the row is made, so the first firm has no parent. Later ones all point to this
    // first one and form no chain.
    if (!first.has(firm)) first.set(firm, made);
    return made;
  }

  // The share is a percentage: 12 of 250 makes 30 firms. Each country is rounded by itself, so the
  // total can differ from count. The index starts again at 0, which is why Ids contain the country
  // code too.
  const accounts = countries.flatMap((country) =>
    Array.from({ length: Math.round((country.share * count) / 100) }, (_, index) => make(country, index)),
  );
  return [ourselves(days), ...accounts];
}

function ourselves(days: Days): Firm {
  // Further back than the 2000 days that bound the other firms, so the office is the oldest
  // account.
  const since = -2100;
  const at = days.at(since, 9).toISOString();
  const owner = colleagues.ann;
  return {
    language: "en",
    mobile: "+44 7700 900###",
    domain: office.domain,
    city: "Bristol",
    design: office.design,
    owner,
    since,
    row: {
      Id: office.id,
      Name: office.name,
      Logo: idOf("Logo office"),
      Type: null,
      Industry: idOf("Industry Retail"),
      PrimaryContact: owner.id,
      Owner: owner.id,
      Phone: "+44 117 496 0100",
      Email: `hello@${office.domain}`,
      Web: `www.${office.domain}`,
      Country: idOf("Country GB"),
      City: idOf("City Bristol"),
      PostalCode: "BS1 4DN",
      Address: "3 Weaver's Court",
      Latitude: "51.453100",
      Longitude: "-2.594200",
      Employees: 64,
      OpensAt: "08:30:00",
      ClosesAt: "17:30:00",
      CreatedOn: at,
      CreatedBy: owner.id,
      ModifiedOn: at,
      ModifiedBy: owner.id,
    },
  };
}
