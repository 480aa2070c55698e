/*
 * Tries what comes up over a page: popups, pickers, the list under a field and message boxes,
 * along with the routes, the focus and the touches they deal with. The hook puts a steps array,
 * the viewport and the route history on the page's globals. Handlers in the page push into steps,
 * and the tests read it from outside after real touches, so it tells what was called and in which
 * order. Sheets take time to come and go, so a test waits for an event, settles the page or polls
 * before it judges.
 */
import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { findBarriers } from "./accessibility";
import { openGalleryEach, Phone } from "./phone";
import { drag, readFirst, tapAt, tapTwice, touchAt } from "./touch";

type Script = any;

let page: Page;
openGalleryEach("screen", async (opened) => {
  page = opened;
  await page.evaluate(() => {
    const { Quovane } = globalThis as Script;
    const routes = Quovane.Router.Manager.history;
    // These must be globals of the page, since strings such as "steps" are evaluated there by
    // name.
    Object.assign(globalThis, { steps: [], viewport: Quovane.Viewport, routes });
  });
});

/**
 * This returns a copy made at the time of the call, so it has to be called anew, or polled, to see
 * later steps.
 */
const steps = () => page.evaluate("steps");
const settle = () => page.evaluate(() => stage.settle());
const button = (marker: string) => page.locator(`[data-item-marker="${marker}"]`);

describe("popups", () => {
  test("a popup takes one route, and back closes it before it leaves the page", async () => {
    const seen = await page.evaluate(() => {
      const { Quovane, viewport, routes } = globalThis as Script;
      const popup = new Quovane.Container({ popup: true, hidden: true, left: 0 });
      viewport.add(popup);
      const state = () => [routes.getLength(), popup.hidden];
      // The second show finds the popup open and must add no route: there are 2, the gallery's and
      // the popup's.
      popup.show();
      popup.show();
      const shown = state();
      Quovane.Router.back();
      const left = state();
      // Back has already taken the popup's route. If this hide took one as well, the gallery's own
      // would go and the length would fall from 1 to 0.
      popup.hide();
      return [shown, left, state()];
    });
    expect(seen).toEqual([
      [2, false],
      [1, true],
      [1, true],
    ]);
  });

  test.each(["hide", "back"])(
    "a popup left by %s while it still appears goes once it has, and only itself",
    async (way) => {
      const seen = await page.evaluate(async (way) => {
        const { Quovane, viewport, routes } = globalThis as Script;
        // With ignoreBack off this popup would answer back too, so it would show if one step
        // closed both. Three routes are open before the step: the gallery's, this one's and the
        // picker's. Two must remain.
        const below = new Quovane.Container({ popup: { ignoreBack: false }, hidden: true, left: 0 });
        const popup = new Quovane.Picker({ component: { text: "choose" }, toolbar: false });
        viewport.add([below, popup]);
        below.show();
        popup.show();
        if (way === "hide") popup.hide();
        else Quovane.Router.back();
        // Read in the same turn as the request: the picker is still appearing, so the hide is put
        // off and hidden is still false. The listener on the next line is therefore early enough
        // to hear it.
        const during = popup.hidden;
        await new Promise((done) => popup.on("hide", done));
        return [during, popup.hidden, below.hidden, routes.getLength()];
      }, way);
      expect(seen).toEqual([false, true, false, 2]);
    },
  );

  test("a popup that was left and shown again while it appeared can still be hidden and shown", async () => {
    const seen = await page.evaluate(async () => {
      const { Quovane, routes } = globalThis as Script;
      const popup = new Quovane.Picker({ component: { text: "choose" } });
      const state = () => [popup.hidden, routes.getLength()];
      popup.show();
      Quovane.Router.back();
      // This show must cancel the hide that back has left waiting. Otherwise the picker would
      // vanish as soon as it had appeared, and its route with it.
      popup.show();
      await new Promise((done) => popup.on("show", done));
      const again = state();
      popup.hide();
      await new Promise((done) => popup.on("hide", done));
      const gone = state();
      // A hide left over from the first round would show here: the picker must open again and take
      // its route, from 1 back to 2.
      popup.show();
      return [again, gone, state()];
    });
    expect(seen).toEqual([
      [false, 2],
      [true, 1],
      [false, 2],
    ]);
  });
});

describe("pickers", () => {
  // Opens a picker and returns once it has fully appeared, because the top edge it gives back is
  // what the touches are measured from. Clear, cancel and hide are logged in the order in which
  // they come.
  const open = () =>
    page.evaluate(async () => {
      const { Quovane, steps } = globalThis as Script;
      const picker = new Quovane.Picker({ title: "Next step", component: { text: "choose" } });
      for (const name of ["clear", "cancel", "hide"]) picker.on(name, () => steps.push(name));
      picker.show();
      await new Promise((done) => picker.on("show", done));
      return picker.element.dom.getBoundingClientRect().top as number;
    });

  // Ten pixels downwards are just enough and nine are not. Where the finger starts counts as well:
  // 35 pixels below the edge is too low for a swipe of 25, and the edge itself doesn't serve for
  // one of 30.
  test.each([
    [20, 30, true],
    [20, 29, false],
    [35, 60, false],
    [0, 30, false],
  ])("a swipe from %i to %i pixels below the edge closes it: %s", async (from, to, isClosed) => {
    const top = await open();
    await drag(page, [180, top + from], [180, top + to]);
    // Three of the four cases expect nothing to happen, so there is no event to poll for. The page
    // has to come to rest before an empty list means anything.
    await settle();
    expect(await steps()).toEqual(isClosed ? ["hide"] : []);
  });

  test("it goes with the finger and back to its place, unless it is let go below", async () => {
    const top = await open();
    await page.evaluate(() => {
      const picker = document.querySelector(".x-picker")!;
      const { steps } = Object.assign(globalThis as Script, { edge: () => picker.getBoundingClientRect().top });
      // Listening on the document in the capture phase comes before the listeners further down, so
      // this logs where the edge was when the finger let go, not where the picker went afterwards.
      document.addEventListener("qv-touchend", () => steps.push((globalThis as Script).edge()), true);
    });
    // The finger goes down 140 pixels and comes back to 5 below its start. The edge must be at top
    // + 5 when it lets go, and then return to top without a hide.
    await drag(page, [180, top + 20], [180, top + 160], [180, top + 25]);
    expect(await steps()).toEqual([top + 5]);
    await expect.poll(() => page.evaluate("edge()")).toBe(top);
    // Here the finger ends 140 pixels below its start, so the edge is logged at top + 140 and the
    // hide follows.
    await drag(page, [180, top + 20], [180, top + 60], [180, top + 160]);
    await expect.poll(steps).toEqual([top + 5, top + 140, "hide"]);
  });

  test("the event comes before the hide, a tap beside it closes it, none on its edge, and the focus returns", async () => {
    // The opener needs the focus first, or there would be nothing for the closing picker to give
    // it back to.
    await button("Picker").focus();
    await open();
    expect(await page.evaluate(() => document.activeElement?.getAttribute("role"))).toBe("dialog");
    await button("Clear").tap();
    await expect.poll(steps).toEqual(["clear", "hide"]);
    expect(await page.evaluate(() => document.activeElement?.getAttribute("data-item-marker"))).toBe("Picker");
    // Eight pixels below the edge is still on the picker, so the steps stay as they were. The tap
    // at 40 pixels from the top of the page lands beside it and adds a second hide.
    await tapAt(page, 20, (await open()) + 8);
    await settle();
    expect(await steps()).toEqual(["clear", "hide"]);
    await tapAt(page, 180, 40);
    await expect.poll(steps).toEqual(["clear", "hide", "hide"]);
    // A finger leaves no ring around what it has tapped, though the user typed in the sheet.
    await button("Picker").evaluate((tapped) => {
      // The button is focused afresh without a ring, as after a tap. The key pressed in the sheet
      // then makes the browser take the user for one at a keyboard, so a plain focus() on return
      // would draw the ring.
      tapped.blur();
      tapped.focus({ focusVisible: false });
    });
    await open();
    await page.keyboard.press("a");
    await tapAt(page, 180, 40);
    await settle();
    const hasRing = () => [document.activeElement?.tagName, document.activeElement?.matches(":focus-visible")];
    expect(await page.evaluate(hasRing)).toEqual(["BUTTON", false]);
  });

  test("a row chosen closes a list's picker and is told; the list is as new when it opens again", async () => {
    await button("List picker").tap();
    await settle();
    await page.evaluate(() => {
      const { viewport, steps } = globalThis as Script;
      // The gallery makes this picker when its button is tapped, so the test has to look it up in
      // the viewport by its class.
      const picker = viewport.getItems().find((item: Script) => item.element.hasCls("x-select-picker"));
      picker.on("itemtap", (list: Script, _index: number, _row: Script, record: Script) => {
        steps.push(record.get("Name"), list.getSelection().length);
      });
      // These two values are read when the picker hides: both the scroll position and the
      // selection must be back at 0 by then. The row's own handler, which runs earlier, still
      // finds one row selected.
      picker.on("hide", () => steps.push(picker.component.scrollable.position.y, picker.getSelection().length));
      // The list is moved away from its top first; otherwise a position of 0 at the end would
      // prove nothing.
      picker.component.scrollable.scrollTo(0, 500);
    });
    const row = page.locator(".x-select-picker .x-list-item").nth(6);
    // A row may show more than its name, and the first line is what the record's Name is compared
    // with.
    const name = (await row.innerText()).split("\n")[0];
    await row.tap();
    await expect.poll(steps).toEqual([name, 1, 0, 0]);
  });

  // The last value is how many pixels below the first tap the second one lands. With 0 both hit
  // the same spot, with 70 the second falls on the next row.
  test.each([
    ["a double tap opens a picker, and chooses in it, once", "Android", 0],
    ["a double tap does so on an iPhone, too", "iPhone", 0],
    ["on an iPhone who taps the next row as well has chosen the first", "iPhone", 70],
  ])("%s", async (_case, userAgent, further) => {
    await page.evaluate((userAgent) => {
      // The browser's userAgent can't simply be assigned, so a property of the navigator object
      // hides it. Platform has to be initialised again to take the new value in.
      Object.defineProperty(navigator, "userAgent", { value: userAgent });
      (globalThis as Script).Quovane.Platform.init();
    }, userAgent);
    const shown = page.locator("[role=dialog]:not([hidden])");
    const opener = (await button("List picker").boundingBox())!;
    // The second tap comes while the first is opening the picker. It must neither open another one
    // nor choose a row in it, so one dialog is counted.
    await tapTwice(page, [opener.x + 20, opener.y + 20]);
    await settle();
    expect(await shown.count()).toBe(1);
    await page.evaluate(() => {
      const { viewport, steps } = globalThis as Script;
      const picker = viewport.getItems().find((item: Script) => item.element.hasCls("x-select-picker"));
      picker.on("itemtap", (_list: Script, index: number) => void steps.push(index));
    });
    const row = (await page.locator(".x-select-picker .x-list-item").nth(2).boundingBox())!;
    const place = [row.x + row.width - 20, row.y + 20] as const;
    await readFirst(page);
    // The two touches carry times exactly 100 ms apart, counted from one start, so they make a
    // double tap however long the test takes to send them.
    const time = Date.now();
    await touchAt(page, time, place);
    await touchAt(page, time + 100, [place[0], place[1] + further]);
    // An iPhone waits so long whether a second tap follows.
    await readFirst(page);
    await settle();
    // Index 2 is logged once and no dialog is left. In the last case that also means that the row
    // 70 pixels further down was not chosen instead.
    expect([await steps(), await shown.count()]).toEqual([[2], 0]);
  });

  test("a picker shown again over the one that it opened can be used", async () => {
    await page.evaluate(async () => {
      const { Quovane, steps } = globalThis as Script;
      const make = (title: string, config: object) =>
        new Quovane.Picker({ title, component: { text: title }, ...config });
      const filters = make("Filters", { popup: { ignoreBack: false } });
      const picker = make("Value", { toolbar: { clearButton: { markerValue: "again" } } });
      picker.on("clear", () => void steps.push("clear"));
      picker.show();
      // The listener is for one event, as the picker is shown a second time below.
      await new Promise((done) => picker.on("show", done, null, { single: true }));
      filters.show();
      await new Promise((done) => filters.on("show", done));
      // The picker is already open, but beneath the filters. Showing it again must bring it to the
      // front, or the tap on its button would wait in vain for the filters to get out of the way.
      picker.show();
    });
    await button("again").tap();
    await expect.poll(steps).toEqual(["clear"]);
  });

  test("a full-screen picker shows the choose button of its toolbar in the footer", async () => {
    await button("Full-screen picker").tap();
    const footer = page.locator(".qv-footer-container-green");
    await expect.poll(() => footer.getByRole("button").allInnerTexts()).toEqual(["Select"]);
    // The choose button must have moved, not been copied: the toolbar keeps a button without text
    // and "Reset", and has no "Select".
    expect(await page.locator(".x-picker-toolbar").getByRole("button").allInnerTexts()).toEqual(["", "Reset"]);
  });
});

test("a list under a field is as wide as that and as high as five rows; touching anything else closes it", async () => {
  await page.evaluate(() => {
    const { Quovane, viewport } = globalThis as Script;
    const field = new Quovane.Component({ cls: "opener", text: "Server", top: 90, left: 40, width: 250, height: 50 });
    viewport.add(field);
    const records = (count: number) => Array.from({ length: count }, (_, index) => ({ Name: `Server ${index}` }));
    const store = new Quovane.Store({ model: "SysMobileServer", data: records(3) });
    const list = new Quovane.DropDownList({ store, primaryColumn: "Name" });
    Object.assign(globalThis, { field, list, records });
    // The list's top centre is laid against the field's bottom centre, so it begins at 90 + 50 =
    // 140 pixels. Three records give a height of 156, which is 52 a row.
    list.showBy(field, "tc-bc");
  });
  const opener = page.locator(".opener");
  const list = page.locator(".x-dropdown-list");
  expect(await list.boundingBox()).toEqual({ x: 40, y: 140, width: 250, height: 156 });
  // Nine more records make twelve, but the height stops at five rows: 5 × 52 = 260.
  await page.evaluate("list.store.add(records(9))");
  await settle();
  expect((await list.boundingBox())?.height).toBe(260);
  // A keyboard that comes moves the field.
  await page.evaluate("field.setConfig({ top: 50 }); Quovane.Viewport.fire('resize'); void 0");
  // The list has followed the field: 50 + 50 = 100. The next line puts both back, as the touches
  // below count on the list being at 140.
  expect((await list.boundingBox())?.y).toBe(100);
  await page.evaluate("field.setConfig({ top: 90 }); Quovane.Viewport.fire('resize'); void 0");
  // Neither a tap on the field nor a drag within the list, which spans 140 to 400 pixels, may
  // close it. The tap at the left margin does, and so does a drag that starts there.
  await opener.tap();
  await drag(page, [100, 300], [100, 200], [100, 150]);
  expect(await list.isVisible()).toBe(true);
  await tapAt(page, 4, 500);
  expect(await list.isVisible()).toBe(false);
  await page.evaluate("list.showBy(field)");
  await drag(page, [4, 500], [4, 560]);
  await expect.poll(() => list.isVisible()).toBe(false);
  // Without records the list has no height at all, rather than that of one empty row.
  await page.evaluate("list.store.clearData()");
  expect(await page.evaluate("list.height")).toBe(0);
  // The list belongs to the field it was shown by: when that is destroyed, the list's element
  // leaves the document too.
  await page.evaluate("field.destroy()");
  expect(await list.count()).toBe(0);
});

test("what comes over a sheet veils that and is seen", async () => {
  const seen = await page.evaluate(async () => {
    const { Quovane } = globalThis as Script;
    // At full height the picker covers the page, so whatever is found in front of it must belong
    // to the box or its veil.
    const below = Quovane.create("Quovane.Picker", { height: "100%", toolbar: false });
    below.show();
    const seen: unknown[] = [];
    for (const show of ["showMessage", "showMessageWithImage"]) {
      const box = Quovane.MessageBox[show]("Saved");
      await stage.settle();
      // What is inert isn't found.
      below.element.dom.inert = false;
      // Nine pixels above the box's upper edge the veil must be on top, and nine pixels below it
      // the box itself. The page has settled by now, so the edge is where it will stay.
      const { top } = box.element.dom.getBoundingClientRect();
      seen.push(document.elementFromPoint(180, top - 9)?.classList.contains("x-veil"));
      seen.push(box.element.contains(document.elementFromPoint(180, top + 9)));
      box.hide();
    }
    return seen;
  });
  expect(seen).toEqual([true, true, true, true]);
});

describe("message box", () => {
  // The exact class decides, not what it extends: OwnNotFoundException is derived from
  // ItemNotFoundException, yet it is titled "Error" and can be reported. The last row also gives a
  // message and the different text that is shown for it.
  test.each([
    ["Quovane.Exception", "Error", ["OK", "Send Report"]],
    ["Quovane.ItemNotFoundException", "Message", ["OK"]],
    ["Quovane.OwnNotFoundException", "Error", ["OK", "Send Report"]],
    // A full phone can be helped by its user, who may not know what a database is.
    ["Quovane.SqlException", "Message", ["OK"], "SQL error: database or disk is full", "Insufficient free space"],
  ])(
    "an error of %s has the title %s and its buttons",
    async (name, title, captions, message = "<b>x</b>", said = message) => {
      const shown = await page.evaluate(
        ([name, message]) => {
          const { Quovane } = globalThis as Script;
          Quovane.define("Quovane.OwnNotFoundException", { extend: "Quovane.ItemNotFoundException" });
          const box = Quovane.MessageBox.showException(Quovane.createException(name, { message }));
          const texts = (selector: string) =>
            [...box.element.dom.querySelectorAll(selector)].map((element) => element.textContent);
          return [texts(".x-msgbox-title"), texts(".x-msgbox-text"), texts("button")];
        },
        [name, message] as const,
      );
      // The text content must equal "<b>x</b>" with its tags, so a message is put in as text and
      // not as markup.
      expect(shown).toEqual([[title], [said], captions]);
    },
  );

  test("a button closes the box and answers, one with a handler does only that", async () => {
    await page.evaluate(() => {
      const { Quovane, steps } = globalThis as Script;
      const own = { xtype: "button", text: "Own", markerValue: "own", handler: () => steps.push("own") };
      const plain = { xtype: "button", text: "Plain", markerValue: "plain", itemId: "plain" };
      const log = (step: string) => () => void steps.push(step);
      // The show on the next line replaces this one while it is open. Its fn must then stay
      // silent, but the function in the second argument is kept and runs once the box really
      // closes.
      Quovane.MessageBox.show({ message: "a", buttons: [own], fn: log("replaced") }, log("hidden"));
      Quovane.MessageBox.show({ message: "b", buttons: [own, plain], fn: (id: string) => steps.push(id) });
    });
    // Own has a handler, so the box stays open and fn isn't called. The tap on Plain then works
    // because the box is still there.
    await button("own").tap();
    expect(await steps()).toEqual(["own"]);
    await button("plain").tap();
    expect(await steps()).toEqual(["own", "plain", "hidden"]);
  });

  test("a confirmation fills what its caller left undefined, and calls back on the message box", async () => {
    const seen = await page.evaluate(() => {
      const { MessageBox } = (globalThis as Script).Quovane;
      const seen: unknown[] = [];
      // This is a plain function since an arrow function would have no this of its own to compare
      // with the message box.
      function callback(this: unknown) {
        seen.push(this === MessageBox);
      }
      // The keys are there but hold undefined, so simply copying the config over the defaults
      // would wipe out the title and the buttons. One function serves both callbacks, which is why
      // true is seen twice.
      const given = { title: undefined, buttons: undefined, yesCallback: callback, hideCallback: callback };
      const box = MessageBox.showConfirmation({ message: "Sure?", ...given });
      const shown = box.element.dom.querySelectorAll(".x-msgbox-title, .x-msgbox-text, button");
      seen.push(Array.from(shown, (element: Script) => element.textContent));
      box.closeBy("yes");
      return seen;
    });
    expect(seen).toEqual([["Information", "Sure?", "Yes", "No"], true, true]);
  });

  test("a message and its veil go together", async () => {
    const seen = await page.evaluate(() => {
      const box = (globalThis as Script).Quovane.MessageBox.showMessage("Saved");
      const veil = document.querySelector(".x-veil:not([hidden])")!;
      const isSeen = [veil.checkVisibility()];
      box.hide();
      // The veil is checked in the same turn as the hide, so it may not linger after its box.
      return [...isSeen, veil.checkVisibility()];
    });
    expect(seen).toEqual([true, false]);
  });

  test.each(["showMessage", "showMessageWithImage"])("a double tap on %s presses nothing beneath it", async (show) => {
    await page.evaluate((show) => {
      const { Quovane, viewport, steps } = globalThis as Script;
      const size = { top: 0, left: 0, width: "100%", height: "100%" };
      // The button fills the whole page, so a second tap that got past the box would be certain to
      // press it.
      viewport.add(new Quovane.Button({ text: "Beneath", ...size, handler: () => steps.push("beneath") }));
      Quovane.MessageBox[show]("Saved").on("hide", () => void steps.push("ok"));
    }, show);
    await settle();
    const ok = (await button("ok").boundingBox())!;
    await tapTwice(page, [ok.x + 20, ok.y + 20]);
    await settle();
    expect(await steps()).toEqual(["ok"]);
    // Whatever swallowed the second tap must have stopped by now: an ordinary tap reaches the
    // button again.
    await page.getByRole("button", { name: "Beneath" }).tap();
    expect(await steps()).toEqual(["ok", "beneath"]);
  });

  test("a report that is on its way late closes no other message", async () => {
    const shown = await page.evaluate(() => {
      const { Quovane, steps } = globalThis as Script;
      // The sender answers nothing. It puts its callback into steps, and the test calls that by
      // hand when the time suits it.
      const send = (_body: string, callback: () => void) => steps.push(callback);
      Quovane.define("Quovane.BugReportSender", { singleton: true, send });
      const { MessageBox } = Quovane;
      const box = MessageBox.showException(new Error("Failed"));
      box.element.dom.querySelector("[data-item-marker=sendreport]").click();
      box.closeBy("ok");
      MessageBox.showConfirmation("Delete?", (answer: string) => steps.push(answer));
      // The report is finished only now, after its box was closed and a question has taken its
      // place. The same box serves both, so it must still be open, and steps must still hold just
      // the callback: no answer was given to the question.
      steps[0]();
      return [box.hidden, steps.length];
    });
    expect(shown).toEqual([false, 1]);
  });

  test("a message shows nothing of the one before it, and gets none of its answers", async () => {
    const seen = await page.evaluate(() => {
      const { Quovane, steps } = globalThis as Script;
      const items = [{ xtype: "component", text: "Item" }];
      const box = Quovane.MessageBox.show({ message: "First", items, fn: () => steps.push("first") });
      const first = box.innerElement.dom.textContent;
      box.hide();
      // The box is already hidden, so closing it by a button must not reach the fn of the first
      // message.
      box.closeBy("ok");
      Quovane.MessageBox.showLockMessage("Second").hide();
      Quovane.MessageBox.showLockMessage("Third");
      // The first text is "FirstItem", the message and its extra item together. Neither that item
      // nor "Second" may be left in the box when "Third" is shown.
      return [first, box.innerElement.dom.textContent, steps];
    });
    expect(seen).toEqual(["FirstItem", "Third", []]);
  });

  test("a box shown by the answer of another stands, and what lies beneath can't be reached", async () => {
    await page.evaluate(() => {
      const { Quovane, steps } = globalThis as Script;
      // The second message is shown while the first is still being answered, so the closing of the
      // first must not take the second with it.
      const second = () => Quovane.MessageBox.showLockMessage("Second");
      Quovane.MessageBox.showConfirmation({
        message: "First",
        yesCallback: second,
        noCallback: () => steps.push("no"),
      });
    });
    await button("yes").tap();
    // A tap beside a lock message must not close it. The page beneath lies within something inert,
    // which keeps the focus out as well as touches.
    await tapAt(page, 180, 90);
    expect(await page.locator(".x-msgbox-text").innerText()).toBe("Second");
    expect(await page.evaluate(() => document.querySelector("#gallery-page")?.closest("[inert]") !== null)).toBe(true);
  });
});

test("a message comes before what was shown over the one that it replaces", async () => {
  await page.evaluate(() => {
    const { MessageBox } = (globalThis as Script).Quovane;
    MessageBox.showMessage("First");
    MessageBox.showMessageWithImage("Over it");
    MessageBox.showMessage("Second");
  });
  // Reading the text fails if several dialogs match, so at any step just one may be neither hidden
  // nor inert.
  const front = page.locator("[role=dialog]:not([hidden], [inert])");
  // "Second" takes the place of "First" and comes to the front, ahead of "Over it", which was
  // shown later than "First". Two taps clear everything, so "First" doesn't come back.
  for (const text of ["Second", "Over it"]) {
    expect(await front.innerText()).toContain(text);
    await front.getByRole("button").tap();
  }
  expect(await front.count()).toBe(0);
});

test("a message over a picker can be answered, and the picker after it", async () => {
  // The box is shown and hidden once before the picker is made. It is thus the older of the two
  // and must still come out on top below.
  await page.evaluate(() => (globalThis as Script).Quovane.MessageBox.showMessage("Before").hide());
  await button("Picker").tap();
  await settle();
  await page.evaluate(() => (globalThis as Script).Quovane.MessageBox.showMessage("Over it"));
  await button("ok").tap();
  await button("Clear").tap();
  await expect.poll(() => page.locator("[role=dialog]:not([hidden])").count()).toBe(0);
});

test("on a tablet, what a picker's class wants there decides over its caller", async () => {
  const tablet = new Phone({ size: "tablet" });
  const sizes = await (await tablet.open("gallery.html#screen")).evaluate(() => {
    const { Quovane } = globalThis as Script;
    // The caller's width and height of 1 give way to its own tabletConfig of 2. OwnPicker's class
    // sets a tablet height of 3, which beats the caller's 2, while the width stays at 2 because
    // the class says nothing of it.
    const config = { width: 1, height: 1, tabletConfig: { width: 2, height: 2 } };
    Quovane.define("Quovane.OwnPicker", { extend: "Quovane.Picker", options: { tabletConfig: { height: 3 } } });
    return ["Picker", "OwnPicker"].map((name) => {
      const { width, height } = new Quovane[name](config);
      return [width, height];
    });
  });
  expect(sizes).toEqual([
    [2, 2],
    [2, 3],
  ]);
  await tablet.close();
});

test.each(["Confirmation", "Picker", "Full-screen picker"])("nothing bars anybody from the %s", async (name) => {
  await button(name).tap();
  await settle();
  expect(await findBarriers(page, "[role=dialog]:not([hidden])")).toEqual([]);
});
