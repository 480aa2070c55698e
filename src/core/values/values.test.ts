/*
 * Checks GUIDs, bit masks, system settings and versions against worked results, mostly by calling
 * the imported modules. The manager test takes its class from the registry's root, and the
 * settings test puts its own table on that same root, where settings are read at each call. The
 * last test goes through a script context on a test device instead, and looks there for the
 * operations listed in `names`.
 */
import { expect, test } from "vitest";
import { root } from "#toolkit/classes/registry";
import { ScriptContext, testDevice } from "../../../tests/scriptContext";
import { bitMask } from "./bitMask";
import { bitMaskArray } from "./bitMaskArray";
import { BitMaskManager } from "./bitMaskManager";
import { compareGuids, GUID_EMPTY, genGuid, isEmptyGuid, isGuid, isValidGuid } from "./guid";
import { systemSettings } from "./systemSettings";
import { Version } from "./version";

test("GUIDs", () => {
  const made = Array.from({ length: 50 }, genGuid);
  expect(new Set(made).size).toBe(50);
  // The third group starts with 4 and the fourth with 8, 9, a or b, the version and variant marks
  // of a random UUID. The second digit of the last group is odd, which sets the multicast bit and
  // keeps the node apart from real network card addresses.
  for (const guid of made)
    expect(guid).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f][13579bdf][\da-f]{10}$/);
  const upper = `{${made[0]?.toUpperCase()}}`;
  expect([isGuid(upper), isValidGuid(`{${made[0]}`), compareGuids(upper, made[0])]).toEqual([true, true, true]);
  expect([`${made[0]}0`, ` ${made[0]}`, null].some(isGuid)).toBe(false);
  // The empty GUID is found inside a longer text, a missing value doesn't count as empty, and the
  // empty GUID isn't a valid one.
  expect([isEmptyGuid(`x{${GUID_EMPTY}}`), isEmptyGuid(undefined), isValidGuid(GUID_EMPTY)]).toEqual([
    true,
    false,
    false,
  ]);
  expect(compareGuids("", "")).toBe(false);
});

/**
 * All 31 bits of one word, 2147483647. Bit operators work on signed 32-bit integers, so one more
 * bit would make the word negative.
 */
const full = 2 ** 31 - 1;

test("masks of one word and of several", () => {
  // Positions count from 1 and both ends belong to the range. From 30 to 35, positions 30 and 31
  // give 2 ** 29 + 2 ** 30 in the first word, and 32 to 35 give 15 in the second. A start below 1
  // is cut to 1; a reversed range has no words.
  const masks: [start: number, end: number, words: (number | undefined)[]][] = [
    [1, 31, [full]],
    [1, 32, [full, 1]],
    [31, 31, [2 ** 30]],
    [30, 35, [2 ** 31 - 2 ** 29, 15]],
    [32, 62, [undefined, full]],
    [19, 18, []],
    [0, 0, []],
    [-5, 20, [2 ** 20 - 1]],
  ];
  for (const [start, end, words] of masks) expect([...bitMaskArray.getMask(start, end)]).toEqual(words);
  expect([bitMask.getMask(19, 20), bitMask.getMask(0, 0), bitMask.getMask(1, 31)]).toEqual([786432, 0, full]);
  expect([bitMask.contains(7, 0), bitMask.contains(7, 4), bitMask.contains(3, 4), bitMask.contains(0, 1)]).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

test("a manager picks the form by its width", () => {
  const manager = new (root.util as any).BitMaskManager(48) as BitMaskManager;
  // A width of 31 fits one plain number and has no length. Beyond it the length is the width
  // divided by 31, rounded up: 96 gives 4.
  expect([31, 32, 96, 288].map((width) => BitMaskManager.forWidth(width).length)).toEqual([null, 2, 4, 10]);
  const morning = manager.getMask(30, 40);
  expect([manager.isIntersected(0, morning), manager.isIntersected(manager.getMask(40, 41), morning)]).toEqual([
    false,
    true,
  ]);
  // A width of 48 takes two words, which end at position 62, so 63 to 70 are dropped while 49 to
  // 62 stay.
  expect(manager.or(0, manager.getMask(32, 70))).toEqual([0, full]);
  const month = BitMaskManager.forWidth(31);
  const beyond = month.getMask(32, 32);
  expect([month.or(0, month.getMask(1, 40)), month.isIntersected(beyond, beyond)]).toEqual([full, false]);
});

test("system settings are texts", () => {
  root.SysSettings = { On: "true", Upper: "True", Empty: null, Days: " 15 days" };
  // Null is a value that is present, so the default doesn't replace it; of these four only the
  // missing code falls back to true.
  expect(["On", "Upper", "Empty", "Missing"].map((code) => systemSettings.getBooleanValue(code, true))).toEqual([
    true,
    false,
    false,
    true,
  ]);
  expect([systemSettings.getIntegerValue("Days"), systemSettings.getIntegerValue("Missing")]).toEqual([15, undefined]);
  expect(systemSettings.getBooleanValue("UseMobileUIV2", false)).toBe(true);
});

test("versions compare number by number", () => {
  // Read as 7, 15, 10 and 0, since parseInt stops at the letters of "10beta". Compared as numbers
  // 10 is above 9, though as texts it would sort below.
  const version = new Version("7_15.10-beta");
  expect([
    version.value,
    version.isGreaterThanOrEqual("7.15.9"),
    version.isLessThan("7.16"),
    version.isGreaterThanOrEqual("7.15.10.0"),
  ]).toEqual(["7.15.10beta", true, true, true]);
  expect(new Version("").isLessThan("0.0.1")).toBe(true);
});

/** The operations that scripts call, by the short name of their home. */
const names = {
  "Quovane.Date": "getDateFormat isEmptyByColumnType formatByColumnType areEqual add diff parseDateValue isISODate",
  "Quovane.String": "replaceAll truncate getTextFromHtml urlAppendHash getTypedValue getModelTypedValue",
  "Quovane.Number": "getFormattedValue roundTo roundValue parseByColumnType",
  "Quovane.Object": "isSimple equals splice getKeyByValue",
  "Quovane.Array": "diff pushUnique find sortAlphabetically",
  "Quovane.BitMask": "or add xor remove contains isIntersected getMask",
  "Quovane.BitMaskArray": "or add isIntersected getMask",
  "Quovane.ServiceUtils": "getStatusCodeFromException getExceptionFromResponse isNoInternetConnectionResponse",
  "Quovane.DataServiceUtils": "getResponseStatus isSecurityException getExceptionFromError",
  "Quovane.MetadataUtils": "isItemConfig",
  "Quovane.DatePeriod": "getDateByPeriod getDayByOffset getWeekByOffset getMonthByOffset",
  "Quovane.AsyncManager": "callInOrder each convertArguments",
  "Quovane.DocumentEventManager": "subscribe unsubscribe fire",
  "Quovane.CurrentUserInfo": "saveFromRecord getData clear clearUserData getCurrentRevision",
  "Quovane.ServerInfo": "initialize",
  "Quovane.SystemInfo": "getTechData getMajorVersion",
  "Quovane.util.JSON": "encode decode",
  "Quovane.util":
    "each isEmptyDate compareDate daysInMonth convertISOStringToDate convertDateToCurrentTimeZone getMonthNames " +
    "getFormattedTimezoneOffset decodeLocalizableString getAttributeValue uncapitalize roundTo genGuid compareGUID " +
    "isLookupSubColumn getLookupPathConfig isBinaryColumnPath",
  Quovane: "each encode decode getModelClass evaluateMacrosValue",
};

test("scripts find every operation by name, and the client itself calls what they put in its place", async () => {
  const device = testDevice();
  const context = await ScriptContext.start(device);
  for (const [name, operations] of Object.entries(names)) {
    for (const operation of operations.split(" ")) {
      expect(context.run(`typeof ${name}.${operation}`), `${name}.${operation}`).toBe("function");
    }
  }
  // The original is taken out first, because a replacement that called Quovane.util.genGuid would
  // call itself. 36 is the length of a GUID's text.
  context.run("const { genGuid } = Quovane.util; Quovane.util.genGuid = () => 'mine ' + genGuid().length");
  expect(context.run("Quovane.PerformanceCounter.start()")).toBe("mine 36");
  context.kill();
  device.remove();
});
