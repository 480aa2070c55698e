/*
 * Decides whether a user may read, write or delete a model's records. The user's own refusals and
 * those for everybody are both consulted, and either suffices; `check` throws where `allow` only
 * tells.
 */
import type { User } from "./company/company";
import { Refusal } from "./store/refusal";

export type Right = "read" | "write" | "delete";
/** What is refused, by model; "*" stands for all of them. */
export type Refused = Readonly<Record<string, readonly Right[]>>;

/** Who may do what. */
export class Rights {
  constructor(private readonly forAll: { readonly refused: Refused }) {}

  allow({ refused = {} }: User, model: string, right: Right): boolean {
    return !isRefused(refused, model, right) && !isRefused(this.forAll.refused, model, right);
  }

  check(user: User, model: string, right: Right): void {
    if (this.allow(user, model, right)) return;
    throw new Refusal("noRights", `You have no right to ${right} records of "${model}"`);
  }
}

/**
 * A model's own list replaces that of "*" instead of adding to it: with { "*": ["read"], Contact:
 * [] } contacts can be read.
 */
const isRefused = (refused: Refused, model: string, right: Right) =>
  (refused[model] ?? refused["*"] ?? []).includes(right);
