/*
 * Drives the gallery's pages with taps, drags and the way back, and checks what is left on the
 * screen and in the history. The tests share `page`, which is assigned anew when the gallery is
 * opened. `settle` waits for the stage to come to rest and stands before most expectations, since
 * two pages can be in view during a slide. Tests about interrupted slides take several steps
 * within one evaluation, so that no waiting comes between them.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { drag, middleOf, readFirst, tapTwice } from "./touch";

type Script = any;

let page: Page;
openGalleryEach("pages", async (opened) => {
  page = opened;
  await page.evaluate(() => stage.settle());
});

const settle = () => page.evaluate(() => stage.settle());
/**
 * Collects every visible title, so a list with one entry also shows that no other page's bar is
 * still in view.
 */
const title = () => page.locator(".x-titlebar .x-title:visible").allTextContents();
const actionsButton = () => page.locator(".x-actions-button:visible");
const goBack = () => page.evaluate(() => (globalThis as Script).Quovane.Router.back());

test("a list is as it was left when the user comes back, however quickly he goes", async () => {
  const list = page.locator("#GalleryContacts .x-list > .x-inner");
  await list.evaluate((rows) => rows.scrollTo(0, 900));
  await settle();
  await page.evaluate(() => {
    const { util, Router } = (globalThis as Script).Quovane;
    // All calls below happen in one go, without a pause for a slide to end. The record opened last
    // has to win.
    const open = (recordId: number) =>
      util.openPage({
        controllerName: "Quovane.controller.GalleryContact",
        viewXClass: "Quovane.view.GalleryContact",
        pagePosition: 2,
        isStartRecord: true,
        recordId,
      });
    // Each comes while the page before is still sliding.
    open(1);
    Router.back();
    open(2);
    open(3);
  });
  await settle();
  expect(await title()).toEqual(["Hugo Marchetti"]);
  await page.locator(".x-back").tap();
  await settle();
  // A single tap leads from the third record to the list, so the second one was not left in
  // between. The list is still scrolled to 900, and just one page remains in the document.
  expect([await title(), await list.evaluate((rows) => rows.scrollTop)]).toEqual([["Contacts"], 900]);
  expect(await page.locator(".x-base-page").count()).toBe(1);
});

test("a double tap on the way back leaves one page, two quick taps leave two, and a finger that goes on leaves all", async () => {
  const classes = { controllerName: "Quovane.controller.GalleryContact", viewXClass: "Quovane.view.GalleryContact" };
  for (const pageSchemaName of ["One", "Two", "Three", "Four", "Five", "Six"]) {
    const config = { ...classes, pageSchemaName, recordId: 1 };
    await page.evaluate((config) => (globalThis as Script).Quovane.util.openPage(config), config);
    await settle();
  }
  const place = await middleOf(page.locator(".x-back").filter({ visible: true }));
  const pages = () => page.evaluate<number>("Quovane.PageNavigator.getAllHistoryItems().length");
  // The history starts with seven pages, the list and six records. Two taps 200 apart go back
  // once, which leaves 6; 320 apart they count separately and leave 4.
  for (const [apart, left] of [
    [200, 6],
    [320, 4],
  ] as const) {
    await tapTwice(page, place, undefined, apart);
    await settle();
    expect(await pages()).toBe(left);
  }
  await readFirst(page);
  // Each poll makes another drag before it counts, so the way back is repeated until only the
  // first page remains.
  await expect.poll(() => drag(page, place).then(pages), { interval: 150 }).toBe(1);
});

test("a page that is called back while it is sliding in goes back from where it is", async () => {
  const places = await page.evaluate(() => {
    const [contact, contacts] = ["GalleryContact", "GalleryContacts"];
    const places = () => [contact, contacts].map((id) => document.getElementById(id)?.getBoundingClientRect().left);
    const { util, Router } = (globalThis as Script).Quovane;
    util.openPage({ controllerName: `Quovane.controller.${contact}`, viewXClass: `Quovane.view.${contact}` });
    // Puts the slide at 60 milliseconds without waiting. Both measurements are made in the same
    // evaluation, so a difference can only come from the call to `back`.
    for (const animation of document.getAnimations()) animation.currentTime = 60;
    const before = places();
    Router.back();
    return [before, places()];
  });
  expect(places[1]).toEqual(places[0]);
  // Makes sure that the page had already moved in when it was called back; from its starting place
  // the comparison above would show little.
  expect(places[0]?.[0]).toBeLessThan(300);
  await settle();
  expect(await title()).toEqual(["Contacts"]);
});

test("a single action runs at once; several are offered, until their button or the way back closes the offer", async () => {
  await page.getByText("Mei Tanaka").first().tap();
  await settle();
  const offer = page.getByRole("dialog", { name: "Actions" });
  const open = async () => {
    await actionsButton().tap();
    await settle();
    expect(await offer.locator(".x-list-title").allTextContents()).toEqual([
      "Phone",
      "Email",
      "Edit",
      "Copy",
      "Delete",
    ]);
    const list = (await offer.locator(".x-list").boundingBox())!;
    // The offer ends above the button, which therefore stays within reach to close it again.
    expect(list.y + list.height).toBeLessThan((await actionsButton().boundingBox())!.y);
  };
  await open();
  await actionsButton().tap();
  await settle();
  expect(await offer.count()).toBe(0);
  await open();
  // The way back closes just the offer: the record's title must still be there afterwards.
  await goBack();
  await settle();
  expect([await offer.count(), await title()]).toEqual([0, ["Mei Tanaka"]]);
  await open();
  await offer.getByText("Edit").tap();
  await settle();
  expect([await offer.count(), await page.getByLabel("Telephone").isVisible()]).toEqual([0, true]);

  // Once from the edit page to the record and once more to the list, whose button has a single
  // action: it opens the edit page without an offer.
  for (let pages = 0; pages < 2; pages++) await goBack();
  await settle();
  await actionsButton().tap();
  await settle();
  expect(await page.getByLabel("Telephone").isVisible()).toBe(true);
});

test("the offer is as high as its actions; what doesn't fit shows half of the next one", async () => {
  // Offers so many actions and divides the height of the visible area by that of one row. It
  // measures before going back, and it closes the offer so that the next call starts afresh.
  const rowsIn = (count: number) =>
    page.evaluate<number>(`(async () => {
      const view = Quovane.ComponentRegistry.get("GalleryContacts");
      view.showActionsPicker(Array.from({ length: ${count} }, (_, index) => ({ name: "Action" + index })));
      await stage.settle();
      const { element, component } = view.getActionsPicker();
      const rows = component.innerElement.getHeight() / component.getItemAt(0).element.getHeight();
      Quovane.Router.back();
      await stage.settle();
      return rows;
    })()`);
  expect(await rowsIn(2)).toBe(2);
  await page.setViewportSize({ width: 320, height: 568 });
  expect(await rowsIn(5)).toBe(5);
  // Twenty rows don't fit on the small screen. The remainder must be half a row, give or take
  // 0.05, whatever the number of whole rows.
  expect((await rowsIn(20)) % 1).toBeCloseTo(0.5, 1);
});

test("a page that is busy for longer has nothing to be done; without actions it has no button", async () => {
  // The function is sent as text and gets the view as its argument; it can't use variables from
  // the test around it.
  const view = (work: (view: Script) => unknown) =>
    page.evaluate(`(${work})(Quovane.ComponentRegistry.get("GalleryContacts"))`);
  const isOffered = () => actionsButton().isVisible();
  // Right after masking the button is still visible and disappears only later, so a short wait
  // doesn't make it flicker. Unmasking brings it back at once.
  expect(await view((view) => view.setMasked(true).actionsButton.element.getStyle("visibility"))).toBe("visible");
  await expect.poll(isOffered).toBe(false);
  await view((view) => view.setMasked(false));
  expect(await isOffered()).toBe(true);
  await view((view) => view.setActions([]));
  expect([await isOffered(), await page.locator(".qv-footer-container:visible").count()]).toEqual([false, 0]);
});

test("a page's bar can be taken away and comes back as it was", async () => {
  const setBar = (setting: boolean) =>
    page.evaluate((setting) => {
      const view = (globalThis as Script).Quovane.ComponentRegistry.get("GalleryContacts");
      view.setNavigationPanel(setting);
      return view.element.hasCls("x-navigation-panel-showed");
    }, setting);
  // The bar is switched before the titles are read, as the elements are evaluated in turn.
  expect([await setBar(false), await title()]).toEqual([false, []]);
  expect([await setBar(true), await title()]).toEqual([true, ["Contacts"]]);
});
