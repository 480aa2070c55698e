/*
 * Makes deals for some of the customers' people and the product rows that belong to them. Each
 * chosen person gets one deal: a stage is drawn first, and it decides the dates, the probability
 * and whether the deal is open. Products are then added until the deal is large enough, and their
 * sum becomes its amount. Won deals get their dates from Closing, which spreads them over the
 * months of each owner and so depends on the order in which deals are made.
 */
import type { Row } from "../../store/model";
import { dealStage } from "../ids";
import { Chance, idOf } from "./chance";
import { Closing } from "./closing";
import type { Person } from "./contacts";
import type { Days } from "./days";
import { type Colleague, office } from "./office";
import { phrases, type Wish } from "./phrases";
import { stamps } from "./stamps";

/**
 * Probability in percent by stage. The keys have to match the names that are weighted below and
 * those of `dealStage`.
 */
export const stages = { qualification: 20, proposal: 50, negotiation: 75, won: 100, lost: 0 };

export interface Sale {
  readonly row: Row;
  readonly person: Person;
  readonly isOpen: boolean;
}

/** What the sales office sells or hopes to, with the products of each deal. */
export function makeDeals(
  seed: number,
  days: Days,
  people: readonly Person[],
  first: ReadonlyMap<Colleague, readonly Person[]>,
  products: readonly Row[],
) {
  const chance = new Chance(seed, "deals");
  // Keyed by the list itself, so that each language has its own pile to draw from. `pop` empties
  // the pile, which is a shuffled copy, and leaves the phrases intact.
  const wishes = new Map<readonly Wish[], Wish[]>();
  /** Each only once, as long as there are others. */
  const nextWish = (all: readonly Wish[]) => {
    const left = wishes.get(all)?.length ? (wishes.get(all) as Wish[]) : chance.shuffled(all);
    wishes.set(all, left);
    return left.pop() as Wish;
  };
  // Has its own chance, because dating a won deal takes many draws that would otherwise shift the
  // rest of the deals.
  const closing = new Closing(days, new Chance(seed, "won deals"));
  // One person of every other firm or so asks for something, some of them twice.
  const asking = people.filter(
    (person) =>
      person.firm.domain !== office.domain && (first.get(person.firm.owner)?.includes(person) || chance.is(0.28)),
  );
  const items: Row[] = [];
  const sales = asking.map((person, index): Sale => {
    const { firm, row: contact } = person;
    // The weights add up to 100, so they are percentages. A draw of 0.5 leaves 50, then 28, then
    // 8, then -5, which is negotiation.
    const stage = chance.weighted({ qualification: 22, proposal: 20, negotiation: 13, won: 30, lost: 15 });
    const isOpen = stage !== "won" && stage !== "lost";
    const Id = idOf(`Deal ${contact.Id}`);
    // Drawn for won deals too, though they don't use it, so that the stage doesn't change how the
    // draws go on. With a firm known for 400 days, an open deal is bounded by -120 and a lost one
    // by -400.
    const touched = stamps(days, chance, firm.owner.id, Math.max(firm.since, isOpen ? -120 : -700));
    const stamped = stage === "won" ? closing.stamp(firm.owner, firm.since) : touched;
    // Open deals close 3 to 150 days ahead; the others closed on the day of their last change, as
    // UTC has it.
    const closes = isOpen ? days.date(chance.between(3, 150)) : stamped.ModifiedOn.slice(0, 10);
    // One deal furnishes a whole house.
    const wanted = index === 7 ? 14 : chance.between(1, 5);
    const wish = nextWish(phrases[firm.owner.writes].deals);
    // The comma ends the product's name, so that a longer word with the same beginning doesn't
    // match. At least one product must fit, as `pick` has nothing to give from an empty list.
    const fitting = products.filter(({ Name }) => String(Name).includes(`${wish.product},`));
    let total = 0;
    // Goes on past the wanted number until the sum reaches 1200: two products for 300 and 500
    // bring a third. Prices must be above zero for this to end.
    for (let place = 0; place < wanted || total < 1200; place++) {
      // What leads the price list sells best.
      const product = chance.pick(chance.is(0.4) ? fitting.slice(0, 5) : fitting);
      const Quantity = chance.pick([1, 2, 4, 6, 8, 12, 20, 40]);
      const amount = Quantity * Number(product["Price"]);
      total += amount;
      items.push({
        Id: idOf(`Product ${place} of ${Id}`),
        Deal: Id,
        Product: product.Id,
        Quantity,
        Price: product["Price"] as string,
        Amount: amount.toFixed(2),
        ...stamped,
      });
    }
    return {
      person,
      isOpen,
      row: {
        Id,
        Name: wish.name,
        Account: firm.row.Id,
        Contact: contact.Id,
        Stage: dealStage[stage],
        Amount: total.toFixed(2),
        Probability: stages[stage],
        CloseDate: closes,
        Owner: firm.owner.id,
        RecordInactive: !isOpen && chance.is(0.06),
        ...stamped,
      },
    };
  });
  return { sales, items };
}
