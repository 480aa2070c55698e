/*
 * Tests what lies around the client's pages: the device's mask, downloads, framing, the desk page
 * that shows a phone with its controls beside it, and browsers that lack newer features. The first
 * three tests share one phone and one page, and the framing test navigates that page away from the
 * login page, so a test that needs the login page has to stand before it. The later tests make a
 * phone of their own, close it themselves and expect it to have collected no errors.
 */
import { createServer } from "node:http";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Topic } from "../../dev/host/topics";
import { listen } from "../../dev/server/listen";
import type { Script } from "../contracts/client";
import { findBarriers } from "./accessibility";
import { forgetMethods, forgetRest } from "./oldestBrowsers";
import { Phone } from "./phone";
import { openSignedIn, patience } from "./signedIn";
import { drag } from "./touch";
import { button, openSection, rest } from "./user";

const phone = new Phone();
let page: Page;
beforeAll(async () => {
  page = await phone.open("LoginPage.html");
  // The start-up hides every mask before it shows anything.
  await page.getByRole("button", { name: "Continue" }).waitFor();
});
afterAll(() => phone.close());

test("the device's mask covers the page, shows its text as text and can be cancelled", async () => {
  await page.evaluate(() => {
    const globals = globalThis as Script;
    // The mask goes up first and the message after it, so the message has to stay beneath although
    // it is newer. The tags in the text must come out as written.
    globals.QVMask.show("<b>Wait</b>", 50, 1, true, "Stop", () => globals.QVMask.hide(0));
    globals.Quovane.MessageBox.showMessage("Beneath it");
  });
  // Answers with the text of the mask that lies topmost near the page's corner, or with an empty
  // string where there is none.
  const isCovered = () =>
    page.evaluate(() => document.elementFromPoint(5, 5)?.closest("[role=status]")?.textContent ?? "");
  expect(await isCovered()).toBe("<b>Wait</b>Stop");
  await page.getByRole("button", { name: "Stop" }).click();
  // A click waits until its button is the element that would receive it, so this one succeeds only
  // once the mask has gone.
  await page.getByRole("button", { name: "Ok" }).click();
  expect(await isCovered()).toBe("");
});

test("a file that another application would open comes as a download", async () => {
  // The wait begins before the file is opened, because an event that came earlier would be missed.
  const download = page.waitForEvent("download");
  await page.evaluate(async () => {
    const { Quovane, QVFileIntent } = globalThis as Script;
    // In an address `#` would begin a fragment and `%.` is no valid escape, so the name arrives
    // whole only if it is escaped on the way.
    await (await Quovane.File.create({ name: "plan #1, 50%.txt" })).write({ text: "The plan" });
    QVFileIntent.open("files/persistent/plan #1, 50%.txt");
  });
  expect((await download).suggestedFilename()).toBe("plan #1, 50%.txt");
});

test("the client's pages can frame one another, and no other site can frame them", async () => {
  // Replacing all children leaves a single frame in the page, whatever was there before.
  const frame = (address: string) =>
    page.evaluate((address) => {
      const frame = document.createElement("iframe");
      frame.src = address;
      document.body.replaceChildren(frame);
    }, address);
  await page.goto(phone.address("gallery.html#empty"));
  await frame(phone.address("SyncServicePage.html"));
  // The frame added last comes last in the list. That the client's core has loaded in it shows
  // that the page not only arrived but runs.
  await page.frames().at(-1)?.waitForFunction("globalThis.Quovane?.core");

  // A second server has a port of its own, which makes it another origin for the browser.
  const site = createServer((_, response) => response.setHeader("content-type", "text/html").end("Elsewhere"));
  await page.goto(await listen(site));
  await frame(phone.address("SyncServicePage.html"));
  await page.frameLocator("iframe").getByText("can't be opened from another site").waitFor();
  site.close();
});

test("on a desk the phone keeps its size, the browser goes back in it, and a switch beside it takes its connection", async () => {
  const desk = new Phone({ size: "desk" });
  const page = await desk.open("");
  const application = page.frameLocator("[name=application]");
  await application.getByText("Demo login").click();
  await application.getByRole("button", { name: "Next" }).waitFor();
  // An impatient hand presses twice, and the phone counts one.
  await page.evaluate("history.back(); setTimeout(() => history.back())");
  await application.getByRole("button", { name: "Continue" }).waitFor();
  await expect.poll(() => page.evaluate("history.state")).toBe(3);
  const screen = await page.locator("[name=application]").boundingBox();
  // If the frame has no box, this is 0 / 1, which fails like a phone that is too wide.
  expect((screen?.height ?? 0) / (screen?.width ?? 1)).toBeGreaterThan(1.7);

  const toggle = page.getByRole("switch", { name: "Connection" });
  const place = page.getByLabel("The phone is in");
  await toggle.click();
  await place.selectOption("Lyon");
  await expect
    .poll(() => desk.control("readSettings"))
    .toMatchObject({ connection: "none", location: { latitude: 45.764 } });
  // The reload drops what the page itself remembers, so the switch and the place must come back
  // from the settings the host keeps.
  await page.reload();
  await expect.poll(() => toggle.getAttribute("aria-checked")).toBe("false");
  await expect.poll(() => place.inputValue()).toBe("Lyon");
  // Nobody has signed in, whom they could reach.
  for (const name of ["Notify", "Open link", "Synchronize as scheduled"])
    await expect.poll(() => button(page, name).isDisabled()).toBe(true);
  await toggle.click();
  await expect.poll(() => desk.control("readSettings")).toMatchObject({ connection: "wifi" });
  expect(await findBarriers(page)).toEqual([]);

  // Offline, the browser can't reach the host either.
  const note = page.getByRole("alert").getByText("The phone is out of reach");
  // This cuts off the browser itself, unlike the switch, which changes only the phone's connection
  // and leaves the host within reach.
  await page.context().setOffline(true);
  await note.waitFor();
  await page.context().setOffline(false);
  await note.waitFor({ state: "detached" });
  expect(desk.errors).toEqual([]);
  await desk.close();
});

test("what happens to a phone is done beside it: it is left, closed and called, and what runs in the background goes on", async () => {
  const desk = new Phone({ size: "desk" });
  // Signing in happens on a page of its own, which is closed before the desk page shows the same
  // phone.
  await (await openSignedIn(desk, "offline")).close();
  const page = await desk.open("");
  const application = page.frameLocator("[name=application]");
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
  await application.locator('[data-item-marker="Contact"]').waitFor();
  // The topics are asked for anew at each call, because a newcomer is new only until the phone has
  // it; the end of the test meets the next one.
  const findNewcomer = async () => (await desk.control<Topic[]>("topics")).find(({ isNew }) => isNew) as Topic;
  const newcomer = await findNewcomer();
  await page.getByLabel("Record").selectOption(`New: ${newcomer.name}`);
  await press("Leave");
  await page.getByText("Mobile Lumera").waitFor();
  await press("Notify");
  await press("Synchronize as scheduled");
  await press("Close");
  await application.locator("body").waitFor({ state: "detached" });
  const known = `SELECT Name FROM Contact WHERE Id = '${newcomer.recordId}'`;
  // The application's frame is gone by now, so the row can only come from the synchronization in
  // the background.
  await expect.poll(() => desk.control("database", known), patience).toEqual([{ Name: newcomer.name }]);
  await page.getByText("Asks you to call back").click();
  const name = application.getByLabel("Full name").filter({ visible: true }).first();
  // While the field is hidden this answers `false` at once and the poll goes on, instead of
  // waiting inside `inputValue`.
  await expect.poll(async () => (await name.isVisible()) && name.inputValue(), patience).toBe(newcomer.name);
  await application.getByRole("button", { name: "Call", exact: true }).click();
  await page.getByText("Calls +447700900801").waitFor();
  // The next one can be chosen, too, but isn't.
  const record = page.getByLabel("Record");
  await record.hover();
  // An option of a closed list counts as hidden, so the wait asks only that it is there.
  await record.getByText(`New: ${(await findNewcomer()).name}`).waitFor({ state: "attached" });
  expect(await record.inputValue()).toBe(newcomer.recordId);
  await press("Back");
  await application.locator('[data-item-marker="Contact"]').waitFor();
  expect(desk.errors).toEqual([]);
  await desk.close();
}, 180_000);

test("the oldest browsers take taps, call, and have a menu that can be scrolled and then pushed out", async () => {
  const old = new Phone();
  const page = await openSignedIn(old, "offline");
  // Such scripts run when a page loads, so signing in still had the whole browser, and the reload
  // below is the first to lack the features.
  for (const forget of [forgetMethods, forgetRest]) await page.context().addInitScript(forget);
  await page.setViewportSize({ width: 360, height: 400 });
  await page.reload();
  await openSection(page, "Contact", "Contacts");
  await button(page, "Select Section").tap();
  await rest(page);
  // Not awaited yet: the listener must be in place before the finger moves, or the end of the
  // scrolling could be missed.
  const rested = page.evaluate(
    () =>
      new Promise<void>((end) =>
        (globalThis as Script).Quovane.util
          .getMainController()
          .getView()
          .getMenuList()
          .scrollable.on("scrollend", () => end()),
      ),
  );
  await drag(page, [100, 300], [100, 280], [100, 200], [100, 100]);
  await rested;
  // Only after the menu has come to rest does a drag to the left, from 200 to 60, push it out.
  await drag(page, [200, 200], [170, 200], [60, 200]);
  await expect.poll(() => page.locator(".x-menu-shown").count()).toBe(0);
  await page.locator(".x-base-page .x-list-title").filter({ visible: true }).first().tap();
  await page.evaluate(() => {
    const { QVHost } = globalThis as Script;
    const { call } = QVHost;
    // Each call still goes through to the host; only the address given to `openAddress` is kept
    // aside for the test.
    QVHost.call = (...given: unknown[]) => {
      if (given[3] === "openAddress") Object.assign(globalThis, { opened: given[4] });
      return call(...given);
    };
  });
  await button(page, "Call").first().tap();
  // Until the call arrives the text is `undefined`, which doesn't match, so the poll goes on.
  await expect.poll(() => page.evaluate(() => String((globalThis as Script).opened))).toMatch(/^tel:\+\d+/);
  // Their clock stands in light letters above all pages, and above what covers them.
  const strips = await page.evaluate(() => {
    const { Quovane } = globalThis as Script;
    const picker = new Quovane.controls.FullScreenPicker();
    Quovane.Viewport.add(picker);
    return [Quovane.Viewport, picker].map(({ element }) => getComputedStyle(element.dom).backgroundImage);
  });
  expect(strips).toEqual([0, 1].map(() => expect.stringMatching(/^linear-gradient\(rgb\(36, 86, 199\) 0px/)));
  await old.close();
  expect(old.errors).toEqual([]);
});
