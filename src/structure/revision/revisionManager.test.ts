import { afterEach, beforeEach, expect, test } from "vitest";
import { callClient, startClient } from "../../../tests/offlineClient";
import { type ScriptContext, testDevice } from "../../../tests/scriptContext";

let device: ReturnType<typeof testDevice>;
let client: ScriptContext;
beforeEach(async () => {
  device = testDevice();
  client = await startClient(device);
});
afterEach(() => device.remove());

/** Loads the page anew. */
async function restart(): Promise<void> {
  client.kill();
  client = await startClient(device);
  await callClient(client, prepare, null, []);
}

/** Begins with the numbers given, or those of the settings row, and makes complete revisions. */
async function prepare(Quovane: any, numbers: unknown[] | null, complete: number[]): Promise<void> {
  const ask = (object: any, operation: string, config: object = {}) =>
    new Promise<any>((success, failure) => object[operation]({ ...config, success, failure }));
  await ask(Quovane.ApplicationInfo, "initialize");
  await Quovane.ApplicationStructureInitializer.initialize();
  if (numbers) {
    const [ApplicationRevision, NewApplicationRevision] = numbers;
    await ask(Quovane.MobileSettingsManager, "save", { data: { ApplicationRevision, NewApplicationRevision } });
  }
  Quovane.CurrentUserInfo.saveFromRecord(await ask(Quovane.MobileSettingsManager, "load"));
  const { AppDirectoryStructure: folders } = Quovane;
  for (const revision of complete) {
    await ask(Quovane.Directory, "create", { name: folders.getAppStructurePathConfigForRevision(revision).root });
    const list = await Quovane.File.create({ name: folders.getStructureItemsPathsFilePathForRevision(revision) });
    await list.write({ text: "{}" });
  }
}

/** Gives the revision up; answers what the application is told, and the numbers in the settings row. */
async function revert(Quovane: any): Promise<unknown[]> {
  const heard: unknown[] = [];
  await new Promise<void>((resolve) => {
    Quovane.RevisionManager.on("revisionreverted", (isLeft: boolean) => {
      heard.push(isLeft);
      resolve();
    });
    for (const _ of "several files fail") Quovane.RevisionManager.revertToPrevious();
  });
  Quovane.RevisionManager.revertToPrevious();
  const row = await new Promise<any>((success) => Quovane.MobileSettingsManager.load({ success }));
  return [...heard, row.get("ApplicationRevision"), row.get("NewApplicationRevision")];
}

test.each([
  { broken: "a new revision", numbers: [1, 2], complete: [1, 2], left: [true, 1, null] },
  { broken: "a new revision, while the one before is gone", numbers: [1, 2], complete: [2], left: [false, null, null] },
  { broken: "the only revision, which isn't complete", numbers: [0, 0], complete: [], left: [false, null, null] },
] as const)("what is left when $broken is broken", async ({ numbers, complete, left }) => {
  await callClient(client, prepare, numbers, complete);
  expect(await callClient(client, revert)).toEqual(left);
  expect(client.uncaught).toEqual([]);
});

test("a revision that another page has downloaded meanwhile is used next", async () => {
  await callClient(client, prepare, [0, null], [0, 1]);
  const other = await startClient(device);
  await callClient(other, prepare, [0, 1], []);
  other.kill();
  expect(await callClient(client, revert)).toEqual([true, 0, 1]);
});

test("the only revision has one more chance; later it may have another", async () => {
  await callClient(client, prepare, [0, 0], [0]);
  const outcomes = [await callClient(client, revert)];
  await restart();
  await callClient(client, (Quovane: any) => Quovane.SystemData.setValue("RevisionTriedAgain", "0 1000"));
  outcomes.push(await callClient(client, revert));
  await restart();
  outcomes.push(await callClient(client, revert));
  expect(outcomes).toEqual([
    [true, 0, null],
    [true, 0, null],
    [false, null, null],
  ]);
});

test("a complete revision stays so when the server's switches have the next one made another way", async () => {
  await callClient(client, prepare, [0, 0], [0]);
  const isAvailable = (revision: number, isNative: boolean) =>
    callClient(
      client,
      (Quovane: any, revision: number, isNative: boolean) => {
        Quovane.FeatureUtils.useNativeSynchronization = () => isNative;
        return new Promise((answer) => Quovane.RevisionManager.isAvailable(revision, answer));
      },
      revision,
      isNative,
    );
  expect([await isAvailable(0, true), await isAvailable(1, true)]).toEqual([true, false]);
  await callClient(client, async ({ AppDirectoryStructure: folders, Directory, File }: any) => {
    const { root: name } = folders.getAppStructurePathConfigForRevision(1);
    await new Promise((success, failure) => Directory.create({ name, success, failure }));
    for (const path of [folders.getAppManifestFilePathForRevision(1), folders.getChecksumInfoFilePath(1)]) {
      await (await File.create({ name: path })).write({ text: "{}" });
    }
  });
  expect([await isAvailable(1, true), await isAvailable(1, false)]).toEqual([true, true]);
});
