/*
 * Runs AppSyncModule.synchronize from its first step to its last, with the steps replaced by spies
 * that note their name and go on. `done` then shows which steps ran and in what order, `heard`
 * what reached the caller and the error log. Tests that look into a single step, such as the
 * import or the merge, restore that one and stub the module beneath it. Both lists and the
 * settings on shared objects are set anew before each test, so a test changes only what differs
 * from an ordinary run by scripts.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "../../belowScreen";
import { featureUtils } from "#core/application/featureUtils";
import { Exception, SyncExceptionTypes } from "#core/failures/exceptions";
import { asyncOperationsQueueManager } from "#core/operations/asyncOperation";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { ApplicationMode, AuthenticationType, SyncSteps } from "#core/vocabulary/enums";
import { loginManager } from "#remote/signIn/loginManager";
import { applicationConfig } from "#structure/applicationConfig";
import { features } from "#structure/features";
import { root } from "#toolkit/classes/registry";
import { useTexts } from "../../../tests/texts";
import { ErrorLogManager } from "../errorLog/errorLogManager";
import { type DataImportConfig, DataImportSyncModule } from "../import/dataImport";
import { DataMergeSyncModule } from "../import/dataMerge";
import { NativeSynchronization } from "../nativeRun/nativeSynchronization";
import { Handler } from "../runs/handler";
import type { SyncConfig } from "../runs/syncRun";
import { AppSyncModule } from "./appSyncModule";
import type { SyncOptions } from "./fullRun";

const { Structure, ExportData, ImportData, MergeData, ImportInitialData } = SyncSteps;
const signIn = ["getSystemInfo", "logout", "login"] as const;
const structure = ["syncFeatures", "syncStructure"] as const;
const load = ["loadAppStructure", "syncSystemData", "loadSyncExtensions", "loadCustomSchemas"] as const;
const exchange = [
  "loadDuplicatesHistory",
  "syncExportData",
  "syncImportData",
  "syncMergeData",
  "eraseDuplicates",
] as const;
/**
 * Steps that belong to some runs only. In the table below, loadAppConfig comes where the structure
 * isn't synchronized, loadHybridModeModels takes the place of the import in hybrid mode, and the
 * date is written where records are exchanged.
 */
const others = ["loadAppConfig", "loadHybridModeModels", "updateLastSyncDate"] as const;

let done: string[];
const heard: unknown[][] = [];
beforeEach(() => {
  useTexts();
  [done, heard.length] = [[], 0];
  // This way of signing in makes logout and login part of the run; with Federated both fall away.
  loginManager.AuthType = AuthenticationType.Internal;
  // A former sync date keeps a run from counting as the first, which would leave out the merge and
  // the steps about duplicates.
  Object.assign(currentUserInfo, { lastSyncDate: new Date(), applicationRevision: 0 });
  root.SysSettings = {};
  features.clear();
  vi.spyOn(featureUtils, "loadUseNativeFullSynchronization").mockResolvedValue(false);
  vi.spyOn(featureUtils, "isHybridMode").mockReturnValue(false);
  // Writing to the log is noted and answered at once, so that a run waiting for it can end.
  vi.spyOn(ErrorLogManager, "writeErrorLog").mockImplementation(({ exception, success }) => {
    heard.push(["log", exception]);
    success?.();
  });
  // The module keeps its steps as writable properties, so a spy can stand in for each by name. It
  // has to call `next`: a step that doesn't holds up the run, which the test of a second run makes
  // use of.
  for (const name of [...signIn, ...structure, ...load, ...exchange, ...others]) {
    vi.spyOn(AppSyncModule, name).mockImplementation((next) => {
      done.push(name);
      next();
    });
  }
});
afterEach(() => vi.restoreAllMocks());

const hear = (name: string) => (result?: unknown) => void heard.push([name, result]);
/**
 * Starts a run and waits until one of its ends is heard; entries of the error log don't count as
 * an end. `more` is spread last and so can replace the callbacks.
 */
function synchronize(syncOptions: SyncOptions = {}, more: SyncConfig = {}): Promise<unknown> {
  const ends = { failure: hear("failure"), success: hear("success"), stopSync: hear("stop") };
  // Taken before the start, so that an end left by an earlier run in the same test isn't mistaken
  // for this one's.
  const { length } = heard;
  AppSyncModule.synchronize({ syncOptions, ...ends, ...more });
  return expect.poll(() => heard.slice(length).some(([name]) => name !== "log")).toBe(true);
}

const first = () => {
  currentUserInfo.lastSyncDate = null;
};
const online = () => {
  root.SysSettings = { MobileApplicationMode: ApplicationMode.Online };
};
const hybrid = () => {
  vi.spyOn(featureUtils, "isHybridMode").mockReturnValue(true);
};
const withoutSignIn = () => {
  loginManager.AuthType = AuthenticationType.Federated;
};
/**
 * An export leaves out the import alone: the merge and both steps about duplicates still run.
 */
const exported = exchange.filter((name) => name !== "syncImportData");

// A row gives its name, a change to the defaults, the options and the steps expected. Without
// `syncSteps` everything is asked for: 3 + 2 + 4 + 5 steps and the date make 15. An empty list
// still signs in and loads the application, 3 + 1 + 4 = 8 steps, but writes no date.
test.each<[string, (() => void) | null, SyncOptions, readonly string[]]>([
  ["all steps", null, {}, [...signIn, ...structure, ...load, ...exchange, "updateLastSyncDate"]],
  [
    "the first run",
    first,
    {},
    [...signIn, ...structure, ...load, "syncExportData", "syncImportData", "updateLastSyncDate"],
  ],
  ["the structure alone", null, { syncSteps: [Structure] }, [...signIn, ...structure, ...load]],
  [
    "the records alone",
    null,
    { syncSteps: [ExportData, ImportData, MergeData] },
    [...signIn, "loadAppConfig", ...load, ...exchange, "updateLastSyncDate"],
  ],
  ["nothing", null, { syncSteps: [] }, [...signIn, "loadAppConfig", ...load]],
  [
    "a page that does without additions",
    null,
    { syncSteps: [], withoutCustomSchemas: true },
    [...signIn, "loadAppConfig", ...load.slice(0, -1)],
  ],
  ["an export", null, { exportOnly: true }, [...signIn, ...structure, ...load, ...exported, "updateLastSyncDate"]],
  ["a run online", online, {}, [...signIn, ...structure, ...load, "syncExportData", "updateLastSyncDate"]],
  [
    "a run in hybrid mode",
    hybrid,
    { syncSteps: [Structure, ExportData, ImportInitialData] },
    [...signIn, ...structure, ...load, "syncExportData", "loadHybridModeModels", "updateLastSyncDate"],
  ],
  ["a sign-in page of the server's", withoutSignIn, { syncSteps: [] }, ["getSystemInfo", "loadAppConfig", ...load]],
])("what belongs to %s", async (_, prepare, options, expected) => {
  prepare?.();
  await synchronize(options);
  // The comparison covers the order of the steps as well as their presence.
  expect(done).toEqual(expected);
  expect(heard).toEqual([["success", false]]);
});

test("a handler that the configuration sets during a run knows its options", async () => {
  const handler = Handler.create();
  // The handler arrives in the middle of the run, when the options have long been given, so
  // setting it must also hand them over.
  vi.spyOn(AppSyncModule, "loadSyncExtensions").mockImplementation((next) => {
    AppSyncModule.setHandler(handler);
    next();
  });
  const options = { syncSteps: [Structure] };
  await synchronize(options);
  expect([AppSyncModule.getHandler(), handler.syncOptions]).toEqual([handler, options]);
});

test("what a script puts in the place of the run's own operations is called", async () => {
  const names = [
    ...(["callPrepareSynchronizationStep", "callSynchronizationStepCompleted"] as const),
    ...(["handleException", "callFailure", "callStopSync"] as const),
  ];
  const called: unknown[][] = [];
  for (const name of names) {
    // Taken and bound before the spy replaces the name; looked up later, it would be the spy
    // calling itself without end.
    const own = AppSyncModule[name].bind(AppSyncModule) as (given?: unknown) => void;
    vi.spyOn(AppSyncModule, name).mockImplementation((given?: unknown) => {
      called.push([name, given]);
      own(given);
    });
  }
  // Only the merge runs for real. The other steps stay stubs that report nothing, so whatever
  // lands in `called` stems from the merge or from the end of the run.
  vi.mocked(AppSyncModule.syncMergeData).mockRestore();
  vi.spyOn(AppSyncModule, "getModelsToMerge").mockReturnValue(["Contact"]);
  const merge = vi.spyOn(DataMergeSyncModule, "synchronize");
  const exception = Exception.create();
  for (const end of ["success", "stopSync", "failure"] as const) {
    merge.mockImplementation((config) => config[end]?.(exception));
    await synchronize();
  }
  const begun = ["callPrepareSynchronizationStep", MergeData];
  // Only a success completes the step. A failure passes through handleException with the bare
  // exception first, and callFailure then gets the very thing that the caller hears, the last
  // entry in `heard`.
  expect(called).toEqual([
    ...[begun, ["callSynchronizationStepCompleted", MergeData]],
    ...[begun, ["callStopSync", undefined]],
    ...[begun, ["handleException", exception], ["callFailure", heard.at(-1)?.[1]]],
  ]);
});

test("a second run is refused at once, and the first one goes on", async () => {
  let goOn = () => {};
  vi.spyOn(AppSyncModule, "loadAppStructure").mockImplementation((next) => {
    goOn = next;
  });
  const ended = synchronize();
  // Three steps of the sign-in and two of the structure make five. The sixth, loadAppStructure, is
  // the one held up here and doesn't note itself.
  await expect.poll(() => done.length).toBe(5);
  expect(asyncOperationsQueueManager.isDisabled()).toBe(true);
  AppSyncModule.synchronize({ failure: hear("refused") });
  // Checked without waiting: the refusal has to come before synchronize returns, and nothing goes
  // to the error log.
  expect(heard).toEqual([["refused", expect.objectContaining({ type: SyncExceptionTypes.Running })]]);
  // The refusal must go from the list, or `ended` would take it for the end of the first run.
  heard.length = 0;
  goOn();
  await ended;
  expect(heard).toEqual([["success", false]]);
  expect(asyncOperationsQueueManager.isDisabled()).toBe(false);
});

test("parts that the configuration adds run side by side; the caller hears of one failure, the error log of all", async () => {
  const parts: SyncConfig[] = [];
  // A part merely keeps its configuration and doesn't answer. That both turn up in `parts`
  // therefore proves that the second doesn't wait for the first.
  const part = { synchronize: (config: SyncConfig) => void parts.push(config) };
  for (const name of ["a", "b"]) AppSyncModule.addSyncModule(name, part);
  const ended = synchronize({ syncSteps: [] });
  await expect.poll(() => parts.length).toBe(2);
  const [one, two] = [Exception.create({ message: "one" }), { status: 7 }];
  parts[0]?.failure?.call(parts[0].scope, one);
  // Not an Exception at all: the run has to wrap it, which yields the UnknownException with the
  // object as JSON in its message.
  parts[1]?.failure?.call(parts[1].scope, two as unknown as Exception);
  await ended;
  await expect.poll(() => heard.length).toBe(3);
  // Added parts aren't mocks, so restoreAllMocks would leave them to the next tests. They go
  // before the assertion, which may throw.
  for (const name of ["a", "b"]) AppSyncModule.removeSyncModule(name);
  expect(heard.map(([name, exception]) => [name, (exception as Exception).innerException?.getMessage()])).toEqual([
    ["log", "one"],
    ["log", 'UnknownException: {"status":7}'],
    ["failure", "one"],
  ]);
});

test("the native side does it all where the server wants that, and tells how it ended", async () => {
  vi.spyOn(featureUtils, "loadUseNativeFullSynchronization").mockResolvedValue(true);
  currentUserInfo.applicationRevision = null;
  // The answer about conflicts is what success passes on, hence the true below.
  vi.spyOn(ErrorLogManager, "hasConflicts").mockResolvedValue(true);
  const syncApp = vi.spyOn(NativeSynchronization, "syncApp");
  syncApp.mockImplementation(({ success }) => success?.());
  await synchronize();
  syncApp.mockImplementation(({ stop }) => stop?.());
  await synchronize();
  const exception = Exception.create();
  syncApp.mockImplementation(({ failure }) => failure?.(exception));
  await synchronize();
  expect(heard).toEqual([
    ["success", true],
    ["stop", undefined],
    ["failure", exception],
  ]);
  // Not even the sign-in steps run when the native side takes over.
  expect(done).toEqual([]);
});

// The caller's options go before the configuration, and that before the defaults of 100 and 5. In
// the first row 50 beats 200, the pages fall back to 5 as nobody names them, and the caller's null
// counts as an answer, so the limit of 9 doesn't apply.
test.each<[string, SyncOptions, object | null, object]>([
  [
    "the caller",
    { importPageSize: 50, modelDataImportLimit: null },
    { ImportPageSize: 200, ModelDataImportLimit: 9 },
    [50, 5, null],
  ],
  ["the configuration", {}, { ImportPageSize: 200, PagesInImportTransaction: 2, ModelDataImportLimit: 9 }, [200, 2, 9]],
  ["nobody", {}, null, [100, 5, undefined]],
])("how much is imported at once says %s", async (_, options, SyncOptions, expected) => {
  const imported = vi.spyOn(DataImportSyncModule, "synchronize").mockImplementation(({ success }) => success?.({}));
  // The real steps are needed here, since they work out the configuration that the stubbed import
  // receives.
  vi.mocked(AppSyncModule.syncImportData).mockRestore();
  vi.mocked(AppSyncModule.loadHybridModeModels).mockRestore();
  const items = [{ Name: "Contact", RequiredDataFilter: { filterType: 1 } }, "Account"];
  applicationConfig.load([{ SyncOptions: { ...SyncOptions, ModelDataImportConfig: items } }]);
  const configOf = () => imported.mock.lastCall?.[0] as DataImportConfig;
  await synchronize({ syncSteps: [ImportData], ...options });
  const { pageSize, pagesPerLoad, modelDataImportLimit, modelNames } = configOf();
  expect([[pageSize, pagesPerLoad, modelDataImportLimit], modelNames]).toEqual([expected, undefined]);

  // In hybrid mode the initial import names its models, those in SysLookup. Of these only Contact
  // has a filter in the configuration; Account is configured but not looked up, so it appears in
  // neither list.
  hybrid();
  root.SysLookup = ["AccountType", "Contact"];
  await synchronize({ syncSteps: [ImportInitialData], ...options });
  const { specifiedFilters } = configOf();
  expect([configOf().modelNames, Object.keys(specifiedFilters ?? {})]).toEqual([
    ["AccountType", "Contact"],
    ["Contact"],
  ]);
});

test("configuration may choose what is merged, and how much is imported at once", async () => {
  const imported = vi.spyOn(DataImportSyncModule, "synchronize").mockImplementation(({ success }) => success?.({}));
  const merged = vi.spyOn(DataMergeSyncModule, "synchronize").mockImplementation(({ success }) => success?.({}));
  vi.mocked(AppSyncModule.syncImportData).mockRestore();
  vi.mocked(AppSyncModule.syncMergeData).mockRestore();
  vi.spyOn(AppSyncModule, "getModelsToMerge").mockReturnValue(["Activity"]);
  // Spied as a getter, so the 500 is given whenever the property is read. The configuration loaded
  // next names no page size that could go before it.
  vi.spyOn(AppSyncModule.defaultSyncOptions, "importPageSize", "get").mockReturnValue(500);
  applicationConfig.load([{}]);
  await synchronize({ syncSteps: [ImportData, MergeData] });
  expect(imported.mock.lastCall?.[0]).toMatchObject({ pageSize: 500 });
  expect(merged.mock.lastCall?.[0]).toMatchObject({ modelNames: ["Activity"] });
});
