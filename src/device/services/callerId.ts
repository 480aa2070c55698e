import type { Answers } from "#toolkit/answer";
import { service } from "#toolkit/classes/service";

/** The list by which the phone tells who calls. */
export interface CallerIdService {
  clearAddressBook(config: Answers): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.CallerId": CallerIdService;
  }
}

export const callerId = service("Quovane.CallerId", { clearAddressBook: ({ success, scope }) => success?.call(scope) });
