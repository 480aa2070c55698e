/*
 * Drives lookup fields, their pickers and a combo box in a browser page, by scripts run inside
 * that page and by taps and keys from outside. A test first takes a field with `take`, which
 * leaves `field`, `changes`, `contacts`, `first` and `second` as globals of the page, and later
 * scripts read and change these. `holdReads` swaps the read of that field's store for a queue, so
 * that a test decides when and in which order answers come. `settle` stands between an action and
 * the look at its outcome where the outcome needs time.
 */
import type { Page } from "playwright-core";
import { beforeEach, describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { readFirst } from "./touch";

/**
 * Assigned only in the callback below, so the helpers have to read it when they are called, not
 * while the module loads.
 */
let page: Page;
openGalleryEach("lookups", (opened) => {
  page = opened;
});

/**
 * The script becomes the body of a function, so it has to say `return` to hand a value back, and
 * its `const` names end with it. Names set without a declaration, such as `field` or `reads`,
 * become globals of the page, which is how one call leaves things for the next.
 */
const run = (script: string): Promise<any> => page.evaluate(`(() => { ${script} })()`);
const settle = () => page.evaluate(() => stage.settle());
const rows = () => page.locator(".x-lookup-picker .x-list-item .x-list-title").allInnerTexts();
const search = () => page.getByPlaceholder("Search");

/** Takes a field of the gallery under the name `field`, with its changes in `changes`. */
const take = (id: string) =>
  run(`field = Quovane.ComponentRegistry.get("${id}"); changes = [];
    field.on("change", (f, record, old) => changes.push([record && record.get ? record.get("Name") : record, old]));
    contacts = field.store.getProxy()?.records; [first, second] = contacts ?? [];`);

/** Holds the reads of the field's store back, to be answered by \`answer(read, names or error)\`. */
const holdReads = () =>
  run(`reads = [];
    field.store.getProxy().read = (operation, callback, scope) => reads.push({ operation, callback, scope });
    answer = ({ operation, callback, scope }, names) => {
      const records = names.map ? names.map((name) => contacts.find((one) => one.get("Name") === name)) : [];
      operation.updateResultSet({ records });
      operation.resultSet = { records, total: records.length };
      if (names.map) operation.setSuccessful(); else operation.setError(new Quovane.Exception({ message: names }));
      callback.call(scope, operation);
    };`);

describe("a field whose value is a record", () => {
  beforeEach(() => take("lookup"));

  // The second column is source text for the page: `'Daniel Okafor'` with its inner quotes is a
  // name, while `second.getId()` is run there. Then come the text expected in the input and
  // whether the field ends up with a record.
  test.each([
    ["an identifier", "second.getId()", "Daniel Okafor", true],
    ["a name", "'Daniel Okafor'", "Daniel Okafor", true],
    ["an unknown identifier", "'a0000000-0000-4000-8000-000000000000'", "", false],
    ["nothing", "null", "", false],
    ["a record that isn't on the device", "Object.assign(second.clone(), { isNotSync: true })", "<Not loaded>", true],
  ])("takes %s", async (_what, value, shown, isFound) => {
    const seen = await run(`field.store.add(second); field.setValue(${value});
      return [field.inputElement.value, field.getRecord() !== null, field.element.hasCls("x-empty")];`);
    // Only null may mark the field as empty. The unknown identifier gives neither text nor record
    // either, yet the class is expected to be absent for it.
    expect(seen).toEqual([shown, isFound, value === "null"]);
  });

  // The field already holds `first`, so setting it again adds no entry, and `changes[0]` is the
  // step to the namesake. As both have the same name, the old value is compared by identity,
  // inside the page.
  test("tells of each change, also between two records of the same name, and of none but changes", async () => {
    const seen =
      await run(`const namesake = contacts.find((one) => one !== first && one.get("Name") === first.get("Name"));
      field.setValue(first);
      field.setValue(namesake);
      const isRecord = changes[0][1] === first;
      field.setValue(second);
      field.setValue(null);
      return [isRecord, changes.slice(1), field.getValue()];`);
    const changes = [
      ["Daniel Okafor", "Andrea Lindqvist"],
      [null, "Daniel Okafor"],
    ];
    expect(seen).toEqual([true, changes, "00000000-0000-0000-0000-000000000000"]);
  });

  // Indexes 5 to 7 leave out `first`, so the store no longer holds the field's value.
  test("keeps a record that isn't among those read", async () => {
    const seen = await run(`field.store.setData(contacts.slice(5, 8)); return [field.getRecord() === first, changes];`);
    expect(seen).toEqual([true, []]);
  });

  // The name can be found with its tags only if it was put in as text; taken as markup it would
  // read just Ann.
  test("shows names as text, and a label that opens the picker", async () => {
    await take("related");
    await run(`field.setValue(second.self.create({ Id: "a", Name: "<b>Ann</b>" }))`);
    await page.getByText("<b>Ann</b>").tap();
    await page.locator(".x-lookup-picker").waitFor();
  });
});

describe("the picker of a lookup", () => {
  beforeEach(() => take("lookup"));

  test("comes after the field was seen to be pressed, and not over another that came first", async () => {
    await settle();
    await readFirst(page);
    // Both presses happen in one script, without a pause in which a timer could run. So the class
    // is read while `lookup` shows as pressed and no dialog is there yet. `combo` was pressed
    // first, and its picker, labelled Status, is the one expected later.
    const isPressed = await run(`const touch = (id) => {
        const touched = document.querySelector("#" + id + " .x-field-mask");
        const { x: clientX, y: clientY } = touched.getBoundingClientRect();
        for (const name of ["pointerdown", "pointerup"])
          touched.dispatchEvent(new PointerEvent(name, { bubbles: true, isPrimary: true, clientX, clientY }));
      };
      touch("combo");
      touch("lookup");
      return field.element.hasCls("x-pressing") && !document.querySelector("[role=dialog]");`);
    expect(isPressed).toBe(true);
    await settle();
    expect(await page.getByRole("dialog").getAttribute("aria-label")).toBe("Status");
  });

  test("shows what it offers also between the keyboard and the edge of a phone held sideways", async () => {
    await page.locator("#lookup").tap();
    await settle();
    await page.setViewportSize({ width: 740, height: 170 });
    expect(await search().isVisible()).toBe(true);
    // The second row has to end above the lower edge at 170, so two rows fit. If it has no box,
    // 999 makes the comparison fail.
    const second = page.locator(".x-lookup-picker .x-list-item .x-list-title").nth(1);
    const { y, height } = (await second.boundingBox()) ?? { y: 999, height: 0 };
    expect(y + height).toBeLessThan(170);
  });

  // `changes` runs on through the three openings: the tap gives entry 0, the way back must add
  // none, and the reset gives entry 1, whose old name shows that Jonas Weber was still the value.
  test("gives the record tapped to the field; reset empties it, back leaves it", async () => {
    await page.locator("#lookup").tap();
    await settle();
    expect(await page.locator(".x-item-selected .x-list-title").allInnerTexts()).toEqual(["Andrea Lindqvist"]);
    await page.locator(".x-lookup-picker").getByText("Jonas Weber").first().tap();
    await settle();
    await page.locator("#lookup").tap();
    await settle();
    await run("Quovane.Router.back()");
    await settle();
    expect(await run("return changes")).toEqual([["Jonas Weber", "Andrea Lindqvist"]]);
    await page.locator("#lookup").tap();
    await page.getByText("Reset").tap();
    await settle();
    expect(await run("return changes[1]")).toEqual([null, "Jonas Weber"]);
  });

  test("searches when the user pauses, unless the text is back to what it was", async () => {
    await page.locator("#lookup").tap();
    await settle();
    // Reads are held back only once the picker has opened and settled, so whatever it read at the
    // opening isn't counted.
    await holdReads();
    await search().focus();
    await page.keyboard.type("h");
    await page.keyboard.press("Backspace");
    await settle();
    expect(await run("return reads.length")).toBe(0);
    await page.keyboard.type("hu");
    await settle();
    const filter =
      await run(`const [{ operation }] = reads; const search = operation.filters.subfilters[0].subfilters[0];
      return [reads.length, search.property, search.value, operation.config.queryConfig.columns]`);
    expect(filter).toEqual([1, "Name", "hu", ["Name", "Id", "JobTitle", "Account", "Photo"]]);
  });

  test("shows the answer of the newest search, whichever comes last", async () => {
    await holdReads();
    await page.locator("#lookup").tap();
    await settle();
    // Opening the picker started `reads[0]`, and `loadStore` starts `reads[1]`. The newer one is
    // answered first, so the older answer arrives last and has to be dropped.
    await run(`field.loadStore(); answer(reads[1], ["Hugo Marchetti"]); answer(reads[0], ["Mei Tanaka"]);`);
    await settle();
    expect(await rows()).toEqual(["Hugo Marchetti"]);
    // A text in place of a list of names makes `answer` fail the read. Its angle brackets have to
    // appear as they are.
    await run(`field.loadStore(); answer(reads[2], "The line is <cut>");`);
    await settle();
    expect(await page.locator(".x-lookup-picker .x-list-message").innerText()).toBe("The line is <cut>");
    // The last answer reaches a field that is already destroyed. An error thrown by the callback
    // would make `run` reject and so fail the test.
    await run("field.loadStore(); field.destroy(); answer(reads[3], []);");
  });

  test("of several records keeps what was chosen while others are searched for", async () => {
    await take("several");
    await page.locator("#several").tap();
    await settle();
    expect((await rows()).slice(0, 3)).toEqual(["Andrea Lindqvist", "Daniel Okafor", "Jonas Weber"]);
    await search().fill("hug");
    await search().press("Enter");
    await settle();
    await page.locator(".x-lookup-picker .x-list-item").first().tap();
    await page.getByText("Select", { exact: true }).tap();
    await settle();
    // Hugo Marchetti was tapped last but stands third, since the names are in alphabetical order.
    // The length of 4 shows that the search replaced the rows without dropping the three chosen
    // earlier.
    const shown = "Andrea Lindqvist; Daniel Okafor; Hugo Marchetti; Jonas Weber";
    expect(await run("return [field.getDisplayValue(), field.getValue().length]")).toEqual([shown, 4]);
    await page.locator("#several").tap();
    await search().fill("jon");
    await search().press("Enter");
    await settle();
    // The expected count comes from the contacts themselves: those whose name starts with Jon, at
    // most 25. As the store's count has to equal it, chosen records that don't fit the search may
    // not be added to the rows. The first row has to be the very object `contacts[2]`, not a copy.
    const count = await run("return contacts.filter((one) => one.get('Name').startsWith('Jon')).length");
    expect(await run("return [field.store.getCount(), field.store.getAt(0) === contacts[2]]")).toEqual([
      Math.min(count, 25),
      true,
    ]);
  });

  test("of a model that is only searched says so, and reads nothing before", async () => {
    await run("Quovane.ApplicationUtils.isSectionWithSearchOnlyOption = () => true;");
    // The queue is in place before the picker opens, so that a read at the opening would be
    // counted, too.
    await holdReads();
    await page.locator("#lookup").tap();
    await settle();
    const message = page.getByText("To display data, specify search conditions");
    await message.waitFor();
    // The focus may come later than the message, so it is asked for repeatedly.
    await expect.poll(() => search().evaluate((input) => input === document.activeElement)).toBe(true);
    expect(await run("return reads.length")).toBe(0);
    await search().fill("hug");
    await search().press("Enter");
    expect([await message.isVisible(), await run("return reads.length")]).toEqual([false, 1]);
  });

  test("doesn't come over another page that was chosen while the model's modules were loading", async () => {
    // The loading function is swapped for one that only keeps `success`, and is put back once
    // `showPicker` has run. Another page becomes active before `loaded()` is called, so the answer
    // comes too late for the picker.
    await run(`const { loadModuleSchemas } = Quovane.StructureLoader;
      Quovane.StructureLoader.loadModuleSchemas = (config) => { loaded = config.success; };
      field.showPicker();
      Quovane.StructureLoader.loadModuleSchemas = loadModuleSchemas;
      Quovane.Viewport.setActiveItem(new Quovane.Container());
      loaded();`);
    expect(await page.locator(".x-lookup-picker").count()).toBe(0);
  });

  test("asks the record page for a new record", async () => {
    await take("adding");
    // The panel is handed out only if the second argument is truthy, so the field has to ask for
    // the main panel to get one.
    await run(`panel = new Quovane.Container();
      panel.on("lookupaddbuttontap", (asking) => (asked = asking));
      Quovane.ControlUtils.getPanelFromField = (asking, mainOnly) => mainOnly && panel;`);
    await page.locator("#adding").tap();
    await page.getByText("Add", { exact: true }).tap();
    expect(await run("panel.destroy(); return asked === field")).toBe(true);
  });
});

// `Account` is itself a lookup and becomes `Account.Name`, while the path `Account.City` and the
// plain `JobTitle` stay as they are. A primary column given as a function yields no column to
// search by.
test("a lookup is searched by the columns that its list names, of other lookups by their names", async () => {
  await take("lookup");
  const columns = (config: object) => run(`return field.getLookupSearchColumns(${JSON.stringify(config)})`);
  expect(await columns({ searchColumns: ["Account", "Account.City", "JobTitle"] })).toEqual([
    "Account.Name",
    "Account.City",
    "JobTitle",
  ]);
  expect(await columns({ primaryColumn: "JobTitle" })).toEqual(["JobTitle"]);
  expect(await run("return field.getLookupSearchColumns({ primaryColumn: () => '' })")).toEqual([]);
});

describe("a combo box", () => {
  const shown = () => page.locator(".x-combobox-picker .x-list-item .x-list-title").allInnerTexts();

  test("shows the records in memory by name, reading none", async () => {
    await take("combo");
    // A load would throw here, so the nine rows can come only from memory.
    await run("field.store.load = () => { throw new Error('read') };");
    await page.locator("#combo").tap();
    await settle();
    const names = await shown();
    expect([names.length, names]).toEqual([9, names.toSorted((a, b) => a.localeCompare(b))]);
    expect(await page.locator(".x-item-selected .x-list-title").allInnerTexts()).toEqual(["Daniel Okafor"]);
  });

  test("lists a record that isn't on the device as what it is", async () => {
    await take("combo");
    await run("field.setValue(Object.assign(field.getModel().create({ Id: 'a' }), { isNotSync: true }))");
    await page.locator("#combo").tap();
    await settle();
    expect(await page.locator(".x-item-selected .x-list-title").allInnerTexts()).toEqual(["<Not loaded>"]);
  });

  test("reads those of a model whose records can be inactive anew each time", async () => {
    await take("combo");
    // The flag belongs to the model and not to the field, so the same script sets it back. The
    // listener counts beginnings of loads, not answers: two showings with a hiding between them
    // have to give two.
    await run(`field.getModel().UseRecordDeactivation = true;
      loads = 0;
      field.on("storebeforeload", () => { loads++; return false; });
      field.showPicker(); field.getPicker().hide(); field.showPicker();
      field.getModel().UseRecordDeactivation = false;`);
    expect(await run("return loads")).toBe(2);
  });
});
