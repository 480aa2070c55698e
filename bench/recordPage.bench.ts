/*
 * Measures how long it takes to build, fill and lay out a record page, once for editing and once
 * for preview. `configure` runs a single time in the browser page: it defines the models, makes
 * one record with its details and leaves `showPage` and `leavePage` as globals. The test calls
 * these two in turn, and they share `panel`, so each page must be left before the next is shown.
 * All rounds show the same record.
 */
import { afterAll, expect, test } from "vitest";
import { Phone } from "../tests/browser/phone";
import { openSignedIn } from "../tests/browser/signedIn";
import { rest } from "../tests/browser/user";
import { median, quantile } from "./quantiles";

const phone = new Phone();
afterAll(() => phone.close());

// biome-ignore lint/suspicious/noExplicitAny: what scripts find under the published names
type Script = any;

/** Configures a model with 40 columns of all kinds and three details of ten rows, and makes what shows its page. */
function configure(): void {
  // The panel now on the page: `showPage` sets it, and `leavePage` reads and destroys it. As
  // `configure` runs in the browser, this can't be a variable of the module.
  let panel: Script;
  const { Quovane } = globalThis as Script;
  const { ColumnTypes, sdk } = Quovane;
  const text = { columnType: ColumnTypes.string };
  // Puts an `Id` column in front of the given ones, so the details can use it as their primary
  // key.
  const define = (name: string, columns: object[]) =>
    Quovane.defineModel({ name, primaryDisplayColumnName: "Name", columns: [{ name: "Id", ...text }, ...columns] });
  const Lookup = define("BenchLookup", [{ name: "Name", ...text }]);
  const lookup = { columnType: ColumnTypes.lookup, modelName: "BenchLookup" };
  const kinds = [text, lookup, { columnType: ColumnTypes.decimal }, text, lookup, { columnType: ColumnTypes.datetime }];
  // Kinds repeat every eight columns: the first six come from `kinds`, the seventh has column type
  // 5 and the eighth is text. So Column14 has type 5, as 14 % 8 is 6, and Column15 is text.
  const kindOf = (index: number) => (index % 8 < 6 ? kinds[index % 8] : index % 8 === 6 ? { columnType: 5 } : text);
  const name = (index: number) => `Column${index}`;
  const columns = Array.from({ length: 40 }, (_, index) => ({
    name: name(index),
    caption: name(index),
    ...kindOf(index),
  }));
  const Owner = define("BenchOwner", columns);
  const rowColumns = [
    { name: "Kind", ...lookup },
    { name: "Number", ...text },
    { name: "Owner", ...text },
  ];
  const Row = define("BenchRow", rowColumns);
  const { RecordPage } = sdk;
  // Spreads the 40 columns over four sets of ten: `set0` has Column0 to Column9 and is the primary
  // one, `set3` ends with Column39.
  for (let set = 0; set < 4; set++) {
    const shown = columns.slice(set * 10, set * 10 + 10).map((column) => ({ name: column.name }));
    RecordPage.addColumnSet("BenchOwner", { name: `set${set}`, isPrimary: set === 0, position: set }, shown);
  }
  const details = ["First", "Second", "Third"];
  for (const detail of details) {
    const keys = { primaryKey: "Id", foreignKey: "Owner" };
    const config = { name: detail, position: 9, modelName: "BenchRow", ...keys };
    RecordPage.addEmbeddedDetail("BenchOwner", config, [{ name: "Kind", useAsLabel: true }, { name: "Number" }]);
    // The association has the same name as the embedded detail, and `getAssociationStore` below
    // asks for the rows by that name, so the three must stay alike.
    const association = { ownerModel: Owner, associatedModel: Row, name: detail, ...keys };
    Owner.getAssociations().add(new Quovane.HasManyAssociation(association));
  }
  const referred = new Lookup({ Id: "l", Name: "Somebody" });
  const values = [undefined, "Some text", 12.5, null, null, referred, true, new Date(2027, 0, 1)];
  const typeOf = (index: number) => (kindOf(index) as { columnType: number }).columnType;
  // Types without a branch here get the date, which is 1 January 2027 since months count from
  // zero. A new kind of column needs its own branch unless a date suits it.
  const valueFor = (type: number) =>
    type === 0 ? "Some text" : type === 2 ? referred : type === 6 ? 12.5 : type === 5 ? true : values[7];
  const record = new Owner({
    Id: "o",
    ...Object.fromEntries(columns.map((column, index) => [column.name, valueFor(typeOf(index))])),
  });
  for (const detail of details) {
    const rows = Array.from({ length: 10 }, (_, index) => ({
      Id: `${detail}${index}`,
      Kind: referred,
      Number: `+49 ${index}`,
    }));
    const store = record.getAssociationStore(detail);
    store.setData(rows);
    store.each((row: Script) => row.commit());
  }

  // Builds the page, fills it and has the browser lay it out.
  Object.assign(globalThis, {
    showPage: (mode: string) => {
      const start = performance.now();
      const generator = Quovane.create("Quovane.CardViewGenerator", {
        modelName: "BenchOwner",
        mode,
        viewId: "bench",
        columnSetsConfigs: RecordPage.getColumnSets("BenchOwner"),
        changeModeOperations: { canUpdate: true },
        eventListeners: { fieldFocus() {}, fieldBlur() {}, fieldChange() {} },
      });
      panel = Quovane.create(mode === "Edit" ? "Quovane.EditPanel" : "Quovane.ViewPanel", {
        isMain: true,
        scrollable: true,
        items: generator.generate(),
      });
      panel.setRecord(record);
      document.body.append(panel.element.dom);
      // Reading the height makes the browser do the layout now. Without it the layout would come
      // after the time has been taken.
      void panel.element.dom.offsetHeight;
      return performance.now() - start;
    },
    // Items that nobody has seen yet are made as soon as somebody asks for them.
    leavePage: () => {
      for (const detail of details) panel.getColumns().association[detail].getDetailItems();
      // Has to come before `destroy`, and counts in the whole document: 40 fields of the columns
      // and 3 * 10 * 2 in the details make the 100 that the test expects. Fields left over from an
      // earlier page would show up as too many.
      const fields = document.querySelectorAll(".x-field").length;
      panel.destroy();
      return fields;
    },
  });
}

test("a record page of 40 fields and three details of ten rows, on a processor four times slower", async () => {
  const page = await openSignedIn(phone, "offline");
  // The browser keeps what it has made of the scripts when they have run a few times.
  for (let start = 0; start < 4; start++) {
    await page.reload();
    await page.locator("[data-item-marker=Contact]").waitFor();
    await rest(page);
  }
  const session = await page.context().newCDPSession(page);
  // Set after the reloads, so these run at full speed and only what follows is slowed down.
  await session.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  // Must follow the last reload, as a reload would drop the models and globals that this makes.
  await page.evaluate(configure);
  for (const mode of ["Edit", "Preview"]) {
    const times: number[] = [];
    for (let round = 0; round < 40; round++) {
      times.push(await page.evaluate(`showPage("${mode}")`));
      expect(await page.evaluate("leavePage()")).toBe(100);
    }
    // The quickest tell what the work takes: in the others the processor had more to do.
    const [first = 0, ...later] = times;
    // Of the 39 times after the first, a share of 0.05 picks the second quickest, as 39 * 0.05
    // rounds down to 1, and the median is the twentieth. They are only printed: no time makes this
    // test fail.
    const [quick, usual] = [quantile(later, 0.05), median(later)];
    console.log(
      `${mode.padEnd(8)} ${quick.toFixed(0)} ms, ${usual.toFixed(0)} ms as busy as the machine is, ${first.toFixed(0)} ms the first time`,
    );
  }
});
