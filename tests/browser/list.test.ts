/*
 * Drives lists in a real browser page and checks what their rows show, which events they raise and
 * where they stand on the screen. For each opened page, a setup step defines three test models and
 * puts the helpers makeNotes, show, row and frames on the page's globalThis. Tests then send
 * scripts as strings through run; show leaves store, list and events as globals, so later scripts
 * work on the list shown last. Whatever is measured after a change has to wait for frames or be
 * polled, because rows are filled and placed across animation frames.
 */
import type { Page } from "playwright-core";
import { beforeEach, describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { middleOf, tapTwice, touchAt } from "./touch";

type Script = any;

/**
 * Assigned when a page is opened, so run and the tests read it at call time; a copy taken while
 * the module loads would be undefined.
 */
let page: Page;
openGalleryEach("empty", async (opened) => {
  page = opened;
  // This function is serialized and runs in the page, so it can't use anything from the module
  // around it. What the tests need later must leave it through globalThis.
  await page.evaluate(() => {
    const { Quovane } = globalThis as Script;
    const types = Quovane.ColumnTypes;
    const column = (name: string, columnType: number, modelName?: string) => ({ name, columnType, modelName });
    // Each model starts with an Id column and names Name as its display column, which is the text
    // a lookup to it shows. The calls below go from the innermost lookup outwards, so a model
    // exists before another refers to it.
    const model = (name: string, ...columns: object[]) =>
      Quovane.defineModel({ name, primaryDisplayColumnName: "Name", columns: [column("Id", types.guid), ...columns] });
    model("TestCity", column("Name", types.string));
    model("TestAccount", column("Name", types.string), column("City", types.lookup, "TestCity"));
    model(
      "TestNote",
      column("Name", types.string),
      column("Count", types.number),
      column("Price", types.decimal),
      column("IsOpen", types.bool),
      column("Due", types.date),
      column("Account", types.lookup, "TestAccount"),
      column("Text", types.string),
      column("Photo", types.image),
      column("iconStyle", types.string),
    );
    // The same index gives the same Id: 1 becomes 00000000-0000-4000-8000-000000000001. Two calls
    // of makeNotes therefore make different objects for the same records, which tests use to
    // replace data without changing its identity.
    const idOf = (index: number) => `00000000-0000-4000-8000-${String(index).padStart(12, "0")}`;
    // Names count from 1 and Count from 0, so "Note 3" has Count 2 and stands at index 2. The
    // values are spread last and go into each record, so they can replace the defaults, Count
    // included.
    const makeNotes = (count: number, values: object = {}) =>
      Array.from({ length: count }, (_, index) =>
        Quovane.create("TestNote", { Id: idOf(index + 1), Name: `Note ${index + 1}`, Count: index, ...values }),
      );
    /** Shows a list of notes under the name `list`, with what it raises in `events`. */
    const show = (notes: object[], { xclass = "Quovane.List", ...config }: { xclass?: string } = {}) => {
      const store = Quovane.create("Quovane.Store", { model: "TestNote", data: notes });
      // The config comes last, so a test can override the defaults, as with height: null or
      // primaryColumn: null.
      const list = Quovane.create(xclass, { store, primaryColumn: "Name", height: "100%", ...config });
      const events: unknown[] = [];
      // Listening starts before the list enters the document, so early events are recorded too. An
      // entry holds the event's name and the Name of the first argument that is a record, or
      // undefined if there is none.
      for (const name of ["itemtap", "itemtouchstart", "disclosuretap", "select", "deselect"]) {
        list.on(name, (_list: unknown, ...args: Script[]) => {
          events.push([name, args.find((argument) => argument?.isModel)?.get("Name")]);
        });
      }
      // Each call of show replaces these three, so events starts empty and scripts no longer reach
      // the former list by name.
      Object.assign(globalThis, { store, list, events });
      document.body.replaceChildren(list.element.dom);
    };
    // Looks up the global list at call time and gives undefined when no row stands for the index,
    // which scripts use to test whether a record has a row at all.
    const row = (index: number) => (globalThis as Script).list.getItemAt(index)?.element.dom;
    // Waits for two animation frames and then a task, so work that one frame leaves to the next is
    // done as well before anything is measured.
    const frames = () =>
      new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(done))));
    Object.assign(globalThis, { makeNotes, show, row, frames });
  });
});

/**
 * Evaluates the text in the page and returns the value of its last statement, waiting for it if it
 * is a promise; hence the many scripts that end in frames(). Scripts whose last call would return
 * a component or a store start with void, so that it isn't serialized and sent back.
 */
const run = (script: string): Promise<any> => page.evaluate(script);

describe("row data", () => {
  test("has each value as it is read, lookups of lookups too; what wasn't loaded is absent", async () => {
    // The account and the city are created without an Id, so their Ids can't be foretold; paths
    // that end in Id are dropped before comparing.
    const data = await run(`(() => {
      const city = Quovane.create("TestCity", { Name: "Bergen" });
      const Account = Quovane.create("TestAccount", { Name: "Nord & Sons", City: city });
      show(makeNotes(1, { Count: 0, Price: 1250.5, IsOpen: false, Due: new Date(2026, 2, 9), Account, Text: null }));
      const { Id, Photo, ...data } = list.convertRecordData({ data: store.getAt(0).data, record: store.getAt(0) });
      return Object.fromEntries(Object.entries(data).filter(([path]) => !path.endsWith("Id")));
    })()`);
    // Values come ready for an HTML template: 1250.5 is grouped to "1,250.5", false reads "No",
    // month 2 is March, the ampersand is escaped and null becomes an empty text. Count stays the
    // number 0 and must not be mistaken for a missing value.
    expect(data).toEqual({
      Name: "Note 1",
      Count: 0,
      Price: "1,250.5",
      IsOpen: "No",
      Due: "09.03.2026",
      Account: "Nord &amp; Sons",
      "Account.Name": "Nord &amp; Sons",
      "Account.City": "Bergen",
      "Account.City.Name": "Bergen",
      Text: "",
    });
  });

  test("ends where lookups lead back, and tells a lookup that isn't loaded", async () => {
    // The account is its own City, so following lookups without a limit would not end. The first
    // value is read before setIsNotSync marks the account, since the mark changes what a lookup to
    // it displays.
    const values = await run(`(() => {
      const account = Quovane.create("TestAccount", { Name: "Round" });
      account.data.City = account;
      show(makeNotes(1, { Account: account }));
      const config = { data: store.getAt(0).data, record: store.getAt(0), result: null, subColumns: null };
      const before = list.convertRecordData(config)["Account.City"];
      account.setIsNotSync(true);
      return [before, list.getDisplayValueForLookupColumn(account)];
    })()`);
    expect(values).toEqual(["Round", "<Not loaded>"]);
  });
});

describe("a row", () => {
  // Each case has its title, the list's config as source text and the expected parts of the row
  // joined by bars. The config is text because functions can't be passed into the page as values.
  // The broken function reads length of undefined and throws; its subtitle part disappears
  // together with its separator, and Count's 0 remains.
  test.each([
    ["0 in the subtitle and not as title", '{ primaryColumn: "Count", subtitleColumns: ["Count", "Due"] }', "0"],
    ["subtitles with separators", '{ subtitleColumns: ["Name", "Count", () => "x"] }', "Note 1|Note 1 • 0 • x"],
    ["a subtitle that one function makes", "{ subtitleColumns: ({ Name }) => Name + '!' }", "Note 1|Note 1!"],
    ["what a broken function leaves", "{ subtitleColumns: [({ No }) => No.length, 'Count'] }", "Note 1|0"],
    ["a secondary column", '{ secondaryColumn: "Name", secondaryColumnLabel: "Of" }', "Note 1|Of:|Note 1"],
    [
      "a value that a column makes",
      "{ groupColumns: [{ name: 'Count', convertFunction(data) { return data[this.name] + 1; } }] }",
      "Note 1|1",
    ],
    ["labelled columns", '{ groupColumns: [{ name: "Count", label: "No" }, "Due"] }', "Note 1|No0"],
    ["the first of many lines", '{ groupColumns: [{ name: "Text", isMultiline: true }] }', "Note 1|a\nb\nc\nd\ne..."],
    [
      "whole characters of a long text",
      '{ groupColumns: [{ convertFunction: () => "x".repeat(133) + "&amp;", isMultiline: true }] }',
      `Note 1|${"x".repeat(133)}...`,
    ],
    ["markup as text", '{ subtitleColumns: ["Photo"] }', "Note 1|<b>&amp;</b>"],
  ])("shows %s", async (_, config, expected) => {
    // Text has the lines a, an empty one, b, c, d, e and f. The multiline case drops the empty
    // line, keeps five and ends in "...". In the case with 133 letters the cut falls at the
    // entity, which must go as a whole rather than leave half of "&amp;" behind.
    await run(`show(makeNotes(1, { Text: "a\\n\\nb\\nc\\nd\\ne\\nf", Photo: "<b>&amp;</b>" }), ${config}); frames()`);
    // Matches come in document order, and a part the row leaves out adds neither text nor bar.
    // That is how the first case yields "0" alone: there is a subtitle but no title.
    const parts = ".x-list-title, .qv-list-subtitle, .x-secondary-label, .x-secondary-column, .qv-list-column";
    expect((await page.locator(parts).evaluateAll((all) => all.map((part) => part.textContent))).join("|")).toBe(
      expected,
    );
  });

  test("has the icon that its record describes", async () => {
    // The iconStyle column holds CSS text, quotes included, which has to arrive intact in the
    // style of the icon's element.
    await run(`show(makeNotes(1, { iconStyle: 'background-image: url("note.svg")' }), { useIcons: true }); frames()`);
    expect(await run(`row(0).querySelector(".x-icon").style.backgroundImage`)).toBe('url("note.svg")');
  });

  test("is what the list's class makes of it", async () => {
    // Redefines the class under its own name, with the former one as its base, so show picks up
    // the new one by name and callBase still reaches the old template. With MaxDisplayLines at 2,
    // the three lines of Text end after "b" with "...", where five were shown before.
    await run(`void Quovane.define("Quovane.List", {
      extend: "Quovane.List",
      inheritedStatics: { MaxDisplayLines: 2 },
      getDefaultItemTpl() {
        const template = this.callBase();
        return (data) => '<div class="frame">' + template(data) + "</div>";
      },
    })`);
    const config = `{ primaryColumn: null, groupColumns: [{ name: "Text", isMultiline: true }] }`;
    await run(`show(makeNotes(1, { Text: "<b>\\nb\\nc" }), ${config})`);
    expect(await page.locator(".frame > .x-list-item-inner-tpl").textContent()).toBe("<b>\nb...");
  });

  test("keeps its elements, and only what changed is written", async () => {
    await run(`show(makeNotes(3, { Text: "same" }), { subtitleColumns: ["Text", "Count"] })`);
    // The observer starts only after the first filling is done. Replaced elements, rewritten
    // attributes or a rewritten "same" would each add an entry, so the single one expected proves
    // that Count has a text node of its own.
    const written = await run(`(async () => {
      await frames();
      const changes = [];
      new MutationObserver((records) => changes.push(...records)).observe(row(1), {
        subtree: true, childList: true, characterData: true, attributes: true,
      });
      store.getAt(1).set("Count", 40);
      await frames();
      return changes.map(({ type, target }) => [type, target.textContent]);
    })()`);
    expect(written).toEqual([["characterData", "40"]]);
  });

  test("shows what it had left out for one record when the next has it, and a button by its own choice", async () => {
    await run(`show(makeNotes(2, { Text: "a", Count: 1 }), { subtitleColumns: ["Text", "Count"], actions: [{}] })`);
    // Read with innerText below, which counts only what is rendered, so a part or separator that
    // is merely hidden doesn't show up as text.
    const subtitle = page.locator(".qv-list-subtitle").first();
    await run(`store.getAt(0).set("Text", null)`);
    expect(await subtitle.innerText()).toBe("1");
    await run(`store.getAt(0).set("Text", "b")`);
    expect(await subtitle.innerText()).toBe("b • 1");
    // Of two rows with a button each, one gives it up by itself; the other must keep its own
    // although both come from the same list config.
    await run("void list.getItemAt(0).setDisclosure(false)");
    expect(await page.getByRole("button", { name: "Actions" }).count()).toBe(1);
  });

  test("takes a late image only while it shows the image's record", async () => {
    // The promises for images are held in answers, so the test decides when they arrive. Updates
    // caused by removing the second record are cleared from rows first; then the answers for both
    // records come in. Only index 0 may be updated, because the record of the other image has
    // left.
    const filled = await run(`(async () => {
      const answers = [];
      const images = { getCachingMode: () => 2, getImageUrl: () => null, getImageStyleByUrl: String,
        formatUrlForBackgroundImage: String,
        requireFileSystemImage: () => new Promise((resolve) => answers.push(resolve)) };
      Quovane.override("Quovane.util.Image", images);
      show(makeNotes(2), { imageColumn: "Photo" });
      const rows = [];
      list.on("beforeitemupdate", (_list, _row, index) => rows.push(index));
      store.remove(store.getAt(1));
      rows.length = 0;
      for (const answer of answers) answer({ isChanged: true, isAsync: true });
      await frames();
      return rows;
    })()`);
    expect(filled).toEqual([0]);
  });
});

describe("a list", () => {
  test("tells taps on rows and on their buttons apart, and selects", async () => {
    await run(`show(makeNotes(3), { actions: [{ name: "call" }] })`);
    await page.getByText("Note 2").tap();
    await page.getByText("Note 2").tap();
    await page.getByRole("button", { name: "Actions – Note 3" }).tap();
    const touch = ["itemtouchstart", "Note 2"];
    // The second tap on Note 2 raises itemtap but no further select, since the record is already
    // selected. The button's tap raises disclosuretap in place of both.
    expect(await run("events")).toEqual([
      touch,
      ["select", "Note 2"],
      ["itemtap", "Note 2"],
      touch,
      ["itemtap", "Note 2"],
      ["itemtouchstart", "Note 3"],
      ["disclosuretap", "Note 3"],
    ]);
    // Stopping the row's own tap event must keep the list from acting on it. To the seven events
    // so far only itemtouchstart is added, which makes eight, and the selection still has its one
    // record.
    await run(`row(0).addEventListener("qv-tap", (event) => event.stop())`);
    await page.getByText("Note 1").tap();
    expect(await run("[events.length, list.getSelection().length]")).toEqual([8, 1]);
    // The undeclared singles becomes a global of the page, so later scripts can read it.
    await run("singles = []; void list.on('itemsingletap', (_list, index) => singles.push(index))");
    await page.getByRole("button", { name: "Actions" }).nth(2).tap();
    await page.getByText("Note 2").tap();
    // Waiting for the later tap comes first: once index 1 has been reported, a wrong report for
    // the button's row, index 2, would have come as well, and the next check means something.
    await expect.poll(() => run("singles.at(-1)")).toBe(1);
    expect(await run("singles")).not.toContain(2);
  });

  test("takes a tap for the record that was touched, whatever lies under the finger since", async () => {
    // The insertion happens between touch and release, so Note 1 lies under the finger when it
    // lifts. The tap must still count for Note 2.
    await run(`show(makeNotes(3)); void list.on("itemtouchstart", () => store.insert(0, [{ Name: "New" }]))`);
    await page.getByText("Note 2").tap();
    expect(await run("events.at(-1)")).toEqual(["itemtap", "Note 2"]);
  });

  // After the first handler Note 3 moves up into the place of Note 2; after the second, the data
  // is Note 5 to Note 9 and Note 6 stands there. The second tap hits that newcomer and must raise
  // nothing.
  test.each([
    ["moves up", "(_list, _index, _row, record) => store.remove(record)"],
    ["takes its place", "() => store.setData(makeNotes(9).slice(4))"],
  ])("a hasty finger doesn't tap the record that %s when the one before it has gone", async (_case, handler) => {
    await run(`show(makeNotes(9)); list.on("itemtap", ${handler}); frames()`);
    // The place is measured once, before the first tap, so both taps go to the same point whatever
    // the handler has done to the rows.
    await tapTwice(page, await middleOf(page.getByText("Note 2")));
    expect(await run("events.filter(([name]) => name === 'itemtap')")).toEqual([["itemtap", "Note 2"]]);
  });

  test("a finger that comes just after an answer doesn't tap the record that has taken another's place", async () => {
    // With 99 notes the names need an exact match, as "Note 1" is also the start of "Note 10".
    await run("show(makeNotes(99)); frames()");
    const places = await Promise.all(
      ["Note 1", "Note 2"].map((name) => middleOf(page.getByText(name, { exact: true }))),
    );
    // Taking out Note 2 puts Note 3 in its place, while Note 1 stays. The script also returns the
    // page's clock in milliseconds at that moment, so the touches can be timed from the exchange
    // rather than from when the test gets its answer.
    const exchange = "store.setData(makeNotes(99).toSpliced(1, 1)); performance.timeOrigin + performance.now()";
    const time = await run(exchange);
    // After 60 ms a touch counts for Note 1, whose place kept its record, but not for Note 3,
    // which the finger can't have meant yet. After 500 ms the same place is accepted as Note 3.
    for (const place of places) await touchAt(page, time + 60, place);
    expect(await run("events.filter(([name]) => name === 'itemtap')")).toEqual([["itemtap", "Note 1"]]);
    await touchAt(page, time + 500, places[1]!);
    expect(await run("events.at(-1)")).toEqual(["itemtap", "Note 3"]);
  });

  test("isn't tapped by the touch that stops it flying, and doesn't fly on from where it is sent", async () => {
    await run("show(makeNotes(99))");
    await run("frames()");
    // Scrolls by the distance in three successive frames and runs the script directly afterwards,
    // in the same page function. A separate call from the test could arrive after the movement had
    // come to rest.
    const afterScrolling = (distance: number, script: string) =>
      run(`(async () => {
        const { dom } = list.innerElement;
        for (let move = 0; move < 3; move++) {
          dom.scrollBy(0, ${distance});
          await new Promise(requestAnimationFrame);
        }
        ${script}
      })()`);
    // Taking the events out with splice leaves the list of events empty, so a repeated attempt
    // judges only its own touch.
    const touch = `for (const type of ["pointerdown", "pointerup"]) {
        row(5).dispatchEvent(new PointerEvent(type, { bubbles: true, isPrimary: true }));
      }
      return events.splice(0).some(([name]) => name === "itemtap");`;
    // At 9 pixels a frame the touch only stops the list; at 1 pixel a frame it counts as a tap.
    // The first is polled because the speed reached depends on the timing of the frames.
    await expect.poll(() => afterScrolling(9, touch)).toBe(false);
    expect(await afterScrolling(1, touch)).toBe(true);
    // The scroll by 40 pixels imitates momentum that goes on after the list was sent to the top.
    // Once the stage has settled, the position must be 0 again.
    const leave = `list.getScrollable().scrollToTop();
      dom.scrollBy(0, 40);
      await stage.settle();
      return dom.scrollTop;`;
    await expect.poll(() => afterScrolling(9, leave)).toBe(0);
  });

  test("lets several records be chosen, and forgets those that leave", async () => {
    await run(`show(makeNotes(4), { mode: "MULTI", allowDeselect: true })`);
    // Note 3 is tapped twice, so with allowDeselect it is chosen and then given up, which leaves
    // Note 1 and Note 4.
    for (const name of ["Note 1", "Note 3", "Note 4", "Note 3"]) await page.getByText(name).tap();
    const names = `list.getSelection().map((record) => record.get("Name"))`;
    expect(await run(names)).toEqual(["Note 1", "Note 4"]);
    await run("store.remove(store.getAt(0))");
    expect(await run(names)).toEqual(["Note 4"]);
    await run("list.select([0, 1])");
    expect(await run(names)).toEqual(["Note 2", "Note 3"]);
    // The new records are other objects with the same Ids, and the choice must carry over to them.
    // After the removal, indices 0 and 1 had been Note 2 and Note 3.
    await run("store.setData(makeNotes(4))");
    expect(await page.getByRole("checkbox", { checked: true }).allInnerTexts()).toEqual(["Note 2", "Note 3"]);
  });

  test("shows any place of ten thousand records with a few rows, whatever their heights", async () => {
    // Records whose Count is divisible by 3 get two more lines, so a row's place can't be found by
    // multiplying its index by one height.
    await run(`show(makeNotes(10000), { groupColumns: [(data) => (data.Count % 3 ? "" : "one<br>two")] })`);
    // Measures the distance from each row in view to the one after it and keeps the distinct
    // values. The result [0] means rows without gaps or overlaps, and also that some row was seen,
    // since none would give an empty array.
    const gaps = `(() => {
      const boxOf = (index) => row(index)?.getBoundingClientRect();
      const isSeen = (index) => boxOf(index).bottom > 0 && boxOf(index).top < innerHeight;
      const indices = list.getViewItems().map((row) => store.indexOf(row.getRecord()));
      const seen = indices.filter((index) => isSeen(index) && row(index + 1));
      return [...new Set(seen.map((index) => Math.round(boxOf(index + 1).top - boxOf(index).bottom)))];
    })()`;
    // A short jump, a far one, a small step back and a place beyond the end, where the browser
    // stops at the last possible position.
    for (const y of [3000, 400000, 398000, 9999999]) {
      await run(`list.getScrollable().scrollTo(0, ${y})`);
      await run("frames()");
      // Rows of the reserve are filled between frames, and find their place with the next one.
      await expect.poll(() => run(gaps)).toEqual([0]);
      expect(await run("list.getViewItems().length")).toBeLessThan(40);
    }
    expect(await run(`list.getViewItems().at(-1).getRecord().get("Name")`)).toBe("Note 10000");
  });

  test("is read in the order in which it is seen, and nobody loses the focus for that", async () => {
    // Compares document order with the order on the screen. The two can part when row elements are
    // reused for other records, and assistive technology follows the document.
    const isInOrder = `(() => {
      const tops = Array.from(list.rowsElement.querySelectorAll("[role=listitem]:not([hidden])"), (row) => row.getBoundingClientRect().top);
      return tops.every((top, index) => index === 0 || top > tops[index - 1]);
    })()`;
    await run("show(makeNotes(300)); list.getScrollable().scrollTo(0, 1000); frames()");
    // Taking a focused element out of the document and putting it back would blur it, so the rows
    // have to be ordered around this one. preventScroll keeps the focus call itself from moving
    // the list.
    await run("(focused = list.getViewItems()[0].element.dom).focus({ preventScroll: true })");
    await expect.poll(() => run(isInOrder)).toBe(true);
    expect(await run("document.activeElement === focused")).toBe(true);
    await run("store.setData(makeNotes(300))");
    await expect.poll(() => run(isInOrder)).toBe(true);
  });

  test("keeps what is in view where it is, whatever becomes of the rows above", async () => {
    // Gives rows between 0 and 10 extra lines in a mixed order: Counts 1, 2 and 3 get 7, 3 and 10.
    await run(`show(makeNotes(300), { groupColumns: [(data) => "line<br>".repeat((data.Count * 7) % 11)] })`);
    await run("list.getScrollable().scrollTo(0, 20000); frames()");
    // Identifies the row near the top left corner and its offset, after waiting for frames so that
    // corrections of the scroll position have been made.
    const seen = () =>
      run(`frames().then(() => {
        const row = document.elementFromPoint(9, 9).closest(".x-list-item");
        return [row.querySelector(".x-list-title").textContent, Math.round(row.getBoundingClientRect().top)];
      })`);
    let [name, top] = await seen();
    // The first two changes add two rows and remove some above the view, the third puts a title
    // above them, and the last adds data that repeats the Id of a record above.
    for (const change of [
      "store.insert(0, [{ Name: 'First' }, { Name: 'Second' }])",
      "store.remove(store.getRange(3, 9))",
      "list.setTitle('Recent')",
      "store.add({ ...store.getAt(5).data })",
    ]) {
      await run(`void ${change}`);
      expect(await seen()).toEqual([name, top]);
    }
    // Goes up 1600 pixels in steps of 40, through rows whose heights may not have been measured
    // yet. As long as the same row is at the corner, it must move by exactly 40; when another
    // takes over, its offset becomes the new starting point.
    for (let step = 0; step < 40; step++) {
      await run("void list.innerElement.dom.scrollBy(0, -40)");
      const [above, next] = await seen();
      if (above === name) expect(next).toBe(top + 40);
      [name, top] = [above, next];
    }
    // A new width can change the height of rows, so here only the record at the top is compared,
    // not its offset.
    await page.setViewportSize({ width: 740, height: 360 });
    expect((await seen())[0]).toBe(name);
  });

  test("shows the records there are, whatever happened while it was hidden or before it heard", async () => {
    await run(`show(makeNotes(300)); list.getScrollable().scrollTo(0, 9000); frames()`);
    await run("document.body.hidden = true; frames()");
    // Adds 50 records above the view while nothing is laid out and heights can't be measured. When
    // the body is shown again there must be a row at the corner, not an empty stretch.
    await run("store.insert(0, makeNotes(350).slice(300)); frames()");
    await run("document.body.hidden = false; frames()");
    expect(await run("document.elementFromPoint(9, 9).closest('.x-list-item') !== null")).toBe(true);
    // The listener ordered before the others removes the record while its arrival is still being
    // announced, so the list hears of a record that is already gone. No row or gap may remain for
    // it: Note 1 stands at the top and Note 2 below.
    await run(`(() => {
      show(makeNotes(2));
      store.on("addrecords", (_store, added) => store.remove(added), null, { order: "before" });
      store.insert(0, { Name: "Refused" });
    })()`);
    await run("frames()");
    expect(await run("[row(0), row(1)].map((row) => [row.innerText, row.getBoundingClientRect().top > 0])")).toEqual([
      ["Note 1", false],
      ["Note 2", true],
    ]);
  });

  test("names a group where it begins, also when a record went to another", async () => {
    await run(`show(makeNotes(3, { Text: "a" })); store.setGrouper({ property: "Text" }); list.setGrouped(true)`);
    // Playwright's :visible asks for a box with a size and no visibility: hidden, so a caption can
    // match here although the accessibility snapshot below leaves it out.
    const captions = () => page.locator(".x-list-group-caption:visible").allTextContents();
    await expect.poll(captions).toEqual(["a"]);
    await run(`store.getAt(0).set("Text", "b")`);
    await expect.poll(captions).toEqual(["b", "a"]);
    // Where the names can't be seen, they aren't read out either.
    const heard = () => page.locator(".x-list-item").first().ariaSnapshot();
    expect(await heard()).toBe("- listitem: Note 1");
    await run("void list.setShowGroupTitle(true)");
    expect(await heard()).toBe("- listitem: b Note 1");
  });

  test("is where it was when its page has been elsewhere", async () => {
    await run(`(() => {
      show(makeNotes(99));
      boxes = [0, 1].map(() => Quovane.create("Quovane.Container", { height: "50%", layout: "card" }));
      document.body.replaceChildren(...boxes.map((box) => box.element.dom));
      boxes[0].add(list);
    })()`);
    await run("frames()");
    await run("void list.getScrollable().scrollTo(0, 2000)");
    // The list goes to another container, out of any container and back to the first; the false
    // keeps it alive for the last move. An element outside the document has no scroll position, so
    // the check runs only while the list is painted.
    for (const move of ["boxes[1].add(list)", "boxes[1].remove(list, false)", "boxes[0].add(list)"]) {
      await run(`void ${move}`);
      await run("frames()");
      if (await run("list.isPainted()")) expect(await run("list.innerElement.dom.scrollTop")).toBe(2000);
    }
  });

  test("without scrolling of its own is as high as its rows", async () => {
    await run("show(makeNotes(50), { scrollable: false, height: null })");
    // The rows are equally high here, so the list's height divided by that of one row is the
    // number of rows. The range from 0 to 9 includes both ends, which leaves 40 of 50.
    const height = "list.element.getHeight() / row(0).offsetHeight";
    expect(await run(height)).toBe(50);
    await run("store.remove(store.getRange(0, 9))");
    expect([await run(height), await page.getByRole("listitem").first().innerText()]).toEqual([40, "Note 11"]);
  });

  test("says that there are no records, and then no longer", async () => {
    await run("show([]); list.listPaging.noMoreRecordsText = 'That is all'");
    const message = page.getByText("No records");
    // An empty store isn't enough for the message: it appears only after a load has ended, which
    // the next line announces by hand.
    expect(await message.count()).toBe(0);
    await run(`store.fire("load", store, [], true)`);
    expect([await message.isVisible(), await page.getByText("That is all").isVisible()]).toEqual([true, false]);
    const others = `Quovane.create("Quovane.Store", { model: "TestNote", data: makeNotes(1) })`;
    for (const change of ["store.add(makeNotes(1))", "store.setData(makeNotes(1))", `list.setStore(${others})`]) {
      await run(`void ${change}`);
      expect(await message.isVisible()).toBe(false);
      // Asks the list for its store, because after setStore the global store is still the former
      // one. Each pass ends empty again, which is the starting point the next one needs.
      await run("list.getStore().remove(list.getStore().getAt(0))");
      expect(await message.isVisible()).toBe(true);
    }
  });

  describe("of a store with pages", () => {
    const [count, read] = ["store.getCount()", "pages.join()"];
    const scrollTo = (y: number) => run(`void list.getScrollable().scrollTo(0, ${y})`);

    // Sets up a source of 85 notes that is read 25 at a time and logs the number of each requested
    // page. A full page reports one record more than delivered so far, so page 1 gives a total of
    // 26 and reading goes on; page 4 has 10 records and reports 85, the end. The variable answer
    // picks the outcome: "records" succeeds, "none" never calls back, and another value calls back
    // without success. The log is written first, so failed and unanswered requests are in it too.
    beforeEach(() =>
      run(`(() => {
        pages = [];
        notes = makeNotes(85);
        for (const note of notes) note.commit();
        answer = "records";
        Quovane.define("Quovane.test.Pages", { extend: "Quovane.Proxy.DataProxy", type: "testpages", read(operation, callback, scope) {
          const { page, start, limit } = operation;
          pages.push(page);
          if (answer === "none") return;
          if (answer === "records") {
            const records = notes.slice(start, start + limit);
            const total = (page - 1) * limit + records.length + (records.length === limit ? 1 : 0);
            operation.setSuccessful();
            operation.setResultSet({ records, total, count: records.length, success: true });
          }
          setTimeout(() => callback.call(scope, operation), 20);
        } });
        show([]);
        store.setProxy(new Quovane.test.Pages());
        store.loadPage(1);
      })()`),
    );

    test("loads page after page as its end comes near, until it has all", async () => {
      await expect.poll(() => run(count)).toBe(50);
      // Source and store both lose their first record, so 49 remain loaded. Reading on from
      // position 50 would skip the record that has moved to position 49; the 84 shows that none is
      // missing.
      await run("notes.shift(); store.remove(store.getAt(0))");
      await expect.poll(() => scrollTo(99999).then(() => run(count))).toBe(84);
      await run("frames()");
      expect([await run(read), await page.getByText("Show more records...").count()]).toEqual(["1,2,3,4", 0]);
      // Both calls run before the answer can arrive, so asking for the next page during a fresh
      // reading must send no request of its own.
      const whileReadAnew = "store.loadPage(1); list.listPaging.loadNextPage()";
      expect(await run(`${whileReadAnew}; ${read}`)).toBe("1,2,3,4,1");
    });

    test("read anew, it leaves what is in view where it is, seen or not, and goes on below", async () => {
      // The list already exists with its template, so after the columns are changed the template
      // is made again. Rows then differ by 0 to 3 lines.
      await run(`(() => {
        list.setGroupColumns([(data) => "line<br>".repeat((data.Count * 7) % 4)]);
        list.setItemTpl(list.getDefaultItemTpl());
      })()`);
      await expect.poll(() => scrollTo(99999).then(() => run(count))).toBe(85);
      await scrollTo(3000);
      const seen = () =>
        run(`frames().then(() => list.getViewItems()
          .map((row) => [row.getRecord().get("Name"), Math.round(row.element.dom.getBoundingClientRect().top)])
          .filter(([, top]) => top > 0 && top < innerHeight))`);
      // Runs once with the list in view and once while it is hidden, when its rows can't be
      // measured. Each pass takes four notes from the source, hence 77 in the end.
      for (const isSeen of [true, false]) {
        const [moved, ...others] = await seen();
        await run(`void list.setHidden(${!isSeen}); frames()`);
        // The first record in view goes to the end, and some above it have gone.
        await run(`(() => {
          const at = notes.findIndex((note) => note.get("Name") === "${moved[0]}");
          notes.push(...notes.splice(at, 1));
          notes.splice(3, 4);
          notes = notes.map((note) => note.clone());
          return new Promise((callback) => store.loadPage(1, { keepsPlace: true, limit: 50, callback }));
        })()`);
        await run("void list.show()");
        // The other rows must keep their exact offsets. More rows may appear where the moved one
        // was, so the comparison allows additional entries.
        expect(await seen()).toEqual(expect.arrayContaining(others));
      }
      await expect.poll(() => scrollTo(99999).then(() => run(count))).toBe(77);
      // After pages 1 to 4, each pass reads page 1 once with a limit of 50. That covers two
      // ordinary pages, so reading goes on with page 3.
      expect(await run(read)).toBe("1,2,3,4,1,1,3,4");
    });

    test("asks again for a page that failed only when the user does, and doesn't wait for one given up", async () => {
      await expect.poll(() => run(count)).toBe(50);
      await run("void (answer = 'failure')");
      await scrollTo(99999);
      const more = page.getByText("Show more records...");
      await more.waitFor();
      // Hiding and showing makes the list look at its end again, which must not repeat the failed
      // request by itself.
      for (const move of ["hide", "show"]) {
        await run(`void list.${move}()`);
        await run("frames()");
      }
      expect(await run(read)).toBe("1,2,3");
      await run("void (answer = 'none')");
      await more.tap();
      expect(await run(read)).toBe("1,2,3,3");
      // The second request for page 3 is never answered. Loading page 1 anew has to give it up, or
      // page 2 would not follow.
      await run("answer = 'records'; store.loadPage(1)");
      await expect.poll(() => run(read)).toBe("1,2,3,3,1,2");
    });
  });

  test.each([
    [{ actions: [] }, false],
    [{ actions: [{}] }, true],
    [{ actions: [{}], onItemDisclosure: false }, false],
  ])("made with %j has disclosure buttons: %s", async (config, expected) => {
    // These configs are plain data and can be passed as an argument, unlike those with functions.
    // Actions are set afterwards in each case, yet the result follows the config the list was made
    // with, where onItemDisclosure: false outweighs the actions.
    await page.evaluate((config) => (globalThis as Script).show([], config), config);
    expect(await run("(list.setActions([{}]), list.element.hasCls('qv-list-disclosure-showed'))")).toBe(expected);
  });
});

test("behind the rows of a long list stands the outline of a row, but not where the rows end", async () => {
  const outline = () =>
    page.locator(".x-list .x-scroll-container").evaluate((content) => getComputedStyle(content).backgroundImage);
  await run("show(makeNotes(500))");
  await expect.poll(outline).toContain("data:image/svg+xml");
  await run("list.store.setData([])");
  // Read at once without polling, so the outline has to go together with the records and not some
  // frames later.
  expect(await outline()).toBe("none");
  await run("list.store.setData(makeNotes(500))");
  await expect.poll(outline).toContain("data:image/svg+xml");
  await run("list.scrollable.scrollTo(0, 1e6)");
  await expect.poll(outline).toBe("none");
});

describe("a list with fields in its rows", () => {
  // Finds one input for each row, the one for Count, as switches aren't inputs and Text has no
  // editor. The index is thus that of the row.
  const editors = () => page.locator(".x-list-item:visible .x-list-item-edit-container input");
  const counts = () => run("store.getRange().map((note) => note.get('Count'))");

  // Count has no title in editColumns, so its heading must come from the caption set on the model,
  // shown as text with its ampersand. Changed values are added to events as triples of name,
  // column and value.
  beforeEach(() =>
    run(`(() => {
      const model = makeNotes(1)[0].self;
      model.ColumnConfigs.get("Count").caption = "R&D";
      const editColumns = [{ name: "Count" }, { name: "Text", title: "Note" }, { name: "IsOpen", title: "Open" }];
      show(makeNotes(3), { xclass: "Quovane.EditList", title: "Name", editColumns });
      list.on("itemvaluechange", (_list, _row, note, column, value) => events.push([note.get("Name"), column, value]));
      return frames();
    })()`),
  );

  test("has one for each number and switch, below the names of all columns", async () => {
    const names = await page.locator(".x-list-main-header > *").allInnerTexts();
    expect(names).toEqual(["Name", "R&D", "Note", "Open"]);
    const kinds = await run("list.getItemAt(0).getEditComponents().map((editor) => editor && editor.getName())");
    // A column without an editor keeps its place as null, so the positions still match those of
    // editColumns.
    expect(kinds).toEqual(["Count", null, "IsOpen"]);
    const places =
      await run(`[...document.querySelectorAll(".x-list-header-column"), ...row(0).querySelectorAll(".x-field")]
      .map((element) => Math.round(element.getBoundingClientRect().left))`);
    // The first three places are the headings and the last two the fields of the first row: Count
    // stands below the first heading and IsOpen below the third.
    expect([places[3], places[4]]).toEqual([places[0], places[2]]);
  });

  test("takes over what is entered, once and unless it is no number", async () => {
    await editors().first().fill("12");
    await page.keyboard.press("Enter");
    await page.getByRole("switch").nth(1).tap();
    // Moving the focus on must not report the 12 a second time. What is typed here isn't a number,
    // so no event follows and Note 2 keeps its Count of 1.
    await editors().nth(1).focus();
    await page.keyboard.type("4-");
    await page.keyboard.press("Enter");
    expect(await run("events")).toEqual([
      ["Note 1", "Count", 12],
      ["Note 2", "IsOpen", true],
    ]);
    expect(await counts()).toEqual([12, 1, 2]);
  });

  test("leaves a text alone while somebody types, and keeps it for its record", async () => {
    await editors().nth(1).fill("5");
    for (const change of ["store.getAt(1).set('Price', 3)", "store.replaceRecords(makeNotes(3), true)"]) {
      await run(`void ${change}`);
      expect(await editors().nth(1).inputValue()).toBe("5");
    }
    // The 5 was typed without Enter. When Note 4 with Count 3 comes in above, the rows shift, and
    // the text must go to Note 2 and not to the record that takes over its row.
    await run("void store.insert(0, makeNotes(4)[3])");
    expect(await counts()).toEqual([3, 0, 5, 2]);
  });

  test("ends typing by the first tap beside a field, and selects by the next", async () => {
    await editors().first().tap();
    await page.getByText("Note 2").tap();
    expect(await run("events.filter(([name]) => name === 'itemtap').length")).toBe(0);
    await page.getByText("Note 2").tap();
    expect(await run("events.filter(([name]) => name === 'itemtap')")).toEqual([["itemtap", "Note 2"]]);
  });
});

test("actions unfold in one row at a time, for the record that it shows", async () => {
  // The disclosure handler reads the global actions only when a button is tapped, so it may be
  // assigned after the list is shown.
  await run(`void (() => {
    show(makeNotes(3), { onItemDisclosure: (...touched) => actions.toggle(...touched) });
    actions = Quovane.create("Quovane.ListActions", { actions: [{ name: "call", title: "Call", isDisplayTitle: true }] });
    actions.on("buttontap", (name, note) => events.push([name, note.get("Name")]));
  })()`);
  const button = (index: number) => page.getByRole("button", { name: "Actions" }).nth(index);
  const unfolded = () => page.locator(".x-expanded", { has: page.getByText("Call") }).allInnerTexts();
  await button(0).tap();
  await button(1).tap();
  expect(await unfolded()).toEqual(["Note 2\nCall"]);
  await page.getByText("Call").tap();
  expect(await run("events.filter(([name]) => /call|itemtap/.test(name))")).toEqual([["call", "Note 2"]]);
  await button(1).tap();
  expect(await unfolded()).toEqual([]);
  await button(1).tap();
  await run("void store.insert(0, makeNotes(4)[3])");
  // The insertion shifts the records under the rows, so the unfolded row would show its actions
  // for another record. They must be gone from the document, not just hidden.
  expect([await unfolded(), await page.getByText("Call").count()]).toEqual([[], 0]);
  await run("void actions.destroy()");
});

test("a table shows values as text, and markup and links that a column makes", async () => {
  // The link's model and id contain a quote and an ampersand, which must survive being written
  // into markup: the tap at the end has to report both unchanged. The name passed to the link is
  // "<i>", which must appear as text.
  await run(`(() => {
    const link = (name) => Quovane.Grid.generateRecordLink('Deal"', "a&b", name);
    const columnsConfig = [
      { name: "Name", cols: 8 },
      { name: "IsOpen", cols: 30 },
      { name: "Due", caption: "<Due>" },
      { name: "Price" },
      { name: "Account" },
      { name: "Text", convert: link },
    ];
    const Account = Quovane.create("TestAccount", { Name: "Nord" });
    const values = { Name: "<b>1</b>", IsOpen: true, Due: new Date(2027, 0, 2), Price: null, Account, Text: "<i>" };
    show(makeNotes(1, values), { xclass: "Quovane.Grid", columnsConfig });
    list.on("recordlinktap", (_grid, model, id) => events.push([model, id]));
  })()`);
  await page.locator(".qv-grid-cell").first().waitFor();
  const cells = await run(
    `[...row(0).querySelectorAll(".qv-grid-cell")].map((cell) => [cell.textContent, cell.style.width])`,
  );
  // Widths are parts of 24: 8 columns make 33.3333% and one makes 4.16667%. The 30 asked for by
  // IsOpen is more than 24 and gets one part, like the columns that name no width.
  const narrow = "4.16667%";
  expect(cells).toEqual([
    ["<b>1</b>", "33.3333%"],
    ["Yes", narrow],
    ["02.01.2027 00:00", narrow],
    ["", narrow],
    ["Nord", narrow],
    ["<i>", narrow],
  ]);
  expect((await page.locator(".qv-grid-header > *").allInnerTexts())[2]).toBe("<Due>");
  await page.locator(".x-link").tap();
  expect(await run("events.at(-1)")).toEqual(['Deal"', "a&b"]);
});
