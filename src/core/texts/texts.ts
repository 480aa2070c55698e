import { root } from "#toolkit/classes/registry";
import { formatText } from "#toolkit/text/format";
import fixed from "../../../resources/texts/en-GB.json";
import { addedTextsOf } from "./addedTexts";

const added = addedTextsOf("en-GB");
const english = { ...fixed, ...added };

/** The keys of all texts. Each culture's table holds every one, but for those that were added beside it. */
export type TextKey = keyof typeof english;
export type TextTable = Record<string, string | number | undefined>;

/**
 * The texts of the cultures applied so far, by key; empty until the first is applied. Scripts read the same table. It
 * has no prototype: a key such as "constructor" finds nothing.
 */
export const texts: TextTable = Object.create(null);
root.LS = texts;
root.LocalizableStrings = texts;
(globalThis as Record<string, unknown>).LocalizableStrings = texts;

/**
 * The text under a key, its places "{0}", "{1}" filled when arguments are given. It is English until a culture is applied:
 * what fails before that must be told too.
 */
export function text(key: TextKey, ...args: readonly unknown[]): string {
  const template = findText(key) ?? (key in added || !isApplied ? String(english[key]) : "");
  return args.length > 0 ? formatText(template, ...args) : template;
}

/** The text under a key that configuration gave, or none. */
export function findText(key: string): string | undefined {
  return texts[key]?.toString();
}

let isApplied = false;

/** Sets the entries of a culture's table; entries that it lacks stay. */
export function applyTexts(table: Readonly<TextTable>): void {
  isApplied = true;
  Object.assign(texts, table);
}
