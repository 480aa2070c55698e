/*
 * Checks in a browser page which filters come out of the strip over a list, the form with a field
 * per column and the folder picker. Before each test the page gets a `show` function that turns a
 * filter into short text or nested lists, so that conditions can be compared at a glance.
 * `showGroup` puts up one example and waits for it; the tests then fetch its component into
 * globals of the page and record its events. After a step that takes effect with a delay, `settle`
 * has to be awaited before reading, and some tests read before it on purpose.
 */
import type { Page } from "playwright-core";
import { beforeEach, describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { middleOf, tapTwice } from "./touch";

let page: Page;
openGalleryEach("empty", async (opened) => {
  page = opened;
  // The function is assigned without a declaration and so becomes a global that later scripts can
  // call. A group gives a list that begins with its operation, and a single condition gives a text
  // such as "Amount ge 0". Dates lose their year and milliseconds: 3 March 2026 at midnight reads
  // "Mar 03 00:00:00".
  await run(`/** A condition in few words; dates as the user's clock shows them. */
    show = (filter) => {
      if (!filter) return null;
      const { subfilters, logicalOperation, property, funcType, compareType, value } = filter;
      if (subfilters) return [logicalOperation, ...subfilters.map(show)];
      const time = value?.toTimeString ? \`\${value.toDateString().slice(4, 10)} \${value.toTimeString().slice(0, 8)}\` : value;
      return [property, funcType ?? compareType, time].join(" ");
    };`);
});

/**
 * The script becomes the body of a function, so it needs `return` to give something back. Names
 * declared with `const` end with the call, while plain assignments stay as globals for later
 * calls.
 */
const run = (script: string): Promise<any> => page.evaluate(`(() => { ${script} })()`);
const settle = () => page.evaluate(() => stage.settle());
const showGroup = (name: string) =>
  page.evaluate((name) => {
    stage.show(name);
    return stage.settle();
  }, name);

describe("the strip over a list", () => {
  // This is a function because the body of `describe` runs before `page` has been assigned.
  const search = () => page.getByPlaceholder("Search");

  beforeEach(async () => {
    await showGroup("filters");
    // `changes` records the name of the module that raised each event, so a test can tell a search
    // from another filter.
    await run(`panel = Quovane.ComponentRegistry.get("filters"); changes = [];
    panel.on("filterchange", (module) => changes.push(module.getName()));`);
  });

  test("a text is looked for in each column, with the preferred function or anywhere", async () => {
    // The text is set by script and the module is asked directly, so no waiting is needed here as
    // it is for typed text.
    const filter = (text: string) =>
      run(`const search = panel.getModuleByName("Search"); search.getComponent().setValue("${text}");
      return show(search.getFilter());`);
    // The operations and functions are read from the page, so the expectations don't depend on the
    // values behind the names.
    const { Or } = await run("return Quovane.FilterLogicalOperations");
    const { StartsWith, SubStringOf } = await run("return Quovane.FilterFunctions");
    expect(await filter("")).toBe(null);
    expect(await filter("an")).toEqual([Or, `Name ${StartsWith} an`, `JobTitle ${StartsWith} an`]);
    // A leading percent sign switches from the preferred function to a search anywhere in the
    // text, and stays part of the value.
    expect(await filter("%an")).toEqual([Or, `Name ${SubStringOf} %an`, `JobTitle ${SubStringOf} %an`]);
    await run(`panel.getModuleByName("Search").setFilterColumnNames(["Name"])`);
    // With one column left there is no group around the condition. Blanks at the ends are cut,
    // those within stay, and a text of blanks alone gives no filter.
    expect([await filter(" an b "), await filter(" ")]).toEqual([`Name ${StartsWith} an b`, null]);
    // A name may be stored with the straight or the curved apostrophe, so either one looks for
    // both. The result is sorted because the order of the two conditions doesn't matter.
    for (const name of ["O'S", "O’S"])
      expect((await filter(name)).sort()).toEqual([`Name ${StartsWith} O'S`, `Name ${StartsWith} O’S`, Or]);
  });

  test("a text is looked for once the user has typed it: until then, what is read for the list is what belongs to it", async () => {
    const filter = () => run(`return show(panel.getFilters())`);
    const before = await filter();
    await search().focus();
    await page.keyboard.type("a");
    // Right after the key the filter is still the old one. Otherwise a list that loads more rows
    // at this moment would mix the results of two searches.
    expect(await filter()).toEqual(before);
    await settle();
    expect(await filter()).not.toEqual(before);
    await page.keyboard.press("Backspace");
    // The same holds for deleting: the filter for "a" stays in force until the wait is over.
    expect(await filter()).not.toEqual(before);
    await settle();
    expect(await filter()).toEqual(before);
    // As the keyboard's suggestions and dictation put it, without a key.
    await page.keyboard.insertText("anna ");
    await page.keyboard.insertText("b");
    await settle();
    // The blank after "anna" must survive until the "b" arrives. The filter is turned into one
    // string so that the text can be found at any depth.
    expect([await search().inputValue(), JSON.stringify(await filter())]).toEqual([
      "anna b",
      expect.stringContaining("anna b"),
    ]);
  });

  test("a period leaves what overlaps it, a lookup what refers to the record", async () => {
    const { GreaterOrEqual, LessOrEqual, Equal } = await run("return Quovane.ComparisonTypes");
    // `start` and `due` are pieces of script, put into the source as they are. The period is set
    // to null first, so that the one from the call before has no part in the result.
    const filters = (start: string, due: string) =>
      run(`const field = panel.getModuleByName("Period").getComponent();
      field.datePeriod = null; field.setDatePeriod(${start}, ${due});
      return show(panel.getModuleByName("Period").getFilter());`);
    // A record overlaps the period if it is due on or after the first day and starts on or before
    // the last. Whole days count, so 15:00 on the third becomes midnight and the tenth runs to its
    // last second.
    const [from, to] = [`DueDate ${GreaterOrEqual} Mar 03 00:00:00`, `StartDate ${LessOrEqual} Mar 10 23:59:59`];
    expect((await filters("new Date(2026, 2, 3, 15)", "new Date(2026, 2, 10)")).slice(1)).toEqual([from, to]);
    // An open start drops the condition on the due date, and `slice(1)` leaves out the operation
    // that heads the list.
    expect((await filters("null", "new Date(2026, 2, 10)")).slice(1)).toEqual([to]);
    expect(await filters("null", "null")).toBe(null);
    const owner = await run(`const owner = panel.getModuleByName("Owner"); const field = owner.getComponent();
    const none = show(owner.getFilter());
    field.setValue(field.getModel().create({ Id: "a", Name: "Ann" }));
    return [none, show(owner.getFilter())];`);
    // The condition compares the record's Id, not the name that is shown.
    expect(owner).toEqual([null, `Owner ${Equal} a`]);
    // The period was last set to nothing and the search is empty, so the lookup is the one part
    // left.
    expect(await run("return panel.getFilters().subfilters.length")).toBe(1);
  });

  test("further filters unfold, and the buttons give way to a text", async () => {
    const period = page.locator("#filters .x-calendar");
    expect(await period.isVisible()).toBe(false);
    await page.getByLabel("Quick filters").tap();
    expect(await period.isVisible()).toBe(true);
    const owner = `panel.getModuleByName("Owner")`;
    // The value is set by script, and `change` is called to announce it as a choice by the user
    // would be.
    await run(
      `${owner}.getComponent().setValue(${owner}.getComponent().getModel().create({ Id: "a" })); ${owner}.change();`,
    );
    // Folded away, this one and the period narrow the list all the same.
    await page.getByRole("button", { name: "Filters 2", expanded: true }).tap();
    // `splice(0)` hands over what was recorded and empties the list in place, so the checks below
    // begin from nothing.
    expect([await period.isVisible(), await run("return changes.splice(0)")]).toEqual([false, ["Owner"]]);
    const button = page.locator(".qv-extended-filter-button");
    await search().focus();
    await page.keyboard.type("a");
    expect(await button.isVisible()).toBe(false);
    // Enter searches without waiting. The later `settle` must not search for the same text a
    // second time, which is why a single "Search" is expected below.
    await page.keyboard.press("Enter");
    await search().focus();
    await settle();
    await page.keyboard.press("Backspace");
    // The button is back as soon as the text is gone, while the search for the empty text is still
    // waiting; it is recorded after `settle`.
    expect([await button.isVisible(), await run("return changes")]).toEqual([true, ["Search"]]);
    await settle();
    expect(await run("return changes")).toEqual(["Search", "Search"]);
  });
});

describe("the form with a field for each column", () => {
  const field = (name: string) => page.locator(`#form [data-item-marker=${name}]`);
  const open = async (name: string) => {
    await field(name).tap();
    await settle();
  };
  // The pickers that a field opens lie over others, so the last dialog in the document is taken.
  const picker = () => page.getByRole("dialog").last();
  const choose = async () => {
    await picker().getByText("Select", { exact: true }).tap();
    await settle();
  };

  beforeEach(async () => {
    await showGroup("columnFilters");
    // This `picker` is a global in the page and means the one around the form; the function of the
    // same name in the test finds the dialog that is on top.
    await run(`picker = Quovane.ComponentRegistry.get("form"); form = picker.component; folds = [];
      form.on("expanditems", (isExpanded) => folds.push(isExpanded));`);
  });

  test("makes a condition of each value, and takes what it gave back from its stored text", async () => {
    const { And, Or } = await run("return Quovane.FilterLogicalOperations");
    // The values and the filters go through text and back, with the form cleared in between, so
    // what it shows afterwards can come from the stored text alone. The filters that it then makes
    // are compared with those that were stored.
    const seen = await run(`
      const chosen = (id) => ({ primaryColumnValue: id, displayColumnValue: "<" + id + ">" });
      form.setValues({
        Name: "%pal",
        Account: [chosen("b"), chosen("a")],
        Amount: { min: 0, max: null },
        CloseDate: { min: new Date(2027, 0, 1), max: new Date(2027, 0, 31, 23, 59, 59, 999) },
        Probability: { min: null, max: null },
        Confirmed: false,
      });
      const stored = Quovane.Serializer.serialize({ filters: form.getFilters(), values: form.getItemValues() });
      form.clear();
      const emptied = Object.keys(form.getItemValues());
      const { filters, values } = Quovane.Serializer.deserialize(stored);
      form.setValues(values);
      return {
        emptied,
        texts: form.getColumnItems().map((field) => field.inputElement.value),
        kept: Object.keys(form.getItemValues()),
        names: form.getFilters().subfilters.map(({ name }) => name),
        filters: show(form.getFilters()),
        isSame: JSON.stringify(show(form.getFilters())) === JSON.stringify(show(filters)),
      };`);
    // A minimum of 0 and a choice of false count as values. A range without ends keeps its entry
    // among the values but makes no condition. The chosen accounts are shown sorted, "<a>; <b>",
    // while their conditions keep the order of choosing.
    expect(seen).toEqual({
      emptied: [],
      texts: ["%pal", "<a>; <b>", "", "≥ 0.00", "01.01.2027 - 31.01.2027", "", "", "No", ""],
      kept: ["Name", "Account", "Amount", "CloseDate", "Probability", "Confirmed"],
      names: ["Name", "Account", "Amount", "CloseDate", "Confirmed"].map((name) => `ExtendedFilters${name}`),
      filters: [
        And,
        "Name substringof %pal",
        [Or, "Account eq b", "Account eq a"],
        [And, "Amount ge 0"],
        [And, "CloseDate ge Jan 01 00:00:00", "CloseDate le Jan 31 23:59:59"],
        "Confirmed eq false",
      ],
      isSame: true,
    });
  });

  test("unfolds for a value in a further column, and finds each column by its label", async () => {
    const shown = () => page.locator("#form .x-field .x-form-label:visible").allInnerTexts();
    const first = ["Name", "Account", "Stage", "Amount, £", "Closing date"];
    expect(await shown()).toEqual(first);
    await page.getByPlaceholder("Search for filter column").fill("PROB");
    await page.keyboard.press("Enter");
    // The search ignores upper and lower case and reaches columns that are folded away. The switch
    // for more columns is hidden while it applies.
    expect([await shown(), await page.getByText("Show more").isVisible()]).toEqual([["Probability, %"], false]);
    await page.getByPlaceholder("Search for filter column").fill("");
    await page.keyboard.press("Enter");
    expect(await shown()).toEqual(first);
    await run("form.setValues({ Confirmed: true })");
    // A value in a folded column would narrow the list unseen, so setting one unfolds the form to
    // its nine fields.
    expect((await shown()).length).toBe(9);
    await page.getByText("Show less").tap();
    // Unfolding for a value raises the event just as a tap does, while the searches before it have
    // raised none.
    expect([await shown(), await run("return folds")]).toEqual([first, [true, false]]);
  });

  test("gets shorter for the keyboard, shows the field that was tapped, and moves no further", async () => {
    // The order is reversed so that the name comes last, where the keyboard would cover it.
    await run("form.setColumnConfigs(Object.fromEntries(Object.entries(form.columnConfigs).reverse()))");
    const name = page.getByLabel("Name");
    await name.tap();
    // The event of the native shell is imitated here, with a height of 320 that the form has to
    // give up.
    await run(`dispatchEvent(Object.assign(new Event("native.keyboardshow"), { keyboardHeight: 320 }))`);
    const place = await name.evaluate((input) => {
      const { bottom } = input.getBoundingClientRect();
      const end = input.closest(".x-scroll-container")?.getBoundingClientRect().bottom ?? 0;
      // The field has to end within the scrolling part, and that part above the keyboard. The
      // empty `top` means that the page itself wasn't moved as well.
      return [bottom <= end, end <= innerHeight - 320, document.body.style.top];
    });
    expect(place).toEqual([true, true, ""]);
    await run(`dispatchEvent(new Event("native.keyboardhide"))`);
  });

  test("keeps the ends of a range in order, and wants one of them", async () => {
    const [from, to] = [page.getByLabel("From"), page.getByLabel("To")];
    const type = async (end: typeof from, text: string) => {
      await end.fill(text);
      await end.press("Enter");
      return [await from.inputValue(), await to.inputValue()];
    };
    await open("Amount");
    expect(await type(to, "500")).toEqual(["500", "500"]);
    // An end that would pass the other takes it along: a start of 700.5 lifts the end from 500 to
    // 700.5.
    expect(await type(from, "700.5")).toEqual(["700.5", "700.5"]);
    for (const end of [from, to]) {
      await end.focus();
      // The icon is there for the field that has the focus, so each end is focused before it is
      // cleared.
      await picker().locator(".x-clear-icon:visible").tap();
    }
    await choose();
    const complaints = picker().getByText("One of the fields has to be filled in");
    // With both ends empty the choice is refused, and the complaint stands at each of the two.
    expect(await complaints.count()).toBe(2);
    await type(from, "0");
    // A single end is enough, and 0 counts as filled in, so both complaints go.
    expect(await complaints.count()).toBe(0);
    await choose();
    expect(await run("return form.getItemValues().Amount")).toEqual({ min: 0, max: null });
    await open("Amount");
    await from.press("Escape");
    await settle();
    expect(await from.isVisible()).toBe(false);
    await open("Amount");
    await picker().getByText("Reset").tap();
    await settle();
    // After a reset the entry stays, with null for both ends.
    expect(await run("return form.getItemValues().Amount")).toEqual({ min: null, max: null });
  });

  test("is chosen itself by the second of two quick taps on what a range is chosen by", async () => {
    const isOpen = () => run("return !picker.isHidden()");
    const chooseTwice = async (apart: number) => {
      await open("Amount");
      // The position is worked out beforehand, because the button may be gone by the second tap,
      // which then meets whatever lies at the same point.
      await tapTwice(page, await middleOf(picker().getByText("Select", { exact: true })), undefined, apart);
      await settle();
    };
    await chooseTwice(200);
    // The second tap follows too closely and must not choose the form by accident. With 320
    // between the taps, it counts as meant.
    expect(await isOpen()).toBe(true);
    await chooseTwice(320);
    expect(await isOpen()).toBe(false);
  });

  test("takes a named period from its first moment to its last", async () => {
    await open("CloseDate");
    await picker().getByText("Current Week").tap();
    await settle();
    const ends = await run(`const { min, max } = form.getItemValues().CloseDate;
      return [min, max].map((end) => [end.getDay(), end.toTimeString().slice(0, 8), end.getMilliseconds()]);`);
    // `getDay` gives 1 for Monday and 0 for Sunday. The period runs to the last millisecond, so
    // that nothing of the Sunday is left out.
    expect(ends).toEqual([
      [1, "00:00:00", 0],
      [0, "23:59:59", 999],
    ]);
  });

  test("offers yes and no, and what was chosen before", async () => {
    await page.getByText("Show more").tap();
    const selected = () => picker().locator(".x-item-selected").allInnerTexts();
    await open("Confirmed");
    expect(await selected()).toEqual([]);
    await picker().getByText("No", { exact: true }).tap();
    await settle();
    await open("Confirmed");
    // The answer No is stored as false and is shown as selected, unlike the state before any
    // choice, when nothing is.
    expect([await selected(), await run("return form.getItemValues().Confirmed")]).toEqual([["No"], false]);
    await picker().getByText("Reset").tap();
    await settle();
    // A reset takes the entry away altogether, since false would mean No.
    expect(await run("return 'Confirmed' in form.getItemValues()")).toBe(false);
  });

  test("stays open when it is emptied, and says so before", async () => {
    // The handler reads the values while `clear` is being raised: they must still be there, so
    // that a listener can see what is about to go.
    await run("picker.on('clear', () => { before = Object.keys(form.getItemValues()); })");
    await page.getByText("Reset").tap();
    await settle();
    const left = await run("return [before, form.getItemValues(), picker.isHidden()]");
    expect(left).toEqual([["Name", "Amount", "CloseDate"], {}, false]);
  });
});

test("folders are entered and left level by level, and chosen by a tap", async () => {
  await showGroup("folders");
  const title = () => page.locator("#folders .x-title").innerText();
  const enter = async (name: string) => {
    // The row holds an element of its own for entering the folder; a tap elsewhere on the row
    // chooses the folder instead.
    await page.locator(".x-list-item", { hasText: name }).getByLabel("Folders").tap();
    await settle();
    return title();
  };
  const back = async () => {
    await page.locator("#folders .qv-picker-cancel-button").tap();
    await settle();
    return title();
  };
  // A change of level is recorded as the parent's name with the number of rows, a choice as a bare
  // name. The top level has no parent.
  await run(`folders = Quovane.ComponentRegistry.get("folders"); events = [];
    folders.on("listitemchanged", (_picker, parent, list) => events.push([parent?.get("Name"), list.getStore().getCount()]));
    folders.on("folderselected", (_list, _index, _row, folder) => events.push(folder.get("Name")));`);
  expect(await page.getByLabel("Folders – Northern Europe", { exact: true }).count()).toBe(1);
  expect([await enter("Northern Europe"), await enter("Norway")]).toEqual(["Northern Europe", "Norway"]);
  await page.getByText("Bergen").tap();
  expect([await back(), await back()]).toEqual(["Northern Europe", "Folders"]);
  const seen = [["Northern Europe", 2], ["Norway", 1], "Bergen", ["Northern Europe", 2], [null, 4]];
  // Undefined becomes null for the comparison. A bare name has no `map`, so it is passed through
  // as it is.
  expect(await run("return events.map((event) => event.map?.((part) => part ?? null) ?? event)")).toEqual(seen);
  // A level that waits is announced when the user comes to it.
  const announced = await run(`events = [];
    const make = () => folders.createList(new Quovane.Store({ model: "Quovane.FoldersModel" }));
    folders.clearListCollection();
    folders.addList(make(), null, false);
    folders.addList(make(), new Quovane.FoldersModel({ Name: "<Oslo>" }));
    return events.length;`);
  // The title shows the angle brackets of the name as they are. Going back leads to the list that
  // was waiting, under the general title.
  expect([announced, await title(), await back()]).toEqual([1, "<Oslo>", "Folders"]);
  // At the top level there is nothing to go back to, so the same button closes the picker.
  await page.locator("#folders .qv-picker-cancel-button").tap();
  await settle();
  expect(await run("return folders.isHidden()")).toBe(true);
});
