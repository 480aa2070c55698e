import { Scanner } from "./scanner";
import type { TextTable } from "./texts";

/** What a culture's file assigns its table to. */
const target = "Quovane.Globalization.GlobalizationManager.LocalizableResources";
const escapes: Record<string, string> = { '\\"': '"', "\\\\": "\\", "\\n": "\n" };

/**
 * Reads the table of a culture's file: one assignment of keys and values, a value being a text, texts joined by "+", or a
 * whole number. The file is never run; anything else in it makes the reading fail.
 */
export function readResourceFile(content: string): TextTable {
  const scanner = new Scanner(content);
  const table: TextTable = Object.create(null);
  scanner.expect(target);
  scanner.expect("=");
  scanner.expect("{");
  do {
    const key = readString(scanner);
    scanner.expect(":");
    table[key] = scanner.take(/\d+/y, Number) ?? readText(scanner);
  } while (scanner.skip(","));
  scanner.expect("}");
  scanner.skip(";");
  scanner.expectEnd();
  return table;
}

function readText(scanner: Scanner): string {
  let text = readString(scanner);
  while (scanner.skip("+")) text += readString(scanner);
  return text;
}

function readString(scanner: Scanner): string {
  const quoted = scanner.take(/"(?:[^"\\\r\n]|\\["\\n])*"/y) ?? scanner.fail("a text in double quotes");
  return quoted.slice(1, -1).replace(/\\./g, (pair) => escapes[pair] as string);
}
