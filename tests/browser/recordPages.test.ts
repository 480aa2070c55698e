/*
 * Opens gallery pages in a browser and checks how a record page edits, validates, shows and
 * describes its record. Each group hands its opened page to the shared `page`, and `run` sends
 * scripts into it, so the opening hook has to come before a test uses either. The checks act on
 * visible fields and read the record behind them, or change the record and read the fields. The
 * last group builds page descriptions for a model of its own and compares the generated
 * configuration.
 */
import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";

let page: Page;
/**
 * The string is evaluated in the page, so it can use Quovane and the page's globals but nothing
 * from this module. A promise it yields is awaited, and its result has to be serialized on the way
 * back, so some scripts end in a plain 0.
 */
const run = (script: string): Promise<any> => page.evaluate(script);

describe("a contact to change", () => {
  openGalleryEach("recordEdit", (opened) => {
    page = opened;
  });
  // Field ids are joined with underscores: record_Edit_Email_Column splits into record, Edit,
  // Email and Column, and index 2 is the column name.
  const invalid = () => page.locator(".x-invalid").evaluateAll((fields) => fields.map(({ id }) => id.split("_")[2]));
  const record = (column: string) =>
    run(`Quovane.ComponentRegistry.get("record").getItems()[0].getRecord().get("${column}")`);

  test("is filled without being changed, and takes what is typed and chosen", async () => {
    expect(await page.getByLabel("Job title").inputValue()).toBe("Head of purchasing");
    expect(
      await run(`Quovane.ComponentRegistry.get("record").getItems()[0].getRecord().isDirtyWithAssociations()`),
    ).toBe(false);
    await page.getByLabel("Job title").fill("Managing director");
    await page.getByLabel("Business phone").focus();
    expect(await record("JobTitle")).toBe("Managing director");
  });

  test("is told by its rules what is wrong, and what belongs together", async () => {
    const mail = page.getByLabel("Email", { exact: true }).first();
    await mail.fill("andrea at home");
    await mail.press("Tab");
    await expect.poll(invalid).toEqual(["Email"]);
    expect(await page.getByText("This is no email address").isVisible()).toBe(true);
    await page.getByLabel("Full name").fill("");
    await page.getByRole("button", { name: "Check" }).tap();
    // The names come in document order, so Name stands before Email although Email was marked
    // first.
    await expect.poll(invalid).toEqual(["Name", "Email"]);
    await page.getByRole("button", { name: "Address" }).tap();
    // Opens the lookup of a column and returns the titles on offer. It settles first because
    // allInnerTexts doesn't wait for rows to appear. The dialog stays open, so the caller can tap
    // a title next.
    const offered = async (column: string) => {
      await page.locator(`#record_Edit_${column}_Column`).tap();
      await page.evaluate(() => stage.settle());
      return page.getByRole("dialog").locator(".x-list-title").allInnerTexts();
    };
    expect(await offered("Country")).toEqual(["Germany", "Norway"]);
    await page.getByText("Norway").tap();
    // Choosing a country empties the city and then narrows the choice of cities, so Norway leaves
    // only Bergen.
    await expect.poll(() => record("City")).toBe(null);
    expect(await offered("City")).toEqual(["Bergen"]);
    await page.getByText("Bergen").tap();
    await expect.poll(() => record("City.Name")).toBe("Bergen");
  });

  test("gets a new contact option, with the rules of that", async () => {
    await page.getByRole("button", { name: "Add", exact: true }).tap();
    const numbers = page.getByLabel("Number or address");
    // The page opens with two such fields, the email and url ones of the next test, and the added
    // option makes three.
    expect(await numbers.count()).toBe(3);
    const ids = await page.locator("[id^=record_Edit_Number_]").evaluateAll((fields) => fields.map(({ id }) => id));
    expect(new Set(ids).size).toBe(3);
  });

  test("brings the keyboard that suits each number and address", async () => {
    const keyboards = (label: string) =>
      page.getByLabel(label).evaluateAll((all) => all.map((input) => (input as HTMLElement).inputMode));
    expect([await keyboards("Mobile phone"), await keyboards("Number or address")]).toEqual([
      ["tel"],
      ["email", "url"],
    ]);
    // The type is set on the record and not through the page, so the field has to follow while it
    // is on display. The first option turns from email to tel, and the second stays at url.
    await run(`(() => {
      const [option] = Quovane.ComponentRegistry.get("record").getItems()[0].getRecord().Communications().getRange();
      const kinds = Quovane.getModelClass("CommunicationType").Store.getRange();
      option.set("CommunicationType", kinds.find((kind) => kind.get("Name") === "Mobile phone"));
    })()`);
    expect(await keyboards("Number or address")).toEqual(["tel", "url"]);
  });
});

describe("a contact to read", () => {
  openGalleryEach("recordPreview", (opened) => {
    page = opened;
  });

  test("shows what there is to read, and does with it what suits it", async () => {
    await run(`heard = []; Quovane.EmailManager.Manager = { sendEmail: ({ to }) => heard.push(to) }; 0`);
    // The && 0 replaces the truthy result of on with a plain value. If on returned nothing, panel
    // wouldn't be 0.
    const panel = await run(`Quovane.ComponentRegistry.get("record").getItems()[0].on("preview", (id, field) =>
      heard.push(field.getName())) && 0`);
    expect(panel).toBe(0);
    await page.getByText("Nordwind Logistics").tap();
    await page.getByText("office@lindqvist.example").tap();
    // Both listeners write to the page's global heard, so this also checks that tapping the
    // address raises no preview event beside the email.
    expect(await run("heard")).toEqual(["Account", "office@lindqvist.example"]);
    expect(await page.getByRole("button", { name: "Activities" }).isVisible()).toBe(true);
  });
});

describe("an activity to change", () => {
  openGalleryEach("recordActivity", (opened) => {
    page = opened;
  });

  test("shows the phone number of whoever was chosen last, however that happened and whenever the number comes", async () => {
    const phone = page.getByLabel("Mobile phone");
    const [andrea, tomasz] = ["Andrea Lindqvist", "Tomasz Zieliński"];
    /** As a rule does, with a record that is known by its name. */
    const choose = (name: string | null) => run(`record.set("Contact", contacts[${JSON.stringify(name)}]?.()) ?? 0`);
    // Leaves record and contacts as globals for the later scripts. Each name leads to a function
    // that makes a fresh contact with only Id and Name, so the phone number can't come along with
    // the choice and has to be read.
    await run(`new Promise((end) => {
      record = Quovane.ComponentRegistry.get("record").getItems()[0].getRecord();
      Quovane.DataUtils.load({ modelName: "Contact", columns: ["Name"] }).then((rows) => {
        contacts = Object.fromEntries(rows.map((row) => [row.get("Name"), () =>
          row.self.create({ Id: row.getId(), Name: row.get("Name") })]));
        end();
      });
    })`);
    await choose(andrea);
    await expect.poll(() => phone.inputValue()).toBe("+49 721 55512");
    // The name null has no entry in contacts, so Contact is set to undefined, and the number has
    // to go without any polling.
    await choose(null);
    expect(await phone.inputValue()).toBe("");
    await choose(andrea);
    // The device keeps it with the record.
    const kept = `Quovane.Sql.InsertBuilder.buildCachingSqlForLookups(record, ["Contact"]).join()`;
    await expect.poll(() => run(kept)).toContain("+49 721 55512");
    await choose(null);
    // From here on reads are held back: each call is stored with its receiver and arguments and
    // does nothing until the test runs it, which lets the test choose the order of the answers.
    await run(`const { read } = Quovane.GalleryProxy.prototype;
      reads = [];
      Quovane.GalleryProxy.prototype.read = function (...given) { reads.push(() => read.apply(this, given)); }; 0`);
    await choose(andrea);
    await choose(tomasz);
    // Starts the later read before the earlier one, which follows when the first call returns null
    // or undefined. If the late answer for Andrea were taken, her number would show beside Tomasz.
    await run("reads[1]() ?? reads[0]() ?? 0");
    expect([await phone.inputValue(), await run("[reads.length, Object.keys(record.modified)]")]).toEqual([
      "",
      [2, ["Contact"]],
    ]);
  });
});

describe("the description of a record page", () => {
  openGalleryEach("recordEdit", (opened) => {
    page = opened;
  });

  /** Describes the page of a model of its own, configured by the script. */
  const describePage = (configure: string, mode = "Preview", canUpdate = true) =>
    run(`(() => {
      const { sdk } = Quovane;
      const { string, lookup, bool, binary, guid } = Quovane.ColumnTypes;
      const column = (name, columnType, more) => ({ name, columnType, caption: name + "?", ...more });
      const contact = { modelName: "Contact" };
      const columns = [column("Id", guid), column("Name", string, { isRequired: true }), column("Done", bool)];
      const more = [column("Who", lookup, contact), column("Scan", binary), column("Job", lookup, { modelName: "Job" })];
      Quovane.defineModel({ name: "Job", columns: [...columns, ...more] });
      Quovane.ApplicationConfig.models.removeAtKey("Job");
      const { RecordPage, Details } = sdk;
      ${configure}
      const heard = {};
      const generator = Quovane.create("Quovane.CardViewGenerator", {
        modelName: "Job", mode: "${mode}", viewId: "view", columnSetsConfigs: RecordPage.getColumnSets("Job"),
        changeModeOperations: { canUpdate: ${canUpdate} }, eventListeners: { scope: heard, fieldChange() {}, viewFieldTap() {} },
      });
      generator.generate();
      const shown = generator.generate();
      const rules = sdk.Model.getBusinessRules("Job").length;
      return JSON.parse(JSON.stringify({ shown, rules }));
    })()`);
  const columns = "[{ name: 'Name' }, { name: 'Done' }, { name: 'Who' }, { name: 'Scan' }, { name: 'Job.Name' }]";
  const primary = `RecordPage.addColumnSet("Job", { name: "main", isPrimary: true }, ${columns});`;
  // An item that frames a component is told by that component's viewType, any other by its own
  // xtype, each paired with whether it is hidden.
  const typesOf = ({ shown }: any) =>
    shown[0].items.map(({ xtype, component, hidden }: any) => [component?.viewType ?? xtype, hidden]);

  test("makes fields to change where the user may, and values to read elsewhere", async () => {
    expect(typesOf(await describePage(primary))).toEqual([
      ["textfield", true],
      ["qvtoggle", false],
      ["preview", true],
      ["qvviewfield", true],
      ["textfield", true],
    ]);
    expect(typesOf(await describePage(primary, "Preview", false)).map(([type]: any) => type)).toEqual(
      Array(5).fill("qvviewfield"),
    );
    // describePage generates twice before it counts the rules. Name is the only required column,
    // and the count of 1 below shows that the second pass registers nothing again.
    const { shown, rules } = await describePage(primary, "Edit");
    expect(shown[0].items.map(({ xtype }: any) => xtype)).toEqual([
      "textfield",
      "qvtoggle",
      "qvlookupedit",
      "qvfilefield",
      "textfield",
    ]);
    // The id joins view id, mode and column, with the dot of Job.Name turned into an underscore.
    // That column belongs to the looked-up record, so it can't be changed even on the edit page.
    expect(shown[0].items[0]).toMatchObject({ id: "view_Edit_Name_Column", label: "Name?", required: true });
    expect(shown[0].items[4]).toMatchObject({ id: "view_Edit_Job_Name_Column", readOnly: true, disabled: true });
    // However often it is described.
    expect(rules).toBe(1);
  });

  test("puts lists of related records last, leaves them out where records are changed, and merges what modules add", async () => {
    // Both details are registered ahead of the column sets, yet Deals comes out last, and Visits,
    // marked showForVisibleModule, doesn't come out at all.
    const configure = `
      Details.add("Job", { name: "Visits", model: "Visit", position: 0, showForVisibleModule: true });
      Details.add("Job", { name: "Deals", model: "Deal", position: 0 });
      ${primary}
      RecordPage.addColumnSet("Job", { name: "more", title: "MoreTitle", customEditConfig: { cls: "own" } }, [
        { name: "Name", customEditConfig: { component: { inputMode: "tel" } } },
      ]);
      RecordPage.addPanelItem("Job", { name: "map", xtype: "container", componentConfig: { height: 9 } });`;
    const names = ({ shown }: any) => shown.map(({ name }: any) => name);
    const preview = await describePage(configure);
    expect(names(preview)).toEqual(["main", "more", "map", "Deals"]);
    expect(preview.shown.map(({ title, cls, height }: any) => title ?? height ?? cls)).toEqual([
      "x-columnset-untitled",
      "x-columnset-untitled",
      9,
      "x-standarddetail-button",
    ]);
    // The edit page drops the panel item as well as the details. It is also where customEditConfig
    // counts: the set has the class own here, but the untitled one in preview.
    const edit = await describePage(configure, "Edit");
    expect(names(edit)).toEqual(["main", "more"]);
    expect(edit.shown[1]).toMatchObject({ title: "More", cls: "own", hidden: false });
    expect(edit.shown[1].items[0].component).toEqual({ inputMode: "tel" });
  });

  test("shows a detail as lines with one value, or with its columns, as often as it is limited to", async () => {
    const detail = (more: string) => `RecordPage.addEmbeddedDetail("Job",
      { name: "Parts", modelName: "Job", isInPlaceEditingMode: true, displaySeparator: true, ${more} }, [{ name: "Who" }, { name: "Name" }]);`;
    const lines = await describePage(
      detail("pagingConfig: { top: 3 }, previewConfig: { valueColumn: 'Who', label: 'X' }"),
    );
    // The top of 3 becomes recordsLimit, and lines get no separator although displaySeparator was
    // given as true.
    expect(lines.shown[0]).toMatchObject({ xtype: "qvviewembeddeddetail", recordsLimit: 3, displaySeparator: false });
    // Relies on the Job model and column set that describePage left in the page, so it has to come
    // after that call. The set's previewConfig is replaced between steps, and a new item function
    // is fetched after each change.
    const made = await run(`(() => {
      const [set] = Quovane.sdk.RecordPage.getColumnSets("Job").getRange();
      const cardGenerator = Quovane.create("Quovane.CardViewGenerator", { modelName: "Job", mode: "Preview", viewId: "view",
        columnSetsConfigs: Quovane.sdk.RecordPage.getColumnSets("Job"), changeModeOperations: { canUpdate: true } });
      const [Job, Contact] = ["Job", "Contact"].map((name) => Quovane.getModelClass(name));
      const make = cardGenerator.getCreateEmbeddedDetailItemFn(set);
      const item = make(new Job({ Id: "1" }));
      const Who = new Contact({ Id: "c", Name: "Ann" });
      const line = item.component;
      line.setRecord(new Job({ Id: "1", Who }));
      set.previewConfig = { valueColumn: "Name", displayColumn: "Who" };
      const named = cardGenerator.getCreateEmbeddedDetailItemFn(set)(new Job({ Id: "1" })).component;
      const { viewField } = named.setRecord(new Job({ Id: "1", Who }));
      set.previewConfig = undefined;
      const plain = cardGenerator.getCreateEmbeddedDetailItemFn(set);
      const ids = ["1", "2"].map((Id) => plain(new Job({ Id })).getItems()[0].component.getId());
      const names = [line.element.dom.textContent, viewField.getValue()];
      return [item.isDecorator, line.isEmbeddedDetailItem, names, ids];
    })()`);
    // The first Ann is the value column Who. The second comes from displayColumn, as the job has
    // no Name to show. Without a previewConfig the columns become fields, and the record id in
    // their ids keeps Who of job 1 apart from Who of job 2.
    expect(made).toEqual([true, true, ["Ann", "Ann"], ["view_Preview_Who_1_Column", "view_Preview_Who_2_Column"]]);
  });
});
