import type { User } from "./company";
import { user } from "./ids";

/** One for each way in which a server treats its users. */
export const users: readonly User[] = [
  { id: user.ann, name: "ann", culture: "en-GB" },
  { id: user.ben, name: "ben", culture: "de-DE", refused: { Account: ["delete"] } },
  { id: user.eva, name: "eva", culture: "en-GB", hasExpiredPassword: true },
  { id: user.ivo, name: "ivo", culture: "en-GB", refused: { "*": ["read", "write", "delete"] } },
  // Ann again, for those who look around in Russian.
  { id: user.anna, name: "anna", culture: "ru-RU" },
];
