/*
 * Runs the real syncStructure and syncFeatures steps on a run built by hand, while the download,
 * the reader, the native side and the files are stubs. The stubs write what they are asked into
 * `done`, so a test can compare the path a step has chosen as a list of strings. The answers of
 * the native side come from `native`, which is read at the time of the call, so a test may change
 * it after the stubs are in place.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "../../belowScreen";
import { featureUtils } from "#core/application/featureUtils";
import { Exception, ODataItemNotFoundException } from "#core/failures/exceptions";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { dataUtils } from "#data/utilities/dataUtils";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { File } from "#device/files/file";
import { AppDirectoryStructure } from "#structure/appDirectoryStructure";
import { features } from "#structure/features";
import { appStructureLoader } from "#structure/revision/structureReader";
import { appStructureSyncModule } from "#structure/revision/structureSync";
import { promised } from "#toolkit/answer";
import { root } from "#toolkit/classes/registry";
import { NativeSynchronization } from "../nativeRun/nativeSynchronization";
import { RunTypes, type SyncConfig, SyncRun } from "../runs/syncRun";
import { AppSyncModule } from "./appSyncModule";
import { FullRun } from "./fullRun";

/** What the steps have others do. */
let done: string[];
/** Whether the native side has made the revision in use, and what it answers. */
const native = { isItsRevision: true, hasChanges: false };

beforeEach(() => {
  done = [];
  Object.assign(native, { isItsRevision: true, hasChanges: false });
  Object.assign(currentUserInfo, { applicationRevision: 3, newApplicationRevision: null });
  root.SysSettings = {};
  vi.spyOn(AppDirectoryStructure, "isChecksumInfoFileExist").mockImplementation(({ success }) =>
    success?.(native.isItsRevision),
  );
  // The empty result has no `isFirstSync`, so the step doesn't go on to remember the user.
  vi.spyOn(appStructureSyncModule, "synchronize").mockImplementation(({ synchronizationEnd }) => {
    done.push("download");
    synchronizationEnd?.({} as never);
  });
  // Without a revision the one in use is read, noted as plain "read"; a given one is noted with
  // its number and whether it was forced. Each call answers a new object, as the step may write to
  // it.
  vi.spyOn(appStructureLoader, "load").mockImplementation(({ revision, force, success }) => {
    done.push(revision === null ? "read" : `read ${revision}, ${force}`);
    success?.({} as never);
  });
  vi.spyOn(NativeSynchronization, "syncMetadata").mockImplementation(async (isWhole) => {
    done.push(`native ${isWhole}`);
    return native.hasChanges;
  });
  // The new revision is 5 and every other column 4, so reading 5 shows that the new one goes
  // before the one in use.
  const row = { get: (name: string) => (name === "NewApplicationRevision" ? 5 : 4) };
  vi.spyOn(mobileSettingsManager, "load").mockImplementation(({ success }) => success?.(row as never));
  vi.spyOn(File, "readToEnd").mockImplementation(({ success }) => {
    const Models = [{ Key: "Contact" }, { Key: "Account" }];
    success?.(JSON.stringify({ SourceCodes: [{ Key: "Page" }], Models }) as never);
  });
  vi.spyOn(File, "create").mockResolvedValue({ write: ({ text }: { text: string }) => done.push(text) } as never);
});
afterEach(() => vi.restoreAllMocks());

async function doStep(name: "syncStructure" | "syncFeatures", config: SyncConfig = {}): Promise<FullRun> {
  const run = new SyncRun(config, AppSyncModule);
  const sync = new FullRun(run, null, AppSyncModule);
  // A published step takes its run from `latestSync` on the module, not from an argument, so this
  // has to come before the call.
  Object.assign(AppSyncModule, { latestRun: run, latestSync: sync });
  // A step that fails calls `cancelled` instead of `next`; without it the promise would stay open.
  await promised<void>(({ success, cancelled }) => AppSyncModule[name](success, cancelled));
  return sync;
}

const useNative = () => vi.spyOn(featureUtils, "useNativeMetadataSync").mockReturnValue(true);
const madeByScripts = () => Object.assign(native, { isItsRevision: false });
const once = () => {
  root.SysSettings = { SyncAppStructureOnce: "true" };
};
/**
 * Compared as text, so the order of the keys counts. The source codes in the file that is read
 * don't carry over: only the models are listed.
 */
const described = '{"sys":["appmanifest"],"sourcecode":[],"models":["Contact","Account"],"attachedMetadata":{}}';

// The changes in a row are made to a revision 3 that the native side has made. Where scripts made
// it instead, the native path downloads first and then passes false, as the structure is already
// up to date; otherwise it passes true.
test.each<[string, (() => void)[], string[]]>([
  ["is downloaded", [madeByScripts], ["download"]],
  ["is downloaded after one of the native side's, which has to be described first", [], [described, "download"]],
  ["is only read where it comes once", [once], ["read"]],
  [
    "comes once where there is none",
    [madeByScripts, once, () => Object.assign(currentUserInfo, { applicationRevision: null })],
    ["download"],
  ],
  ["is the native side's business, and read when nothing has changed", [useNative], ["native true", "read"]],
  [
    "is brought up to date once more before the native side goes on",
    [useNative, madeByScripts],
    ["download", "native false", "read"],
  ],
  [
    "is read anew when the native side has made another",
    [useNative, () => Object.assign(native, { hasChanges: true })],
    ["native true", "read 5, true"],
  ],
])("the structure %s", async (_, prepare, expected) => {
  for (const change of prepare) change();
  const { appSyncConfig } = await doStep("syncStructure");
  expect(done).toEqual(expected);
  // The stubs never set the flag themselves. Only the step does, after a change on the native
  // side, so an unchanged structure leaves it undefined.
  expect(appSyncConfig?.isMetadataChanged).toBe(native.hasChanges || undefined);
  done = [];
  // In the background the structure is only read, whatever the row has prepared.
  await doStep("syncStructure", { runType: RunTypes.Background });
  expect(done).toEqual(["read"]);
});

test("the server's switches come through scripts, or through the native side where one of them says so", async () => {
  const load = vi.spyOn(features, "load").mockImplementation(({ success }) => success?.(true));
  expect((await doStep("syncFeatures")).areFeaturesChanged).toBe(true);
  // A server without switches isn't a failure: the step ends well and the flag keeps its first
  // value.
  load.mockImplementation(({ failure }) => failure?.(ODataItemNotFoundException.create()));
  expect((await doStep("syncFeatures")).areFeaturesChanged).toBe(false);

  // This forgets the calls but keeps the failing answer, on which the last case below relies.
  load.mockClear();
  vi.spyOn(featureUtils, "useNativeFeatures").mockReturnValue(true);
  vi.spyOn(features, "initialize").mockImplementation(({ callback }) => callback?.());
  vi.spyOn(NativeSynchronization, "importFeatures").mockResolvedValue(true);
  const states = vi.spyOn(dataUtils, "load");
  const answerStates = (...states: number[]) => states.map((state) => ({ get: () => state })) as never;
  // Only the first record decides: 1 chooses the native side, and the 0 after it is ignored.
  states.mockResolvedValue(answerStates(1, 0));
  expect((await doStep("syncFeatures")).areFeaturesChanged).toBe(true);
  expect(load).not.toHaveBeenCalled();
  // When the question itself fails, the step falls back to scripts, so load is called once and
  // finds no switches.
  states.mockRejectedValue(Exception.create());
  expect((await doStep("syncFeatures")).areFeaturesChanged).toBe(false);
  expect(load).toHaveBeenCalledOnce();
});
