import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { system } from "#core/platform/system";
import { type Answers, promised } from "#toolkit/answer";
import { define } from "#toolkit/classes/define";
import { find } from "#toolkit/classes/registry";
import "../native/callerIdManager";
import { BaseCallerIdDataLoader, type Caller, callerId } from "./callerId";

const switches: Record<string, boolean> = {};
define("Quovane.Features", { singleton: true, getIsEnabled: (code: string) => switches[code] === true });

const load = vi.fn<(config: Answers<[Caller[]]>) => void>();
define("Test.Callers", { extend: "Quovane.BaseCallerIdDataLoader", load });

const updateAddressBook = vi.fn((_data: unknown, success: () => void, _failure: () => void) => success());
const before = { ...system };

beforeEach(() => {
  Object.assign(switches, { UseMobileCallerId: true, UseMobileDataService: true });
  Object.assign(system, { name: "iOS", isPhone: true });
  vi.stubGlobal("QVCallerId", { updateAddressBook });
  updateAddressBook.mockClear();
  load.mockReset();
  callerId.Manager = find("Quovane.HybridCallerIdManager") as unknown as typeof callerId.Manager;
  callerId.setDataLoader("Test.Callers");
});
afterEach(() => {
  Object.assign(system, before);
  vi.unstubAllGlobals();
});

const update = () => promised<void>((answers) => callerId.updateAddressBook(answers));
const clear = () => promised<void>((answers) => callerId.clearAddressBook(answers));

test("the phone gets the callers that the configuration's loader answers, in the order of their numbers", async () => {
  load.mockImplementation(({ success }) => {
    const contacts = { "491234567890": "Ann", "12345678": "Ben" };
    success?.(BaseCallerIdDataLoader.create().normalizeData(contacts));
  });
  await update();
  await clear();
  expect(updateAddressBook.mock.calls.map(([data]) => data)).toEqual([
    [
      { phone: "12345678", contact: "Ben" },
      { phone: "491234567890", contact: "Ann" },
    ],
    {},
  ]);
});

test.each([
  ["a tablet", () => Object.assign(system, { isPhone: false })],
  ["another system", () => Object.assign(system, { name: "Android" })],
  ["the feature off", () => Object.assign(switches, { UseMobileCallerId: false })],
  ["no data service", () => Object.assign(switches, { UseMobileDataService: false })],
  ["no loader", () => callerId.setDataLoader(null)],
])("with %s nothing is loaded and nothing fails", async (_, change) => {
  change();
  await update();
  expect([load.mock.calls, updateAddressBook.mock.calls]).toEqual([[], []]);
});

test("a failure tells what failed, and the list stays as it was", async () => {
  load.mockImplementation(({ failure }) => failure?.(new Error("offline")));
  await expect(update()).rejects.toThrow("offline");
  expect(updateAddressBook).not.toHaveBeenCalled();
  updateAddressBook.mockImplementationOnce((_data, _success, failure) => failure());
  await expect(clear()).rejects.toMatchObject({ className: "CallerId", method: "updateAddressBook" });
});

test("a number has 8 to 15 characters and doesn't begin with 0", () => {
  const numbers = ["0123456789", "1234567", "12345678", "123456789012345", "1234567890123456", "", null];
  const loader = BaseCallerIdDataLoader.create();
  expect(numbers.filter((number) => loader.isPhoneNumberValid(number))).toEqual(["12345678", "123456789012345"]);
});
