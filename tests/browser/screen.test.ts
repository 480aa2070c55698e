/*
 * Drives a gallery page in a browser and checks how its components paint, lay out, scroll and
 * answer touches, keys and the soft keyboard. A hook stores the opened page and puts an empty
 * steps list and the viewport on the page's global object. Where a script can do the work alone,
 * observe runs it inside the page and returns what it logged. Where real input is needed,
 * listeners push into the global steps while the test sends touches or keys from outside, then
 * reads the list back. Both ways compare entries in order, so an event that comes twice or too
 * early fails the test.
 */
import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { findBarriers } from "./accessibility";
import { openGalleryEach } from "./phone";
import { drag, tapAt } from "./touch";

type Script = any;

let page: Page;
openGalleryEach("screen", async (opened) => {
  page = opened;
  await page.evaluate(() => {
    const { Quovane } = globalThis as Script;
    const steps: string[] = [];
    // Each later evaluate call is serialised on its own and shares no variables with this one, so
    // whatever several calls need has to live on the page's global object.
    Object.assign(globalThis, { steps, viewport: Quovane.Viewport });
  });
});

/** Runs a script on the page that calls `log` for what it sees; answers all that was logged once it has settled. */
function observe(script: (globals: Script, log: (step: unknown) => void) => unknown): Promise<unknown[]> {
  // The script crosses into the page as source text and is rebuilt there. It therefore can't use
  // variables of this module or of the test around it, only its two parameters and the page's own
  // globals, such as stage.
  return page.evaluate(
    async ([source]) => {
      // This local list is separate from the global steps, so a test may use observe without
      // disturbing what listeners collect there.
      const steps: unknown[] = [];
      const run = new Function("globals", "log", `return (${source})(globals, log)`);
      // Awaiting suits plain and async scripts alike. What is logged after the script has ended is
      // lost, so a script that expects late events must wait for them itself.
      await run(globalThis, (step: unknown) => steps.push(step));
      return steps;
    },
    [script.toString()],
  );
}

describe("components", () => {
  test("a component is painted exactly while it is on the screen", async () => {
    const steps = await observe(async ({ Quovane, viewport }, log) => {
      const inner = new Quovane.Component({
        text: "Ann",
        listeners: { painted: () => log("on"), erased: () => log("off") },
      });
      const outer = new Quovane.Container({ items: [inner], left: 0 });
      // isPainted changes at once, while the painted and erased listeners are heard only after
      // stage.settle(). That is why true stands before "on" in the expected list, and false before
      // "off".
      log(inner.isPainted());
      viewport.add(outer);
      log(inner.isPainted());
      await stage.settle();
      outer.hide();
      log(inner.isPainted());
      await stage.settle();
      outer.show();
      await stage.settle();
      // Destroying the container destroys the item in it too, and the expected list has no further
      // "off" for that.
      outer.destroy();
      log([inner.isPainted(), inner.isDestroyed]);
    });
    expect(steps).toEqual([false, true, "on", false, "off", "on", [false, true]]);
  });

  test("a list dropped below a field floats over the page, which stays", async () => {
    const steps = await observe(({ Quovane, viewport }, log) => {
      // Inside the script this name means the viewport's active item and hides the Playwright page
      // of the module.
      const page = viewport.activeItem;
      const field = page.add({ xtype: "component", docked: "bottom", width: 200, height: 50 });
      // The field starts at the bottom and is moved, so the later check that its lower edge lies
      // above 200 proves that docking can change after the field was added.
      field.setDocked("top");
      const list = new Quovane.Component({ hidden: true, width: 100, height: 80 });
      list.showBy(field, null);
      const [below, above] = [list, field].map(({ element }) => element.dom.getBoundingClientRect());
      // The list touches the field's lower edge, hence 0. It is centred under it: a field 200 wide
      // and a list 100 wide leave (200 - 100) / 2 = 50 on the left.
      log([below.top - above.bottom, below.left - above.left, above.bottom < 200, viewport.activeItem === page]);
    });
    expect(steps).toEqual([[0, 50, true, true]]);
  });

  test("a text is text, a marker is encoded, and an id leads to the component while it lives", async () => {
    const steps = await observe(({ Quovane }, log) => {
      // The marker is encoded before it becomes the attribute's value, and outerHTML escapes the
      // ampersands once more. So & turns into &amp; in the attribute and shows as &amp;amp; in the
      // expected markup.
      const component = new Quovane.Component({ id: "one", text: "<b>1</b>", markerValue: 'A & "B"' });
      log(component.element.dom.outerHTML);
      // The second component takes over the id while the first still lives. Destroying the first
      // must then leave the registry entry alone, since it belongs to the later one.
      const later = new Quovane.Component({ id: "one" });
      component.destroy();
      log(Quovane.ComponentRegistry.get("one") === later);
    });
    expect(steps).toEqual([
      '<div id="one" data-item-marker="A &amp;amp; &amp;quot;B&amp;quot;">&lt;b&gt;1&lt;/b&gt;</div>',
      true,
    ]);
  });

  test("a controller hears a view while it is being made, and no more once it is removed", async () => {
    const steps = await observe(({ Quovane }, log) => {
      Quovane.define("Quovane.controller.Notes", {
        extend: "Quovane.app.Controller",
        options: { refs: { view: "#Notes" }, control: { view: { initialize: "onView", save: "onSave" } } },
        init: () => log("init"),
        onView: (view: Script) => log(view.id),
        onSave: () => log("save"),
      });
      const application = new Quovane.app.Application({ controllers: ["Notes"], launch: () => log("launch") });
      // Creating the view is enough for the controller to hear initialize: "Notes" is logged by
      // onView during construction, before the next line compares the view that the ref finds.
      const view = new Quovane.Container({ id: "Notes" });
      log(application.getController("Notes").getView() === view);
      // The full class name means the same controller as the short "Notes". As it is there
      // already, neither its init nor the callback runs, and "never" stays out of the log.
      application.addController("Quovane.controller.Notes", { callback: () => log("never") });
      view.fire("save");
      application.removeController("Notes");
      // With the controller removed this second save reaches nobody. Adding it again below runs
      // init once more, which gives the last entry, and null is accepted in place of options.
      view.fire("save");
      application.addController("Notes", null);
    });
    expect(steps).toEqual(["init", "launch", "Notes", true, "save", "init"]);
  });

  test("scripts replace any operation, also of an object that is there already", async () => {
    const steps = await observe(({ Quovane }, log) => {
      const picker = new Quovane.Picker({ component: { text: "choose" } });
      // The picker exists before its class is overridden, and the next line replaces an operation
      // on the object alone. Both are heard only if the toolbar's events look up the handler when
      // they fire, not when the picker is made.
      Quovane.override("Quovane.Picker", { onClearButtonTap: () => log("clear") });
      picker.onCancelButtonTap = () => log("cancel");
      for (const name of ["clear", "cancel"]) picker.toolbar.fire(`${name}buttontap`);

      // An arrow function wouldn't do here: this must be the field on which the method is called,
      // so that callBase reaches the replaced operation.
      const updateMaxLength = function (this: Script, length: unknown) {
        log(length);
        this.callBase(length);
      };
      Quovane.override("Quovane.field.Input", { updateMaxLength });
      // The override is made on Input but seen through Text, which inherits it. The first 5 is
      // logged by the override, the second is read from the input element and proves that callBase
      // still did its work.
      log(new Quovane.field.Text({ component: { maxLength: 5 } }).inputElement.maxLength);
    });
    expect(steps).toEqual(["clear", "cancel", 5, 5]);
  });

  test("cards follow one another, at once or with an animation that can be cut short", async () => {
    const steps = await observe(({ Quovane, viewport }, log) => {
      const [first, second, third] = [1, 2, 3].map((name) => new Quovane.Component({ text: String(name) }));
      const cards = new Quovane.Container({ layout: "card", left: 0, items: [first, second] });
      viewport.add(cards);
      // Logs the texts of all cards painted at this moment, so two entries mean that a change is
      // still under way.
      const shown = () => log([first, second, third].filter((card) => card.isPainted()).map((card) => card.text));
      shown();
      cards.setActiveItem(second);
      shown();
      // The third card isn't among the container's items yet; animating to it brings it in. Until
      // the animation ends, the old and the new card are both painted.
      cards.animateActiveItem(third, { type: "slide", direction: "left" }, () => log("done"));
      shown();
      // Stopping finishes the change instead of undoing it: the callback runs within this call, so
      // "done" comes before the list with only the third card.
      cards.activeItemAnimation.stop();
      shown();
    });
    expect(steps).toEqual([["1"], ["2"], ["2", "3"], "done", ["3"]]);
  });
});

test("a field finds the panel that holds it, and the message that asks for a search is made once", async () => {
  const steps = await observe(({ Quovane }, log) => {
    const { ControlUtils } = Quovane;
    Quovane.define("Quovane.RecordPanel", { extend: "Quovane.Container" });
    Quovane.define("Quovane.ColumnSet", { extend: "Quovane.FieldSet" });
    const [field, stray] = [new Quovane.Component(), new Quovane.Component()];
    const set = new Quovane.ColumnSet({ items: [new Quovane.Decorator({ component: field })] });
    const detail = new Quovane.RecordPanel({ items: [set] });
    // The field sits in a column set inside the detail panel, and that panel in the main one. The
    // plain call answers the inner panel, the call with true the main one. The stray component has
    // only a plain container between it and the main panel, and gets null.
    const page = new Quovane.RecordPanel({ isMain: true, items: [detail, new Quovane.Container({ items: [stray] })] });
    log([ControlUtils.getPanelFromField(field) === detail, ControlUtils.getPanelFromField(field, true) === page]);
    log(ControlUtils.getPanelFromField(stray));
    // The parts of the id are put in another order than the arguments, the action before the
    // field, and the dot in the field's name becomes an underscore.
    log(ControlUtils.getFieldId("Page", "Account.Owner", "edit", "7"));

    const cards = new Quovane.Container({ layout: "card", items: [{ text: "List" }] });
    // The first call adds the message beside the one card, which makes two items. Later calls only
    // switch its hidden flag, so the count stays at 2.
    for (const isShown of [true, false, true]) {
      ControlUtils.showSearchNeededMessage(isShown, cards);
      log([cards.getItems().length, cards.getItem("SearchNeededMessage").hidden]);
    }
  });
  expect(steps).toEqual([[true, true], null, "Page_edit_Account_Owner_7_Column", [2, false], [2, true], [2, false]]);
});

describe("gestures", () => {
  test("20 pixels are still a tap, more are none; a stopped tap goes no further", async () => {
    await page.evaluate(() => {
      const { Quovane, viewport, steps } = globalThis as Script;
      const inner = new Quovane.Component({ text: "here", top: 100, left: 100, width: 100, height: 100 });
      const outer = new Quovane.Container({ top: 0, left: 0, width: 360, height: 400, zIndex: 5, items: [inner] });
      // Keeps the browser from taking the movement for its own scrolling, which would end the
      // touch before the gesture is decided.
      outer.element.dom.style.touchAction = "none";
      viewport.add(outer);
      outer.element.on("tap", () => steps.push("outer"));
      inner.element.on("tap", (event: Script) => {
        steps.push("inner");
        event.stop();
      });
    });
    // The distance is measured along the slant: 12 across and 16 down make exactly 20, the last
    // length that counts as a tap. In the next drag 12 and 17 make about 20.8, which is too far.
    await drag(page, [50, 50], [62, 66]);
    await drag(page, [50, 50], [62, 67]);
    // A drag with a single point is a touch in place. It hits the inner component, whose listener
    // stops the event, so "outer" isn't logged a second time.
    await drag(page, [150, 150]);
    expect(await page.evaluate("steps")).toEqual(["outer", "inner"]);
  });

  test("a touch that removes what it taps doesn't go on to the field below", async () => {
    await page.evaluate(() => {
      const { Quovane, viewport } = globalThis as Script;
      const size = { top: 0, left: 0, width: 300, height: 100 };
      // The button covers a text field of the same size and goes away in its own handler. Whatever
      // the browser still sends for this touch would then land on the field and focus it.
      const cover = new Quovane.Button({ text: "Mobile phone", ...size, handler: () => cover.destroy() });
      viewport.add(new Quovane.Container({ ...size, zIndex: 5, items: [{ xtype: "textfield", ...size }, cover] }));
    });
    await page.getByRole("button", { name: "Mobile phone" }).tap();
    // Gives a late focus the time to arrive; checking at once could pass too early.
    await page.evaluate(() => stage.settle());
    expect(await page.evaluate(() => document.activeElement?.tagName)).toBe("BODY");
  });

  test("a screen reader's touch presses, though a finger's tap was stopped some time before", async () => {
    await page.evaluate(() => {
      const { Quovane, viewport } = globalThis as Script;
      const handler = (_button: Script, event: Script) => event.stop();
      viewport.add(new Quovane.Button({ text: "Later", top: 0, left: 0, width: 300, height: 100, zIndex: 5, handler }));
    });
    await page.getByRole("button", { name: "Later" }).tap();
    const press = () =>
      page.getByRole("button", { name: "Later" }).evaluate((button) => {
        // dispatchEvent answers false when a listener cancelled the event. These touches carry no
        // points, unlike a finger's, and touchend is sent only if touchstart went through.
        const touch = (name: string) => button.dispatchEvent(new TouchEvent(name, { bubbles: true, cancelable: true }));
        return touch("touchstart") && touch("touchend");
      });
    // Right after the stopped tap a press is still swallowed. The poll then repeats whole presses
    // until one passes, which shows that the effect wears off by itself.
    expect(await press()).toBe(false);
    await expect.poll(press).toBe(true);
  });

  test("an element that hears swipes gets those to the side, which the browser would else take for scrolling", async () => {
    await page.evaluate(() => {
      const { Quovane, viewport, steps } = globalThis as Script;
      const panel = new Quovane.Component({ text: "November", top: 0, left: 0, width: 360, height: 400, zIndex: 5 });
      viewport.add(panel);
      panel.element.on("swipe", (event: Script) => steps.push(event.direction));
    });
    // Each drag covers 100 pixels to the side and only 2 down, so its direction is clear. Nothing
    // is set on the element's touch action here, as listening for swipes has to be enough.
    await drag(page, [50, 50], [100, 51], [150, 52]);
    await drag(page, [150, 50], [100, 51], [50, 52]);
    expect(await page.evaluate("steps")).toEqual(["right", "left"]);
  });

  test("a swipe to the side that moves nothing leaves no page of a plain browser", async () => {
    // Adds a history entry, so that a swipe taken for "back" would have somewhere to go and would
    // change the query. The hash is kept.
    await page.evaluate(() => history.pushState(null, "", `?second${location.hash}`));
    // Three swipes at different heights, each beginning near the left edge, where browsers look
    // for their own navigation gesture.
    for (const y of [700, 400, 100]) await drag(page, [20, y], [80, y], [140, y], [200, y], [260, y], [320, y]);
    expect(await page.evaluate("location.search")).toBe("?second");
    await page.goBack();
  });

  test("keys press a button, and a disabled one stays silent", async () => {
    await page.evaluate(() => {
      const { Quovane, viewport, steps } = globalThis as Script;
      const handler = (button: Script) => steps.push(button.text);
      const items = ["on", "off"].map((text) => ({ xtype: "button", text, handler, disabled: text === "off" }));
      viewport.add(new Quovane.Container({ top: 0, left: 0, zIndex: 5, items }));
    });
    for (const text of ["off", "on"]) {
      // Playwright's own tap waits until an element is enabled, so both buttons are touched by
      // coordinates. The exact match matters because a name otherwise matches as part of a longer
      // one.
      const { x, y } = (await page.getByRole("button", { name: text, exact: true }).boundingBox())!;
      await tapAt(page, x + 5, y + 5);
      await page.evaluate(() => stage.settle());
      await page.getByRole("button", { name: text, exact: true }).focus();
      await page.keyboard.press("Enter");
    }
    // The enabled button answers twice, once to the touch and once to Enter. The disabled one goes
    // first and adds nothing for either.
    expect(await page.evaluate("steps")).toEqual(["on", "on"]);
  });
});

test("a pressed button shows its own colour, not the grey of a plain one", async () => {
  const looks = ["x-plain", "x-button-primary", "x-button-secondary"];
  await page.evaluate((looks) => {
    const { Quovane, viewport } = globalThis as Script;
    const items = looks.map((cls) => ({ xtype: "button", text: "Save", cls }));
    viewport.add(new Quovane.Container({ id: "looks", top: 0, left: 0, zIndex: 5, items }));
  }, looks);
  const colours = new Set();
  for (const look of looks) {
    const button = page.locator(`#looks .${look}`);
    await button.hover();
    await page.mouse.down();
    const colour = await button.evaluate(async (element) => {
      // A colour may change by a transition. Read before it has finished, the value would be
      // something in between, and the set below would count colours that no button keeps.
      await Promise.all(element.getAnimations().map(({ finished }) => finished));
      return getComputedStyle(element).backgroundColor;
    });
    colours.add(colour);
    // Releases the button before the next one is hovered, since the mouse is shared by all rounds.
    await page.mouse.up();
  }
  // A set drops duplicates, so three entries mean that no two looks share a colour while pressed.
  expect(colours.size).toBe(3);
});

test("a scroller tells each change of position once, and keeps a coordinate that is no number", async () => {
  const steps = await observe(async ({ Quovane, viewport }, log) => {
    const html = '<div style="height: 1000px; width: 1000px"></div>';
    const box = new Quovane.Component({ html, top: 0, left: 0, width: 100, height: 100, scrollable: "both" });
    viewport.add(box);
    const scroller = box.scrollable;
    scroller.on("scroll", (_: Script, x: number, y: number) => log([x, y]));
    // The scroller is already at 0, 0, so this call is no change and logs nothing.
    scroller.scrollTo(0, 0);
    scroller.scrollTo(30, 40);
    // The string "60" is no number, so y stays at 40 while x moves to 50. In the next call x is
    // missing, so it stays at 50 while y moves to 70.
    scroller.scrollTo(50, "60");
    scroller.scrollTo({ y: 70 });
    await stage.settle();
    box.destroy();
    // Scrolling after the box is destroyed must neither throw nor report a position.
    scroller.scrollTo(0, 0);
  });
  expect(steps).toEqual([
    [30, 40],
    [50, 40],
    [50, 70],
  ]);
});

test("items in a box that scrolls keep their size", async () => {
  const steps = await observe(({ Quovane, viewport }, log) => {
    // Two items of 80 need 160 in a box of 100. Sharing the height would squeeze them to 50 each;
    // they must keep 80 and let the box scroll.
    const items = [1, 2].map(() => ({ xtype: "component", height: 80 }));
    const box = new Quovane.Container({
      top: 0,
      left: 0,
      width: 100,
      height: 100,
      scrollable: true,
      layout: "vbox",
      items,
    });
    viewport.add(box);
    for (const item of box.getInnerItems()) log(item.element.getHeight());
    box.destroy();
  });
  expect(steps).toEqual([80, 80]);
});

test("a scroller may follow each drag's larger movement", async () => {
  await page.evaluate(() => {
    const { Quovane, viewport, steps } = globalThis as Script;
    const html = '<div style="height: 1000px; width: 1000px"></div>';
    const size = { top: 0, left: 0, width: 300, height: 300, zIndex: 5 };
    const box = new Quovane.Component({ html, ...size, scrollable: { autoSwitchDirection: true } });
    viewport.add(box);
    box.scrollable.on("directionchange", (_: Script, now: string, before: string) => steps.push([now, before]));
  });
  // The finger goes 100 to the side and 10 up, so the scroller switches from vertical to
  // horizontal. The same drag again finds the direction already right and reports no second
  // change.
  await drag(page, [200, 100], [180, 95], [100, 90]);
  await drag(page, [200, 100], [180, 95], [100, 90]);
  expect(await page.evaluate("steps")).toEqual([["horizontal", "vertical"]]);
});

test("a scroller with a momentum coasts after a fling until it is touched, and springs back from beyond its top", async () => {
  await page.evaluate(() => {
    const { Quovane, viewport, steps } = globalThis as Script;
    const html = '<div style="height: 100000px"></div>';
    const size = { top: 0, left: 0, width: 300, height: 400, zIndex: 5 };
    const box = new Quovane.Component({ html, ...size, scrollable: { momentumEasing: { y: { minVelocity: 2 } } } });
    viewport.add(box);
    const { scrollable } = box;
    const positions: number[] = [];
    for (const name of ["scrollstart", "scrollend"]) scrollable.on(name, () => steps.push(name));
    scrollable.on("scroll", (_: Script, _x: number, y: number) => positions.push(y));
    box.element.on("tap", () => steps.push("tap"));
    Object.assign(globalThis, { box, scrollable, positions });
  });
  const y = () => page.evaluate<number>("scrollable.position.y");
  // Reading also empties the list, so each check sees only what happened since the one before.
  const steps = () => page.evaluate("steps.splice(0)");
  // Waits until exactly one start and one end have been reported, then clears them for the next
  // movement.
  const ended = () =>
    expect
      .poll(() => page.evaluate("steps"))
      .toEqual(["scrollstart", "scrollend"])
      .then(steps);

  // The finger itself moves up by 100, so a position above 120 can only come from coasting after
  // it was lifted.
  await drag(page, [150, 300], [150, 280], [150, 240], [150, 200]);
  await expect.poll(y).toBeGreaterThan(120);
  // A touch in place halts the movement. It mustn't count as a tap, so the list holds only the
  // start and the end; the same touch on the resting scroller does give a tap.
  await drag(page, [150, 200]);
  const stopped = await y();
  await page.evaluate(() => stage.settle());
  expect([await y(), await steps()]).toEqual([stopped, ["scrollstart", "scrollend"]]);
  await drag(page, [150, 200]);
  expect(await steps()).toEqual(["tap"]);

  await page.evaluate("scrollable.scrollTo(0, 0)");
  await ended();
  // Pulls down from the very top. The smallest recorded position proves that the content went more
  // than 80 beyond its edge, and the final 0 that it came back.
  await drag(page, [150, 100], [150, 120], [150, 200], [150, 300]);
  await ended();
  expect(await page.evaluate("[Math.min(...positions) < -80, scrollable.position.y]")).toEqual([true, 0]);

  // A finger may still move when what it touches has given way to another page.
  await page.evaluate("scrollable.scrollTo(0, 500); scrollable.on('scroll', () => box.hide(), null, { single: true })");
  // Repeating the last point lets the finger rest before it is lifted, so no fling adds to the
  // distance.
  const rest = Array.from({ length: 8 }, () => [150, 250] as const);
  await drag(page, [150, 300], [150, 280], [150, 270], [150, 260], ...rest);
  await page.evaluate("box.show()");
  // The finger travels 50 in all, from 300 to 250, but the box is hidden at the first scroll
  // event. The position ends only 10 beyond 500, so later moves no longer count.
  await expect.poll(() => page.evaluate("scrollable.element.dom.scrollTop")).toBe(510);
});

test("a touch elsewhere takes the focus from an input, one on its clear icon doesn't", async () => {
  // The script logs nothing; the returned list is filled on the test's side, because the taps have
  // to come from outside the page.
  const steps = await observe(({ Quovane, viewport }) => {
    const html = '<input id="text"><p class="x-clear-icon">Clear</p><p>Beside</p>';
    viewport.add(new Quovane.Component({ html, top: 0, left: 0, zIndex: 5 }));
  });
  for (const name of ["Clear", "Beside"]) {
    // The input is focused anew in each round, so that the second tap has a focus to take away.
    await page.locator("#text").focus();
    await page.getByText(name, { exact: true }).tap();
    steps.push(await page.evaluate(() => document.activeElement?.id));
  }
  expect(steps).toEqual(["text", ""]);
});

test("the page moves up by what the soft keyboard covers of the focused input", async () => {
  const steps = await observe(({ Quovane, viewport }, log) => {
    const input = new Quovane.Component({ left: 0, top: 500, height: 40 });
    viewport.add(input);
    const show = (keyboardHeight: number) => {
      // The Event constructor ignores unknown options, so the height is assigned to the finished
      // event, where the page's listener reads it.
      dispatchEvent(Object.assign(new Event("native.keyboardshow"), { keyboardHeight }));
      log(document.body.style.top);
    };
    // No active element is set yet, so even a keyboard of 400 moves nothing.
    show(400);
    Quovane.nativeApi.Keyboard.ActiveElement = input.element.dom;
    // The input ends at 500 + 40 = 540, and a keyboard of 190 is the highest that leaves the page
    // in place. From there each pixel moves it by one: 191 gives -1px and 230 gives -40px.
    show(190);
    show(191);
    show(230);
    const next = new Quovane.field.Text({ left: 0, top: 600 });
    viewport.add(next);
    // The keyboard is still up with 230, and focusing another input has to move the page without a
    // new show event. The gap left between the input and the keyboard is 10.
    next.focus();
    log(document.body.clientHeight - 230 - next.inputElement.getBoundingClientRect().bottom);
    next.blur();
    dispatchEvent(new Event("native.keyboardhide"));
    log(document.body.style.top);
  });
  expect(steps).toEqual(["", "", "-1px", "-40px", 10, "0px"]);
});

test("the line in which the user writes stays above the keyboard, however long the text is", async () => {
  await page.evaluate(() => {
    const { Quovane, viewport } = globalThis as Script;
    // Each line has 8 characters with its line break, which the caret arithmetic below relies on.
    const text = new Quovane.TextArea({ id: "long", value: "A line.\n".repeat(40) });
    viewport.add(new Quovane.Container({ scrollable: true, left: 0, width: 300, height: "100%", items: [text] }));
  });
  const begin = async () => {
    await page.locator("#long textarea").focus();
    // By then the field has put the caret where it wants it.
    await page.evaluate(() => new Promise((moved) => setTimeout(moved, 20)));
  };
  await begin();
  /** Puts the caret into a line far below, and answers whether that is in sight once something was done, and how far the page has moved. */
  const see = async (line: number, keyboardHeight: number, work: () => unknown) => {
    await page.evaluate((line) => {
      const area = document.activeElement as HTMLTextAreaElement;
      // Scrolls back to the top first, so that the line is brought into sight by the work under
      // test and not by an earlier step.
      area.closest(".x-scroll-container")?.scrollTo(0, 0);
      area.setSelectionRange(line * 8 + 7, line * 8 + 7);
    }, line);
    await work();
    return look(keyboardHeight);
  };
  const look = (keyboardHeight: number) =>
    page.evaluate(async (keyboardHeight) => {
      // One frame and a timeout let the field grow and the page move before anything is measured.
      await new Promise((grown) => requestAnimationFrame(() => setTimeout(grown)));
      const area = document.activeElement as HTMLTextAreaElement;
      const { lineHeight, paddingTop } = getComputedStyle(area);
      // Counts the lines up to the caret by their breaks. This gives the caret's lower edge only
      // while no line wraps, which the short text ensures.
      const lines = area.value.slice(0, area.selectionStart).split("\n").length;
      const start = area.getBoundingClientRect().top + Number.parseFloat(paddingTop);
      const bottom = start + lines * Number.parseFloat(lineHeight);
      const isSeen = bottom > 0 && bottom <= innerHeight - keyboardHeight;
      // Without a shift the style holds no number and parseFloat gives NaN, which is turned into
      // 0.
      return [isSeen, Number.parseFloat(document.body.style.top) || 0];
    }, keyboardHeight);
  const keyboard = (height: number) =>
    page.evaluate((keyboardHeight) => {
      // A height of 0 stands for closing the keyboard and sends the hide event.
      const name = keyboardHeight ? "native.keyboardshow" : "native.keyboardhide";
      dispatchEvent(Object.assign(new Event(name), { keyboardHeight }));
    }, height);
  expect(await see(20, 300, () => keyboard(300))).toEqual([true, 0]);
  expect(await see(20, 300, () => page.keyboard.type("x"))).toEqual([true, 0]);
  expect(await see(20, 300, () => page.keyboard.type("\n"))).toEqual([true, 0]);
  // Content that is scrolled to its end goes on with the page.
  expect(await see(41, 300, () => page.keyboard.type("\n"))).toEqual([true, -290]);
  // A keyboard that is 50 higher moves the page 50 further, from -290 to -340.
  expect(await see(41, 350, () => keyboard(350))).toEqual([true, -340]);
  await keyboard(0);
  expect(await page.evaluate(() => document.body.style.top)).toBe("0px");
  // Other phones make the page smaller.
  await begin();
  // Here no keyboard event is sent, only the window shrinks, so the covered height is 0. The
  // answer is dropped because the resize may not have been handled yet; the poll below looks again
  // without moving the caret.
  await see(25, 0, () => page.setViewportSize({ width: 360, height: 440 }));
  await expect.poll(() => look(0)).toEqual([true, 0]);
});

test("the viewport tells when the device is turned, and closes the keyboard before", async () => {
  await page.evaluate(() => {
    const { viewport, steps, QVSoftKeyBoard } = globalThis as Script;
    QVSoftKeyBoard.hide = () => steps.push("closed");
    // Leaves out the first argument and keeps two of the rest, the orientation and the width.
    const note = (_: Script, ...facts: unknown[]) => steps.push(facts.slice(0, 2));
    viewport.on("orientationchange", note, null, { single: true });
    // Reports an open keyboard, so that turning the device has one to close. "closed" must come
    // before the orientation.
    dispatchEvent(Object.assign(new Event("native.keyboardshow"), { keyboardHeight: 200 }));
  });
  await page.setViewportSize({ width: 740, height: 360 });
  await expect.poll(() => page.evaluate("steps")).toEqual(["closed", ["landscape", 740]]);
});

test("nothing bars anybody from a page with its bar and buttons", async () => {
  expect(await findBarriers(page, "#gallery-page")).toEqual([]);
});
