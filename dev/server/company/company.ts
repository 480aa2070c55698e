import type { Model, Row } from "../store/model";

/** What a business server is set up with. */
export interface Company {
  readonly models: readonly Model[];
  /**
   * All rows by model, the same for the same seed and day. They refer to each other in loops, and one to a record that is
   * gone. A text in a binary column stands for a file, which `makeFile` makes when somebody asks for it.
   */
  rows(options: CompanyOptions): Iterable<readonly [model: string, rows: readonly Row[]]>;
  makeFile(text: string): Uint8Array;
  /** What a name of its small tables is in another language. */
  translate?(name: string, culture: string): string;
  readonly configuration: Configuration;
  readonly users: readonly User[];
  /** Where maps show its addresses. */
  readonly towns: readonly Town[];
}

export interface Town {
  readonly name: string;
  readonly latitude: number;
  readonly longitude: number;
}

/** Who can sign in; contact, type and roles stand in the row of the same identifier in `SysAdminUnit`. */
export interface User {
  readonly id: string;
  readonly name: string;
  readonly culture: string;
  readonly hasExpiredPassword?: boolean;
  /** By model, or for all of them under "*". */
  readonly refused?: Readonly<Record<string, readonly ("read" | "write" | "delete")[]>>;
}

export interface CompanyOptions {
  readonly seed: number;
  /** "large" has 25,000 products. */
  readonly size: "small" | "large";
  /** The moment around which activities lie. */
  readonly now: Date;
}

/** What clients download to make their pages of: scripts by name. */
export interface Configuration {
  /** The packages of the manifest, in the order of delivery. */
  readonly manifest: readonly object[];
  /** One more package for those who have chosen a workplace, by its code. */
  readonly workplaces?: Readonly<Record<string, object>>;
  /** Titles that manifest and modules use, by key and culture. */
  readonly titles: Readonly<Record<string, { readonly "en-GB": string } & Readonly<Record<string, string>>>>;
  /** Modules of script text by name. */
  readonly modules: Readonly<Record<string, string>>;
  /** Pages that clients generate themselves. */
  readonly generatedPages: Readonly<Record<string, { readonly modelName: string; readonly pageType: string }>>;
}
