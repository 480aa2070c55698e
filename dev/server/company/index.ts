import type { Company } from "./company";
import { models } from "./models";
import { users } from "./users";

/** The company that a new server belongs to. */
export const company: Company = {
  models,
  users,
  *rows() {},
  configuration: { manifest: [], titles: {}, modules: {}, generatedPages: {} },
};
