import { replaceable } from "#toolkit/classes/replaceable";
import { Scanner } from "./scanner";
import { findText } from "./texts";

/** A list of names, or lists of names under names: what some texts hold in a form of their own. */
export type EncodedList = string[] | Record<string, string[]>;

/** Reads a text such as "['a', 'b']" or "{days: ['Mon'], months: ['Jan']}"; another form makes the reading fail. */
export function readEncodedList(text: string): EncodedList {
  const scanner = new Scanner(text);
  const value = scanner.skip("{") ? readRecord(scanner) : readList(scanner);
  scanner.expectEnd();
  return value;
}

function readRecord(scanner: Scanner): Record<string, string[]> {
  const record: Record<string, string[]> = {};
  do {
    const name = scanner.take(/[a-z][a-z\d]*/iy) ?? scanner.fail("a name");
    scanner.expect(":");
    record[name] = readList(scanner);
  } while (scanner.skip(","));
  scanner.expect("}");
  return record;
}

function readList(scanner: Scanner): string[] {
  const list: string[] = [];
  scanner.expect("[");
  do {
    list.push((scanner.take(/'[^']+'|"[^"]+"/y) ?? scanner.fail("a text in quotes")).slice(1, -1));
  } while (scanner.skip(","));
  scanner.expect("]");
  return list;
}

export const { decodeLocalizableString, getMonthNames } = replaceable("Quovane.util", {
  /** The list or record that the text under a key holds; a missing or malformed one is an error. */
  decodeLocalizableString(key: string): EncodedList {
    return readEncodedList(findText(key) ?? "");
  },

  getMonthNames(): string[] {
    return decodeLocalizableString("Sys.DateFormat.MonthNames") as string[];
  },
});
