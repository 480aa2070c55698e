import { translate } from "../words";
import type { Company } from "./company";
import { configuration } from "./configuration";
import { countries } from "./data/countries";
import { makeRows } from "./data/rows";
import { makeFile } from "./files";
import { models } from "./models";
import { users } from "./users";

/** The company that a new server belongs to. */
export const company: Company = {
  models,
  users,
  rows: makeRows,
  makeFile,
  translate,
  configuration,
  towns: countries.flatMap(({ cities }) =>
    cities.map(([name, latitude, longitude]) => ({ name, latitude, longitude })),
  ),
};
