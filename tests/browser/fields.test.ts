/*
 * Drives form fields in a browser page with keys and taps, and checks the values, change events
 * and markup that come out. The gallery callback stores the opened page in `page`, which the
 * helpers read when they are called. `show` then puts one field and a spare input into the
 * document and leaves `field` and `changes` as globals, so that the scripts given to `run` can
 * name them directly. Typed text generally counts once the field is left, so tests call `leave` or
 * press Enter before they read `changes`. A further `show` starts again with a new field and an
 * empty record.
 */
import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";

type Script = any;

let page: Page;
openGalleryEach("empty", (opened) => {
  page = opened;
});

/** Makes a field under the name `field`, with its changes in `changes`; a second input takes the focus from it. */
async function show(xclass: string, config: object = {}) {
  // The arguments are serialised on their way into the page, so `config` can hold plain data but
  // no handlers. Tests that need a handler attach it afterwards through `run`.
  await page.evaluate(
    ([xclass, config]) => {
      const { Quovane } = globalThis as Script;
      // `config` is spread last and would win over the id, but the locators that begin with
      // `#field` depend on that id staying as it is.
      const field = Quovane.create(xclass, { id: "field", ...config });
      // The listener is attached after the field was created, so the initial value leaves no entry
      // and `changes` begins empty.
      const changes: unknown[] = [];
      field.on("change", (_field: unknown, value: unknown, old: unknown) => changes.push([value, old]));
      Object.assign(globalThis, { field, changes });
      // The spare input has to be a direct child of the body: `leave` finds it by that, while the
      // field's own input lies deeper. It is also the last child, which the test of the Tab key
      // relies on.
      document.body.replaceChildren(field.element.dom, document.createElement("input"));
    },
    [xclass, config] as const,
  );
  // A locator is looked up anew at each use, so one kept from an earlier `show` finds the input of
  // the field that is shown now.
  return page.locator("#field input, #field textarea").first();
}
/**
 * The string is evaluated as a script and its last value is sent back. Scripts whose last value
 * would be a component or a function therefore end in `0` or begin with `void`.
 */
const run = (script: string): Promise<any> => page.evaluate(script);
const leave = () => page.locator("body > input").focus();
/** Copies a text, and pastes it at the beginning of a text field. */
async function paste(text: string): Promise<void> {
  // The text goes through the clipboard so that Control+V below is a real paste with the browser's
  // own events. The helper area must be in the document and selected for the copy to work, and has
  // to be gone before the field gets the focus.
  await page.evaluate((text) => {
    const { field } = globalThis as Script;
    const source = document.createElement("textarea");
    document.body.append(source);
    source.value = text;
    source.select();
    document.execCommand("copy");
    source.remove();
    field.focus();
  }, text);
  // By then the field has put the caret where it wants it.
  await page.evaluate(() => new Promise((done) => setTimeout(done)));
  // With the caret at 0, the pasted text comes before what the field already holds, instead of
  // after it.
  await run("field.inputElement.setSelectionRange(0, 0)");
  await page.keyboard.press("Control+V");
}

describe("a text field", () => {
  test("raises its change within setValue, and for typed text when it is left or Enter is pressed", async () => {
    const input = await show("Quovane.field.Text", { value: "first" });
    // The second call sets the value that is already there and adds no entry.
    expect(await run("field.setValue('second'); field.setValue('second'); changes")).toEqual([["second", "first"]]);
    // The handler writes into the same array as the change listener, so the order of the two
    // events can be read from it.
    await run("field.on('action', (f, event) => changes.push([event.keyCode, f.getValue()]))");
    await input.fill("typed");
    // `getValue` already gives the typed text, while the event for it is still to come: the one
    // entry is that of `setValue`.
    expect(await run("[field.getValue(), changes.length]")).toEqual(["typed", 1]);
    await input.press("Enter");
    await input.fill("more");
    await leave();
    // `slice(1)` drops the entry of `setValue`. Enter raises the change before the action, so an
    // action handler finds "typed" as the value, and leaving the field afterwards reports just the
    // later text.
    expect(await run("changes.slice(1)")).toEqual([
      ["typed", "second"],
      [13, "typed"],
      ["more", "typed"],
    ]);
  });

  test("gives its text away before a short tap does something with it, on an iPhone too", async () => {
    const input = await show("Quovane.field.Text");
    // The user agent is replaced before `init` is called, since `init` has to run with the new one
    // in place. The button's handler copies `changes` at the moment of the tap: had the field
    // raised its change after the handler, `saved` would stay empty.
    await run(`(() => {
      Object.defineProperty(navigator, "userAgent", { value: "iPhone" });
      Quovane.Platform.init();
      saved = [];
      const button = new Quovane.Button({ text: "Save", handler: () => saved.push(...changes) });
      document.body.append(button.element.dom);
    })()`);
    await input.fill("typed");
    await page.getByText("Save").tap();
    // A field that was given no value reports null as the old one, not an empty text.
    expect(await run("saved")).toEqual([["typed", null]]);
  });

  test("shows one message while it is invalid, and its required mark", async () => {
    const input = await show("Quovane.field.Text", { placeHolder: "Name", required: true });
    expect(await run("field.element.hasCls('x-empty')")).toBe(true);
    expect(await input.getAttribute("placeholder")).toBe("Name *");
    // The second call replaces the message of the first instead of adding to it, and 0 counts as
    // false. The tags don't show up in the text that is read.
    await run("field.setIsValid(false, 'One'); field.setIsValid(0, '<b>Two</b>')");
    const message = page.locator("#field .x-requirement-invalid-message");
    expect(await message.allInnerTexts()).toEqual(["Two"]);
    expect(await run("[field.getIsValid(), field.element.hasCls('x-invalid')]")).toEqual([false, true]);
    // What was missing comes with the first letter; what was wrong isn't right yet.
    await input.press("a");
    // The field was empty when it was marked, so the first letter takes away both the message and
    // the class. Below it holds "a" when it is marked, and a further letter leaves the message
    // standing.
    expect([await message.count(), await run("field.element.hasCls('x-invalid')")]).toEqual([0, false]);
    await run("field.setValue('a'); field.setIsValid(false, 'Wrong')");
    await input.press("b");
    expect(await message.allInnerTexts()).toEqual(["Wrong"]);
    await run("field.setIsValid(true)");
    // A field that was wrong while it had text keeps its message until it is declared valid.
    expect(await message.count()).toBe(0);
  });

  test("that is required says so at its label where it has no placeholder", async () => {
    await show("Quovane.field.Text", { label: "Name", required: true });
    // The star is generated by the style sheet and is no part of the label's text, so the computed
    // style has to be asked for it.
    const mark = () => run("getComputedStyle(field.labelElement, '::after').content");
    // A part of the content is compared, because the computed value may hold more than the star in
    // its quotes.
    expect(await mark()).toContain('"*"');
    // Not all browsers understand what keeps it from being read out.
    const plain = await run(`[...document.styleSheets].flatMap((sheet) => [...sheet.cssRules])
      .find((rule) => rule.selectorText === ".x-form-label[data-mark]::after").style.content`);
    expect(plain).toBe("attr(data-mark)");
    await run("field.setPlaceHolder('As in the passport')");
    // Once there is a placeholder to carry the mark, the label loses its own, so that the star
    // isn't shown twice.
    expect(await mark()).toBe("none");
  });

  test("has its clear icon while it has the focus and a text, or always when the icon is static", async () => {
    const clear = page.locator("#field .x-clear-icon");
    const input = await show("Quovane.field.Text", { value: "text" });
    // Having a text isn't enough: without the focus the icon stays hidden.
    expect(await clear.isVisible()).toBe(false);
    await input.focus();
    await clear.tap();
    // The tap empties the field, and with no text left the icon goes at once, though the focus is
    // still there.
    expect([await input.inputValue(), await clear.isVisible()]).toEqual(["", false]);
    // What a slip of the finger has emptied can be taken back.
    await page.keyboard.press("Control+Z");
    // Undo brings the text back, so clearing has to go through the browser's editing; setting the
    // input's value by script would leave nothing to undo.
    expect(await input.inputValue()).toBe("text");
    await clear.tap();
    // Clearing, undoing and clearing again has raised no change and hasn't taken the focus away:
    // the lone `true` is the answer about the focus, appended to an empty list.
    expect(await run("changes.concat(document.activeElement === field.inputElement)")).toEqual([true]);
    await leave();
    // Leaving the field turns the whole back and forth into one change, from the first text to the
    // last.
    expect(await run("changes")).toEqual([["", "text"]]);
    const lines = await show("Quovane.TextArea", { value: "text" });
    await lines.focus();
    // The count is checked and not the visibility, as a field of several lines has no such icon in
    // its markup at all.
    expect(await clear.count()).toBe(0);
    await show("Quovane.field.Text", { value: "text", isClearIconStatic: true });
    // The new field hasn't had the focus, so it is the static setting that shows the icon. Being
    // read-only or having no value still hides it.
    expect(await clear.isVisible()).toBe(true);
    await run("field.setReadOnly(true)");
    expect(await clear.isVisible()).toBe(false);
    await run("field.setReadOnly(false)");
    expect(await clear.isVisible()).toBe(true);
    await run("field.setValue(null)");
    expect(await clear.isVisible()).toBe(false);
  });

  test("begins with a capital where the keyboard doesn't see to it, and puts the caret at the end", async () => {
    // The final 0 is what the script gives back, in place of the function that was assigned.
    await run("Quovane.ControlUtils.isAutoCapitalizingSupported = () => false; 0");
    const input = await show("Quovane.field.Text");
    await input.focus();
    await page.keyboard.type("abc");
    expect(await run("field.getValue()")).toBe("Abc");
    await run("field.setValue('xyz')");
    await leave();
    // The tap is near the left edge, where the browser by itself would put the caret at or near
    // the start. The expected 3 is the end of "xyz".
    await input.tap({ position: { x: 14, y: 20 } });
    // The caret is moved some time after the tap, so the position is polled and not read once.
    await expect.poll(() => run("field.inputElement.selectionStart")).toBe(3);
    await leave();
    // Browsers select an input's whole text when Tab leads into it, which would make the start 0.
    // A start of 3 shows that the caret was put at the end here too.
    await page.keyboard.press("Shift+Tab");
    expect(await run("field.inputElement.selectionStart")).toBe(3);
  });

  test("of more than one line keeps the caret where the finger put it, and gets it at the end otherwise", async () => {
    const input = await show("Quovane.TextArea", { value: "one\ntwo\nthree", label: "Notes", labelAlign: "top" });
    const caret = async () => {
      // The wait gives a late move of the caret time to happen; read at once, the position could
      // still be the one from before it.
      await page.evaluate(() => new Promise((moved) => setTimeout(moved, 20)));
      return run("field.inputElement.selectionStart");
    };
    // This is to the right of the first line, so the browser puts the caret after "one", at 3, and
    // the field must not move it.
    await input.tap({ position: { x: 200, y: 40 } });
    expect(await caret()).toBe(3);
    await leave();
    // The focus is given by script below and must not be taken for part of the tap, so the mark of
    // the press has to be gone first.
    await expect.poll(() => run("field.element.hasCls('x-pressing')")).toBe(false);
    await run("void field.focus()");
    // The end is 13: three letters, a break, three letters, a break and five letters.
    expect(await caret()).toBe(13);
    // Above the first line stands the label.
    await leave();
    await input.tap({ position: { x: 200, y: 10 } });
    // A tap on the label focuses the field without pointing into the text, so the caret goes to
    // the end as it does for a focus by script.
    expect(await caret()).toBe(13);
  });

  test.each([
    ["Quovane.field.Text", "ann@home.example"],
    ["Quovane.controls.TextLine", "www.home.example"],
    ["Quovane.field.Password", "secret "],
    ["Quovane.TextArea", "Dear Ann, "],
  ])("%s drops the blank after the last word where that belongs to no text: %j", async (xclass, kept) => {
    // A value that came with blanks at both ends must survive being visited: focus and leaving
    // without typing raise no change.
    const input = await show(xclass, { value: " as it came " });
    await input.focus();
    await leave();
    expect(await run("changes")).toEqual([]);
    await input.fill("");
    await page.keyboard.type(`${kept.trimEnd()} `);
    await leave();
    expect([await input.inputValue(), await run("changes.at(-1)[0]")]).toEqual([kept, kept]);
  });

  test("lets Android's keyboard suggest words for what is written in sentences alone", async () => {
    const offers = [];
    for (const [xclass, viewType] of [["TextArea"], ["TextLine"], ["TextLine", "phone"], ["TextLine", "email"]]) {
      const input = await show(`Quovane.controls.${xclass}`, { viewType });
      offers.push(await input.getAttribute("autocomplete"));
    }
    // Null means that the attribute is absent, which leaves suggestions to the keyboard. The
    // single line goes without them for the view types phone and email, but not when it has none.
    expect(offers).toEqual([null, null, "off", "off"]);
  });

  test("of several lines is as high as its text", async () => {
    const input = await show("Quovane.TextArea", { value: "one" });
    const heightOf = async () => (await input.boundingBox())?.height ?? 0;
    const one = await heightOf();
    await input.focus();
    await page.keyboard.type("\ntwo\nthree");
    // Two more lines of 24 pixels each make 48. Setting the short text again has to take them
    // back, so the height can shrink as well as grow.
    expect((await heightOf()) - one).toBe(48);
    await run("field.setValue('one')");
    expect(await heightOf()).toBe(one);
    // The field is hidden before it gets its new text, and a hidden element has no height to
    // measure. The height must therefore be found after `show`, which is why it is polled below.
    await run("new Promise((done) => field.on('erased', () => done()).hide())");
    await run("void field.setValue('one\\ntwo').show()");
    await expect.poll(heightOf).toBe(one + 24);
  });

  test("without line breaks shows a long one to its end, and Enter leaves it", async () => {
    const input = await show("Quovane.controls.TextLine", { value: "ann@home.example" });
    const { height } = (await input.boundingBox()) ?? { height: 0 };
    await input.fill(`ann@${"home.".repeat(12)}example`);
    await page.keyboard.press("Enter");
    // Enter adds no line break: the text stays as filled, and the body is the active element, so
    // the focus went to no other field.
    expect([await input.inputValue(), await run("document.activeElement === document.body")]).toEqual([
      `ann@${"home.".repeat(12)}example`,
      true,
    ]);
    expect((await input.boundingBox())?.height).toBeGreaterThan(height);
    // A difference of 0 means that no part of the text is cut off below the visible area.
    expect(await input.evaluate((area) => area.scrollHeight - area.clientHeight)).toBe(0);
  });

  test("without line breaks keeps those that it was given, and turns pasted ones into blanks", async () => {
    const input = await show("Quovane.controls.TextLine", { value: "Kaiserstraße 14\n76133 Karlsruhe" });
    await input.focus();
    await page.keyboard.type("!");
    await leave();
    // The break came with the value, and typing at the end must not flatten it into a blank.
    expect(await run("changes.at(-1)[0]")).toBe("Kaiserstraße 14\n76133 Karlsruhe!");
    await input.fill("");
    await paste("Kaiserstraße 14\r\n76133 Karlsruhe\n");
    // `\r\n` counts as one break and gives one blank, and the break at the very end of the text
    // gives none.
    expect(await input.inputValue()).toBe("Kaiserstraße 14 76133 Karlsruhe");
    await paste("Nordwind\n");
    // The break after "Nordwind" was last in the pasted text but isn't last in the field, so here
    // it becomes the blank between the two parts.
    expect(await input.inputValue()).toBe("Nordwind Kaiserstraße 14 76133 Karlsruhe");
  });

  test("is left by Tab though its clear icon shows", async () => {
    const input = await show("Quovane.field.Text", { value: "text" });
    await input.focus();
    await page.keyboard.press("Tab");
    // The last child of the body is the spare input. The focus reaches it with one Tab, so the
    // icon is no stop on the way.
    expect(await run("document.activeElement === document.body.lastElementChild")).toBe(true);
  });

  test("that has more than one line from the start is measured once for each text", async () => {
    // Reading `scrollHeight` makes the browser lay out the text, which is costly for 400 lines. A
    // counting getter on the text area's prototype hides the inherited one and passes each read on
    // to it; deleting it uncovers the original again. Two frames are awaited after each step, so
    // that measuring put off to a later frame is counted too.
    const counts = await run(`(async () => {
      const { get } = Object.getOwnPropertyDescriptor(Element.prototype, "scrollHeight");
      let count = 0;
      const counted = { configurable: true, get() { count++; return get.call(this); } };
      Object.defineProperty(HTMLTextAreaElement.prototype, "scrollHeight", counted);
      const text = "A line of a long report.\\n".repeat(400);
      const field = Quovane.create("Quovane.TextArea", { value: text, minRows: 2 });
      const frame = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
      const counts = [];
      document.body.replaceChildren(field.element.dom);
      for (const change of [() => {}, () => field.setValue(text + "x"), () => field.setValue(text + "x")]) {
        change();
        await frame();
        await frame();
        counts.push(count);
      }
      delete HTMLTextAreaElement.prototype.scrollHeight;
      field.destroy();
      return counts;
    })()`);
    // The counts add up: one read for the first text, a second for the changed text and no further
    // one when the same text is set again.
    expect(counts).toEqual([1, 2, 2]);
  });

  test("of many lines keeps its lines and its page in place as it is typed in", async () => {
    const input = await show("Quovane.TextArea", { value: "line\n".repeat(60) });
    // The field moves from the body into a scrolling container, and `replaceChildren` below puts
    // that container in the page instead.
    await run("box = Quovane.create('Quovane.Container', { scrollable: true, height: '100%', items: [field] }); 0");
    await run("void document.body.replaceChildren(box.element.dom)");
    const width = await run("field.inputElement.clientWidth");
    await input.focus();
    // If the focus changed the width, as a scroll bar does, lines would break at other places and
    // the text would jump.
    expect(await run("field.inputElement.clientWidth")).toBe(width);
    const place = () => run("box.getScrollable().element.dom.scrollTop");
    // Scrolling is repeated within the poll, because it has no effect until the container has
    // taken in the height of its content. 9999 lies beyond the end and is meant to reach the
    // bottom.
    await expect.poll(() => run("box.getScrollable().scrollTo(0, 9999); 0").then(place)).toBeGreaterThan(0);
    const before = await place();
    await page.keyboard.type("x");
    // Growing a text area often means shrinking it for a moment, and a page that is scrolled to
    // its end would then slip upwards.
    expect(await place()).toBe(before);
  });
});

describe("the Enter key", () => {
  const focused = () => run("[document.activeElement.name, document.activeElement.enterKeyHint]");

  /** Makes fields in one sheet, each with a name; what they raise for Enter is in `keys`. */
  async function showForm(...fields: readonly (readonly [xclass: string, config?: object])[]) {
    // Each index serves as label, as name and as mark in `keys`, so a test can tell which field
    // had the focus and which one raised an event. `config` comes last and may replace the label
    // and the component.
    await page.evaluate((fields) => {
      const { Quovane } = globalThis as Script;
      const keys: string[] = [];
      const items = fields.map(([xclass, config], index) => {
        const field = Quovane.create(xclass, {
          label: `Field ${index}`,
          component: { name: String(index) },
          ...config,
        });
        for (const name of ["keyup", "action"]) {
          // Other keys are left out, so the typing of text doesn't show up in `keys`.
          field.on(name, (_: Script, { keyCode }: Script) => keyCode === 13 && keys.push(`${name} ${index}`));
        }
        return field;
      });
      document.body.replaceChildren(new Quovane.Container({ items }).element.dom);
      Object.assign(globalThis, { keys });
    }, fields);
    await page.getByLabel("Field 0").tap();
  }

  test("leads to the next field that can be typed in, and ends the last one; each hears its own key alone", async () => {
    // Fields 1 to 3 are passed over: one is read-only, one has a mask, one is a search. The
    // password field is the last that can be typed in, so its key says "done".
    await showForm(
      ["Quovane.controls.IntegerField"],
      ["Quovane.field.Text", { readOnly: true }],
      ["Quovane.field.Text", { useMask: true }],
      ["Quovane.field.Search"],
      ["Quovane.field.Password"],
    );
    expect(await focused()).toEqual(["0", "next"]);
    await page.keyboard.press("Enter");
    // Both events belong to field 0, where the key was pressed. Field 4 has the focus afterwards
    // and must not report the same key as its own.
    expect([await focused(), await run("keys")]).toEqual([
      ["4", "done"],
      ["action 0", "keyup 0"],
    ]);
    await page.keyboard.press("Enter");
    expect(await run("document.activeElement === document.body")).toBe(true);
  });

  test.each([
    ["Quovane.field.Search", {}, "search", null],
    ["Quovane.field.Password", { enterKey: "go" }, "go", null],
    ["Quovane.TextArea", {}, "", "a\n"],
  ])("of %s %o has work of its own: %j", async (xclass, config, hint, text) => {
    await showForm([xclass, config], ["Quovane.field.Text"]);
    expect(await focused()).toEqual(["0", hint]);
    await page.keyboard.type("a\n");
    // The body has no `value`, so null means that no field has the focus. Had Enter led on to the
    // second field, this would be an empty text.
    expect(await run("document.activeElement.value ?? null")).toBe(text);
    // In a text area Enter writes a line break and raises no action; the other two raise the
    // action before the key is released.
    expect(await run("keys")).toEqual(text ? ["keyup 0"] : ["action 0", "keyup 0"]);
  });
});

describe("a number field", () => {
  // Whole numbers are cut, not rounded: 12.7 gives 12. A number beyond a limit becomes that limit,
  // so 150 gives 100 and -5 gives 0, and an emptied field falls back to 0.
  test.each([
    ["Quovane.controls.IntegerField", { value: 5 }, "12.7", 12, "12"],
    ["Quovane.controls.IntegerField", { value: 5, minValue: 0, maxValue: 100 }, "150", 100, "100"],
    ["Quovane.controls.IntegerField", { value: 5, minValue: 0 }, "-5", 0, "0"],
    ["Quovane.controls.FloatField", { value: 5 }, "2.5", 2.5, "2.5"],
    ["Quovane.controls.FloatField", { value: 5 }, "", 0, "0"],
  ])("%s %o takes %j as %j when it is left", async (xclass, config, typed, value, shown) => {
    const input = await show(xclass, config);
    // For the row with an empty text, a 1 is written and deleted by key, so that the field is
    // emptied the way a user does it.
    await input.fill(typed || "1");
    if (!typed) await page.keyboard.press("Backspace");
    await leave();
    // Cutting or limiting the number isn't reported apart: there is one change, from 5 to the
    // final value.
    expect(await run("changes")).toEqual([[value, 5]]);
    expect([await run("field.getValue()"), await input.inputValue()]).toEqual([value, shown]);
    expect(await run("field.getIsValidInput()")).toBe(true);
  });

  // A value set by script is converted at once, without the field being left. A text that is no
  // number gives 0, while the plain number field keeps the string it was given.
  test.each([
    ["Quovane.controls.IntegerField", "12.7", 12],
    ["Quovane.controls.IntegerField", "none", 0],
    ["Quovane.controls.FloatField", null, 0],
    ["Quovane.controls.NumberField", "12.7", "12.7"],
  ])("%s set to %j holds %j", async (xclass, given, value) => {
    await show(xclass, { value: 3 });
    expect(await page.evaluate((given) => (globalThis as Script).field.setValue(given).getValue(), given)).toBe(value);
  });

  test("without a value has its default, which may be none, and lie outside the limits that its input knows", async () => {
    await show("Quovane.controls.IntegerField", { value: 3, minValue: 1 });
    // 0 is below the minimum of 1, and the field is still valid: the default stands for having no
    // value and isn't held to the limits.
    expect(await run("[field.setValue(null).getValue(), field.getIsValid()]")).toEqual([0, true]);
    expect(await run("field.setComponent({ type: 'number' }).inputElement.min")).toBe("1");
    const input = await show("Quovane.controls.IntegerField", { defaultValue: "" });
    expect(await input.inputValue()).toBe("");
    await show("Quovane.controls.IntegerField", { value: 3, isClearIconStatic: true });
    await page.locator("#field .x-clear-icon").tap();
    // The field never had the focus, so this change comes from the tap on the icon and doesn't
    // wait for the field to be left.
    expect(await run("changes")).toEqual([[0, 3]]);
  });

  test("is empty while a default value is being replaced, and refuses keys that are no part of a number", async () => {
    const input = await show("Quovane.controls.IntegerField");
    await input.focus();
    // The field holds its default of 0, which is taken out of the input on focus so that the first
    // digit doesn't have to be typed next to it.
    expect([await input.inputValue(), await run("field.element.hasCls('x-empty')")]).toEqual(["", true]);
    await page.keyboard.press("Shift");
    for (const key of ["1", "2", "a", "Comma", "3"]) await page.keyboard.press(key);
    expect(await input.inputValue()).toBe("23");
    // Those of a keyboard that lead through the text, and choose all of it, aren't typed.
    for (const key of ["Shift+ArrowLeft", "4", "Home", "5"]) await page.keyboard.press(key);
    // From "23", Shift and the arrow select the 3, which the 4 replaces; Home then puts the 5 in
    // front, giving "524".
    expect(await input.inputValue()).toBe("524");
    for (const key of ["Control+A", "6"]) await page.keyboard.press(key);
    expect(await input.inputValue()).toBe("6");
    await page.keyboard.press("Backspace");
    await leave();
    // The field began with 0 and ends with 0, so whatever was typed in between raises no change.
    expect([await input.inputValue(), await run("changes")]).toEqual(["0", []]);
    await run("void field.setReadOnly(true)");
    await input.focus();
    // A read-only field can't be typed in, so its default stays visible on focus.
    expect(await input.inputValue()).toBe("0");
  });

  test("takes the first digit when it is reached again after Shift and Tab", async () => {
    const input = await show("Quovane.controls.IntegerField", { value: 5 });
    // A field in front is needed for Shift and Tab to lead to, so that Tab can come back from
    // there.
    await run("void document.body.prepend(document.createElement('input'))");
    await input.focus();
    await page.keyboard.press("Shift+Tab");
    await page.keyboard.press("Tab");
    await input.selectText();
    await page.keyboard.type("75");
    expect(await input.inputValue()).toBe("75");
  });

  // A comma and a point are both accepted as the decimal sign. Where both occur, the last one is
  // it, so "1.234,50" gives 1234.5. A point that stands alone goes by the language: "1.250" is
  // 1.25 in English and 1250 in German. Points that repeat separate groups.
  test.each([
    ["en-GB", "12,5", 12.5, "12.5"],
    ["en-GB", "-,5", -0.5, "-0.5"],
    ["en-GB", "1.234,50", 1234.5, "1234.5"],
    ["en-GB", "1.250", 1.25, "1.25"],
    ["de-DE", "1.250", 1250, "1250"],
    ["de-DE", "1,250", 1.25, "1,25"],
    ["de-DE", "2.500.000", 2_500_000, "2500000"],
  ])("on a phone in %s takes %j, typed or pasted, as %j", async (language, text, value, shown) => {
    await run(`void Object.defineProperty(navigator, "language", { configurable: true, value: "${language}" })`);
    // Soft keyboards write without keys.
    const softly = async (text: string) => {
      for (const letter of text) await page.keyboard.insertText(letter);
    };
    // The three ways reach the field differently: letter by letter without key events, with key
    // events, and as one piece as when pasting. Each has to end in the same number.
    const ways = [softly, (text: string) => page.keyboard.type(text), (text: string) => page.keyboard.insertText(text)];
    for (const write of ways) {
      const input = await show("Quovane.controls.FloatField");
      await input.evaluate((element, language) => element.setAttribute("lang", language), language);
      await input.focus();
      await write(text);
      await leave();
      await input.selectText();
      // A number input gives its value with a point in any language, so the shown text, such as
      // 1,25, is read from the selection instead.
      expect([await run("changes"), await run("String(getSelection())")]).toEqual([[[value, 0]], shown]);
    }
  });

  test("takes a point or comma where the caret is, and a new number after the old one was selected", async () => {
    const input = await show("Quovane.controls.FloatField", { value: 1250 });
    await input.focus();
    // Home and one step to the right put the caret after the 1 of 1250, so the sign has to land
    // there, giving "1.250", and not at the end.
    for (const key of ["Home", "ArrowRight", "Comma"]) await page.keyboard.press(key);
    expect(await input.inputValue()).toBe("1.250");
    await input.selectText();
    await page.keyboard.type("1.234,5");
    await input.selectText();
    await page.keyboard.type("1.5");
    // The separators of the number that was replaced must be forgotten: after "1.234,5" the point
    // in "1.5" is a decimal sign again.
    expect(await input.inputValue()).toBe("1.5");
    await input.evaluate((element) => element.setAttribute("lang", "de"));
    // A separator with nothing behind it is ignored, and a comma typed right after a point takes
    // over as the decimal sign. Neither makes the input invalid.
    for (const [text, value] of [
      ["12.", 12],
      ["12.,5", 12.5],
    ] as const) {
      await input.selectText();
      await page.keyboard.type(text);
      await leave();
      expect([await run("field.getValue()"), await run("field.getIsValid()")]).toEqual([value, true]);
    }
  });

  test("says so whenever its text is no number, until there is one", async () => {
    const input = await show("Quovane.controls.FloatField", { value: 7 });
    const message = page.locator("#field .x-requirement-invalid-message");
    // Both ways back to a good number are tried in turn, by typing and by script, and each must
    // remove the message.
    const ways = [() => input.fill("7").then(leave), () => run("void field.setValue(7)")];
    for (const makeGood of ways) {
      await input.fill("1");
      // The 1 is deleted and two minus signs are typed, which leaves a text that can't be read as
      // a number.
      for (const key of ["Backspace", "-", "-"]) await page.keyboard.press(key);
      await leave();
      // To touch it again changes nothing.
      await input.focus();
      await leave();
      expect(await message.innerText()).toBe("Invalid value");
      expect(await run("[field.getValue(), field.getIsValidInput(), changes.at(-1)]")).toEqual([
        null,
        false,
        [null, 7],
      ]);
      await makeGood();
      expect(await message.count()).toBe(0);
    }
    // Each round gives two changes, to null and back to 7. Touching the invalid field again has
    // added none.
    expect(await run("changes")).toEqual([
      [null, 7],
      [7, null],
      [null, 7],
      [7, null],
    ]);
  });
});

describe("choices", () => {
  test("what is touched is pressed, though a message of the field that is left moves it away", async () => {
    const input = await show("Quovane.controls.FloatField", { value: 7 });
    await run("void (check = Quovane.create('Quovane.CheckBox', { id: 'check', label: 'Copy' }))");
    // The check box has to stand below the field, so that the message that appears there pushes it
    // down.
    await run("void field.element.dom.after(check.element.dom)");
    await input.fill("1");
    for (const key of ["Backspace", "-", "-"]) await page.keyboard.press(key);
    // The tap itself takes the focus from the field, so the message comes up and the box moves
    // while the finger is down. The press must still count for the box that was under it at the
    // start.
    await page.locator("#check input").tap();
    expect(await run("[field.getIsValid(), check.getValue()]")).toEqual([false, true]);
  });

  test("a check box is what it is set to, as a yes or no", async () => {
    const input = await show("Quovane.CheckBox", { label: "Copy", value: 1 });
    expect([await input.isChecked(), await run("changes")]).toEqual([true, []]);
    // Values are turned into true or false the way JavaScript does it, so any text but the empty
    // one checks the box.
    expect(await run("[1, 'text', true, 0, '', null].map((value) => field.setValue(value).getValue())")).toEqual([
      true,
      true,
      true,
      false,
      false,
      false,
    ]);
    // The array is emptied in place, because the listener holds on to this one and would go on
    // filling it if the global were replaced.
    await run("changes.length = 0");
    await page.getByText("Copy").tap();
    expect([await run("changes"), await input.isChecked()]).toEqual([[[true, false]], true]);
    await run("field.setReadOnly(true)");
    // `force` skips Playwright's own checks, so the tap is sent whatever state the box is in, and
    // it is the field that must ignore it.
    await page.getByText("Copy").tap({ force: true });
    expect(await input.isChecked()).toBe(true);
  });

  test("a radio button knows its group's choice, made anywhere on its line", async () => {
    await show("Quovane.RadioButton", { name: "site", value: "en", label: "English", checked: true });
    await run("other = Quovane.create('Quovane.RadioButton', { name: 'site', value: 'ru', label: 'Russian' })");
    await run("void document.body.append(other.element.dom)");
    // Either button can be asked for the choice of the group, also the one that isn't checked.
    expect(await run("[field.getGroupValue(), other.getGroupValue()]")).toEqual(["en", "en"]);
    await page.getByText("Russian").tap();
    expect(await run("[field.getGroupValue(), field.getChecked(), other.getChecked()]")).toEqual(["ru", false, true]);
    // The two positions are near the left and the right end of the line. The other button is
    // checked again before each tap, so that each has something to change.
    for (const x of [3, 340]) {
      await run("void other.setChecked(true)");
      await page.locator("#field").tap({ position: { x, y: 3 } });
      expect(await run("field.getGroupValue()")).toBe("en");
    }
  });

  test("a toggle's slider reports taps alone", async () => {
    await show("Quovane.Toggle", { label: "Active" });
    // The slider has a change event of its own with 0 and 1, recorded apart from the field's true
    // and false.
    await run("taps = []; field.getComponent().on('change', (slider, thumb, value, old) => taps.push([value, old]))");
    await run("field.setValue(true)");
    await page.getByRole("switch", { name: "Active" }).tap();
    await page.getByText("Active").tap();
    // `setValue` shows up in `changes` alone. The tap on the slider and the one on the label
    // appear in both lists.
    expect(await run("[taps, changes]")).toEqual([
      [
        [0, 1],
        [1, 0],
      ],
      [
        [true, false],
        [false, true],
        [true, false],
      ],
    ]);
  });
});
