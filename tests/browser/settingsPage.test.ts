/*
 * Drives the settings page, and the caller id page reached from it, in a browser where the
 * client's saving, synchronizing and clearing are replaced by stubs. Before each test a new phone
 * starts the main page and the stubs go in. The stubs share two page globals: a test changes
 * `record` to steer their answers, and `steps` collects what the client asked of them, in order.
 * Stubs that only one test needs are put in before the tap that leads to them, and after each test
 * the phone must have collected no errors.
 */
import type { Page } from "playwright-core";
import { afterEach, beforeEach, expect, test } from "vitest";
import { findBarriers } from "./accessibility";
import { startMainPage } from "./mainPage";
import { Phone } from "./phone";

let phone: Phone;
let page: Page;
/**
 * The script runs as text in the page, and the value of its last expression comes back, awaited if
 * it is a promise. Scripts that would end with an assigned function close with `0`, to answer with
 * something plain.
 */
const run = (script: string): Promise<any> => page.evaluate(script);
const button = (name: string) => page.getByRole("button", { name, exact: true });

/** Opens the settings of a user with two workplaces; `steps` tells what is saved and begun. */
beforeEach(async () => {
  phone = new Phone();
  page = await startMainPage(phone);
  // The block keeps `record` a local constant, so its last statement hands the same object to the
  // page's globals, where later scripts change it and the stubs see the change. The stub for
  // clearing empties the user's info before it answers, on failure too, so a later saving notes
  // the login and passwords only if the client has put them back.
  await run(`{
    const record = { isStarted: false, isCancelable: false };
    Object.assign(Quovane.CurrentUserInfo, {
      ...{ serverUrl: "https://northwind.example.com", login: "ann", password: "secret", workspaceId: "0;Default" },
      ...{ authScheme: "{}", clientCertificateFilePath: "a.pfx", clientCertificatePassword: "pin", workplaceCode: null },
    });
    Quovane.MobileSettingsManager.load = ({ success }) => success(null);
    Quovane.MobileSettingsManager.save = ({ data, success, callback }) => {
      const { login, password, clientCertificatePassword } = Quovane.CurrentUserInfo;
      steps.push([data.ServerUrl, login, password, clientCertificatePassword, data.WorkplaceCode].join());
      success?.();
      callback?.();
    };
    Quovane.SyncService.getSyncData = ({ success }) => success(record);
    Quovane.SyncService.isSyncStarted = ({ success }) => success(record.isStarted);
    Quovane.util.Sync.synchronizeByPlatform = ({ checkIfSyncStarted, syncOptions, start }) => {
      steps.push(["synchronize", checkIfSyncStarted, syncOptions]);
      start();
    };
    Quovane.ApplicationUtils.clearApplicationData = ({ success, failure }) => {
      Quovane.CurrentUserInfo.clear();
      if (record.isBroken) failure(Quovane.create("Quovane.Exception", { message: "The disk is full" }));
      else success();
    };
    Quovane.DataUtils.loadRecords = ({ modelName, success }) =>
      success(["Sales", "Service"].map((Name) => Quovane.create(modelName, { Name, Code: Name })));
    Quovane.SysSettings.RunMobileSyncInService = "true";
    Object.assign(globalThis, { record });
  }`);
});
afterEach(async () => {
  expect(phone.errors).toEqual([]);
  await phone.close();
});

const open = async () => {
  await page.locator('[data-item-marker="Settings"]').tap();
  await page.getByText("Last Synchronization").waitFor();
};

test("the settings tell the server's address and start a synchronization, unless one is in the way", async () => {
  // The flag is set before the settings open, so they meet a synchronization that somebody else
  // began.
  await run("record.isStarted = true");
  await open();
  expect(await page.getByLabel("server address").inputValue()).toBe("https://northwind.example.com");
  const spinner = button("Synchronization").locator("svg");
  await spinner.waitFor();
  await button("Synchronization").tap();
  await page.getByText("until the synchronization is complete").waitFor();
  await button("Ok").tap();
  // Nobody but the settings follows it.
  await run(`record.exceptionData = Quovane.ExceptionSerializer.serialize(Quovane.create("Quovane.Exception"));
    record.isStarted = false`);
  await expect.poll(() => spinner.count()).toBe(0);
  // The tap during the foreign synchronization brought only the message; had it begun another, the
  // stub would have noted it.
  expect(await run("steps")).toEqual([]);
  // Both taps are dispatched in one task, so no answer and no drawing can come between them. The
  // single entry expected in `steps` shows that the second one begins nothing. The 9 pixels put
  // the finger inside the button, not on its edge.
  await button("Synchronization").evaluate((element) => {
    const { x, y } = element.getBoundingClientRect();
    const finger = { pointerId: 1, isPrimary: true, bubbles: true, clientX: x + 9, clientY: y + 9 };
    const tap = ["pointerdown", "pointerup"];
    for (const type of [...tap, ...tap]) element.dispatchEvent(new PointerEvent(type, finger));
  });
  await expect.poll(() => spinner.count()).toBe(1);
  expect(await run("steps")).toEqual([["synchronize", false, { restrictBackgroundMobileData: false }]]);
  // While the user was away, the phone has done it by itself.
  await run(`{
    const row = Quovane.create("SysMobileApplicationSettings", { LastSyncDate: new Date(2027, 0, 31, 9, 45) });
    Quovane.MobileSettingsManager.load = ({ success }) => success(row);
    Quovane.Application.fire("resume");
  }`);
  // Months count from 0, so the row says 31 January 2027, 9:45. The pattern asks only for the day
  // and the time, in that order, and leaves the rest of the date's format open.
  await page.getByText(/Last Synchronization: .*31.*9:45/).waitFor();
});

test("another workplace is taken when the user agrees and no synchronization is in the way, and the connection stays", async () => {
  await open();
  await page.evaluate(() => stage.settle());
  expect(await findBarriers(page)).toEqual([]);
  const field = page.getByRole("combobox", { name: "Workplace" });
  // Settling at the end lets the question or message that a choice brings stand still before the
  // next tap. It also makes the count of dialogs at the end of the test mean something.
  const choose = async (name: string) => {
    await page.locator("#SettingsPage_workplaceCombobox").tap();
    await page.getByRole("listitem").getByText(name).tap();
    await page.evaluate(() => stage.settle());
  };
  await choose("Sales");
  await button("No").tap();
  await run("record.isStarted = true");
  await choose("Service");
  await button("Ok").tap();
  await run("record.isStarted = false");
  // Neither the refused question nor the choice during a synchronization left a trace: the field
  // is empty, no message stands, and nothing was saved.
  expect([await field.inputValue(), await page.getByRole("dialog").count(), await run("steps")]).toEqual(["", 0, []]);

  // Without a server nothing could take the place of what is here.
  await run(`Quovane.Connection.isConnected = (answer) => answer(true);
    Quovane.util.isUrlReachable = ({ url, callback }) => callback(record.isOnline, url); 0`);
  // `record.isOnline` is still undefined, so the stub tells that the address can't be reached
  // although the phone has a connection.
  await choose("Sales");
  await button("Yes").tap();
  await page.getByRole("dialog").getByText("server").waitFor();
  // This message has `OK` where the earlier ones have `Ok`, and `button` compares names exactly.
  await button("OK").tap();
  expect([await field.inputValue(), await run("steps")]).toEqual(["", []]);

  await run("record.isOnline = true");
  await choose("Sales");
  await button("Yes").tap();
  const kept = "https://northwind.example.com,ann,secret,pin";
  const synchronize = ["synchronize", false, { restrictBackgroundMobileData: false }];
  // Three steps in this order: the connection is saved with no workplace, which `join` turns into
  // nothing after the last comma, then it is saved again with `Sales`, and then the
  // synchronization starts.
  await expect.poll(() => run("steps")).toEqual([`${kept},`, `${kept},Sales`, synchronize]);
  // The workplace that is already taken brings no question.
  await choose("Sales");
  expect(await page.getByRole("dialog").count()).toBe(0);
});

test.each([
  { isBroken: false, message: "Locally cached data is successfully cleared" },
  { isBroken: true, message: "The disk is full" },
])("clearing the cache keeps the connection, broken: $isBroken", async ({ isBroken, message }) => {
  await open();
  // Leaving and reloading would take the page and its `steps` away, so both are only noted.
  await run(`record.isBroken = ${isBroken}; Quovane.core.redirectToLoginPage = () => steps.push("leave");
    Quovane.util.reloadPage = () => steps.push("begin anew"); 0`);
  await button("Clear Cache").tap();
  await button("Yes").tap();
  await page.getByText(message).waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "Ok" }).tap();
  // The first step is the saving that follows the clearing, with login and passwords intact. The
  // last one tells the way out: the login page after success, a reload after failure. The mask
  // must be gone in both cases.
  await expect
    .poll(() => run("[steps[0], steps.at(-1), Quovane.Mask.isMasked()]"))
    .toEqual(["https://northwind.example.com,ann,secret,pin,", isBroken ? "begin anew" : "leave", false]);
});

test.each([
  { outcome: "it works", isEnabled: true, state: "done", date: /^\d\d/ },
  { outcome: "the phone doesn't use it", isEnabled: false, told: "'Caller Id' is turned off.", date: /^\d\d/ },
  { outcome: "it fails", failure: "No answer", told: "No answer", date: /^No data/ },
])("the phone is told who calls: $outcome", async ({ isEnabled, failure, state = "waiting", told, date }) => {
  // The stub is written with one fixed answer: a case with `failure` gets the exception, the
  // others succeed.
  await run(`Object.assign(Quovane.CallerId, {
    isSupported: () => true,
    updateAddressBook: ({ success, failure }) => ${
      failure ? `failure(Quovane.create("Quovane.Exception", { message: "${failure}" }))` : "success()"
    },
    isCallerIdEnabled: ({ success }) => success(${isEnabled}),
  }); 0`);
  await open();
  await page.getByText("Caller Id").tap();
  await page.getByText("No data").waitFor();
  await button("Update Caller Id database").tap();
  if (told) {
    await page.getByRole("dialog").getByText(told).waitFor();
    await page.getByRole("dialog").getByRole("button").tap();
  }
  await page.locator(`.qv-state-image-${state}`).waitFor();
  // A date begins with two digits. It changes even where the phone doesn't use the numbers, since
  // the update itself succeeded; after a failure `No data` stays.
  await expect.poll(() => page.locator("#CallerIdPage_LastSyncDateValueLabel").innerText()).toMatch(date);
  await button("Back").tap();
  await page.getByText("Synchronization Log").waitFor();
});

test.each([true, false])(
  "who works online finds the log in the settings if it has something to show: %s",
  async (hasLogs) => {
    await run(`Quovane.SysSettings.MobileApplicationMode = Quovane.ApplicationMode.Online;
    Quovane.Sync.ErrorLogManager.hasLogs = async () => ${hasLogs}`);
    await page.locator('[data-item-marker="Settings"]').tap();
    // The address shows that the page is filled. Without this wait the case `false` would pass at
    // once, on a page that has drawn nothing yet.
    await expect.poll(() => page.getByLabel("server address").inputValue()).toContain("northwind");
    await expect.poll(() => page.getByText("Synchronization Log").isVisible()).toBe(hasLogs);
  },
);
