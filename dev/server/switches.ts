import type { Refused } from "./rights";
import { type StructureChanges, unchanged } from "./structure/structure";

export interface Authentication {
  readonly type: "Internal" | "Certificate" | "Federated" | "Extended";
  /** The page on which users sign in, below the server's address. */
  readonly authUrl?: string;
}

/** What can be changed of a running server, beside its records: plain data, which a snapshot keeps. */
export interface Switches {
  version: string;
  authentication: Authentication;
  isUnavailable: boolean;
  /** Milliseconds by which the server is ahead of the machine it runs on. */
  clockOffset: number;
  /** What nobody may do, whoever it is. */
  refused: Refused;
  /** What clients are told of a user instead of what the records say, by the user's name. */
  userValues: Readonly<Record<string, Readonly<Record<string, unknown>>>>;
  /** Passwords that were changed, by the user's name. */
  passwords: Readonly<Record<string, string>>;
  structure: StructureChanges;
}

export const initialSwitches: Switches = {
  version: "7.14.2",
  authentication: { type: "Internal" },
  isUnavailable: false,
  clockOffset: 0,
  refused: {},
  userValues: {},
  passwords: {},
  structure: unchanged,
};
