/*
 * Gathers the company's records into one list of pairs, each a model name with its rows. The
 * generators run in an order set by what they need: firms come first, people are made from firms,
 * sales from people and products, and activities and papers from people and sales. The
 * hand-written rows of makeSpecial are then appended to the generated ones of the same model. Rows
 * point to each other by identifiers that idOf derives from a text, so both ends of a link must
 * spell that text alike.
 */
import type { Row } from "../../store/model";
import type { CompanyOptions } from "../company";
import { pictureText } from "../files";
import { makeAccounts } from "./accounts";
import { makeActivities } from "./activities";
import { idOf } from "./chance";
import { findFirst, makeCommunications, makeContacts } from "./contacts";
import { Days } from "./days";
import { makeDeals } from "./deals";
import { makeFolders } from "./folders";
import { office } from "./office";
import { makeOverlaps } from "./overlaps";
import { makePapers } from "./papers";
import { makeProducts } from "./products";
import { makeSpecial } from "./special";
import { lookups, makeSystem } from "./system";
import { makeTargets } from "./targets";

/** Everything that the company has written down until the given day. */
export function makeRows({ seed, size, now }: CompanyOptions): (readonly [model: string, rows: readonly Row[]])[] {
  const days = new Days(now);
  const firms = makeAccounts(seed, days, 250);
  const people = makeContacts(seed, days, firms);
  // One place is left for the product that has nothing but its name.
  const products = makeProducts(seed, days, size).slice(1);
  const first = findFirst(people);
  // The bare product added to the result below is not in this list, so makeDeals never gets to see
  // it.
  const { sales, items } = makeDeals(seed, days, people, first, products);
  const activities = makeActivities(seed, days, people, first, sales);
  const { orders, visits, files, history } = makePapers(seed, days, people, first, sales);
  const special = makeSpecial(days, firms);
  // Data holds a short recipe such as "portrait/man/64/Kit", which makeFile can turn into bytes
  // later, so no picture is drawn here. A firm or person whose Logo or Photo is not a string gets
  // no picture row. The couple's identifier repeats the text that makeSpecial uses for their
  // Photo, and the link breaks if either changes.
  const pictures = [
    ...firms.map(({ row, domain, design }) => [row["Logo"], row.Name, `logo/${domain}/${design}`] as const),
    ...people.map(({ row, looks, age }) => [row["Photo"], row["Name"], `portrait/${looks}/${age}/${row.Id}`] as const),
    [idOf("Photo Kit & Ada"), "Kit & Ada Fenwright", "portrait/man/64/Kit"] as const,
  ].flatMap(([Id, name, Data]) => (typeof Id === "string" ? { Id, Name: `${name}.png`, Data } : []));
  // The broken picture carries real bytes instead of a recipe, and they do not form an image. The
  // account made in makeSpecial under the same idOf text has it as its logo.
  return [
    ...lookups,
    [
      "SysImage",
      [
        ...pictures,
        { Id: idOf("broken picture"), Name: "The Old Ferry Landing.png", Data: new TextEncoder().encode("no picture") },
      ],
    ],
    ["Account", [...firms.map(({ row }) => row), ...special.accounts]],
    ["Contact", [...people.map(({ row }) => row), ...special.contacts]],
    ["ContactCommunication", [...makeCommunications(seed, people), ...special.numbers]],
    ["ContactFile", [...files, ...special.files]],
    ["Product", [...products, { Id: idOf("product without anything"), Name: "Sample" }]],
    ["Deal", [...sales.map(({ row }) => row), ...special.deals]],
    ["DealProduct", items],
    ["SalesTarget", makeTargets(seed, days, sales)],
    ["Activity", [...activities, ...special.activities, ...makeOverlaps(days, firms)]],
    ["Order", orders],
    ["Visit", visits],
    ...makeSystem(days, pictureText(`logo/${office.domain}/${office.design}`)),
    ["DuplicatesHistory", [history]],
    ["Folder", makeFolders(people)],
  ];
}
