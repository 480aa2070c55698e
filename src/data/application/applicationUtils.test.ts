/*
 * Tests applicationUtils and the feature questions without a server, a database or a phone. Two
 * fake singletons stand under the global names of the feature switches and the application
 * configuration, and they read the mutable objects state and config, which a test fills before it
 * asks. Data access ends in recorded proxy calls that a test answers by hand or through
 * answers.now. Since settings, user, platform and server version are shared globals, beforeEach
 * puts them back before each test.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { featureUtils } from "#core/application/featureUtils";
import { ODataSecurityException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { platform } from "#core/platform/platform";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { serverInfo } from "#core/user/serverInfo";
import { ApplicationMode } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { builtInModels, systemModels } from "#data/models/systemModels";
import { define } from "#toolkit/classes/define";
import { root } from "#toolkit/classes/registry";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { Store } from "#toolkit/records/store";
import { settled } from "../../../tests/clock";
import { installProxies, type ProxyCall } from "../../../tests/dataProxies";
import { applicationUtils } from "./applicationUtils";

/**
 * A call stays pending in calls until the test makes it succeed or fail, unless answers.now holds
 * a function, which then answers calls as they come. take empties the list, so that indexes and
 * expected sequences start afresh.
 */
const { calls, take, answers } = installProxies();
const { SysMobileSettings } = systemModels;
const { SysSettingsValue } = builtInModels;
const state = { switches: {} as Record<string, boolean>, asked: [] as string[], isLoaded: true };
define("Quovane.Features", {
  singleton: true,
  // The code is noted before the answer is worked out, so asked also shows questions that end in
  // false. While isLoaded is false the result is false, even for a default of true.
  getIsEnabled(code: string, defaultValue = false) {
    state.asked.push(code);
    return state.isLoaded && (state.switches[code] ?? defaultValue);
  },
  // Rejects, so code that waits for this state has to turn the failure into an answer itself.
  getFeatureState: async () => Promise.reject(new Error("no plugin")),
});
const config = { manifest: null as object | null, models: {} as Record<string, object> };
define("Quovane.ApplicationConfig", {
  singleton: true,
  construct() {
    // A getter instead of a plain value, because the singleton lives through all the tests while
    // config.manifest is swapped between them.
    Object.defineProperty(this, "manifest", { get: () => config.manifest });
  },
  getModelConfig: (name: string) => config.models[name] ?? {},
  isHybridModeDisabled: () => null,
  isModule: (name: string) => name === "Activity",
});

beforeEach(() => {
  take();
  answers.now = undefined;
  Object.assign(state, { switches: {}, asked: [], isLoaded: true });
  Object.assign(config, { manifest: null, models: {} });
  Object.assign(platform, { isWebKit: false });
  // With lastSyncDate null the application counts as not yet synchronized, so a setting is asked
  // of the server; a test that wants the local path sets a date.
  Object.assign(currentUserInfo, { userId: "u1", lastSyncDate: null, applicationRevision: null });
  root.SysSettings = {};
  serverInfo.initialize("Product (7.16.0)");
});
/**
 * Changes the current SysSettings object in place. It has to run inside a test, as beforeEach
 * replaces that object.
 */
const goOnline = () => Object.assign(root.SysSettings as object, { MobileApplicationMode: ApplicationMode.Online });

test("what the settings and the manifest say of the application", () => {
  expect([applicationUtils.isOnlineMode(), applicationUtils.useUTC(), applicationUtils.isAppEmpty()]).toEqual([
    false,
    true,
    true,
  ]);
  // Revision 0 is a real revision; it is null that marks an empty application.
  currentUserInfo.applicationRevision = 0;
  expect(applicationUtils.isAppEmpty()).toBe(false);
  goOnline();
  Object.assign(root.SysSettings as object, { "\u0421ollectMobileAppUsageStatistics": "true" });
  const SyncColumns = ["Name", { Name: "Logo", ImportBinaryData: true }];
  const imported = ["Contact", { Name: "Account", SyncColumns }, { Name: "DuplicatesHistory" }];
  const SyncOptions = { ModelDataImportConfig: imported };
  config.manifest = { ApplicationRequiredModels: ["Activity", "Contact"], SyncOptions };
  expect([applicationUtils.isOnlineMode(), applicationUtils.useUTC()]).toEqual([true, false]);
  expect(applicationUtils.isCollectingUsageStatisticsEnabled()).toBe(true);
  // Contact stands in both lists but comes out once, DuplicatesHistory is left out although it is
  // imported, and SysImage and SysAdminUnit are added at the end.
  expect(applicationUtils.getRequiredModels()).toEqual(["Activity", "Contact", "Account", "SysImage", "SysAdminUnit"]);
  const { Contact, Account, DuplicatesHistory } = builtInModels;
  // Six pairs go in and four remain. Contact and DuplicatesHistory name no columns, so any column
  // passes; SysMobileSettings is not imported at all. Account does name its columns: Logo is
  // listed, CreatedOn passes without being listed, and "Any" is dropped.
  const synchronized = [
    ...[Contact, Account, DuplicatesHistory, SysMobileSettings].map((model) => [model, "Any"] as const),
    ...["Logo", "CreatedOn"].map((column) => [Account, column] as const),
  ].filter(([model, column]) => applicationUtils.getIsColumnSynchronized(model, column));
  expect(synchronized.map(([model, column]) => `${model.getName()}.${column}`)).toEqual([
    ...["Contact.Any", "DuplicatesHistory.Any", "Account.Logo", "Account.CreatedOn"],
  ]);
});

// A filled list outweighs the model: the second row expects false although SearchOnlyData is true,
// and its entry " Activity" begins with a space. With an empty list the model's SearchOnlyData
// decides, and where that is absent, whether the name is a module, which here holds for Activity
// but not for Contact.
test.each([
  ["Account", "Contact;Account", {}, true],
  ["Activity", "Contact; Activity", { SearchOnlyData: true }, false],
  ["Activity", "", { SearchOnlyData: false }, false],
  ["Activity", "", {}, true],
  ["Contact", "", {}, false],
])("with the list %2$j the section %1$s shows data only after a search: %4$s", (name, listed, model, expected) => {
  goOnline();
  Object.assign(root.SysSettings as object, { MobileSectionsWithSearchOnly: listed });
  state.switches = { UseMobileSearchOnlyInSections: true };
  config.models[name] = model;
  expect(applicationUtils.isSectionWithSearchOnlyOption(name)).toBe(expected);
});

test("the local settings are taken over all at once, or not at all", async () => {
  root.SysSettings = { Old: "1" };
  const ended: unknown[] = [];
  const load = { success: () => ended.push("done"), failure: (error: unknown) => ended.push(error) };
  applicationUtils.initializeSystemData(load);
  // The first load is still pending, as answers.now is undefined. After the failure the old
  // settings must stand untouched.
  calls[0]?.fail("lost");
  await settled();
  expect([root.SysSettings, ended]).toEqual([{ Old: "1" }, ["lost"]]);
  config.manifest = { SyncOptions: { SysLookupsImportConfig: ["Type"] } };
  applicationUtils.initializeSystemData(load);
  const stores = KeyedCollection.create() as KeyedCollection<Store>;
  // The code "a" occurs twice, with the values "0" and "2". The later row wins, hence a: "2" in
  // the expected settings.
  const data = ["a", "b", "a"].map((Code, index) => ({ Code, Value: String(index) }));
  stores.add("SysMobileSettings", Store.create({ model: SysMobileSettings, data }));
  // The result travels on the operation's config, keyed by model name, and has to be there before
  // the call succeeds.
  Object.assign(calls[1]?.operation.config ?? {}, { multipleModelsResult: stores });
  calls[1]?.succeed();
  await settled();
  // Old is gone, because the settings are replaced and not merged. "done" appears once, although
  // two loads run one after the other.
  expect([root.SysSettings, root.SysLookup, ended]).toEqual([{ a: "2", b: "1" }, ["Type"], ["lost", "done"]]);
});

/**
 * Builds a row as the server returns it, with the setting and its owner as nested records.
 * BooleanValue is put straight into data, so null and false arrive exactly as given.
 */
const valueOfUnit = (Id: string, SysAdminUnitTypeValue: number, BooleanValue: boolean | null) => {
  const record = SysSettingsValue.create() as BaseModel;
  record.data.BooleanValue = BooleanValue;
  record.set("SysSettings", builtInModels.SysSettings.create({ Id: "s1" }));
  record.set("SysAdminUnit", systemModels.SysAdminUnit.create({ Id, SysAdminUnitTypeValue }));
  return record;
};

test("before the first synchronization the server's value is asked for and kept", async () => {
  const found: unknown[] = [];
  const ask = { code: "Flag", valueColumnName: "BooleanValue", success: (value: unknown) => found.push(value) };
  // The shared value false comes before the user's own true, which must still win. "U1" matches
  // the user "u1" because identifiers are compared without regard to case.
  const rows = [valueOfUnit("u2", 4, false), valueOfUnit("all", 0, false), valueOfUnit("U1", 4, true)];
  const local = SysMobileSettings.create({ Code: "Flag", Value: "true" }) as BaseModel;
  const answer = (records: BaseModel[]) => (call: ProxyCall) =>
    call.succeed(call.proxy === "odata" ? rows : call.action === "read" ? records : []);
  answers.now = answer([]);
  applicationUtils.getSysSettingsValue(ask);
  await settled();
  // The local table is read before it is written; as it has no row for the code, a new one is
  // created.
  expect(calls.map(({ proxy, action }) => `${proxy} ${action}`)).toEqual(["odata read", "qvsql read", "qvsql create"]);
  // The proxy has emptied its list of records when it answers.
  answers.now = answer([local]);
  // This time the local row holds "true", which converts to the server's true, so two reads follow
  // and no write.
  take();
  applicationUtils.getSysSettingsValue(ask);
  await settled();
  expect([found, calls.map(({ action }) => action)]).toEqual([
    [true, true],
    ["read", "read"],
  ]);

  vi.spyOn(logger, "error").mockImplementation(() => {});
  // A user who may not read the table gets a success with no value, which is the undefined in the
  // list below.
  answers.now = (call) => call.fail(ODataSecurityException.create({ message: "no" }));
  applicationUtils.getSysSettingsValue(ask);
  await settled();
  // With a synchronization date the answer comes from the settings in memory, at once and without
  // a proxy call; that is why nothing is awaited before the check.
  Object.assign(currentUserInfo, { lastSyncDate: new Date(0) });
  Object.assign(root.SysSettings as object, { Flag: "true" });
  applicationUtils.getSysSettingsValue(ask);
  expect(found).toEqual([true, true, undefined, true]);
  // No row belongs to u1. The row of u2 is skipped as another user's, and the first shared row
  // gives false; the later true is not considered.
  const shared = [valueOfUnit("u2", 4, true), valueOfUnit("role", 0, false), valueOfUnit("all", 1, true)];
  // A null in the first shared row counts as its value and is not passed over for the next row, so
  // the result is null.
  const unset = [valueOfUnit("role", 0, null), ...shared];
  const values = [shared, unset].map((rows) => applicationUtils.findValueForCurrentUser(rows, "BooleanValue").value);
  expect(values).toEqual([false, null]);
});

const all = {
  UseMobileHybridMode: true,
  UseMobileDataService: true,
  UseDataServiceImport: true,
  UseMobileDataServiceChangeOperations: true,
  UseMobileRecents: true,
  UseMobileNativeSyncMetadata: true,
};
// The pairs of versions mark the lower bounds: 7.13.4 is enough for useRecents and 7.13.3 is not,
// 7.14.3 is enough for useNativeSynchronization and 7.14.2 is not. Rows with empty switches show
// questions whose default is true.
test.each([
  ["isHybridMode", all, "7.16.0", true],
  ["isHybridMode", { ...all, UseDataServiceImport: false }, "7.16.0", false],
  ["useRecents", all, "7.13.4", true],
  ["useRecents", all, "7.13.3", false],
  ["useDataServiceChangeOperations", all, "7.0.0", true],
  ["useNativeSynchronization", {}, "7.14.3", true],
  ["useNativeSynchronization", {}, "7.14.2", false],
  ["useNativeMetadataSync", all, "7.16.0", true],
  ["useNativeMetadataSync", all, "7.15.3", false],
  ["useNativeLogout", {}, "7.0.0", true],
] as const)("%s with the switches %j on a server %s: %s", (question, switches, version, expected) => {
  goOnline();
  state.switches = switches;
  serverInfo.initialize(`Product (${version})`);
  expect(featureUtils[question]()).toBe(expected);
  // Until the switches are loaded the answer is false, even where the default was true a moment
  // before.
  state.isLoaded = false;
  expect(featureUtils[question]()).toBe(false);
});

test("the first condition that fails ends a question", async () => {
  Object.assign(platform, { isWebKit: true });
  expect(featureUtils.useNativeSynchronization()).toBe(false);
  expect(await featureUtils.loadUseNativeFullSynchronization()).toBe(false);
  // On WebKit the platform alone settles the matter, so no switch may have been asked for.
  expect(state.asked).toEqual([]);
  Object.assign(platform, { isWebKit: false });
  expect(await featureUtils.loadUseNativeFullSynchronization()).toBe(false);
  state.switches = all;
  // The switches are on, but goOnline was not called, and without online mode there is no hybrid
  // mode.
  expect(applicationUtils.isHybridMode()).toBe(false);
});
