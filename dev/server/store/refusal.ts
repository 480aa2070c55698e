export type RefusalKind =
  /** The record isn't there. */
  | "notFound"
  /** The `Id` exists already, a unique value does, a lookup's record doesn't, or other records refer to this one. */
  | "database"
  /** Required columns are empty. */
  | "required"
  /** The request asks for what can't be understood or doesn't exist. */
  | "unreadable"
  | "noRights";

/** What the server tells a client that may not have its way; each service has a form of its own for it. */
export class Refusal extends Error {
  constructor(
    readonly kind: RefusalKind,
    message: string,
  ) {
    super(message);
  }
}
