/*
 * Runs whole synchronizations in a phone's browser with scripts, manifests and answers that are
 * broken, late or held back, and checks that the user can go on working. A test opens a phone,
 * uses `control` to set what the next synchronization will meet, then acts as the user would and
 * waits for what the page shows. The shared `phone` has to be assigned at the start of each test,
 * because `afterEach` closes whatever it holds.
 */
import type { Frame, Page } from "playwright-core";
import { afterEach, expect, inject, test } from "vitest";
import { Phone } from "./phone";
import { openSignedIn, patience } from "./signedIn";
import { arrive, button, choose, control, openSection, signIn } from "./user";

let phone: Phone;
afterEach(() => phone.close());

/** Both the synchronization and the way to it start the page anew. */
async function restart(page: Page): Promise<void> {
  // The wait has to begin before the tap. Begun after it, it could miss a load that was already
  // over and then run until its time is up.
  const restarted = page.waitForEvent("load", patience);
  await button(page, "Synchronization").tap();
  await restarted;
}

/**
 * Its message is what the test later looks for on the screen. The same text also serves as the
 * body of a function further down.
 */
const broken = "throw new Error('nothing to stand on');";

test("scripts that throw take nothing with them but their own pages, and a broken manifest gives way", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "offline");
  const revisions = () =>
    phone.control("database", "SELECT ApplicationRevision AS used FROM SysMobileApplicationSettings");
  const synchronize = async () => {
    await choose(page, "Settings");
    await restart(page);
  };
  // Two of these throw when they are run, while the lone brace can't even be parsed, so both ways
  // for a script to fail are met in one synchronization.
  const modules = { MobileOdometer: broken, MobileActivityGridPage: broken, MobileSyncExtensions: "}" };
  // Both failures come as rejected promises, which a `try` around the running of the script can't
  // catch. The second is rejected with a plain string, so there is no `message` to read from it.
  const late = `(async () => { await null; ${broken} })(); Promise.reject("no answer");`;
  await control(page, "structure", { modules: { ...modules, MobileDealCarousel: late } });
  await synchronize();
  await openSection(page, "Contact", "Contacts");
  await choose(page, "Activity");
  await page.getByText("MobileActivityGridPage.js failed: nothing to stand on").waitFor();
  await button(page, "OK").tap();
  // The user is where they were, and comes back there: the same message would lie over the list.
  for (let count = 0; count < 2; count++) {
    await page.locator("#ContactGridPage .x-list-title").first().tap();
    await arrive(page);
    await button(page, "Back").filter({ visible: true }).tap();
    await arrive(page);
  }

  // With status 200 the request itself succeeds, and only the body shows that this is no manifest.
  await control(page, "rule", { match: { path: "name=appmanifest" }, do: { status: 200, body: broken } });
  await control(page, "structure", { manifest: [{ SyncOptions: { ModelDataImportLimit: 40 } }] });
  await synchronize();
  await openSection(page, "Contact", "Contacts");
  expect([await revisions(), phone.errors]).toEqual([[{ used: 1 }], []]);

  // What a script throws later ends no synchronization that runs it, however the user answers.
  const [contact] = await phone.control<{ id: string }[]>("database", "SELECT Id AS id FROM Contact LIMIT 1");
  await control(page, "row", { model: "Contact", id: contact?.id, values: { Name: "Aaa Changed" } });
  // The timer throws after the script itself has ended without an error.
  const slip = "setTimeout(() => { throw new Error('late slip'); });";
  await control(page, "structure", { modules: { MobileSyncExtensions: slip } });
  await control(page, "rule", { match: { path: "$batch" }, do: { hold: "changes" } });
  // Not awaited yet: the message has to be answered while the changes are still held, and they are
  // released only after that.
  const hasEnded = synchronize();
  await page.getByText("late slip").waitFor();
  await button(page, "OK").tap();
  await control(page, "release", { name: "changes" });
  await hasEnded;
  expect(await openSection(page, "Contact", "Contacts")).toBe("Aaa Changed");

  // A network's own page comes late in place of the map service's script, when the user has gone on.
  await control(page, "rule", { match: { path: "maps/api/js" }, do: { hold: "map", status: 200, body: "<html>" } });
  await choose(page, "AccountMap");
  const script = page.locator("script[src*='maps/api/js']");
  // A script element is never visible, which `waitFor` would wait for by default.
  await script.waitFor({ state: "attached" });
  await openSection(page, "Contact", "Contacts");
  const search = page.getByPlaceholder("Search").filter({ visible: true });
  await search.fill("Typed");
  await control(page, "release", { name: "map" });
  // Once the element is gone the late answer has been dealt with, so the checks below don't run
  // too early.
  await script.waitFor({ state: "detached" });
  expect([await search.inputValue(), await page.locator(".x-msgbox").count(), phone.errors]).toEqual(["Typed", 0, []]);
}, 180_000);

test.each([
  ["in the page", false],
  ["in the background", true],
])(
  "a first sign-in whose configuration came damaged says so, and the next one succeeds: %s",
  async (_, isInService) => {
    phone = new Phone();
    const shell = await phone.open("");
    const page = shell.frame("application") as Frame;
    await page.waitForURL(/LoginPage/);
    await button(page, "Continue").waitFor();
    await control(page, "setting", { code: "RunMobileSyncInService", value: isInService });
    await control(page, "structure", { manifest: [{ SyncOptions: { ModelDataImportLimit: 5 } }] });
    // The rule answers two requests and then lapses, so that the login after the message can get
    // the manifest set just above.
    await control(page, "rule", {
      match: { path: "name=appmanifest", times: 2 },
      do: { status: 200, body: "Too busy" },
    });
    await button(page, "Continue").tap();
    await signIn(page, "ann", inject("password"));
    // In the background the failure is first only announced, and the announcement has to be tapped
    // to bring up the message.
    if (isInService) await page.getByText("Synchronization error").tap();
    await page.getByText("its configuration arrived damaged").waitFor();
    await button(page, "OK").tap();
    // Nothing is typed again: what was entered the first time has to be enough.
    await button(page, "Login").tap();
    await page.locator('[data-item-marker="Contact"]').waitFor(patience);
    expect(phone.errors).toEqual([]);
  },
  180_000,
);

test("scripts that keep the user from synchronizing are left out once, so that better ones can come", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "offline");
  const schemas = [{ SyncOptions: { ModelDataImportLimit: 40 }, CustomSchemas: ["MobileLock"] }];
  const deliver = (text: string) => control(page, "structure", { modules: { MobileLock: text }, manifest: schemas });
  // Another script of theirs adds this to the settings.
  const addition = page.locator(".qv-settings-custom-action-label");
  // `count` doesn't wait, so a zero would mean nothing before the settings are drawn. The button
  // tells that they are.
  const isPlain = async () => {
    await button(page, "Synchronization").waitFor();
    return (await addition.count()) === 0;
  };

  // Settings have no model.
  const launch = "launch() { this.modelClass.getName(); return this.callBase(); }";
  // On a page without a model `getName` throws before `callBase` is reached. Contacts, which have
  // one, still open, but the settings and their button for synchronizing don't.
  await deliver(`Quovane.override("Quovane.controller.BasePage", { ${launch} });`);
  await choose(page, "Settings");
  await restart(page);
  await openSection(page, "Contact", "Contacts");
  await choose(page, "Settings");
  await page.locator(".x-msgbox").waitFor();
  await button(page, "OK").tap();
  await choose(page, "Settings");
  await restart(page);
  expect(await isPlain()).toBe(true);

  await deliver(`Quovane.override("Quovane.Mask", { hide() { ${broken} } });`);
  // Its mask stays for ever; the test needn't wait for as long as a user has to.
  await page.addInitScript(() => {
    // The real function is kept under another name, as the replacement would otherwise call
    // itself. Only a time of exactly 30 seconds is cut to one; other times stay as they are.
    const wait = setTimeout as (work: () => void, time?: number) => number;
    Object.assign(globalThis, {
      setTimeout: (work: () => void, time?: number) => wait(work, time === 30_000 ? 1000 : time),
    });
  });
  await restart(page);
  await restart(page);
  expect(await isPlain()).toBe(true);

  await deliver("");
  await restart(page);
  await choose(page, "Settings");
  // The addition is back, so the scripts were left out for a while and not for good.
  await addition.waitFor();
  expect(phone.errors).toEqual([]);
}, 180_000);
