import type { Page } from "playwright-core";
import { beforeEach, expect, test } from "vitest";
import { openGalleryEach } from "./phone";

let page: Page;
openGalleryEach("filters", (opened) => {
  page = opened;
});

const run = (script: string): Promise<any> => page.evaluate(`(() => { ${script} })()`);
const search = () => page.getByPlaceholder("Search");

beforeEach(() =>
  run(`panel = Quovane.ComponentRegistry.get("filters"); changes = [];
    panel.on("filterchange", (module) => changes.push(module.getName()));
    /** A condition in few words; dates as the user's clock shows them. */
    show = (filter) => {
      if (!filter) return null;
      const { subfilters, logicalOperation, property, funcType, compareType, value } = filter;
      if (subfilters) return [logicalOperation, ...subfilters.map(show)];
      const time = value?.toTimeString ? \`\${value.toDateString().slice(4, 10)} \${value.toTimeString().slice(0, 8)}\` : value;
      return [property, funcType ?? compareType, time].join(" ");
    };`),
);

test("a text is looked for in each column, with the preferred function or anywhere", async () => {
  const filter = (text: string) =>
    run(`const search = panel.getModuleByName("Search"); search.getComponent().setValue("${text}");
      return show(search.getFilter());`);
  const { Or } = await run("return Quovane.FilterLogicalOperations");
  const { StartsWith, SubStringOf } = await run("return Quovane.FilterFunctions");
  expect(await filter("")).toBe(null);
  expect(await filter("an")).toEqual([Or, `Name ${StartsWith} an`, `JobTitle ${StartsWith} an`]);
  expect(await filter("%an")).toEqual([Or, `Name ${SubStringOf} %an`, `JobTitle ${SubStringOf} %an`]);
  await run(`panel.getModuleByName("Search").setFilterColumnNames(["Name"])`);
  expect(await filter("an")).toBe(`Name ${StartsWith} an`);
});

test("a period leaves what overlaps it, a lookup what refers to the record", async () => {
  const { GreaterOrEqual, LessOrEqual, Equal } = await run("return Quovane.ComparisonTypes");
  const filters = (start: string, due: string) =>
    run(`const field = panel.getModuleByName("Period").getComponent();
      field.datePeriod = null; field.setDatePeriod(${start}, ${due});
      return show(panel.getModuleByName("Period").getFilter());`);
  const [from, to] = [`DueDate ${GreaterOrEqual} Mar 03 00:00:00`, `StartDate ${LessOrEqual} Mar 10 23:59:59`];
  expect((await filters("new Date(2026, 2, 3, 15)", "new Date(2026, 2, 10)")).slice(1)).toEqual([from, to]);
  expect((await filters("null", "new Date(2026, 2, 10)")).slice(1)).toEqual([to]);
  expect(await filters("null", "null")).toBe(null);
  const owner = await run(`const owner = panel.getModuleByName("Owner"); const field = owner.getComponent();
    const none = show(owner.getFilter());
    field.setValue(field.getModel().create({ Id: "a", Name: "Ann" }));
    return [none, show(owner.getFilter())];`);
  expect(owner).toEqual([null, `Owner ${Equal} a`]);
  expect(await run("return panel.getFilters().subfilters.length")).toBe(1);
});

test("further filters unfold, and the buttons give way to a text", async () => {
  const period = page.locator("#filters .x-calendar");
  expect(await period.isVisible()).toBe(false);
  await page.getByLabel("Filters").tap();
  expect(await period.isVisible()).toBe(true);
  const button = page.getByText("Filters", { exact: true });
  await search().focus();
  await page.keyboard.type("a");
  expect(await button.isVisible()).toBe(false);
  await page.keyboard.press("Enter");
  await search().focus();
  await page.evaluate(() => stage.settle());
  await page.keyboard.press("Backspace");
  expect([await button.isVisible(), await run("return changes")]).toEqual([true, ["Search"]]);
  await page.evaluate(() => stage.settle());
  expect(await run("return changes")).toEqual(["Search", "Search"]);
});
