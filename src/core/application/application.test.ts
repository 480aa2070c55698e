/*
 * Checks which pages are opened with which configuration, when a new revision waits, and what the
 * manifest decides. Small objects are entered in the registry under the names by which the
 * application is found, and `mainPage` records the calls that reach it. The tests share these
 * objects and change some of them: `application.current` is put back, but the manifest set in the
 * last test stays, so a test that needs it to be null has to run earlier.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { Exception } from "#core/failures/exception";
import { logger } from "#core/log/logger";
import { startup } from "#core/startup/startup";
import { enter } from "#toolkit/classes/registry";
import { findParentModelByModelName, getFilterFuncTypeBySearchValue } from "./manifestChoices";
import { isNewRevisionAvailable } from "./newRevision";
import * as pages from "./pageOpening";

/**
 * The copy refers back to its source, so a test can tell a cloned filter from the original.
 */
const parentFilter = { clone: () => ({ copyOf: parentFilter }) };
const accounts = { name: "Accounts", model: "Account", parentFilter };
const configuration = {
  manifest: null as object | null,
  // Takes a name or a model's class; a model other than "Account" gets an empty object, hence a
  // page without a name.
  getModelConfig: (model: string | { getName(): string }) =>
    (typeof model === "string" ? model : model.getName()) === "Account"
      ? { Grid: "AccountList", Preview: "AccountCard", Edit: "AccountForm" }
      : {},
  getDetailConfigByModel: (module: string, model: string) =>
    module === "Account" && model === "Account" ? accounts : undefined,
};
enter(configuration, ["Quovane.ApplicationConfig"]);

const mainPage = {
  openPage: vi.fn(),
  selectMenuItem: vi.fn(),
  getViewMode: () => "DualPage",
  getView: () => undefined,
};
const application = {
  current: { getController: (name: string) => (name === "MainPage" ? mainPage : undefined) } as object | null,
};
enter(application, ["Quovane.app.Application"]);
beforeEach(() => {
  // Clears the recorded calls, so that `opened` can't return a page from an earlier test.
  vi.clearAllMocks();
});

const Account = { getName: () => "Account" };
const opened = () => mainPage.openPage.mock.lastCall?.[0];

// The list case gives a page name and position 2 of its own, and both are overridden by
// "AccountList" and 1. `toEqual` treats an undefined property like an absent one, so the case of
// the unknown model doesn't tell the two apart.
test.each<[string, () => void, object]>([
  [
    "a preview",
    () => pages.openPreviewPage("Account", { recordId: "a" }),
    { pageSchemaName: "AccountCard", type: "Preview", recordId: "a" },
  ],
  [
    "an edit page by the model's class",
    () => pages.openEditPage(Account, {}),
    { pageSchemaName: "AccountForm", type: "Edit" },
  ],
  [
    "a list, always in the first place",
    () => pages.openGridPage("Account", { pageSchemaName: "Own", pagePosition: 2 }),
    { pageSchemaName: "AccountList", type: "Grid", pagePosition: 1 },
  ],
  [
    "nothing by name for a model that isn't configured",
    () => pages.openEditPage("Other", {}),
    { pageSchemaName: undefined, type: "Edit" },
  ],
  ["a page by its own name", () => pages.openCachedPage("Log"), { pageSchemaName: "Log" }],
])("%s is opened", (_, open, expected) => {
  open();
  expect(opened()).toEqual(expected);
});

test("each list of related records has a configuration of its own", () => {
  // The two records are equal in content but are different objects; `toBe` further down therefore
  // proves that the first detail still holds its own record, which `toEqual` couldn't.
  const [parentRecord, child] = [{ modelName: "Account" }, { modelName: "Account" }];
  pages.openStandardDetail({ detailModelName: "Account", parentRecord });
  const first = opened();
  // This time the configuration is handed over directly instead of being looked up by the model's
  // name.
  pages.openStandardDetail({ detailConfig: accounts, parentRecord: child });
  expect([first.pageSchemaName, first.detailConfig.parentRecord, opened().detailConfig.parentRecord]).toEqual([
    "AccountList",
    parentRecord,
    child,
  ]);
  expect(first.detailConfig.parentRecord).toBe(parentRecord);
  expect(first.detailConfig.parentFilter).toEqual({ copyOf: parentFilter });
  // The shared configuration must not have gained a `parentRecord`, or one list's record would
  // show up in the next.
  expect(accounts).toEqual({ name: "Accounts", model: "Account", parentFilter });
});

test("the settings are an entry of the main menu, where there is one", () => {
  startup.redirectToSettingsPage();
  expect(mainPage.selectMenuItem).toHaveBeenCalledExactlyOnceWith("settings", false, false);
  const { current } = application;
  // Without a running application the settings call has to pass quietly, while opening a page
  // throws an error that names the main page.
  application.current = null;
  startup.redirectToSettingsPage();
  expect(() => pages.openCachedPage("Log")).toThrow("main page");
  application.current = current;
});

// A revision waits when it is higher than the current one: 3 against 2, but not 2 against 2.
// Without a current revision 1 counts as new; without a new one the answer is false.
test.each<[unknown, unknown, boolean]>([
  [3, 2, true],
  [2, 2, false],
  [0, 0, false],
  [null, 2, false],
  [1, null, true],
])("with the revisions %s and %s a new one waits: %s", (NewApplicationRevision, ApplicationRevision, expected) => {
  const row = new Map(Object.entries({ NewApplicationRevision, ApplicationRevision }));
  // `load` answers at once, so the callback has already run when the expectation is checked.
  enter({ load: ({ success }: any) => success(row) }, ["Quovane.MobileSettingsManager"]);
  const callback = vi.fn();
  isNewRevisionAvailable({ callback });
  expect(callback).toHaveBeenCalledExactlyOnceWith(expected);
});

test("no new revision waits where the settings can't be read, or aren't there", () => {
  const warn = vi.spyOn(logger, "warn").mockReturnValue(undefined);
  const callback = vi.fn();
  enter({ load: ({ failure }: any) => failure(Exception.create({ message: "locked" })) }, [
    "Quovane.MobileSettingsManager",
  ]);
  isNewRevisionAvailable({ callback });
  enter({ load: ({ success }: any) => success(null) }, ["Quovane.MobileSettingsManager"]);
  isNewRevisionAvailable({ callback });
  expect(callback.mock.calls).toEqual([[false], [false]]);
  // Of the two cases the failed load alone is logged, with its message; settings that are absent
  // give false without a warning.
  expect(warn).toHaveBeenCalledExactlyOnceWith(expect.stringContaining("locked"));
  warn.mockRestore();
});

test("the manifest says how searches compare, and whose rights a record shares", () => {
  // Covers a text with "%", one without, and a number. The first gives "substringof" with or
  // without a manifest; the other two follow the preferred comparison, or "startswith" while there
  // is no manifest.
  const searches = () => ["a%", "a", 5].map(getFilterFuncTypeBySearchValue);
  expect([searches(), findParentModelByModelName("Note")]).toEqual([["substringof", "startswith", "startswith"], null]);
  // Entries may be bare names or objects. "Note" stands here as both, and the bare name in front
  // must not hide the object that names the parent.
  const ModelDataImportConfig = ["Note", { Name: "Note", SyncByParentObjectWithRights: "Account" }, { Name: "File" }];
  configuration.manifest = {
    PreferedFilterFuncType: "Quovane.FilterFunctions.EndsWith",
    SyncOptions: { ModelDataImportConfig },
  };
  expect(searches()).toEqual(["substringof", "endswith", "endswith"]);
  // "File" is listed without a parent and "Other" isn't listed; both give null.
  expect(["Note", "File", "Other"].map(findParentModelByModelName)).toEqual(["Account", null, null]);
});
