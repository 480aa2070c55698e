/*
 * Puts the library's loading masks and notifications through their paces in a gallery page. The
 * hook leaves the opened page in one shared variable, and the tests reach the library through the
 * global Quovane inside page.evaluate, where the state is read in the same turn as the calls that
 * change it. Two managers take turns behind Quovane.Mask: one draws its mask in the page, the
 * other passes the calls on to QVMask. What was seen comes back as plain arrays and is compared as
 * a whole.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { tapAt } from "./touch";

type Script = any;

let page: Page;
openGalleryEach("screen", (opened) => {
  page = opened;
});

test("a page masked for less than 300 ms never shows its spinner, masked for longer it does", async () => {
  const seen = await page.evaluate(async () => {
    const { Quovane } = globalThis as Script;
    const view = Quovane.ComponentRegistry.get("gallery-page");
    const seen: unknown[] = [];
    const look = () => seen.push([view.isMasked(), view.getMask().indicator]);
    const frame = () => new Promise(requestAnimationFrame);
    view.setMasked(true);
    look();
    // Nine frames are about 150 ms at 60 frames a second, so the first mask goes before its
    // spinner is due. The second mask follows at once: had the first one's timer lived on, the
    // spinner would come after some 150 ms and the measured time would fall short of 300.
    for (let frames = 0; frames < 9; frames++) await frame();
    view.setMasked(false);
    view.setMasked(true);
    const started = performance.now();
    while (!view.getMask().indicator) await frame();
    seen.push(performance.now() - started >= 300);
    view.setMasked(false);
    look();
    return seen;
  });
  expect(seen).toEqual([[true, false], true, [false, true]]);
});

test("the busy mask blocks at once, is seen after its delay, and needs as many hides as shows", async () => {
  await page.evaluate(() => {
    const { Quovane } = globalThis as Script;
    Quovane.Mask.Manager = Quovane.WebKitMaskManager;
    Quovane.Mask.show({ delay: 1500, message: "Contacts<br>Ann <b>Lee</b>", cancelCallback: () => {} });
    Quovane.Mask.show({ delay: 1500 });
  });
  const message = page.locator(".x-viewport > .x-mask .x-mask-message");
  // The tap falls within the delay of 1500 ms: the message can't be seen yet, but the page must
  // already be blocked, so no message box may open.
  await tapAt(page, 180, 90);
  expect([await message.isVisible(), await page.locator(".x-msgbox").count()]).toEqual([false, 0]);
  await message.waitFor();
  const seen = await page.evaluate(() => {
    const { Quovane } = globalThis as Script;
    const { Mask, Viewport } = Quovane;
    const seen: unknown[] = [];
    const hide = (config?: object | null) => {
      Mask.hide(config);
      seen.push([Mask.isMasked(), Viewport.isMasked(), Mask.Manager.maskCount]);
    };
    // Three hides answer two shows. The first leaves a count of 1 and the mask up, the second
    // brings it to 0, and the third must not take it below that. The three configs also show that
    // undefined, null and an empty object are all accepted.
    for (const config of [undefined, null, {}]) hide(config);
    for (const config of [undefined, null, {}]) Mask.show(config);
    // The count stands at 3 again here, and force clears it in one step. The callback given to the
    // first show must have left no "cancel" listener behind.
    hide({ force: true });
    // No spinner is still to come, which the next mask would show too early.
    return [seen, Mask.listenerCount("cancel"), stage.findUnderWay()];
  });
  const free = [false, false, 0];
  expect(seen).toEqual([[[true, true, 1], free, free, free], 0, []]);
});

test("the lines of a mask's message are text, and nobody types beneath it", async () => {
  const seen = await page.evaluate(() => {
    const { Quovane } = globalThis as Script;
    Quovane.WebKitMaskManager.showComponent(false, "Contacts<br>Ann <b>Lee</b>");
    const mask = Quovane.WebKitMaskManager.getMaskComponent();
    const field = new Quovane.field.Text();
    Quovane.Viewport.activeItem.add(field);
    // The field gets the focus before the mask comes, so "late" would land in it if the mask
    // merely lay on top. The check reads input:focus, so an input must still hold the focus and
    // yet be empty.
    field.focus();
    Quovane.Viewport.setMasked(mask);
    return [mask.messageElement.innerHTML, new Quovane.LoadMask({ message: undefined }).message];
  });
  await page.keyboard.type("late");
  expect([...seen, await page.locator("input:focus").inputValue()]).toEqual([
    "Contacts<br>Ann &lt;b&gt;Lee&lt;/b&gt;",
    "Loading...",
    "",
  ]);
  const room = await page.evaluate(() => {
    // Sixteen characters nine times over make 144 without a space, so the text has nowhere to wrap
    // by itself. It must still end short of the inner box's right edge.
    (globalThis as Script).Quovane.WebKitMaskManager.setMessage({ message: "a_long_file_name".repeat(9) });
    const [inner, message] = [".x-mask-inner", ".x-mask-message"].map((part) =>
      document.querySelector(`.x-viewport > .x-mask ${part}`)!.getBoundingClientRect(),
    );
    return inner!.right - message!.right;
  });
  expect(room).toBeGreaterThan(0);
});

test("notifications are text, stay until they are tapped, and tell who wants to know", async () => {
  const heard = await page.evaluateHandle(() => {
    const { Notification } = (globalThis as Script).Quovane;
    const heard: string[] = [];
    // The callback below is a plain function, so it finds hear only if it is called with this
    // scope as its this.
    const scope = { hear: (what: string) => heard.push(what) };
    Notification.show("Ann <b>Lee</b>");
    Notification.show({
      ...{ message: "second", scope },
      callback(this: typeof scope) {
        this.hear("tapped");
      },
    });
    Notification.show({ message: "third", closeCallback: () => heard.push("closed") });
    // A bare number is neither a text nor a config and must add no item: the list below holds
    // three.
    Notification.show(5);
    return heard;
  });
  const panel = page.locator(".x-notification-panel");
  const texts = () => panel.locator(".x-notification-item-message").allTextContents();
  const bar = () => page.locator(".x-navigation-panel").evaluate((element) => element.getBoundingClientRect().top);
  const { y, height } = (await panel.boundingBox())!;
  // The panel sits at the very top, and the navigation bar begins where it ends, so it pushes the
  // page down instead of covering it.
  expect([await texts(), y, await bar()]).toEqual([["Ann <b>Lee</b>", "second", "third"], 0, height]);
  await panel.getByText("second").tap();
  await expect.poll(texts).toEqual(["Ann <b>Lee</b>", "third"]);
  // With "second" gone, the last close button belongs to "third", whose closeCallback is then
  // heard. Once "Ann" is tapped too, nothing is left and the bar returns to 0.
  await panel.getByRole("button", { name: "Close" }).last().tap();
  await panel.getByText("Ann").tap();
  await expect.poll(bar).toBe(0);
  expect(await heard.jsonValue()).toEqual(["tapped", "closed"]);
  await page.evaluate(() => (globalThis as Script).Quovane.Notification.show("again"));
  await expect.poll(bar).toBeGreaterThan(0);
  expect(await texts()).toEqual(["again"]);
});

test("on Android the shell draws the mask: it gets the count, the delay and plain lines", async () => {
  const calls = await page.evaluate(() => {
    const { Quovane, QVMask } = globalThis as Script;
    const calls: unknown[] = [];
    // Recorders take the place of QVMask's methods. Functions are dropped from the arguments, and
    // undefined ones at the end, so that the lists can leave the page and be compared exactly.
    for (const name of ["show", "hide", "setMessage"]) {
      QVMask[name] = (...args: unknown[]) => calls.push([name, ...args.filter((arg) => typeof arg !== "function")]);
    }
    Quovane.Mask.Manager = Quovane.HybridMaskManager;
    Quovane.Mask.show({ message: "Loading", cancelCallback: () => {} });
    Quovane.Mask.setMessage("one<br>two");
    Quovane.Mask.hide();
    return calls.map((call) => (call as unknown[]).filter((arg) => arg !== undefined));
  });
  // The show was given no delay, so 2000 is filled in; 1 is the count after it, and 0 the count
  // after the hide. The line break arrives as "\r\n", not as markup.
  expect(calls).toEqual([
    ["show", "Loading", 2000, 1, true, "CANCEL"],
    ["setMessage", "one\r\ntwo"],
    ["hide", 0],
  ]);
});
