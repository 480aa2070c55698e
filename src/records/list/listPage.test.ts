/*
 * Runs list pages against a view without a screen and against proxies that record each question
 * instead of answering it. `open` makes a page, `ask` takes the next question of a kind out of
 * `calls`, and the test then lets it succeed or fail when it likes, which is how late and crossing
 * answers are staged. `steps`, `profile`, `folderAnswers` and `opened` hold what the page did
 * towards the user, the local profile, the folders and the navigation. They are emptied before
 * each test, as are the history and the configuration.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { NoInternetConnectionException, ServerException } from "#core/failures/exceptions";
import { constants } from "#core/vocabulary/constants";
import { ApplicationMode, ColumnTypes, FolderType } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { defineModel } from "#data/models/modelFactory";
import type { QueryConfig } from "#data/queries/queryConfig";
import { BaseStore } from "#data/stores/baseStore";
import { mobileProfileManager } from "#database/local/profileManager";
import { Connection } from "#device/facades/connection";
import { pageHistory } from "#pages/navigation/pageHistory";
import type { PageSettings } from "#pages/pageSettings";
import { behaviour } from "#sdk/behaviour";
import { section } from "#sdk/section";
import { applicationConfig } from "#structure/applicationConfig";
import { modelCache } from "#sync/caches/modelCache";
import { syncManager } from "#sync/queue/syncManager";
import { define, override } from "#toolkit/classes/define";
import { published } from "#toolkit/classes/publish";
import { createByName, root } from "#toolkit/classes/registry";
import { Evented } from "#toolkit/events";
import { installProxies, type ProxyCall } from "../../../tests/dataProxies";
import { EditListPage } from "./editListPage";
import { ListPage } from "./listPage";
import type { ListPageView } from "./listPageView";

const { string, guid, lookup, date } = ColumnTypes;
defineModel({
  name: "Firm",
  primaryDisplayColumnName: "Title",
  columns: [column("Id", guid), column("Title", string)],
});
const Visit = defineModel({
  name: "Visit",
  primaryDisplayColumnName: "Name",
  columns: [
    column("Id", guid),
    column("Name", string),
    column("Day", date),
    { ...column("Firm", lookup), modelName: "Firm" },
  ],
});

/**
 * A function declaration, because the models above call it before this point is reached.
 */
function column(name: string, columnType: (typeof ColumnTypes)[keyof typeof ColumnTypes]) {
  return { name, columnType };
}

/** What the page did, and what it was told. */
let steps: unknown[];
let features: string[];
let profile: Record<string, unknown>;
let folderAnswers: { folderId: unknown; success(filters: unknown): void; failure(exception: unknown): void }[];
/**
 * The array into which the proxies put what they are asked; it has to be emptied in place, not
 * replaced.
 */
const { calls } = installProxies();

override("Quovane.Features", {
  isInitialized: () => true,
  getIsEnabled: (code: string) => features.includes(code),
});
define("Quovane.MessageBox", {
  singleton: true,
  showException: (exception: { getMessage(): string }) => steps.push(`error ${exception.getMessage()}`),
});
define("Quovane.Mask", { singleton: true, show: () => steps.push("busy"), hide: () => steps.push("idle") });
const opened: PageSettings[] = [];
/**
 * Pages that a list opens end up in `opened` as their settings, and the tests play the callbacks
 * in them by hand.
 */
const mainPage = { openPage: (config: PageSettings) => opened.push(config), getViewMode: () => "SinglePage" };
define("Quovane.app.Application", { statics: { current: { getController: () => mainPage } } });

define("Quovane.test.Folders", {
  extend: "Quovane.core.AbstractFoldersData",
  // Keeps the request open until a test calls its `success` or `failure`.
  getFilters: (config: (typeof folderAnswers)[0]) => void folderAnswers.push(config),
});
// The page creates its folders provider by this name, so it has to be set before the first use.
constants.FoldersDataClassName = "Quovane.test.Folders";

/** The page's view, as far as its controller needs one. */
class View extends Evented {
  isMasked = false;
  /** What the panel of results shows. */
  panel = "";
  found: unknown;
  /**
   * Changed in place by the grid's `select`, which puts the new record where the old one was: at
   * most one row is selected.
   */
  selection: BaseModel[] = [];
  filters = Filter.group([]);
  readonly store = BaseStore.create({ model: Visit });
  /**
   * Reads `filters` at each call, so a test may add conditions or put another group there.
   */
  readonly filterPanel = { getModules: () => ({ getCount: () => 1 }), getFilters: () => this.filters };
  readonly grid = {
    store: this.store,
    // Returns the grid, so that listeners can be chained.
    on: () => this.grid,
    getSelection: () => this.selection,
    select: (record: BaseModel) => this.selection.splice(0, 1, record),
  };

  setMasked(isMasked: boolean) {
    this.isMasked = isMasked;
  }

  setSearchOnlyText(isShown: boolean) {
    // Tells the two ways in which a list can start, without which a test couldn't see that a page
    // has decided not to read.
    steps.push(isShown ? "waits for a search" : "reads");
  }

  hideResultPanel() {
    this.panel = "";
  }

  showResultPanel(...counts: unknown[]) {
    // Null becomes an empty place in the joined text: "1,1, Mine" is one filter, one folder, no
    // number of summaries, and the folder's name.
    this.panel = counts.join();
    return { setConfig: ({ title }: { title: string }) => this.nameResults(title) };
  }

  nameResults(title: string) {
    this.panel += ` ${title}`;
  }

  setFoundResultCount(count: unknown) {
    this.found = count;
  }

  getFoldersPicker() {
    return { hide: () => {} };
  }

  getList() {}

  explainAbsence() {}

  hideAbsence() {}

  setActionsHidden() {}
}

@published("Quovane.controller.TestVisits")
class Visits extends ListPage {
  static override Model = Visit;
  view = View.create();

  override getView(): ListPageView {
    return this.view as unknown as ListPageView;
  }
}

function open(config: PageSettings = {}): Visits {
  const page = Visits.create();
  // The settings reach the page through the history, of which it has only the entry's id.
  page.pageId = pageHistory.add(config).id;
  page.initializeGrid(page.view.grid as never);
  return page;
}

/** The next question that the page asks the device or the server. */
async function ask(action = "read"): Promise<ProxyCall> {
  // Looks for the action and not for the first place, since a load may ask for records and for
  // their number, and a test may want either first.
  const find = () => calls.findIndex((call) => call.action === action);
  // The page may have to await other things before it asks, so the question needn't be there yet.
  await expect.poll(find).toBeGreaterThanOrEqual(0);
  // Taken out of the array, so that what is left in `calls` are questions that no test has
  // accounted for.
  return calls.splice(find(), 1)[0] as ProxyCall;
}

const visit = (Id: string, values: object = {}) => {
  const record = Visit.create({ Id, Name: `Visit ${Id}`, ...values });
  // The values given here don't count as changes, so the tests of saving see just what they set
  // afterwards.
  record.commit();
  return record as BaseModel;
};
const shown = (page: Visits) => page.view.store.getRange().map((record) => record.getId());
/**
 * A condition of one column, named like the column itself.
 */
const on = (property: string, value: unknown) => Filter.create({ name: property, property, value });
/** The conditions as they are read, by column. */
const conditions = (filter: Filter | null): unknown =>
  filter?.subfilters?.map((one) => (one.subfilters ? conditions(one) : [one.property, one.value])) ?? null;

beforeEach(() => {
  steps = [];
  features = [];
  profile = {};
  folderAnswers = [];
  // Emptied in place, because the main page and the proxies hold on to these very arrays.
  opened.length = 0;
  calls.length = 0;
  pageHistory.removeAll();
  applicationConfig.clear();
  root.SysSettings = { MobileApplicationMode: ApplicationMode.Online };
  vi.spyOn(mobileProfileManager, "loadRecords").mockImplementation(({ keys, success }) => {
    // Keys that were not saved are left out of the answer, which comes at once.
    const rows = keys.filter((key) => key in profile).map((key) => [key, { get: () => profile[key] }]);
    success?.(Object.fromEntries(rows));
  });
  vi.spyOn(mobileProfileManager, "saveData").mockImplementation(({ key, value }) => {
    // Kept as text, so whatever is read back has to be made from a string again, the dates
    // included.
    profile[key] = value === null ? null : String(value);
  });
});

describe("the start", () => {
  test("the first read waits for the choices of last time, and has them", async () => {
    features = ["UseMobileQuickFilters", "UseMobileFolders", "UseMobileDataService"];
    // This page just leaves choices behind in `profile`; the one opened further down has to find
    // them.
    const before = open();
    const day = new Date(2027, 0, 3);
    // One of its columns has gone from the configuration since.
    const gone = Filter.create({ name: "ExtendedFiltersRoom", property: "Room", value: "A" });
    const values = { Day: { min: day, max: null }, Room: "A" };
    before.onExtendedFiltersChange(before.getView(), Filter.group([on("Day", day), gone]), values);
    before.folder = { id: "f1", name: "Mine", type: FolderType.Dynamic, parent: null };
    before.saveFolderProfileData();
    // The first page asks too. Its questions are cleared away so that the count of zero below
    // speaks of the second page alone.
    await ask();
    calls.length = 0;

    // Without a connection the folder would be dropped and its conditions not asked for.
    override("Quovane.nativeApi.Connection", { statics: { isOnline: () => true } });
    const page = open();
    page.launch();
    await expect.poll(() => folderAnswers.length).toBe(1);
    // The saved folder has been asked about, but as long as its conditions are missing the page
    // stays masked and reads nothing.
    expect([calls.length, page.view.isMasked, folderAnswers[0]?.folderId]).toEqual([0, true, "f1"]);
    folderAnswers[0]?.success("the folder's");
    const { operation } = await ask();
    // The condition on `Room`, which the model doesn't have, is gone, while that on `Day` is in
    // force. The folder's conditions travel apart from the filters, as the server gave them.
    expect([conditions(operation.filters), operation.config.queryFilters]).toEqual([[["Day", day]], "the folder's"]);
    // The day is a date again although the profile holds text, and the value of the lost column
    // has left with its condition.
    expect(page.extendedFilters.values).toEqual({ Day: { min: day, max: null } });
    await expect.poll(() => page.view.panel).toBe("1,1, Mine");
  });

  // The setting lists models separated by semicolons. The third case shows that a detail reads at
  // once even if its model is listed.
  test.each([
    ["which is listed", { MobileSectionsWithSearchOnly: "Firm;Visit" }, {}, true],
    ["which isn't listed", { MobileSectionsWithSearchOnly: "Firm" }, {}, false],
    ["listed, as a detail", { MobileSectionsWithSearchOnly: "Visit" }, { pagePosition: 1, detailConfig: {} }, false],
  ])("a section %s waits for a search: %s", async (_case, settings, config, isWaiting) => {
    Object.assign(root.SysSettings as object, settings);
    const page = open(config);
    page.launch();
    await expect.poll(() => steps).toEqual([isWaiting ? "waits for a search" : "reads"]);
    if (!isWaiting) await ask();
    // One read was taken out before if the page reads at once, so in both cases nothing more may
    // have been asked.
    expect(calls).toEqual([]);
    if (!isWaiting) return;
    expect(page.view.isMasked).toBe(false);
    // Stands for what the user types; the change is what starts the first read.
    page.view.filters.addFilter(on("Name", "A"));
    page.onFilterChange();
    expect(conditions((await ask()).operation.filters)).toEqual([[["Name", "A"]]]);
  });
});

describe("a newer question", () => {
  test("isn't answered by what was asked before it", async () => {
    const page = open();
    page.initializeQueryConfig();
    page.setExtendedFilters(Filter.group([on("Name", "A")]));
    const [reads, counts] = [[], []] as ProxyCall[][];
    // Each round asks for the records and for their number, so index 0 holds the older pair and
    // index 1 the newer.
    for (const _ of [1, 2]) {
      await page.loadData();
      reads?.push(await ask());
      counts?.push(await ask("count"));
    }
    // The newer pair is answered first. The older answers then come late and must change neither
    // the row "2" nor the count of 1.
    reads?.[1]?.succeed([visit("2")], 1);
    counts?.[1]?.succeed([], 1);
    expect(page.view.isMasked).toBe(false);
    reads?.[0]?.succeed([visit("1")], 1);
    counts?.[0]?.succeed([], 2);
    await expect.poll(() => page.view.found).toBe(1);
    expect(shown(page)).toEqual(["2"]);
  });

  test("a count that fails is none, and a read that fails says why", async () => {
    const page = open();
    page.initializeQueryConfig();
    // A condition has to be chosen for the count to be asked for: the next test chooses none, and
    // its loads ask for records alone.
    page.setExtendedFilters(Filter.group([on("Name", "A")]));
    await page.loadData();
    const failure = ServerException.create({ message: "closed" });
    (await ask("count")).fail(failure);
    await expect.poll(() => page.view.found).toBe(null);
    (await ask()).fail(failure);
    // Both questions failed, yet there is one message. The count's failure shows as an unknown
    // number instead.
    expect([steps, page.view.isMasked]).toEqual([["reads", "error closed"], false]);
  });

  test("that failed is asked anew before further rows come, and leaves no rows that were chosen in another way", async () => {
    const page = open();
    page.initializeQueryConfig();
    await page.loadData();
    // The total of 50 says that there is more than the one row delivered, so a further page makes
    // sense.
    (await ask()).succeed([visit("1")], 50);
    const failure = ServerException.create({ message: "closed" });
    await page.loadData();
    (await ask()).fail(failure);
    // The conditions are the same as before, so the old row is still a right answer and stays.
    expect(shown(page)).toEqual(["1"]);
    page.view.store.nextPage({ addRecords: true });
    const call = await ask();
    // Page 1 and not 2: the failed read is made up for first, as further rows can't be joined to
    // rows that were due to be replaced.
    expect([call.operation.page, calls]).toEqual([1, []]);
    call.succeed([visit("2")], 50);
    // The answer replaces the old row, although the store was told to add records.
    expect(shown(page)).toEqual(["2"]);
    page.view.store.nextPage({ addRecords: true });
    expect((await ask()).operation.page).toBe(2);
    page.view.filters.addFilter(on("Name", "A"));
    await page.loadData();
    (await ask()).fail(failure);
    // Unlike the failure above, this one follows a changed condition. The rows shown were chosen
    // without it, so they have to go.
    expect(shown(page)).toEqual([]);
  });
});

test("a column that the model has no more is neither read nor sorted by, and stays in filters", async () => {
  const page = open();
  page.initializeQueryConfig();
  const orderByColumns = ["Gone", "Day"];
  // `Firm.Gone` leads through a lookup that exists to a column that doesn't, so the path has to be
  // checked to its end.
  page.getQueryConfig().setConfig({ columns: ["Name", "Gone", "Firm.Title", "Firm.Gone"], orderByColumns });
  page.view.filters.addFilter(on("Gone", "A"));
  page.loadData();
  const { config, filters } = (await ask()).operation;
  const { columns, orderByColumns: order } = config.queryConfig as QueryConfig;
  expect([columns, order.map(({ column }) => column)]).toEqual([["Name", "Firm.Title"], ["Day"]]);
  // Leaving the condition out would show more records than were asked for.
  expect(JSON.stringify(conditions(filters as Filter))).toContain('["Gone","A"]');
});

test("records read anew come down to the place in view, wherever the user scrolls meanwhile; others begin at the top", async () => {
  const page = open();
  // How far down the list the user has come, in rows; the tests change it between question and
  // answer.
  let reach = 0;
  const list = { getReach: () => reach, setConfig: () => {}, deselectAll: () => {} };
  vi.spyOn(page, "getList").mockReturnValue(list as never);
  page.initializeQueryConfig();
  const visits = Array.from({ length: 100 }, (_, index) => visit(String(index)));
  /** Answers how the next records are asked for; when they come, the user has scrolled on. */
  const read = async (reachByThen = reach) => {
    const { operation, succeed } = await ask();
    const { page: place, limit = 0, keepsPlace } = operation;
    // Moved before the answer is given, as if the user had scrolled while waiting.
    reach = reachByThen;
    // One more than was delivered, so the list takes it that further records exist.
    succeed(visits.slice(0, limit), limit + 1);
    return [place, limit, keepsPlace];
  };
  page.loadData();
  // Nobody had scrolled when this was asked, hence one page of 25. Only afterwards is the place
  // 60.
  expect(await read(60)).toEqual([1, 25, false]);
  page.loadData();
  // A reach of 60 needs three pages, so 75 rows are asked for. When they come the user is at 90,
  // which they don't cover, so the page asks once more for four pages, 100 rows.
  expect([await read(90), await read()]).toEqual([
    [1, 75, true],
    [1, 100, true],
  ]);
  expect([shown(page).length, page.view.isMasked]).toEqual([100, false]);
  page.view.store.nextPage({ addRecords: true });
  // The 100 rows count as four pages of 25, so the next is the fifth.
  expect(await read()).toEqual([5, 25, false]);
  page.view.filters.addFilter(on("Name", "A"));
  page.loadData();
  // With another condition the old place means nothing, so the list begins with one page again.
  expect(await read()).toEqual([1, 25, false]);
});

test("a list shows what its section or its detail asks for, and what the user has chosen", () => {
  // Belongs to the section alone: the first expectation has it, that of the detail doesn't.
  section.addFilter("Visit", on("Name", "own"));
  const chosen = (page: Visits) => {
    page.setExtendedFilters(Filter.group([on("Day", 1)]));
    page.view.filters = Filter.group([on("Name", "typed")]);
    return conditions(page.getFilters());
  };
  expect(chosen(open())).toEqual([["Day", 1], ["Name", "own"], [["Name", "typed"]]]);
  const parentRecord = visit("9", { Name: null });
  // The parent filter comes without a value and is given the id of the parent record, here "9".
  const detail = { parentRecord, parentFilter: on("Visit", null), filters: on("Day", 2) };
  expect(chosen(open({ pagePosition: 1, detailConfig: detail }))).toEqual([
    ["Visit", "9"],
    ["Day", 2],
    [["Name", "typed"]],
  ]);
  // The master column is `Name`, which is null in this parent. The condition on the parent must
  // stay even then, or the detail would list records of other parents.
  const page = open({ pagePosition: 1, detailConfig: { ...detail, masterColumnName: "Name" } });
  expect(conditions(page.getFilters())).toContainEqual(["Visit", "00000000-0000-0000-0000-000000000000"]);
});

test("a value that was changed in a row is saved by itself, or with what couldn't be saved before", async () => {
  const page = EditListPage.create();
  const record = visit("1");
  record.set("Name", "Changed");
  // Changed too, but not yet reported by the row, so the first save sends `Name` alone.
  record.set("Day", new Date());
  page.onItemValueChange(null as never, null, record, "Name");
  const call = await ask("update");
  expect([call.operation.records, call.operation.config.queryConfig?.columns]).toEqual([[record], ["Name"]]);
  call.fail(ServerException.create({ message: "closed" }));
  await expect.poll(() => steps).toEqual(["error closed"]);
  // A failed save doesn't take away what the user typed.
  expect(record.get("Name")).toBe("Changed");
  page.onItemValueChange(null as never, null, record, "Day");
  // `Name` is still unsaved after the failure, so it goes along with `Day`.
  expect((await ask("update")).operation.config.queryConfig?.columns).toEqual(["Name", "Day"]);
});

test("a value in a row for which a script hasn't answered isn't saved yet, and can be given up", async () => {
  const page = EditListPage.create();
  const record = visit("1", { Name: "Before" });
  record.commit();
  const answers: (() => void)[] = [];
  // Holds each save back until the test calls the `success` kept here.
  behaviour.setModelEventHandler("Visit", "Updating", ({ success }) => void answers.push(success));
  const change = async () => {
    record.set("Name", "Changed");
    page.onItemValueChange(null as never, null, record, "Name");
    await expect.poll(() => answers.length).toBe(1);
    expect(page.holdsInput()).toBe(true);
    return answers.pop() as () => void;
  };
  const answerLate = await change();
  // Given up before the script answers. The late answer must not save the value, and the row has
  // the old one again.
  page.dropInput();
  answerLate();
  await expect.poll(() => page.isSaving()).toBe(false);
  expect([page.holdsInput(), record.get("Name")]).toEqual([false, "Before"]);
  const goOn = await change();
  // Asked while the script is still silent. It settles with false before the test has answered the
  // update.
  const left = page.saveInput();
  goOn();
  expect(await left).toBe(false);
  (await ask("update")).succeed();
  // The handler is registered for the model and not for this page, so it would hold back saves in
  // later tests as well.
  behaviour.removeModelEventHandler("Visit", "Updating");
});

test("rows that can be changed keep their heading, except while they are those that were opened lately", () => {
  const page = EditListPage.create();
  page.initializeGrid(Object.assign(View.create().grid, { title: "Number" }) as never);
  const isKept = vi.spyOn(page, "getUseCache").mockReturnValue(true);
  vi.spyOn(page, "getDataCacheManager").mockReturnValue({} as never);
  // Together with the use of the cache this makes the heading "Recently viewed"; without the cache
  // the grid's own title is used.
  const isRecent = vi.spyOn(modelCache, "isRecentManager").mockReturnValue(true);
  const titles = [page.getGridTitle()];
  isKept.mockReturnValue(false);
  titles.push(page.getGridTitle());
  isRecent.mockRestore();
  expect(titles).toEqual(["Recently viewed", "Number"]);
});

describe("rows", () => {
  // Only the record and the event's `stop` matter to these tests.
  const tap = (page: Visits, record: BaseModel) =>
    page.onItemTap(null as never, 0, null as never, record, { stop: () => {} } as never);

  test("a tap opens the record's page, but that of the selected one only when the list is on top again", () => {
    const page = open();
    const [first, second] = [visit("1"), visit("2")];
    tap(page, first);
    // No page is configured for the model yet, so there is nothing to open and the mask isn't
    // shown either.
    expect([steps, opened]).toEqual([[], []]);
    Object.assign(applicationConfig.getModelConfig("Visit"), { Preview: "VisitPreview" });
    // A record created elsewhere is added to the rows and selected, which makes "2" the selected
    // one for the taps below.
    page.refreshDirtyData({ action: "create", record: second, useSourceRecord: true });
    expect([shown(page), page.view.selection]).toEqual([["2"], [second]]);
    tap(page, second);
    expect(opened).toEqual([]);
    tap(page, first);
    expect(opened).toMatchObject([{ pageSchemaName: "VisitPreview", recordId: "1", isStartRecord: true }]);
    // Told twice of the loading, the list takes its mask away once. A second "idle" could hide a
    // mask that someone else has shown since.
    for (const _ of [1, 2]) opened[0]?.onPageLoaded?.(true);
    expect(steps.splice(0)).toEqual(["busy", "idle"]);
    // A notification may open another page before this one's script is there; the way back leads to it.
    tap(page, first);
    // Giving up already takes the mask away, so the page's late loading must do nothing more.
    opened[1]?.onPageGivenUp?.();
    opened[1]?.onPageLoaded?.(true);
    expect(steps).toEqual(["busy", "idle"]);
  });

  // Without a master column, or with `Id`, the parent record itself is meant; with `Firm` it is
  // the firm which that record refers to.
  test.each([
    [undefined, true],
    ["Id", true],
    ["Firm", false],
  ])("of a detail refer to the record, or to that in its master column: %s", async (masterColumnName, isRecord) => {
    Object.assign(applicationConfig.getModelConfig("Visit"), { Edit: "VisitEdit" });
    const parentRecord = visit("9", { Firm: createByName<BaseModel>("Firm", { Id: "f", Title: "A firm" }) });
    const detailConfig = { parentRecord, parentColumnName: "Parent", masterColumnName };
    const page = open({ pagePosition: 1, detailConfig });
    page.onDefaultDataLoaded({ Name: "New" });
    const Parent = isRecord ? parentRecord : parentRecord.get("Firm");
    expect(opened[0]?.defaultRecordData).toEqual({ Name: "New", Parent });
    // The device has all of them only if the server doesn't know that one yet.
    vi.spyOn(page, "getDataCacheManager").mockReturnValue({} as never);
    // Not awaited, because it stays open until the question taken on the next line is answered.
    void page.decideOverCache();
    expect(conditions((await ask()).operation.filters)).toContainEqual(["RecordId", isRecord ? "9" : "f"]);
  });

  test("follow what other pages save and delete, where they show it", () => {
    const firm = (Title: string) => createByName<BaseModel>("Firm", { Id: "f", Title });
    const page = open();
    page.view.store.add([visit("1", { Firm: firm("Old") }), visit("2")]);
    const tell = (action: "create" | "update" | "destroy", record: BaseModel, modifiedColumns?: string[]) =>
      page.refreshDirtyData({ action, record, modifiedColumns, useSourceRecord: true });
    // The firm is no row of this list, but the first row refers to it and has to show its new
    // title.
    tell("update", firm("New"));
    // `Day` has a value in the record but isn't named as modified, so the row doesn't take it
    // over.
    tell("update", visit("2", { Name: "Another", Day: new Date() }), ["Name"]);
    // A new record of another model adds no row. It also has the id "f", and the title "New" shows
    // that it isn't taken for an update.
    tell("create", firm("f"));
    // No row has this id, so both rows stay.
    tell("destroy", visit("3"));
    const rows = page.view.store
      .getRange()
      .map(({ data }) => [data.Name, (data.Firm as BaseModel | undefined)?.get("Title"), data.Day]);
    expect(rows).toEqual([
      ["Visit 1", "New", undefined],
      ["Another", undefined, undefined],
    ]);
    tell("destroy", visit("1"));
    expect(shown(page)).toEqual(["2"]);
  });
});

// A missing connection and a 502 both mean that the server itself wasn't reached, so the list
// turns to what the device keeps. A 500 is an answer of the server, after which nothing else is
// read and the folder stays in the panel.
test.each([
  ["nobody answers", NoInternetConnectionException.create(), ["", "qvsql"]],
  ["a proxy answers in place of the server", ServerException.create({ response: { status: 502 } }), ["", "qvsql"]],
  ["the server refuses", ServerException.create({ response: { status: 500 } }), ["0,1, Mine"]],
])("a list reads what is kept, of no folder, only without the server: %s", async (_case, exception, expected) => {
  const page = open();
  page.folder = { id: "f1", name: "Mine", type: FolderType.Dynamic, parent: null };
  page.updateResultPanel();
  vi.spyOn(page, "getDataCacheManager").mockReturnValue({
    getIsCached: async () => true,
    getIsCachedWithFilters: async () => false,
    getReadQueryConfig: (config: unknown) => config,
    getReadQueryFilters: () => null,
  } as never);
  vi.spyOn(page, "getGridTitle").mockReturnValue(null);
  page.loadData();
  (await ask()).fail(exception);
  // A read that isn't made can't be polled for, so the page gets a turn of the event loop to make
  // it.
  await new Promise((done) => setTimeout(done));
  expect([page.view.panel, ...calls.map(({ proxy }) => proxy)]).toEqual(expected);
});

test("a section goes on showing all that the server has when a record of it is kept, and what is sent of that comes last", async () => {
  const page = open();
  // Read at each call, so the record can become a kept one between two loads.
  let isKept = false;
  vi.spyOn(Connection, "isOnline").mockReturnValue(true);
  vi.spyOn(page, "getDataCacheManager").mockReturnValue({
    getIsCached: async () => isKept,
    getIsCachedWithFilters: async () => true,
    getReadQueryConfig: (config: unknown) => config,
    getReadQueryFilters: () => null,
  } as never);
  vi.spyOn(page, "getGridTitle").mockReturnValue(null);
  const read = async (name: string) => {
    const { proxy, succeed } = await ask();
    succeed([visit("1", { Name: name })], 1);
    return proxy;
  };
  page.loadData();
  // Nothing is kept yet, so the first read goes to the server.
  const proxies = [await read("Old")];
  isKept = true;
  // Once is enough: only the next load finds changes still being sent.
  vi.spyOn(syncManager, "hasActiveSyncOperations").mockReturnValueOnce(true);
  page.loadData();
  proxies.push(await read("Old"));
  // No load is asked for here. The end of the sending alone makes the page read again, which
  // brings "New" in place of "Old".
  syncManager.fire("syncfinish", syncManager);
  proxies.push(await read("New"));
  expect(page.view.store.first()?.get("Name")).toBe("New");
  // With the store emptied the list is no longer bound to the source it was showing, and the next
  // load reads what the device keeps.
  page.getStore()?.clearData();
  page.loadData();
  expect([...proxies, await read("New")]).toEqual(["odata", "odata", "odata", "qvsql"]);
});
