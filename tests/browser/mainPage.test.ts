/*
 * Tests the main page as a whole, on a phone and on a tablet: its menu, the pages it shows and the
 * routes that the way back follows. Each test calls `start` first, which sets the `phone` and
 * `page` that the other helpers use. Scripts then work on globals of the page: `view` holds the
 * menu and the pages, `shown()` tells which pages are in view, `steps` collects what happened in
 * its order, and `routes` counts the places to go back to. Many tests swap a method of Quovane for
 * one that records its calls or keeps its callbacks, so that answers come when the test wants
 * them.
 */
import type { Page } from "playwright-core";
import { afterEach, describe, expect, test } from "vitest";
import { findBarriers } from "./accessibility";
import { startMainPage } from "./mainPage";
import { Phone, type PhoneOptions } from "./phone";
import { drag, tapAt, tapTwice } from "./touch";

type Script = any;

let phone: Phone;
let page: Page;
// What has gathered in `errors` is checked after each test, so an error there fails even a test
// whose own expectations hold.
afterEach(async () => {
  expect(phone.errors).toEqual([]);
  await phone.close();
});

const settle = () => page.evaluate(() => stage.settle());
/**
 * The search is limited to the menu and goes by marker, so a page that shows the same word doesn't
 * match.
 */
const entry = (marker: string) => page.locator(`.x-navigation-list [data-item-marker="${marker}"]`);
/**
 * The string is evaluated as it stands, and its last value is sent back. Scripts that would end in
 * a component or a function therefore use `void` or finish with a plain value. Names set without a
 * declaration stay as globals for later calls.
 */
const run = (script: string): Promise<any> => page.evaluate(script);

/** A popup that stays on the way back, as a list's filters do. */
const openPopup = () =>
  run(`void (globalThis.popup = Quovane.Viewport.add(
    Quovane.create("Quovane.Container", { popup: { ignoreBack: false }, hidden: true, html: "Filters" }),
  )).show()`);

/**
 * `phone` is set before the page is opened, so the hook above can reach it even if the opening
 * fails.
 */
const start = async (size: PhoneOptions["size"], manifest?: object) => {
  phone = new Phone({ size });
  page = await startMainPage(phone, manifest);
};
/**
 * `ContactPreview` becomes the schema name `MobileContactPreviewPage`, which `config` could
 * override, as it is spread last. The config travels as JSON, and functions would be lost on the
 * way; a test that needs a callback has to call `openPage` in a script of its own.
 */
const openRecord = (name: string, config = {}) =>
  run(`Quovane.util.openPage(${JSON.stringify({ pageSchemaName: `Mobile${name}Page`, ...config })})`);

describe("on a phone", () => {
  test("the menu is open at the start, and nothing but a choice closes it", async () => {
    await start("phone");
    const state = () => run("[view.isMenuClosed, view.getMenuList().element.dom.getBoundingClientRect().x, shown()]");
    const open = [false, 0, []];
    expect(await state()).toEqual(open);
    expect(await findBarriers(page)).toEqual([]);
    // Behind the entries stands the outline of rows once they scroll, as on a turned phone.
    const ground = await entry("Contact").evaluate((row) => getComputedStyle(row).backgroundColor);
    expect(ground).toBe("rgb(255, 255, 255)");
    // The focus is there without a key, and isn't to be seen as a line beside the menu.
    expect(await run("document.activeElement === view.getMenuList().element.dom")).toBe(true);
    expect(await run("getComputedStyle(document.activeElement).outlineStyle")).toBe("none");
    // Three things that could close a menu follow: a drag to the left, a tap beside it and the way
    // back. As no page has been chosen yet, none of them may change the state.
    await drag(page, [240, 400], [160, 400], [60, 400], [10, 400]);
    await tapAt(page, 320, 400);
    await run("Quovane.Router.back()");
    await settle();
    expect(await state()).toEqual(open);
    await run("Quovane.Viewport.addCls('qv-dev-mode'); void 0");
    const banner = "getComputedStyle(document.querySelector('.x-navigation-list .x-list-head'), '::before').content";
    expect(await run(banner)).toContain("Developer mode is on");
    await entry("Contact").tap();
    // Read before `settle`, so the veil has to be transparent as soon as an entry is tapped, not
    // only when the menu has gone.
    const veil = "getComputedStyle(document.querySelector('.x-navigation-veil')).backgroundColor";
    expect(await run(veil)).toBe("rgba(0, 0, 0, 0)");
    await settle();
    expect(await state()).toEqual([true, -256, ["ContactGrid"]]);
    // The order in `steps` counts: the grid comes into view first and loads after that. The choice
    // leaves a single route.
    expect(await run("[steps, routes.getLength(), view.getSelectedMenuItem().get('modelName')]")).toEqual([
      ["ContactGrid comes", "ContactGrid loads"],
      1,
      "Contact",
    ]);
  });

  test("the menu follows the finger; let go at -30 pixels it stays open, at -41 it closes", async () => {
    await start("phone");
    await entry("Contact").tap();
    await settle();
    await page.getByRole("button").tap();
    await settle();
    // Listening on the document in the capture phase, this runs ahead of handlers further down. So
    // it notes where the menu stood under the finger, not where it went after the release.
    await run(`void document.addEventListener("qv-touchend", () => {
      steps.push(view.getMenuList().element.dom.getBoundingClientRect().x);
    }, true)`);
    // The open menu has a place of its own on the way back, hence 2 routes while it stays open
    // over the page and 1 once it is closed.
    for (const [offset, isClosed, length] of [
      [-30, false, 2],
      [-41, true, 1],
    ] as const) {
      // The first pixels only tell what the finger wants.
      await drag(page, [200, 400], [170, 400], [180 + offset, 400]);
      await settle();
      // For -30 the finger ends at 150, for -41 at 139. The menu's way is thus counted from 180,
      // not from 200, where the finger came down.
      expect(await run("[steps.pop(), view.isMenuClosed, routes.getLength()]")).toEqual([offset, isClosed, length]);
    }
    // The device's back button closes it under the finger.
    await page.getByRole("button").tap();
    await settle();
    await run(
      "void document.addEventListener('qv-touchend', () => Quovane.Router.back(), { capture: true, once: true })",
    );
    // Ending at 120, this drag goes far enough to close the menu by itself, and the back button
    // asks for the same during the release. Only the menu's route may go: the page's own has to
    // remain, so the count is 1 and not 0.
    await drag(page, [200, 400], [170, 400], [120, 400]);
    await settle();
    expect(await run("[view.isMenuClosed, routes.getLength()]")).toEqual([true, 1]);
    expect(await entry("Contact").isVisible()).toBe(false);
  });

  test("the second tap of a hasty finger reaches neither what passes beneath it nor the page below", async () => {
    await start("phone");
    await entry("Contact").tap();
    await settle();
    // `steps` is emptied after the listener is added, so that it holds only what the two taps
    // cause.
    await run("void (Quovane.PageNavigator.on('navigate', () => void steps.push('navigate')), steps.splice(0))");
    // The first tap opens the menu, which then passes beneath the finger. The second may neither
    // choose an entry there nor close the menu again.
    await tapTwice(page, [28, 28]);
    await settle();
    expect(await run("[view.isMenuClosed, steps]")).toEqual([false, []]);

    // The page's scripts are still loading when the menu has gone.
    await run(`{
      Quovane.PageCache.clear();
      Quovane.StructureLoader.loadPage = ({ success }) => void (globalThis.come = success);
      Quovane.LastLoadedPageData = { controllerName: "Test.controller.AccountGrid", viewXClass: "Test.view.AccountGrid" };
      document.getElementById("ContactGrid").addEventListener("touchstart", () => steps.push("touched"));
    }`);
    // The place is measured while the entry is still there, as the second tap has to hit the same
    // point once the menu has left.
    const { x, y } = (await entry("Account").boundingBox()) as { x: number; y: number };
    await tapTwice(page, [x + 40, y + 20], settle);
    await settle();
    // Only now is the load answered that was held back. One `navigate` and no `touched` show that
    // the first tap alone had an effect.
    await run("come()");
    await settle();
    expect(await run("[shown(), steps.filter((step) => /navigate|touched/.test(step))]")).toEqual([
      ["AccountGrid"],
      ["navigate"],
    ]);
  });

  test("pages slide, and whoever goes on meanwhile comes where they wanted", async () => {
    await start("phone");
    await entry("Contact").tap();
    // No `settle` follows, so the page is caught while it slides, and both the next opening and
    // the way back begin in the middle of things.
    await openRecord("ContactPreview");
    const isMoving = "document.getAnimations().some(({ effect }) => effect.target.id === 'ContactPreview')";
    expect(await run(isMoving)).toBe(true);
    await openRecord("DealEdit");
    await run("Quovane.Router.back()");
    await settle();
    // The two routes are those of the grid and the preview; DealEdit leaves none behind, though it
    // was left before anything had settled.
    expect(await run("[shown(), routes.getLength()]")).toEqual([["ContactPreview"], 2]);
    await run("Quovane.Router.back()");
    await settle();
    expect(await run("shown()")).toEqual(["ContactGrid"]);
  });

  test("a page that stands apart is made once, ends all others, and leads back to the one before", async () => {
    await start("phone");
    await entry("Contact").tap();
    const main = "Quovane.util.getMainController()";
    // The second round shows that the page is used again, as the cache still has one entry. The
    // navigator's history is empty while the page is open, and yet the way back has to find
    // ContactGrid both times.
    for (const _ of [1, 2]) {
      await run(`Quovane.Router.route("basepage", ${main}, ["testnotice"])`);
      await settle();
      expect(await run("[shown(), view.cache.size, Quovane.PageNavigator.getAllHistoryItems().length]")).toEqual([
        [""],
        1,
        0,
      ]);
      await run("Quovane.Router.back()");
      await settle();
      expect(await run("shown()")).toEqual(["ContactGrid"]);
    }
  });

  test("an entry whose work the user gave up is no longer selected, and the menu is closed", async () => {
    await start("phone");
    await entry("Contact").tap();
    await settle();
    await run("view.toggleMenu()");
    await settle();
    // Takes the action of the menu's last entry and reports its end directly; `false` stands for
    // work that was given up.
    const end = "view.getMenuList().store.getRange().at(-1).get('action').executionEnd(false)";
    await run(`${end}; void 0`);
    await settle();
    expect(await run("[view.isMenuClosed, view.getSelectedMenuItem()]")).toEqual([true, null]);
    // The menu is closed by now, so this second report shows that the end of an action closes it
    // and doesn't merely toggle it.
    await run(`${end}; void 0`);
    expect(await run("view.isMenuClosed")).toBe(true);
  });
});

test("without a connection one page says so, and leads back as soon as there is one", async () => {
  await start("phone");
  // `isOnline` isn't set at first, so the answer is undefined and counts as no connection until
  // the test sets it to true.
  await run(`void (Quovane.Connection.isConnected = (answer) => answer(globalThis.isOnline))`);
  const lose = async () => {
    // The loss is reported twice in a row, as may happen when several requests fail, and must
    // still give one page: the count after the first loss is 1.
    await run("Quovane.RequestManager.fire('connectionlost'); Quovane.RequestManager.fire('connectionlost')");
    await settle();
  };
  const again = async () => {
    await page.getByRole("button", { name: "Try again" }).tap();
    await settle();
  };
  await lose();
  expect(await findBarriers(page)).toEqual([]);
  await again();
  expect(await run("[routes.getLength(), view.isMenuClosed]")).toEqual([1, true]);
  await run("void (globalThis.isOnline = true)");
  await again();
  expect(await run("view.isMenuClosed")).toBe(false);
  await entry("Contact").tap();
  await openRecord("ContactPreview");
  await lose();
  await again();
  // With an entry selected, the way back leads to the page of that entry. So ContactGrid comes,
  // with one route, and not the ContactPreview that was open when the connection was lost.
  expect(await run("[shown(), routes.getLength()]")).toEqual([["ContactGrid"], 1]);
  // A popup goes with its page: the way back leads to that.
  await openPopup();
  await lose();
  await run("Quovane.Router.back()");
  await settle();
  expect(await run("[shown(), routes.getLength()]")).toEqual([["ContactGrid"], 1]);
  // Without a selected entry there is no section to return to. This time ContactPreview itself has
  // to come back, with both routes.
  await run("view.deselectMenu()");
  await openRecord("ContactPreview");
  await lose();
  await again();
  expect(await run("[shown(), routes.getLength()]")).toEqual([["ContactPreview"], 2]);

  await lose();
  // From here on `openPage` only records, so the page about the connection stays and its button
  // can be pressed twice. The second press has to work like the first.
  await run("void (Quovane.util.getMainController().openPage = ({ viewXClass }) => steps.push(viewXClass))");
  for (const _ of [1, 2]) await page.getByRole("button", { name: "Settings" }).tap();
  expect(await run("steps.slice(-2)")).toEqual(["Quovane.view.SettingsPage", "Quovane.view.SettingsPage"]);
});

test("when the server asks anew who the user is, the page starts again after the sign-in, unless told otherwise", async () => {
  await start("phone");
  // The sign-in succeeds at once and the reload is only noted. The page thus stays alive, and
  // `steps` shows the order of both.
  await run(`{
    Quovane.LoginManager.login = (config) => {
      steps.push("login");
      config.success();
    };
    Quovane.util.reloadPage = () => void steps.push("reload");
  }`);
  // The mask is put up after the first failure, so the `false` expected below shows that the
  // second one takes it away. Only the first, which has no `success` of its own, may end in a
  // reload.
  await run("Quovane.Application.handleAuthenticationFailure(); Quovane.Mask.show()");
  await run("Quovane.Application.handleAuthenticationFailure({ success: () => void steps.push('go on') })");
  expect(await run("[steps.splice(0), Quovane.Mask.isMasked()]")).toEqual([
    ["login", "reload", "login", "go on"],
    false,
  ]);
  // With `showMessage` the sign-in has to wait until the message is confirmed. `splice(0)` has
  // emptied `steps`, so anything in it before the tap on OK would be too early.
  await run("Quovane.Application.handleAuthenticationFailure({ showMessage: true })");
  expect(await run("steps")).toEqual([]);
  await page.getByRole("button", { name: "OK" }).tap();
  expect(await run("steps")).toEqual(["login", "reload"]);
});

test("whoever doesn't sign in anew comes back to the page before, as it was", async () => {
  await start("tablet");
  await run("Quovane.BaseLauncher.initializeRoutes(() => {})");
  await entry("Contact").tap();
  await settle();
  await openPopup();
  // The sign-in isn't replaced here, so its page really comes and can be left by its first button.
  await run("Quovane.Application.handleAuthenticationFailure()");
  await settle();
  // It would lie over the sign-in page.
  expect(await run("popup.isHidden()")).toBe(true);
  await page.locator("#CredentialsPage").getByRole("button").first().tap();
  await settle();
  // The popup that was hidden for the sign-in has to show again, above the same grid and with the
  // menu still closed.
  expect(await run("[shown(), view.isMenuClosed, view.cardIsEmpty, popup.isHidden()]")).toEqual([
    ["ContactGrid"],
    true,
    false,
    false,
  ]);
});

test("an invitation goes with a tap beside it, and each is a new one", async () => {
  await start("phone");
  // Opening an address is replaced by a note of its second argument, so no window opens. An entry
  // is selected beforehand, so that the invitation has a selection to clear.
  await run(`{
    Quovane.util.openUrl = (url, inNewWindow) => steps.push(inNewWindow);
    view.selectByName("logout", false, true);
  }`);
  const invite = () => run("Quovane.create('Quovane.core.action.MarketingEventAction').execute(); void 0");
  const sheet = page.locator(".qv-marketing-event-page");
  await invite();
  expect(await run("view.getSelectedMenuItem()")).toBe(null);
  await settle();
  await tapAt(page, 180, 30);
  await settle();
  expect(await sheet.count()).toBe(0);
  await invite();
  await page.getByRole("button", { name: "REGISTER" }).tap();
  // The single `true` says that REGISTER opened one address, in a new window, and that the first
  // invitation, ended by the tap beside it, opened none.
  expect([await sheet.count(), await run("steps")]).toEqual([0, [true]]);
});

test("each opening is a route, which leaves as many places behind as the navigator closes pages", async () => {
  await start("phone");
  await entry("Contact").tap();
  await openRecord("ContactPreview");
  // This function runs inside the page, so it can't use the variables of the test around it.
  // `Script` is only a type and is gone by then.
  const taken = await page.evaluate(() => {
    const { Quovane } = globalThis as Script;
    const taken: unknown[] = [];
    // The router only records, so no page opens. An entry is the route's name, a space and the
    // offset, with nothing after the space if there is none.
    Quovane.Router.route = (name: string, _scope: object, _args: unknown[], config: Script) =>
      taken.push(`${name} ${config.offset ?? ""}`);
    const open = (config: object) => {
      // The length before the call is the index that a new entry would get. If `openPage` takes no
      // route, that place stays undefined and null is returned.
      const { length } = taken;
      Quovane.util.openPage(config);
      return taken[length] ?? null;
    };
    return [
      open({ controllerName: "A", viewXClass: "B" }),
      open({ controllerName: "A", pageSchemaName: "C" }),
      open({}),
      open({ pageSchemaName: "C" }),
      open({ pageSchemaName: "C", isStartRecord: true }),
      open({ pageSchemaName: "C", isStartRecord: true, isStartPage: true }),
      open({ pageSchemaName: "C", routeConfig: { offset: 2 } }),
    ];
  });
  // A controller with a schema name but no view class opens nothing, nor does an empty config. A
  // start record gives offset 1; with `isStartPage` as well it is -1; an offset of 2 in
  // `routeConfig` is passed on as it is.
  expect(taken).toEqual(["page ", null, null, "record ", "record 1", "record -1", "record 2"]);
});

test("an answer that comes after the user went on opens nothing, and a section that fails can be chosen again", async () => {
  await start("phone");
  // `waiting` keeps the config of each load in the order of opening. Contact's load is answered
  // only after Account was chosen, so its page may no longer come.
  const waiting = await run(`(() => {
    const waiting = [];
    Quovane.StructureLoader.loadPage = (config) => waiting.push(config);
    Object.assign(globalThis, { waiting });
    Quovane.PageCache.clear();
    view.selectByName("Contact");
    view.selectByName("Account");
    Quovane.LastLoadedPageData = { controllerName: "Test.controller.ContactGrid", viewXClass: "Test.view.ContactGrid" };
    waiting[0].success();
    return waiting.map(({ pageName }) => pageName);
  })()`);
  await settle();
  expect([waiting, await run("shown()")]).toEqual([["MobileContactGridPage", "MobileAccountGridPage"], []]);
  // The test puts the mask up itself right before the failure, which has to take it away so that
  // the message can be confirmed.
  await run("Quovane.Mask.show(), waiting[1].failure(new Error('broken'))");
  expect(await run("Quovane.Mask.isMasked()")).toBe(false);
  await page.getByRole("button", { name: "OK" }).tap();
  await settle();
  expect(await run("[view.isMenuClosed, view.getSelectedMenuItem(), routes.getLength()]")).toEqual([false, null, 1]);
  // Loads are still only collected and none is answered here, so ContactGrid comes from what its
  // late answer brought. That answer opened nothing, but it wasn't lost.
  await entry("Contact").tap();
  await settle();
  expect(await run("shown()")).toEqual(["ContactGrid"]);
  // The page of a notification that fails takes away neither the section chosen right before it, nor a popup.
  await run("view.selectByName('Deal')");
  // Opened after Deal, so in the script below `at(-2)` is Deal's load and `at(-1)` that of Broken.
  // Deal's answer has to count although a later opening is under way.
  await openRecord("Broken");
  await run(`{
    Quovane.LastLoadedPageData = { controllerName: "Test.controller.DealGrid", viewXClass: "Test.view.DealGrid" };
    waiting.at(-2).success();
    waiting.at(-1).failure(new Error("broken"));
  }`);
  await page.getByRole("button", { name: "OK" }).tap();
  await settle();
  await openPopup();
  // The event goes ahead of the opening, as with a notification. When that page fails, the popup
  // must still be there.
  await run("Quovane.Application.fire('summoned', { kind: 'link', data: {} })");
  await openRecord("Broken");
  await run("waiting.at(-1).failure(new Error('broken'))");
  expect(await run("[shown(), popup.isHidden()]")).toEqual([["DealGrid"], false]);
  await page.getByRole("button", { name: "OK" }).tap();
  // Whoever has covered the screen until their page comes hears that it doesn't.
  await run(`{
    const open = (name) =>
      Quovane.util.openPage({ pageSchemaName: name, onPageGivenUp: () => steps.push(name + " given up") });
    for (const name of ["First", "Second"]) open(name);
    waiting.at(-1).success();
  }`);
  // First is given up because Second was opened before its load was answered. Second gets its
  // answer, so its own callback must stay silent.
  expect(await run("steps.filter((step) => /given up/.test(step))")).toEqual(["First given up"]);
});

describe("on a tablet", () => {
  const turn = async (width: number, height: number) => {
    await page.setViewportSize({ width, height });
    await settle();
  };

  test("list and record stand side by side, and turned upright the record alone", async () => {
    await start("tablet");
    await page.getByText("Select Section").waitFor();
    expect(await findBarriers(page)).toEqual([]);
    await entry("Contact").tap();
    expect([await run("shown()"), await page.getByText("Select Section").count()]).toEqual([["ContactGrid"], 0]);
    await openRecord("ContactPreview", { isStartRecord: true });
    expect(await run("[shown(), view.mode]")).toEqual([["ContactGrid", "ContactPreview"], "DualPage"]);
    const widths = await run("['ContactGrid', 'ContactPreview'].map((id) => document.getElementById(id).offsetWidth)");
    // The record is one and a half times as wide as the list, two fifths to three, with a
    // tolerance of 0.05.
    expect(widths[1] / widths[0]).toBeCloseTo(1.5, 1);
    // What is open over the list closes with a tap on the record, too.
    await run(`sheet = Quovane.create("Quovane.Sheet", { popup: true, hideOnMaskTap: true });
      Quovane.ComponentRegistry.get("ContactGrid").add(sheet).show()`);
    await settle();
    // At 900 of 1024 pixels the tap lands on the record, outside the list that holds the sheet.
    await tapAt(page, 900, 400);
    await settle();
    expect(await run("sheet.isHidden()")).toBe(true);
    // It goes with its list, and keeps nobody from the record.
    await run("sheet.show()");
    await settle();
    await turn(768, 1024);
    expect(await run("[shown(), view.mode]")).toEqual([["ContactPreview"], "SinglePage"]);
    // The sheet was still open when its list left the view. An ancestor marked `inert` would mean
    // that the sheet goes on blocking the record.
    expect(await run("document.getElementById('ContactPreview').closest('[inert]')")).toBe(null);
    await run("view.toggleMenu()");
    await turn(1024, 768);
    // The menu was opened while the tablet stood upright, and a tap beside it has to close it
    // after the turn as well.
    await tapAt(page, 900, 400);
    await settle();
    expect(await run("view.isMenuClosed")).toBe(true);
    await openRecord("DealEdit");
    await run("Quovane.Router.back()");
    expect(await run("shown()")).toEqual(["ContactGrid", "ContactPreview"]);
    await run("view.selectByName('Account')");
    expect(await run("shown()")).toEqual(["AccountGrid"]);
  });

  test("a notification's record takes the place of the one beside the list, and the list's popup comes again after it", async () => {
    await start("tablet");
    await entry("Contact").tap();
    await openRecord("ContactPreview", { isStartRecord: true });
    await openPopup();
    await run("Quovane.Application.fire('summoned', { kind: 'link', data: {} })");
    await openRecord("DealEdit", { isStartRecord: true });
    await settle();
    const state = () => run("[shown(), routes.getLength(), popup.isHidden()]");
    // DealEdit stands where ContactPreview was. The way back therefore leads to the list alone and
    // not to the preview, and the popup shows again.
    expect(await state()).toEqual([["ContactGrid", "DealEdit"], 3, true]);
    await run("Quovane.Router.back()");
    await settle();
    expect(await state()).toEqual([["ContactGrid"], 2, false]);

    // The list can be used beside the page: its popup is wanted above that, and with nothing that lay over it.
    await run(`void (globalThis.picker = Quovane.Viewport.add(
      Quovane.create("Quovane.Container", { popup: true, hidden: true, html: "Date" }),
    )).show()`);
    await run("Quovane.Application.fire('summoned', { kind: 'link', data: {} })");
    await openRecord("DealEdit");
    await settle();
    expect([await state(), await run("picker.isHidden()")]).toEqual([[["ContactGrid", "DealEdit"], 3, true], true]);
    // Showing the popup again puts its place above that of the record: the count stays at 3, and
    // the next way back takes away the popup alone, leaving DealEdit beside the list.
    await run("void popup.show()");
    expect(await state()).toEqual([["ContactGrid", "DealEdit"], 3, false]);
    await run("Quovane.Router.back()");
    await settle();
    expect(await state()).toEqual([["ContactGrid", "DealEdit"], 2, true]);
  });

  test.each([
    ["DualPage", ["ContactGrid", "ContactPreview"]],
    ["SinglePage", ["ContactPreview"]],
  ])("what the server wants, %s, holds however the tablet is held", async (TabletViewMode, shown) => {
    await start("tablet", { TabletViewMode });
    await entry("Contact").tap();
    await openRecord("ContactPreview");
    // Without a fixed mode, 768 by 1024 shows one page and 1024 by 768 shows two. Each mode thus
    // meets one position in which the size alone would decide otherwise.
    for (const [width, height] of [
      [768, 1024],
      [1024, 768],
    ] as const) {
      await turn(width, height);
      expect(await run("shown()")).toEqual(shown);
    }
  });

  test("a record that follows a page that stands apart comes into view, and stays if the next one fails", async () => {
    await start("tablet");
    await run(`Quovane.Router.route("basepage", Quovane.util.getMainController(), ["testnotice"])`);
    await openRecord("ContactPreview");
    await settle();
    // A width of 1024 is the whole screen: no section was chosen, so no list stands beside the
    // record.
    expect(await run("[shown(), document.getElementById('ContactPreview').offsetWidth]")).toEqual([
      ["ContactPreview"],
      1024,
    ]);
    // The load fails within the call itself. The final 0 is the value sent back, in place of the
    // function just assigned.
    await run("Quovane.StructureLoader.loadPage = ({ failure }) => failure(new Error('broken')); 0");
    await openRecord("Broken");
    await page.getByRole("button", { name: "OK" }).tap();
    await settle();
    // No entry is selected here either, but unlike after a section that fails, the menu stays
    // closed, since there is still a record to show.
    expect(await run("[shown(), view.isMenuClosed]")).toEqual([["ContactPreview"], true]);
  });
});
