/*
 * Runs the copy, meeting, delete and phone actions through a manager against the data of a small
 * company. The copy and meeting tests are repeated for the places in pageSides, while the deletion
 * tests replace the erasing and the navigation to control when answers arrive. Mask, message box
 * and page opening write into the shared steps, and opened keeps the last page configuration. Both
 * sides must be started, and the columns of Contact set up, before a record can be read.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { ODataDeleteConstraintException } from "#core/failures/exceptions";
import type { Question } from "#core/services/messageBox";
import type { PageConfig } from "#core/services/screenApplication";
import { applyTexts } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { ValueMacros } from "#core/values/macros";
import { PageTypes } from "#core/vocabulary/pages";
import { ApplicationMode } from "#core/vocabulary/runtime";
import { applicationUtils } from "#data/application/applicationUtils";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { BaseStore } from "#data/stores/baseStore";
import { dataUtils } from "#data/utilities/dataUtils";
import { router } from "#device/router/router";
import { recordPage } from "#sdk/recordPage";
import { applicationConfig } from "#structure/applicationConfig";
import { promised } from "#toolkit/answer";
import { define } from "#toolkit/classes/define";
import { id, smallCompany } from "../../../dev/server/tests/smallCompany";
import { kept, pageSides, startBothSides, workIn } from "../../../tests/bothSides";
import { DefaultValuesLoader } from "../defaults/defaultValuesLoader";
import type { PageHistoryItem } from "../navigation/pageHistoryItem";
import { pageNavigator } from "../navigation/pageNavigator";
import { ActionManager } from "./actionManager";
import "./communicationActions";
import "./copyAction";
import "./deleteAction";
import "./editAction";
import "./meetingAction";

const steps: unknown[] = [];
let opened: PageConfig = {};
/**
 * The answer the message box gives to the next question. It is set back to true before each test.
 */
let isSure = true;
define("Quovane.Mask", { singleton: true, show: () => steps.push("mask"), hide: () => steps.push("unmask") });
define("Quovane.MessageBox", {
  singleton: true,
  showException: (exception: Error) => steps.push(exception),
  // The dialog hides after either answer, so a no shows itself as a hide without a yes before it.
  showConfirmation({ yesCallback, hideCallback }: Question) {
    if (isSure) yesCallback?.();
    hideCallback?.();
  },
});
define("Quovane.app.Application", {
  statics: {
    current: {
      getController: () => ({
        openPage(config: PageConfig) {
          opened = config;
          steps.push("open");
        },
      }),
    },
  },
});

/** Runs an action as its page does, until it has ended. */
async function execute(config: object, record: BaseModel, data?: object): Promise<unknown[]> {
  const manager = ActionManager.create();
  manager.add({ name: "action", ...config });
  // The listener is added before the start, because an execution may end at once, as it does when
  // the user says no.
  await new Promise((end) => {
    manager.on("executionend", (_action, success) => {
      steps.push(success);
      end(null);
    });
    manager.execute("action", record, data);
  });
  // This is the shared array and not a copy, so steps that follow the end still appear in the
  // result.
  return steps;
}

/** A record as a page has read it. */
const find = (modelName: string, number: number) =>
  promised<BaseModel>((answers) => {
    const queryConfig = applicationConfig.getRecordQueryConfig(modelName, true);
    modelUtils.getClass(modelName)?.load(id(number), { queryConfig, ...answers });
  });
/**
 * Replaces a record among the values by its Name and leaves plain values as they are, so that
 * lookups can be compared by text.
 */
const named = (values: Record<string, unknown> = {}) =>
  Object.fromEntries(
    Object.entries(values).map(([name, value]) => [name, (value as BaseModel | null)?.data?.Name ?? value]),
  );

let client: Awaited<ReturnType<typeof startBothSides>>;
beforeAll(async () => {
  const models = smallCompany.models.map((model) => ({ ...model, useRecordDeactivation: false }));
  const copied = ["SysImage", "Account", "Contact", "ContactCommunication"];
  client = await startBothSides({ ...smallCompany, models }, "UTC", copied);
  currentUserInfo.userId = id(901);
  applyTexts({ "Own.Meeting": "Meeting:" });
  const shown = ["Name", "Account", "Age", "Account.Name", "ModifiedOn"];
  const columns = shown.map((name) => ({ name }));
  recordPage.addColumnSet("Contact", { name: "main", isPrimary: true }, columns);
  const numbers = { modelName: "ContactCommunication", primaryKey: "Id", foreignKey: "Contact" };
  recordPage.addEmbeddedDetail("Contact", { name: "Numbers", ...numbers }, [{ name: "Number" }]);
  // Each column left out of a copy fails for a different reason: Age is shown but not cloneable,
  // Owner is cloneable but not among the columns shown, and ModifiedOn is both but belongs to the
  // system.
  for (const name of ["Name", "Account", "ModifiedOn", "Owner"]) {
    const column = client.models.Contact?.ColumnConfigs.get(name);
    if (column) column.isValueCloneable = true;
  }
});
afterAll(() => client.close());
beforeEach(() => {
  steps.splice(0);
  isSure = true;
});

// The tests of this group have to hold on both sides, so their expectations are the same wherever
// the data comes from.
describe.each(pageSides)("%s", (_place, mode) => {
  beforeEach(() => workIn(mode));

  test("a copy begins with what another record may have, too", async () => {
    const ben = await find("Contact", 2);
    // No mask appears among the steps, since the copy action switches it off.
    expect(await execute({ actionClassName: "Quovane.ActionCopy" }, ben)).toEqual(["open", true]);
    const copy = opened.newRecord as BaseModel;
    // The copy is new, has an id of its own, and leaves Age untouched.
    expect([copy.phantom, copy.getId() === ben.getId(), copy.isModified("Age")]).toEqual([true, false, false]);
    expect(named(copy.data)).toMatchObject({ Name: "Ben Smith", Account: "beta & Söhne" });
    expect([copy.isModified("ModifiedOn"), copy.isModified("Owner")]).toEqual([false, false]);
  });

  test("numbers are offered that belong to the record, and records to choose from", async () => {
    const filters = Filter.group([{ property: "Contact", value: id(2) }]);
    const numbers = await dataUtils.load({ modelName: "ContactCommunication", columns: ["Number"], filters });
    // Reading the rows by their reference to contact 2 finds just the one number that belongs to
    // it.
    expect(numbers.map((row) => row.get("Number"))).toEqual(["+44 1"]);
    const store = BaseStore.create({ model: "Account", purpose: "offer" });
    await new Promise((callback) => store.load({ callback }));
    expect(store.getRange().map((row) => row.get("Name"))).toEqual(["Alpha", "beta & Söhne"]);
  });

  test("a meeting begins with what its record says, which counts more than what the configuration gives", async () => {
    // Two columns are given twice on purpose: Amount by Age and by the fixed 7, Firm by a path and
    // by "Ours". The id in capitals checks that its record is found regardless of case.
    const config = {
      actionClassName: "Quovane.ActionMeeting",
      modelName: "Account",
      sourceModelColumnNames: ["Id", "Age", "Account.Owner", "Account.Name"],
      destinationModelColumnNames: ["Who", "Amount", "Boss", "Firm"],
      evaluateModelColumnConfig: [
        { column: "Owner", value: id(1) },
        { column: "PrimaryContact", value: id(3).toUpperCase() },
        { column: "Amount", value: 7 },
        { column: "Firm", value: "Ours" },
        { column: "Me", value: { isMacros: true, value: ValueMacros.CurrentUserId } },
      ],
      defineTitle: "Own.Meeting",
    };
    expect(await execute(config, await find("Contact", 2))).toEqual(["mask", "open", "unmask", true]);
    // Age is the record's own column, so 41 beats 7, while the path "Account.Name" loses to
    // "Ours". Who comes from the id and holds the whole record. Name has the text found for the
    // key, followed by the quoted name.
    expect(named(opened.defaultRecordData as Record<string, unknown>)).toEqual({
      Who: "Ben Smith",
      Amount: 41,
      Boss: "Ben Smith",
      Firm: "Ours",
      Owner: "Ann O'Neil",
      PrimaryContact: "Юлия Смирнова",
      Me: id(901),
      Name: 'Meeting: "Ben Smith"',
    });
    // A function gets the merged values, so Amount is already 41 here, and its result is the title
    // as it stands.
    const defineTitle = (record: BaseModel, { Amount }: { Amount: number }) => `${record.get("Name")}, ${Amount}`;
    await execute({ ...config, defineTitle }, await find("Contact", 2));
    expect(opened.defaultRecordData).toMatchObject({ Name: "Ben Smith, 41" });
  });

  test("a meeting with somebody who belongs to no company belongs to none", async () => {
    const columns = {
      sourceModelColumnNames: ["Account", "Account.Name"],
      destinationModelColumnNames: ["Firm", "At"],
    };
    const config = { actionClassName: "Quovane.ActionMeeting", modelName: "Account", ...columns };
    await execute(config, await find("Contact", 4));
    // Contact 4 has no company. The empty reference is handed on as null instead of being left
    // out.
    expect((opened.defaultRecordData as Record<string, unknown>).Firm).toBeNull();
  });

  test("a detail's new record takes what the parent record has, read anew where its page hasn't read it", async () => {
    const ben = await find("Contact", 2);
    // This parent knows only its id and a name that differs from the stored "Ben Smith". The
    // result therefore tells which values came from it and which were read.
    const parentRecord = ben.self.create({ Id: ben.getId(), Name: "Ben" }) as BaseModel;
    const load = (more: object) =>
      new Promise<Record<string, unknown>>((success, failure) =>
        DefaultValuesLoader.create({ parentRecord, model: "Account", ...more }).load({ success, failure }),
      );
    const columns = {
      sourceModelColumnNames: ["Name", "Age", "Email"],
      destinationModelColumnNames: ["Name", "Amount", "PrimaryContact"],
    };
    const evaluateModelColumnConfig = [
      { column: "Owner", value: id(3) },
      { column: "PrimaryContact", value: id(1) },
    ];
    const values = named(await load({ ...columns, evaluateModelColumnConfig }));
    // Name is the parent's own "Ben", and Age had to be read. PrimaryContact is compared with
    // itself here, as it may be null or undefined, and the next line checks that it is empty in
    // spite of the configured id.
    expect(values).toEqual({ Name: "Ben", Amount: 41, PrimaryContact: values.PrimaryContact, Owner: "Юлия Смирнова" });
    expect(values.PrimaryContact ?? null).toBeNull();
    let given: unknown;
    DefaultValuesLoader.create({ parentRecord, model: "Account" }).load({ success: (found) => (given = found) });
    // With no columns to fill, the answer comes before load returns, so nothing is awaited.
    expect(given).toEqual({});
  });
});

describe("a record is deleted", () => {
  beforeAll(() => {
    workIn(ApplicationMode.Online);
    // Makes a replacement that notes its name and the action of the operation it is given, which
    // is undefined where no operation was passed on.
    const note = (step: string) => (config?: { action: string } | null) => void steps.push([step, config?.action]);
    vi.spyOn(router, "back").mockImplementation(() => void steps.push("back"));
    vi.spyOn(pageNavigator, "markPreviousPagesAsDirty").mockImplementation(note("mark"));
    vi.spyOn(pageNavigator, "refreshLastPage").mockImplementation(note("refresh"));
    vi.spyOn(pageNavigator, "refreshPageDirtyData").mockImplementation(() => void steps.push("read anew"));
    // The last item is the page noted by the deletion. Neither has a recordId, so a deletion
    // started on a list refreshes it instead of going back.
    const items = [PageTypes.Grid, PageTypes.Preview].map((type) => ({ rawConfig: { type } }));
    vi.spyOn(pageNavigator, "getAllHistoryItems").mockReturnValue(items as PageHistoryItem[]);
    // The user counts as still being on the page, which lets the deletion go on to its own
    // navigation.
    vi.spyOn(pageNavigator, "isPresent").mockReturnValue(true);
  });
  afterAll(() => void vi.restoreAllMocks());

  /** Deletes a record that is let go, or kept after a while. */
  async function erase(pageType: string, isOptimistic: boolean, refusal?: object): Promise<unknown[]> {
    vi.spyOn(applicationUtils, "useOptimisticEditing").mockReturnValue(isOptimistic);
    const record = await find("Activity", 203);
    let answered: unknown;
    // The request is reported at once and the answer a little later, in a microtask. This gap is
    // what separates optimistic editing from waiting for the server.
    vi.spyOn(record, "erase").mockImplementation((config) => {
      const operation = { action: "destroy", records: [record] } as never;
      config?.afterRequest?.(operation);
      answered = Promise.resolve().then(() =>
        refusal ? config?.failure?.(refusal as never) : config?.success?.(record, operation),
      );
    });
    await execute({ actionClassName: "Quovane.ActionDelete" }, record, { pageType });
    // With optimistic editing the execution ends before the answer, so a refusal would be missed
    // without this wait.
    await answered;
    return steps;
  }
  const { Preview, Grid, Edit } = PageTypes;
  const gone = ["mask", true, "unmask"];

  // An operation reaches the pages with optimistic editing alone, hence "destroy" there and
  // undefined elsewhere. A preview is left, a list is refreshed, and an edit page does neither.
  test.each([
    [Preview, false, [...gone, ["mark", undefined], "back"]],
    [Grid, false, [...gone, ["mark", undefined], ["refresh", undefined]]],
    [Grid, true, [...gone, ["mark", "destroy"], ["refresh", "destroy"]]],
    [Edit, false, [...gone, ["mark", undefined]]],
  ])("on a page of the type %s, with optimistic editing: %s", async (pageType, isOptimistic, expected) => {
    expect(await erase(pageType, isOptimistic)).toEqual(expected);
  });

  test("only if the user is sure, and if nothing refers to it", async () => {
    const refusal = ODataDeleteConstraintException.create({ message: "FK_47", response: { status: 500 } });
    // The mask is gone before the exception is shown, and no page is marked or left.
    expect(await erase(Grid, false, refusal)).toEqual(["mask", false, "unmask", expect.anything()]);
    // Taking the steps out also empties the list for the second deletion below.
    const shown = steps.splice(0).at(-1) as typeof refusal;
    expect(shown).toBeInstanceOf(ODataDeleteConstraintException);
    // The message shown no longer names the constraint, but the refusal and its response can still
    // be reached.
    expect([shown.message, shown.innerException, shown.response]).toEqual([
      expect.not.stringContaining("FK_47"),
      refusal,
      { status: 500 },
    ]);
    isSure = false;
    // After a no there is just the failed end: the mask is never shown.
    expect(await erase(Grid, false)).toEqual([false]);
  });

  test("and the lists are read anew when it is refused after all", async () => {
    const refusal = new Error("no right");
    const steps = await erase(Preview, true, refusal);
    // The success was told and the page left before the refusal came. Of the two open pages one is
    // a list, so "read anew" appears once, ahead of the exception.
    expect(steps).toEqual([...gone, ["mark", "destroy"], "back", "read anew", refusal]);
  });
});

test("while the server is out of reach, a copy has what was read last, not what the device has of old", async () => {
  workIn(kept);
  const ben = await find("Contact", 2);
  ben.set("Name", "Benjamin");
  // Committing makes the changed name count as read rather than as typed by the user. It differs
  // from the stored "Ben Smith", which shows where the copy takes its value from.
  ben.commit();
  await execute({ actionClassName: "Quovane.ActionCopy" }, ben);
  expect(named((opened.newRecord as BaseModel).data)).toMatchObject({ Name: "Benjamin", Account: "beta & Söhne" });
});

test.each([
  ["Copy", {}],
  ["Meeting", { modelName: "Account" }],
  ["Phone", { communication: { model: "ContactCommunication", filterColumn: "Contact" }, valueColumn: "Number" }],
])("the action %s shows nothing to a user who has gone on to another page", async (name, settings) => {
  workIn(ApplicationMode.Online);
  const ben = await find("Contact", 2);
  const shown = vi.spyOn(pageNavigator, "getAllHistoryItems").mockReturnValue([{} as PageHistoryItem]);
  const ended = execute({ actionClassName: `Quovane.Action${name}`, useMask: false, ...settings }, ben);
  // A different object now stands as the last page while the action is still waiting. The
  // execution was started with the earlier one, so it has to end with false and without an "open"
  // among the steps.
  shown.mockReturnValue([{} as PageHistoryItem]);
  expect(await ended).toEqual([false]);
  shown.mockRestore();
});
