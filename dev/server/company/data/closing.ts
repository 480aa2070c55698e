import type { Chance } from "./chance";
import type { Days } from "./days";
import type { Colleague } from "./office";
import type { Stamps } from "./stamps";

/** Deals are won in every month of two years. */
const months = 24;

/** Spreads what colleagues have won: the next deal of each falls into the month in which they have the fewest. */
export class Closing {
  private readonly counts = new Map<string, number[]>();

  constructor(
    private readonly days: Days,
    private readonly chance: Chance,
  ) {}

  /** When a deal came to be and was won; `since` is its first possible day. */
  stamp({ id }: Colleague, since: number): Stamps {
    const counts = this.counts.get(id) ?? Array<number>(months).fill(0);
    this.counts.set(id, counts);
    const possible = counts.map((count, month) => ({ count, month, day: this.findDay(month) }));
    const [chosen] = possible
      .filter(({ day }) => day <= -1 && day > since)
      .sort((one, other) => one.count - other.count || one.month - other.month);
    const won = chosen?.day ?? -1;
    if (chosen) counts[chosen.month] = chosen.count + 1;
    return {
      CreatedOn: this.days.at(Math.max(since, won - this.chance.between(20, 90)), 9).toISOString(),
      CreatedBy: id,
      ModifiedOn: this.days.at(won, this.chance.between(12, 17), this.chance.between(0, 59)).toISOString(),
      ModifiedBy: id,
    };
  }

  /** A day of the month that lies so many back, counted from today. */
  private findDay(month: number): number {
    const today = this.days.at(0);
    const day = month === 0 ? today.getDate() - 1 : this.chance.between(1, 28);
    const date = new Date(today.getFullYear(), today.getMonth() - month, day);
    return Math.round((date.getTime() - today.getTime()) / 86_400_000);
  }
}
