/*
 * Runs the business rules of a sample company's configuration against records and compares what
 * becomes of the fields, values and filters. The tests are repeated for each entry of pageSides. A
 * record is put on a plain page together with the rules of its model, and the Load rules run
 * before a test gets hold of it. After that a test sets one column at a time, waits for the rules
 * which that change sets off, and looks at the record or the page. The steps within a test build
 * on each other, so their order matters.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { ValueMacros } from "#core/values/macros";
import { ProxyType } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { dataUtils } from "#data/utilities/dataUtils";
import { applicationConfig } from "#structure/applicationConfig";
import { promised } from "#toolkit/answer";
import { root } from "#toolkit/classes/registry";
import { company } from "../../../dev/server/company";
import { pageSides, startBothSides, workIn } from "../../../tests/bothSides";
import { behaviour } from "../behaviour";
import { BusinessRulesManager } from "./rulesManager";
import { PlainPage } from "./tests/plainPage";
import { type BusinessRuleEvent, BusinessRuleEvents } from "./vocabulary";
import "../../belowScreen";

const { Load, Save, ValueChanged } = BusinessRuleEvents;
let client: Awaited<ReturnType<typeof startBothSides>>;
beforeAll(async () => {
  // These are the models whose records the tests look up by name, which happens through the
  // offline proxy.
  const copied = ["Country", "City", "ActivityStatus", "ActivityCategory", "DealStage", "Account", "Contact"];
  client = await startBothSides(company, "Europe/Berlin", copied);
  for (const text of Object.values(company.configuration.modules)) {
    // Runs the text of a module as a function body, with the registry's root under the name
    // Quovane and no localized strings. Modules that don't mention addBusinessRule are left out.
    if (text.includes("addBusinessRule")) new Function("Quovane", "LocalizableStrings", text)(root, {});
  }
});
afterAll(() => client.close());

describe.each(pageSides)("the company's rules %s", (_, mode) => {
  beforeAll(() => workIn(mode));

  // Works in two steps: the offline proxy finds the identifier by name, then the record is loaded
  // by it with the columns that are asked for. A name that isn't there throws at once, rather than
  // letting a test go on without a record.
  const find = async (modelName: string, name: string, columns: string[] = []) => {
    const proxyType = ProxyType.Offline;
    const filters = Filter.create({ property: "Name", value: name });
    const [known] = await dataUtils.load({ modelName, columns: ["Name"], filters, proxyType });
    if (!known) throw new Error(`The company has no ${modelName} "${name}"`);
    const queryConfig = QueryConfig.create({ modelName, columns: ["Name", ...columns] });
    return promised<BaseModel>((answers) =>
      known.self.load(known.getId(), { queryConfig, purpose: "offer", ...answers }),
    );
  };

  /** Who can look after a record. */
  const ownColleagues = ["Owner", "Account", ValueMacros.CurrentUserAccount];

  /** A record on a plain page, with its rules; a new one with the values that it is given. */
  async function show(modelName: string, name: string | null, values = {}) {
    const [page, manager] = [new PlainPage(), BusinessRulesManager.create()];
    // The record has to be read with the columns that the rules of its model need, besides its
    // name.
    const columns = applicationConfig.getModelConfig(modelName).businessRulesModelColumns;
    const record = name
      ? await find(modelName, name, columns)
      : (client.models[modelName]?.create(values) as BaseModel);
    manager.add(record.self, behaviour.getBusinessRules(modelName));
    record.on("columnpropertychanged", page.recordColumnPropertyChange, page);
    // Settles with the answer of the rules, true or false for a valid or invalid record. An
    // exception in a rule rejects the promise, so the test fails with it.
    const run = (event: BusinessRuleEvent, columnName: string | null = null) =>
      promised<boolean>((answers) => {
        manager.on("failure", (_record, _rule, exception) => answers.failure(exception));
        manager.executeRules({ records: [record], event, columnName, ...answers });
      });
    // The value is set first, because the rules read it from the record. The result must be
    // awaited before anything is compared, as rules may have to read other records.
    const choose = (column: string, value: unknown) => {
      record.set(column, value);
      return run(ValueChanged, column);
    };
    // Brings fields, filters and values to their first state, which some tests check before they
    // choose anything.
    await run(Load);
    return { page, record, run, choose };
  }

  // The two columns work on each other: a city brings its country along, while another country
  // empties the city. The filter on cities follows the country in both cases.
  test("a contact can be reached, and lives in a town of its country", async () => {
    const { page, record, run, choose } = await show("Contact", "Sander Hofstra");
    const inCountry = async (name: string) => [
      ["City", "Country", (await find("Country", name)).getId()],
      ownColleagues,
    ];
    expect(page.filtered).toEqual(await inCountry("Netherlands"));
    await choose("City", await find("City", "Graz"));
    expect([record.get("Country.Name"), page.filtered]).toEqual(["Austria", await inCountry("Austria")]);
    await choose("Country", await find("Country", "France"));
    expect([record.get("City"), page.filtered]).toEqual([null, await inCountry("France")]);
    expect(await run(Save)).toBe(true);
    expect(await choose("Email", "sander at home")).toBe(false);
  });

  test("an activity has a result when it is done", async () => {
    const { page, choose } = await show("Activity", null);
    // A new activity has no status yet, so the condition fails during Load.
    expect(page.fields.Result?.disabled).toBe(true);
    // A list of statuses doesn't load what the rule asks for.
    await choose("Status", await find("ActivityStatus", "Done"));
    expect(page.fields.Result?.disabled).toBe(false);
    await choose("Status", await find("ActivityStatus", "Planned"));
    expect(page.fields.Result?.disabled).toBe(true);
    await choose("Category", await find("ActivityCategory", "Meeting"));
    expect(page.fields.Location?.hidden).toBe(false);
  });

  test("an activity ends after its start, and keeps its length when one is moved beyond the other", async () => {
    const { record, choose } = await show("Activity", null);
    // Months count from zero, so 3 is April.
    const at = (day: number, hour: number) => new Date(2026, 3, day, hour);
    const dates = () => [record.get("StartDate"), record.get("DueDate")];
    await choose("StartDate", at(1, 10));
    await choose("DueDate", at(1, 12));
    await choose("StartDate", at(2, 9));
    // From 10 to 12 makes two hours; with the start moved to 9 on the next day, the end follows to
    // 11.
    expect(dates()).toEqual([at(2, 9), at(2, 11)]);
    await choose("DueDate", at(1, 12));
    // The other way round: an end at 12 on the first lies before the start, which goes back by the
    // same two hours to 10.
    expect(dates()).toEqual([at(1, 10), at(1, 12)]);
    // Start and end are now equal, which leaves a length of zero. The next move therefore puts
    // both at 8 on the third.
    await choose("StartDate", at(1, 12));
    await choose("StartDate", at(3, 8));
    expect(dates()).toEqual([at(3, 8), at(3, 8)]);
  });

  test("a deal closes on the day on which it is won, and has its former date back if it isn't", async () => {
    const { record, choose } = await show("Deal", null);
    // Both columns are loaded along with the stage, since the name alone is what is read
    // otherwise.
    const stage = (name: string) => find("DealStage", name, ["IsFinal", "Probability"]);
    // Midnight in local time, because the closing date is compared as a day without hours.
    const today = new Date(new Date().setHours(0, 0, 0, 0));
    await choose("CloseDate", new Date(2031, 3, 1));
    const read = () => [record.get("CloseDate"), record.get("Probability")];
    await choose("Stage", await stage("Won"));
    expect(read()).toEqual([today, 100]);
    await choose("Stage", await stage("Lost"));
    // Going from one final stage to another must not replace the remembered date: the next step
    // still expects the one from 2031.
    expect(read()).toEqual([today, 0]);
    await choose("Stage", await stage("Proposal"));
    expect(read()).toEqual([new Date(2031, 3, 1), 50]);
  });

  test("a deal takes a product at its price, also one that was chosen before, and the user may know better", async () => {
    // The products exist only as new records in the client, with nothing but a price.
    const [Lamp, Desk] = [76, 120.5].map((Price) => client.models.Product?.create({ Price }));
    const { record, choose } = await show("DealProduct", null, { Product: Lamp, Quantity: 2 });
    const read = () => [record.get("Price"), record.get("Amount")];
    // Nothing was chosen yet: the run for Load has already taken the price, and 2 times 76 makes
    // 152.
    expect(read()).toEqual([76, 152]);
    await choose("Price", 70);
    // A price that the user enters stays, and the amount follows it: 2 times 70 is 140. Only
    // another product replaces it, with 2 times 120.5 giving 241.
    expect(read()).toEqual([70, 140]);
    await choose("Product", Desk);
    expect(read()).toEqual([120.5, 241]);
  });

  test("the people and deals of an activity are those of its account", async () => {
    const { page, record, choose } = await show("Activity", null);
    await choose("Account", await find("Account", "Elmsworthy Hotels"));
    const contact = await find("Contact", "Sander Hofstra");
    await choose("Contact", contact);
    // The contact belongs to another account than the one chosen before, and the activity's
    // account changes to match it.
    expect(record.get("Account.Name")).toBe("Lyceum Polderwind");
    const account = record.getLookupPrimaryColumnValue("Account");
    // The filters are compared in order and hold the account that came with the contact, with none
    // left from the first one. Deals are also limited to those whose stage isn't final.
    expect(page.filtered).toEqual([
      ["Contact", "Account", account],
      ["Deal", "Account", account],
      ["Deal", "Stage.IsFinal", false],
      ownColleagues,
    ]);
  });
});
