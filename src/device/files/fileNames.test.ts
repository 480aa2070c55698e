/*
 * Checks how file names are cleaned and shortened, and how stored paths and addresses are
 * converted. Both tests change shared state that the tested functions read at each call: the
 * platform flag and the registered folder paths.
 */
import { afterEach, expect, test } from "vitest";
import { platform } from "#core/platform/platform";
import { find } from "#toolkit/classes/registry";
import { fileNames } from "./fileNames";
import { toAbsoluteUrl, toRelativeUrl } from "./filePaths";
import "#structure/appDirectoryStructure";

/**
 * Taken before the tests flip the flag, so that each one ends with the real value.
 */
const wasIOS = platform.isIOS;
afterEach(() => {
  platform.isIOS = wasIOS;
});

test("names are cleaned for the system and keep their ending when they are cut", () => {
  const long = "x".repeat(60);
  // The limit is 50: ".docx" leaves 45 characters for the stem. In the last case ".txt" leaves 46,
  // which would split the first emoji, so its half goes too and 49 remain.
  const cases: [name: string, android: string, iOS: string][] = [
    ['a/b:c/"Q": 1*2?=3&4.txt', "a/b:c/'Q' 12=3&4.txt", 'a/b:c/"Q" 1*234.txt'],
    [`${long}.docx`, `${"x".repeat(45)}.docx`, `${"x".repeat(45)}.docx`],
    [`data.csv${long}.csv`, `data.csv${"x".repeat(38)}.csv`, `data.csv${"x".repeat(38)}.csv`],
    [long, "x".repeat(50), "x".repeat(50)],
    [`${"x".repeat(45)}😀😀.txt`, `${"x".repeat(45)}.txt`, `${"x".repeat(45)}.txt`],
  ];
  for (const [name, android, iOS] of cases) {
    platform.isIOS = false;
    expect.soft(fileNames.normalizeName(name)).toBe(android);
    platform.isIOS = true;
    expect.soft(fileNames.normalizeName(name)).toBe(iOS);
  }
  // A point at the very end is no extension, since a character must follow it.
  expect(["a.tar.gz", "none", "end."].map((name) => fileNames.getExtension(name))).toEqual([".gz", "", ""]);
  expect(["x/report.pdf?v=2", "bare"].map((path) => fileNames.getNameFromPath(path))).toEqual(["report.pdf", "bare"]);
});

test("stored paths and addresses turn into each other, also after the root has changed", () => {
  const folders = find<Record<string, string>>("Quovane.AppDirectoryStructure");
  // The paths must be set before the conversions below, which look them up when called.
  Object.assign(folders ?? {}, {
    ApplicationDataDirectoryPath: "Pellium700",
    ApplicationFullRootPath: "files/persistent/",
  });
  const address = "files/persistent/Pellium700/Downloads/a.txt";
  for (const path of [
    "Pellium700/Downloads/a.txt",
    "/Pellium700/Downloads/a.txt",
    "file:///old/root/Pellium700/Downloads/a.txt",
    address,
  ]) {
    expect.soft(toAbsoluteUrl(path)).toBe(address);
  }
  expect(toAbsoluteUrl(null)).toBeNull();
  // An address outside the root comes back unchanged.
  expect([toRelativeUrl(address), toRelativeUrl("img/a.png")]).toEqual(["Pellium700/Downloads/a.txt", "img/a.png"]);
});
