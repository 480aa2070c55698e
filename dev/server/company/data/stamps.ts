import type { Chance } from "./chance";
import type { Days } from "./days";

export interface Stamps {
  readonly CreatedOn: string;
  readonly CreatedBy: string;
  readonly ModifiedOn: string;
  readonly ModifiedBy: string;
}

/** When a record came to be and when somebody last touched it, in office hours before today; `since` is its first possible day. */
export function stamps(days: Days, chance: Chance, by: string, since: number): Stamps {
  const created = chance.between(Math.min(since, -1), -1);
  // Most records were touched lately or never again.
  const modified = chance.is(0.5) ? created : chance.between(Math.max(created, -90), -1);
  return {
    CreatedOn: days.at(created, chance.between(8, 11), chance.between(0, 59)).toISOString(),
    CreatedBy: by,
    ModifiedOn: days.at(modified, chance.between(12, 17), chance.between(0, 59)).toISOString(),
    ModifiedBy: by,
  };
}
