/*
 * Follows changes that the server refuses from the device to the user: into the synchronization
 * log, into notices and into e-mails to support. `change` and `erase` alter records through the
 * client's own classes, while rules and rights set on the server decide what it refuses; these
 * must stand before the run that sends the changes. The tests then compare the complete rows or
 * notices shown, so one too many fails as well as one too few. Each test checks `phone.errors`
 * itself at its end.
 */
import { strFromU8, unzipSync } from "fflate";
import type { Frame, Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { findBarriers } from "./accessibility";
import { Phone } from "./phone";
import { openSignedIn, patience } from "./signedIn";
import { button, control, openSection } from "./user";

/**
 * The client's global `Quovane` has no types here, so the functions that run on the page reach it
 * through this one.
 */
type Script = any;

let phone: Phone;
afterEach(() => phone.close());

/** Changes the first record of a model as a page does; answers its name. */
const change = (page: Page | Frame, modelName: string, column: string, value: string): Promise<string> =>
  page.evaluate(
    async ([modelName, column, value]) => {
      // This function runs on the page and sees nothing of this module, which is why its values
      // come in as one serialized tuple.
      const { Quovane } = globalThis as Script;
      // The class of a model has to be there before its records can be loaded, and no page may
      // have needed it yet, as with ContactFile below.
      await new Promise((success) => Quovane.StructureLoader.loadModels({ modelNames: [modelName], success }));
      // No order is asked for. Tests that change a record and mend it later rely on getting the
      // same one both times.
      const [record] = await Quovane.DataUtils.load({ modelName, pageSize: 1, proxy: "qvsql" });
      record.set(column, value);
      const queryConfig = Quovane.QueryConfig.create({ modelName, columns: [column] });
      // `save` answers through callbacks; wrapped in a promise, a failure rejects and ends the
      // test here instead of at a later wait.
      await new Promise((success, failure) => record.save({ queryConfig, success, failure }));
      // Read after saving, so a changed name is answered in its new form: setting Name to
      // "offer.pdf" answers "offer.pdf".
      return record.get("Name");
    },
    [modelName, column, value] as const,
  );

/** Deletes the last record of a model as a page does; answers its name. */
const erase = (page: Page, modelName: string): Promise<string> =>
  page.evaluate(async (modelName) => {
    const { Quovane } = globalThis as Script;
    // Takes the last record where `change` takes the first, so the two meet only if a model has a
    // single record. The name can still be read after erasing, from the object in memory.
    const record = (await Quovane.DataUtils.load({ modelName, proxy: "qvsql" })).at(-1);
    await new Promise((success, failure) => record.erase({ success, failure }));
    return record.get("Name");
  }, modelName);

/**
 * Needs the menu to be open, where Settings can be tapped, and ends there too: the client restarts
 * after a synchronization, and the Contact entry shows that the menu is back. The wait for the
 * load begins before the tap, so a quick restart isn't missed.
 */
async function synchronize(page: Page): Promise<void> {
  await page.locator('[data-item-marker="Settings"]').tap();
  const hasRestarted = page.waitForEvent("load");
  await button(page, "Synchronization").tap();
  await hasRestarted;
  await page.locator('[data-item-marker="Contact"]').waitFor();
}

/** Adds to each refused change an error that only follows from another's and a later one, and errors of no change. */
const addErrors = (page: Page) =>
  page.evaluate(`new Promise((success, failure) => {
    const sql = \`INSERT INTO SysMobileSyncErrorLog (Id, SysMobileLogId, Title, AdditionalData, CreatedOn)
      SELECT 'a' || Id, SysMobileLogId, 'Follows from another', '{"isIgnorable":true}', '2020-01-01' FROM SysMobileSyncErrorLog
      UNION ALL SELECT 'b' || Id, SysMobileLogId, 'Later', NULL, '2100-01-01' FROM SysMobileSyncErrorLog
        WHERE SysMobileLogId IS NOT NULL
      UNION ALL SELECT 'c' || Id, NULL, 'The server is busy', NULL, '2100-01-02' FROM SysMobileSyncErrorLog\`;
    Quovane.Sql.DBExecutor.executeSql({ sqls: [sql], success: () => success(), failure });
  })`);

interface Email {
  readonly toRecipients: readonly string[];
  readonly body: string;
  readonly attachments: readonly string[];
}

/** The e-mails that were put before the user. */
async function emails(): Promise<Email[]> {
  // Answers all e-mails since the phone was made, oldest first. Tests therefore pick one by its
  // place or compare the count with an earlier one.
  const calls = await phone.control<{ args: [Email] }[]>("calls", "QVEmailComposer");
  return calls.map(({ args: [email] }) => email);
}

test("the user reads in the log what was refused and why, corrects it or takes it back, and then the log is empty", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "offline");
  // In offline mode the changes stay on the phone until `synchronize` sends them, so the refusals
  // can be arranged after the changes.
  const contact = await change(page, "Contact", "JobTitle", "Head of nothing");
  // No page needs the class of this one before the log tells of it.
  const file = await change(page, "ContactFile", "Name", "offer.pdf");
  const error = { code: 4, message: { value: 'There is no "Head of nothing" here' } };
  const answer = { status: 400, headers: { "content-type": "application/json" }, body: { error } };
  // `always` keeps the refusal up for later runs as well, so that only correcting the text gets
  // the change through.
  await control(page, "rule", { match: { body: "Head of nothing", times: "always" }, do: answer });
  const erased = await erase(page, "Account");
  // The attachment and the deletion are refused for want of a right, the contact for its content.
  // The log has to offer different actions for the two reasons.
  await control(page, "rights", { model: "ContactFile", write: false });
  await control(page, "rights", { model: "Account", delete: false });

  await synchronize(page);
  // If the run left three errors, this adds nine: for each an ignorable one, a later one for the
  // same change, and one that belongs to no change. The page still has to show four rows: one for
  // each refused change, with its own reason, and a single one for the three equal errors of no
  // change.
  await addErrors(page);
  await button(page, "Review issues").tap();
  // Matches the rows of whichever tab is open, so the same locator serves the log and the pending
  // changes.
  const rows = page.locator("[role=tabpanel] .x-list-item").filter({ visible: true });
  const contactRow = `Record '${contact}' of the entity 'Contact'\nThere is no "Head of nothing" here`;
  // The title has the caption the user knows, "Attachment", while the server's message keeps the
  // model's name, "ContactFile".
  const fileRow = `Record '${file}' of the entity 'Attachment'\nYou have no right to write records of "ContactFile"`;
  const erasedRow = `Record '${erased}' of the entity 'Account'\nYou have no right to delete records of "Account"`;
  const otherRow = "An error occurred while synchronizing\nThe server is busy";
  await expect.poll(() => rows.allInnerTexts()).toEqual([erasedRow, contactRow, fileRow, otherRow]);
  expect(await findBarriers(page)).toEqual([]);
  await page.getByRole("tab", { name: "Pending changes" }).tap();
  // The refused deletion has a row in the log but none among the pending changes.
  await expect.poll(() => rows.allInnerTexts()).toEqual([`Contact: ${contact}`, `Attachment: ${file}`]);
  await page.getByRole("tab", { name: "Log" }).tap();

  const offered = page.locator(".x-actions-list .x-list-title").filter({ visible: true });
  // `nth` counts from 0, so 1 is the contact and 2 the attachment in the order checked above.
  await rows.nth(1).tap();
  await expect.poll(() => offered.allInnerTexts()).toEqual(["Revert changes", "Send report", "Go to record"]);
  await page.getByText("Send report").tap();
  await expect.poll(emails).toEqual([expect.objectContaining({ body: expect.stringContaining("There is no") })]);
  await rows.nth(2).tap();
  await expect.poll(() => offered.allInnerTexts()).toEqual(["Revert changes", "Request access"]);
  await page.getByText("Request access").tap();
  // The `s` flag lets `.*` run across line breaks between the message and the record. The 36
  // characters are a UUID: 32 hexadecimal digits and 4 hyphens.
  const request = new RegExp(`You have no right to write.*${file} \\([\\da-f-]{36}\\)`, "s");
  // Until the second e-mail is there, `?.` gives undefined and the poll tries again.
  await expect.poll(async () => (await emails())[1]?.body).toMatch(request);
  await rows.nth(2).tap();
  await page.getByText("Revert changes").tap();
  await button(page, "Yes").tap();
  // Taking back the change removes its row at once, without another synchronization, and leaves
  // the others alone.
  await expect.poll(() => rows.allInnerTexts()).toEqual([erasedRow, contactRow, otherRow]);

  await rows.nth(1).tap();
  await page.getByText("Go to record").tap();
  await page.locator('[data-item-marker="edit"]').filter({ visible: true }).tap();
  await page.locator("[id*=_Edit_JobTitle] input").fill("Head of everything");
  await button(page, "Save").tap();
  const shown = page.locator("[id*=_Preview_JobTitle] input").filter({ visible: true });
  // Waits for the preview to show the new value, so the change is saved before the next
  // synchronization starts.
  await expect.poll(() => shown.inputValue()).toBe("Head of everything");
  await button(page, "Select Section").filter({ visible: true }).tap();
  await synchronize(page);
  await page.locator('[data-item-marker="Settings"]').tap();
  await page.getByText("Synchronization Log").tap();
  // One locator for both tabs. It has to be awaited before the rows are counted, because `count`
  // answers at once and would also find 0 in a list that is still loading. The deletion's row has
  // to be gone as well, though the right to delete was never given back.
  const nothing = page.getByText("No records").filter({ visible: true });
  await nothing.waitFor();
  await page.getByRole("tab", { name: "Pending changes" }).tap();
  await nothing.waitFor();
  expect(await rows.count()).toBe(0);

  // Another workplace has other sections, and the user needn't sign in again.
  await button(page, "Back").filter({ visible: true }).tap();
  await page.locator("#SettingsPage_workplaceCombobox").tap();
  await page.getByRole("listitem").getByText("Field service").tap();
  // Where its records can't be read at first, nothing of the old one stays to be seen.
  await control(page, "rule", { match: { path: "$batch" }, do: { status: 500 } });
  // A function, since each restart needs a wait of its own, begun together with the tap that
  // causes it.
  const restarts = () => page.waitForEvent("load", patience);
  await button(page, "Yes").tap();
  await page.getByText("An error occurred while synchronizing").waitFor(patience);
  await Promise.all([restarts(), button(page, "OK").tap()]);
  // The first attempt failed at the server; this "Yes" agrees to another, after which the new
  // workplace has to be in force.
  await Promise.all([restarts(), button(page, "Yes").tap()]);
  await page.locator('[data-item-marker="Settings"]').tap();
  await expect.poll(() => page.getByRole("combobox", { name: "Workplace" }).inputValue()).toBe("Field service");
  expect(phone.errors).toEqual([]);
}, 240_000);

test("whoever works with kept records hears once of what the server refuses, and finds it in the log", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "hybrid");
  const error = { code: 4, message: { value: "Nobody is called so" } };
  const answer = { status: 400, headers: { "content-type": "application/json" }, body: { error } };
  // Matches any request whose body contains "Nobody", and so refuses "Nobody else" as well.
  await control(page, "rule", { match: { body: "Nobody", times: "always" }, do: answer });
  await control(page, "rights", { model: "Account", delete: false });
  // Pages left behind can stay in the document with the same markers, so nearly every step here
  // looks only at what is visible.
  const visible = (selector: string) => page.locator(selector).filter({ visible: true });
  const notices = page.locator(".x-notification-item-message");
  const rows = visible("[role=tabpanel] .x-list-item");
  const openFirst = async (section: string, title: string) => {
    await openSection(page, section, title);
    await visible(".x-base-page .x-list-item").first().tap();
    await visible('[data-item-marker="edit"]').waitFor();
  };
  // Starts and ends on the preview page of a record. The field is a textarea while editing and
  // another element in the preview, hence the two selectors; waiting for the new value there tells
  // that saving is over.
  const rename = async (name: string) => {
    await visible('[data-item-marker="edit"]').tap();
    // Until then the page is masked.
    await visible('[data-item-marker="save"]:not([aria-disabled])').waitFor();
    await visible("[id*=_Edit_Name] textarea").fill(name);
    await button(page, "Save").filter({ visible: true }).tap();
    await expect.poll(() => visible("[id*=_Preview_Name] .x-input-el").inputValue()).toBe(name);
  };
  await openFirst("Contact", "Contacts");
  await rename("Nobody");
  await notices.waitFor();
  await rename("Nobody else");
  // Waits for the second refused export to end, so that a second notice would be there by now. The
  // tap then fails if the locator matches more than one.
  await page.waitForFunction("!Quovane.SyncManager.hasSyncOperations()");
  // One notice is enough as long as nobody has read it.
  await notices.tap();
  const nobody = "Record 'Nobody' of the entity 'Contact'\nNobody is called so";
  // Two refused renamings make one row, which still calls the record "Nobody" although its page
  // shows "Nobody else".
  await expect.poll(() => rows.allInnerTexts()).toEqual([nobody]);

  await openFirst("Account", "Accounts");
  // Gives the account a known name, by which the row of its refused deletion is recognized later.
  await rename("Somebody");
  await visible(".x-actions-button").last().tap();
  await visible(".x-actions-list .x-list-title").getByText("Delete").tap();
  await button(page, "Yes").tap();
  await notices.waitFor();
  // The next export has nothing new to tell, and keeps what no other will tell again.
  await openFirst("Deal", "Deals");
  await rename("Anything");
  // The export of the deal is refused nothing. Once it is over, the notice and the row about the
  // deletion must still be there, since no later run would report them again.
  await page.waitForFunction("!Quovane.SyncManager.hasSyncOperations()");
  await notices.tap();
  const undone = "Record 'Somebody' of the entity 'Account'\nYou have no right to delete records of \"Account\"";
  await expect.poll(() => rows.allInnerTexts()).toEqual([undone, nobody]);
  // Now that the log has been read, another export clears the deletion from it. The contact stays,
  // as its change is still refused, and no new notice comes while the user is looking at the log.
  await page.evaluate("Quovane.SyncManager.runExport({})");
  await expect.poll(() => rows.allInnerTexts()).toEqual([nobody]);
  await expect.poll(() => notices.count()).toBe(0);
  expect(phone.errors).toEqual([]);
}, 180_000);

test("what is refused of runs in the background has one notice, whoever began them, until it is mended", async () => {
  phone = new Phone();
  const first = await openSignedIn(phone, "offline");
  // The setting is made on one page, which is then closed, so that the client opened next starts
  // with synchronization in the service switched on.
  await control(first, "setting", { code: "RunMobileSyncInService", value: true });
  const answer = { status: 400, headers: { "content-type": "application/json" }, body: { error: { code: 4 } } };
  await control(first, "rule", { match: { body: "Head of nothing", times: "always" }, do: answer });
  await first.close();
  // Opened in this way, the client runs in a frame named "application", which is why `change`
  // takes a frame as well as a page. `frame` may answer null, hence the cast.
  const page = (await phone.open("")).frame("application") as Frame;
  await page.locator('[data-item-marker="Contact"]').waitFor();
  const notices = page.locator(".x-notification-item-message");
  // Hides the function of the same name above: this one taps nothing and waits for no restart, but
  // starts the run directly and resolves when the client calls `finish`.
  const synchronize = () =>
    page.evaluate(`new Promise((finish) => {
      Quovane.SyncUtils.synchronizeByPlatform({ useCachedSettings: false, syncSteps: [1], finish: () => finish() });
    })`);
  await change(page, "Contact", "JobTitle", "Head of nothing");
  // The phone itself begins this run, not the page. The page hears of the outcome once it is told
  // that the application has resumed.
  await phone.control("task", { syncSteps: [1] });
  await phone.control("event", "resume");
  await notices.waitFor();
  await synchronize();
  // A second refused run, begun by the page this time, must not add a notice to the one from the
  // phone's run.
  expect(await notices.allInnerTexts()).toEqual(["Synchronization error"]);
  await change(page, "Contact", "JobTitle", "Head of everything");
  await synchronize();
  // After the correction the same single place tells of success, and the old error is gone.
  await expect.poll(() => notices.allInnerTexts()).toEqual(["Synchronization complete"]);

  // It waits for what this page is sending.
  await notices.tap();
  // Keeps the page's own export unfinished, so that the synchronization asked for next has
  // something to wait for. `held` below makes sure that the export has reached the server first.
  await control(page, "rule", { match: { body: "Head of slowness" }, do: { hold: "export" } });
  await change(page, "Contact", "JobTitle", "Head of slowness");
  await page.evaluate("Quovane.SyncManager.runExport({})");
  await control(page, "held", { name: "export" });
  const runs = async () => (await phone.control<object[]>("calls", "QVSyncService", "run")).length;
  // Earlier runs are in the list of calls too, so only the difference from this count tells what
  // the taps have caused.
  const before = await runs();
  await page.locator('[data-item-marker="Settings"]').tap();
  // Goes through the three characters of the string, which makes three taps. Together they may
  // show one notice and start one run.
  for (const _tap of "123") {
    await button(page, "Synchronization").tap();
    await expect.poll(() => notices.allInnerTexts()).toEqual(["Synchronizing with Pellium"]);
  }
  await control(page, "release", { name: "export" });
  await expect.poll(() => notices.allInnerTexts(), patience).toEqual(["Synchronization complete"]);
  expect([(await runs()) - before, phone.errors]).toEqual([1, []]);
}, 180_000);

test("support gets usage statistics and logs as files, with what it has to know of the device", async () => {
  phone = new Phone();
  const page = await phone.open("LoginPage.html");
  await button(page, "Continue").waitFor();
  // Nobody is signed in, so the settings that would come from the server are written by hand, with
  // two addresses parted by a semicolon. The promise resolves when the log entry is written, as a
  // report sent earlier might not contain it.
  await page.evaluate(`new Promise((callback) => {
    const MobileAppUsageStatisticsEmail = "a@company.example;b@company.example";
    Object.assign(Quovane.SysSettings, { CollectMobileAppUsageStatistics: "true", MobileAppUsageStatisticsEmail });
    Quovane.SysLogManager.write({ message: "=Opened", component: "Contacts", duration: 12, callback });
  })`);
  // The second report takes the place of the first.
  for (const operation of ["sendUsageStatistics()", "sendUsageStatistics()", "sendErrorLog({})"]) {
    // Each report has to have put its e-mail before the user until the next begins, which also
    // fixes the order in which they are picked below.
    const before = (await emails()).length;
    await page.evaluate(`Quovane.BugReportSender.${operation}`);
    await expect.poll(async () => (await emails()).length).toBe(before + 1);
  }
  const [, statistics, log] = await emails();
  // Both kinds of report carry the same two files. As arrays are compared in full, a third
  // attachment would fail the test.
  const files = ["DeviceInfo.txt", "UsageStatisticsReport.zip"].map((name) => expect.stringContaining(`/Logs/${name}`));
  const toRecipients = ["a@company.example", "b@company.example"];
  expect(statistics).toMatchObject({ toRecipients, attachments: files });
  expect(log).toMatchObject({ attachments: files, body: expect.stringContaining("Platform: Android\n") });
  // Reads the archive on the page, where its address can be fetched, and before `load` is replaced
  // below. The bytes cross over to the test as a plain array of numbers.
  const archive = await page.evaluate(async (address) => {
    const content = await (await fetch(address)).arrayBuffer();
    return [...new Uint8Array(content)];
  }, statistics?.attachments[1] as string);
  // What can't be read is no message's worth.
  await page.evaluate(`Quovane.DataUtils.load = () => Promise.reject(Quovane.create("Quovane.Exception"));
    Quovane.BugReportSender.sendUsageStatistics()`);
  // With loading broken, sending has to end quietly: the mask goes away, and no dialog opens.
  await expect.poll(() => page.evaluate("Quovane.Mask.isMasked()")).toBe(false);
  expect(await page.getByRole("dialog").count()).toBe(0);
  const table = unzipSync(Uint8Array.from(archive))["UsageStatisticsReport.csv"] as Uint8Array;
  // The entry "=Opened" of 12 for Contacts becomes `'=Opened|12|Contacts|` and a UTC time. The
  // apostrophe keeps a spreadsheet from taking the text for a formula.
  expect([strFromU8(table), phone.errors]).toEqual([
    expect.stringMatching(/^'=Opened\|12\|Contacts\|\d{4}-\d\d-\d\dT[\d:.]+Z/),
    [],
  ]);
});
