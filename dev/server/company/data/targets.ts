/*
 * Derives a monthly sales target for each colleague from the deals they won in the past year.
 * Chance is seeded, and is drawn once per colleague in order, so a new colleague in the middle
 * shifts the targets after it.
 */
import type { Row } from "../../store/model";
import { dealStage } from "../ids";
import { Chance, idOf } from "./chance";
import type { Days } from "./days";
import type { Sale } from "./deals";
import { colleagues } from "./office";

/** What each colleague is to sell in a month: somewhat more or less than last year brought. */
export function makeTargets(seed: number, days: Days, sales: readonly Sale[]): Row[] {
  const chance = new Chance(seed, "targets");
  const since = days.date(-365);
  return Object.values(colleagues).map(({ id, name }) => {
    const won = sales.filter(({ row }) => row["Owner"] === id && row["Stage"] === dealStage.won);
    // Dates are compared as text, which follows the calendar as long as both are written year
    // first at equal length.
    const lately = won.filter(({ row }) => String(row["CloseDate"]) >= since);
    const sold = lately.reduce((sum, { row }) => sum + Number(row["Amount"]), 0);
    const stamp = { On: days.at(-365, 9).toISOString(), By: colleagues.malcolm.id };
    // With 120000 sold and a draw of 0.5, the month's 10000 times 1.1 gives "11000.00". Whoever
    // sold nothing gets "1000.00".
    return {
      Id: idOf(`Target of ${name}`),
      Owner: id,
      Amount: Math.max(1000, Math.round(((sold / 12) * (0.9 + chance.next() * 0.4)) / 1000) * 1000).toFixed(2),
      CreatedOn: stamp.On,
      CreatedBy: stamp.By,
      ModifiedOn: stamp.On,
      ModifiedBy: stamp.By,
    };
  });
}
