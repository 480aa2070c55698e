/*
 * Calls the client to a record from outside, by a notification or a link, while it is closed,
 * open, being typed in or waiting for a sign-in. Most tests take their records from the device's
 * own database, send them with `push` or `link`, and compare the name shown on the page that
 * opens. Which page lies behind is then checked by going back. The hook fails a test that left
 * errors on the phone, so the tests don't check for them.
 */
import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import type { Topic } from "../../dev/host/topics";
import { Phone } from "./phone";
import { openSignedIn, patience } from "./signedIn";
import { arrive, button, choose, control, signIn } from "./user";

let phone: Phone;
afterEach(async () => {
  expect(phone.errors).toEqual([]);
  await phone.close();
});

/**
 * Pages opened earlier can stay in the document, hidden, with a field of the same label. Only a
 * visible one counts, and `first` keeps Playwright from refusing several matches.
 */
const name = (page: Page) => page.getByLabel("Full name").filter({ visible: true }).first();
/**
 * Asks for visibility first, because `inputValue` would wait for the field and hold up the
 * polling. While nothing is visible the answer is `false`, which equals no name, so the poll goes
 * on.
 */
const expectContact = (page: Page, { name: expected }: Known) =>
  expect.poll(async () => (await name(page).isVisible()) && name(page).inputValue(), patience).toBe(expected);
const menu = (page: Page) => page.locator('.x-navigation-list [data-item-marker="Deal"]');
const back = (page: Page) => button(page, "Back").filter({ visible: true }).tap();

/** Two records of a model that the phone has. */
async function findRecords(modelName = "Contact") {
  // The order makes each run choose the same two records. The cast checks nothing: a caller that
  // uses the second record needs a model with two such names.
  const found = await phone.control<{ Id: string; Name: string }[]>(
    "database",
    `SELECT Id, Name FROM ${modelName} WHERE Name NOT LIKE '%<%' ORDER BY Name LIMIT 2`,
  );
  return found.map(({ Id: recordId, Name: name }) => ({ modelName, recordId, name })) as [Known, Known];
}
/**
 * Taken from `Topic`, so that records read from the database and those announced by the
 * development host can both be given to `push` and `link`.
 */
type Known = Pick<Topic, "modelName" | "recordId" | "name">;
const push = ({ modelName, recordId }: Known) => phone.control("push", { modelName, recordId });
/**
 * A Contact with the id 42 gives a path of `/Contact/42`; an empty id leaves `/Contact/`, which a
 * test below uses as a broken link.
 */
const link = ({ modelName, recordId }: Known) =>
  phone.control("link", { url: `https://hollinwren.example/${modelName}/${recordId}` });

test("who comes through a notification finds its record, and by its arrow the menu; one that isn't there yet is awaited", async () => {
  phone = new Phone();
  // Signing in once leaves the records on the phone. The application is then closed before the
  // notifications come, so they have to be kept until it starts.
  await (await openSignedIn(phone, "offline")).close();
  await phone.control("application", "closed");
  const [first, second] = await findRecords();
  const [account] = await findRecords("Account");
  // Of two the later one counts, and each has its own page.
  for (const record of [account, first]) await push(record);
  const page = await phone.open();
  await expectContact(page, first);
  expect(await menu(page).isVisible()).toBe(false);
  await arrive(page);
  await back(page);
  await menu(page).waitFor();
  // One step back has to reach the bare menu. A page of the account, whose notification came
  // first, would be counted here.
  expect(await page.locator(".x-base-page").filter({ visible: true }).count()).toBe(0);
  await link(account);
  const accountName = page.locator("[id*=Account][id*=_Preview_Name] .x-input-el").filter({ visible: true });
  await expect.poll(() => accountName.inputValue()).toBe(account.name);
  await link(second);
  await expectContact(page, second);
  // A synchronization ends, and the application starts anew.
  await Promise.all([page.waitForEvent("load"), page.evaluate("Quovane.util.reloadPage()")]);
  await expectContact(page, second);
  await arrive(page);
  await back(page);
  await menu(page).waitFor();
  // Two records were opened one after the other and the client has restarted, yet a single step
  // back leaves no page open.
  expect(await page.locator(".x-base-page").filter({ visible: true }).count()).toBe(0);

  // The link has lost its end.
  await link({ ...first, recordId: "" });
  await page.getByText("Record not found").waitFor();
  await button(page, "OK").tap();
  await menu(page).waitFor();

  // The development host marks one topic as new, which is a record that the phone hasn't got.
  const newcomer = (await phone.control<Topic[]>("topics")).find(({ isNew }) => isNew) as Topic;
  await push(newcomer);
  await page.getByText("This record isn't on the device yet").waitFor();
  await button(page, "OK").tap();
  await menu(page).waitFor();
  await choose(page, "Deal");
  await arrive(page);
}, 180_000);

test("who continues an interrupted first synchronization finds what they came for after it", async () => {
  phone = new Phone();
  const before = await openSignedIn(phone, "offline");
  // Makes the state of a first synchronization that never ended: no date of a last one. The
  // promise is awaited until the settings are saved, as the page is closed right after.
  await before.evaluate(`new Promise((success, failure) => {
    Quovane.CurrentUserInfo.lastSyncDate = null;
    Quovane.MobileSettingsManager.save({ data: Quovane.CurrentUserInfo.getData(), success, failure });
  })`);
  await before.close();
  await phone.control("application", "closed");
  const [contact] = await findRecords();
  await push(contact);
  const page = await phone.open();
  const hasRestarted = page.waitForEvent("load", patience);
  await button(page, "Yes").tap();
  await hasRestarted;
  await expectContact(page, contact);
}, 180_000);

test("what is being typed goes only if the user agrees, however many links are opened meanwhile", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "offline");
  const [first, second] = await findRecords();
  await choose(page, "Contact");
  await page.locator(".x-base-page .x-list-title").filter({ visible: true, hasText: first.name }).first().tap();
  await button(page, "Edit").filter({ visible: true }).first().tap();
  await button(page, "Save").waitFor();
  await arrive(page);
  await name(page).fill("Half a na");
  // Two calls for the same record, but one "No" has to settle both, with the typed text still in
  // its field.
  for (const call of [push, link]) await call(second);
  await button(page, "No").tap();
  expect(await name(page).inputValue()).toBe("Half a na");
  await push(second);
  await button(page, "Yes").tap();
  await expectContact(page, second);
  await arrive(page);
  await back(page);
  // Back leads to the list and not to the half-edited page, which was given up with "Yes".
  await page.locator(".x-list-title").filter({ visible: true, hasText: first.name }).first().waitFor();

  await arrive(page);
  await button(page, "Filters").filter({ visible: true }).last().tap();
  const filter = page.getByPlaceholder("Search for filter column").filter({ visible: true });
  await filter.fill("Half");
  // Text in a filter is nothing to lose: the link is followed without a question, and the text is
  // still there on return.
  await link(first);
  await expectContact(page, first);
  await arrive(page);
  await back(page);
  expect(await filter.inputValue()).toBe("Half");
}, 180_000);

test("a record for which the user has to sign in is there afterwards, and a link that comes meanwhile takes its place", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "online");
  // The names tell the order of use, not that of the list: `first` is pushed, and `second` comes
  // by link during the sign-in and has to win.
  const [second, first] = (await phone.control<Topic[]>("topics")) as [Topic, Topic];
  await control(page, "password", { account: "ann", value: "another" });
  await push(first);
  await page.getByText("Authentication error").waitFor();
  // Other requests fail, too, now and when the user is there already.
  const fail = "Quovane.Application.handleAuthenticationFailure({ showMessage: true })";
  await page.evaluate(fail);
  await button(page, "Ok").tap();
  await page.getByLabel("Password").waitFor();
  await page.evaluate(fail);
  // Half a password, to show that neither the link nor the failures before it reset the login
  // page.
  await page.getByLabel("Password").fill("ano");
  await link(second);
  expect(await page.getByLabel("Password").inputValue()).toBe("ano");
  await signIn(page, "ann", "another");
  await expectContact(page, second);
}, 180_000);
