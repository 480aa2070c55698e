import { existsSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type StartedServer, startServer } from "../../../dev/server/servers";
import { smallCompany } from "../../../dev/server/tests/smallCompany";
import { callClient } from "../../../tests/offlineClient";
import { startOnline } from "../../../tests/onlineClient";
import { type ScriptContext, testDevice } from "../../../tests/scriptContext";
import { begin } from "../../../tests/structureStory";

let server: StartedServer;
let device: ReturnType<typeof testDevice>;
let client: ScriptContext;
beforeEach(async () => {
  server = await startServer({ company: smallCompany });
  device = testDevice();
  client = await startOnline(device, server);
  await callClient(client, begin);
});
afterEach(async () => {
  client.kill();
  device.remove();
  await server.close();
});

const fileOf = (revision: number, name: string) => join(device.files, `Pellium700/AppStructure/rev_${revision}`, name);
/** Copies have percent-encoded names. */
const filesOf = (revision: number) =>
  readdirSync(fileOf(revision, ""), { recursive: true })
    .map((name) => decodeURI(String(name)))
    .sort();

/** Downloads the structure; answers what the caller hears, and what the server was asked for. */
async function synchronize(config: object = {}): Promise<{ heard: string[]; asked: string[] }> {
  const { requests } = server.server.controls;
  requests.clear();
  const heard = (await callClient(client, download, config)) as string[];
  const asked = requests.read().flatMap(({ address }) => {
    const query = new URLSearchParams(address.split("?")[1]);
    return query.get("schemaName") ?? query.get("name") ?? [];
  });
  return { heard, asked };
}

async function download(Quovane: any, config: object): Promise<string[]> {
  const heard: string[] = [];
  await new Promise<void>((resolve) => {
    const end = (word: string) => () => {
      heard.push(word);
      resolve();
    };
    Quovane.Sync.AppStructureSyncModule.synchronize({
      ...{ culture: "en-GB", ...config },
      synchronizationBegin: ({ itemCount }: any) => heard.push(`${itemCount} to fetch`),
      synchronizationEnd: end("done"),
      failure: end("failed"),
      cancelled: end("no answer"),
    });
  });
  return heard;
}

const models = ["Account", "Contact", "SysAdminUnit", "SysImage"];
const all = ["appmanifest", "MobileContactModelConfig", ...models];

test("only what is new is fetched; the rest is copied, unless the revision before has lost it", async () => {
  const whole = { heard: ["6 to fetch", "done"], asked: all };
  expect(await synchronize({ culture: "de-DE" })).toEqual(whole);
  expect(readFileSync(fileOf(0, "appmanifest.js"), "utf8")).toContain("Kontakte");
  expect(await synchronize()).toEqual(whole);
  expect(await synchronize({ featuresChanged: true })).toEqual({ heard: ["done"], asked: [] });
  expect(filesOf(2)).toEqual(filesOf(1));

  for (const name of ["src/MobileContactGridPage.js", "metadata/Account"]) rmSync(fileOf(2, name));
  writeFileSync(fileOf(2, "src/MobileContactModelConfig.js"), "");
  server.server.controls.structure({ modules: { Новый: "" } });
  expect(await synchronize()).toEqual({
    heard: ["3 to fetch", "done"],
    // What is empty is asked for once more.
    asked: ["Новый", "Новый", "MobileContactModelConfig", "Account"],
  });
  expect(await synchronize()).toEqual({ heard: ["done"], asked: ["Новый"] });
  expect(existsSync(fileOf(4, ""))).toBe(false);
  server.server.controls.structure({ modules: { MobileContactModelConfig: null, Another: "" } });
  await synchronize();
  const [gone, come] = [3, 4].map((revision) => new Set(filesOf(revision)));
  expect([...gone!].filter((name) => !come!.has(name))).toEqual(["src/MobileContactModelConfig.js"]);
  expect([...come!].filter((name) => !gone!.has(name))).toEqual(["src/Another.js"]);

  writeFileSync(fileOf(4, "../stray"), "");
  await callClient(client, (Quovane: any) => {
    const folders = new Quovane.Sync.DirectoryManager({ newRevision: 4 });
    return new Promise((success, failure) => folders.removeOldRevisions({ success, failure }));
  });
  expect(readdirSync(fileOf(4, ".."))).toEqual(["rev_4"]);
});

test("after a failure, of which the caller hears once, the same revision is made anew", async () => {
  client.run("Quovane.FeatureUtils.useAsyncAppStructureLoading = () => true");
  const match = { path: "getModelMetadata", times: 2 };
  server.server.controls.rule({ match, do: { status: 500 } });
  expect((await synchronize()).heard).toEqual(["6 to fetch", "failed"]);
  server.server.controls.structure({ modules: { "../../outside": "" } });
  expect((await synchronize()).heard).toEqual(["7 to fetch", "failed"]);
  server.server.controls.structure({ modules: { "../../outside": null } });
  expect((await synchronize()).heard).toEqual(["6 to fetch", "done"]);
  expect([existsSync(fileOf(0, "_paths.json")), existsSync(fileOf(1, ""))]).toEqual([true, false]);
});

test.each([
  ["nothing in place of the manifest", "appmanifest", ""],
  ["a proxy's page in place of a module", "MobileContactModelConfig", "<html></html>"],
  ["a refusal in place of a model", "name=Contact", { error: "Too many requests" }],
])("what came as %s is fetched by the next run", async (_, path, body) => {
  server.server.controls.rule({ match: { path }, do: { status: 200, body } });
  expect((await synchronize()).heard).toEqual(["6 to fetch", "failed"]);
  expect((await synchronize()).heard).toEqual(["6 to fetch", "done"]);
});

test("a revision that can't tell what it consists of is made anew", async () => {
  await synchronize();
  writeFileSync(fileOf(0, "appmetadata"), '{"sys":');
  expect((await synchronize()).heard).toEqual(["6 to fetch", "done"]);
  writeFileSync(fileOf(1, "_paths.json"), "");
  expect((await synchronize()).heard).toEqual(["0 to fetch", "done"]);
  expect(await synchronize()).toEqual({ heard: ["done"], asked: [] });
});

test("what came twice as somebody else's word is asked for until the server answers, and is no news meanwhile", async () => {
  const { controls } = server.server;
  controls.rule({ match: { path: "MobileContactModelConfig", times: 3 }, do: { status: 200, body: "Too busy" } });
  expect((await synchronize()).heard).toEqual(["6 to fetch", "done"]);
  expect(await synchronize()).toEqual({ heard: ["done"], asked: ["MobileContactModelConfig"] });
  controls.rule({ match: { path: "MobileContactModelConfig" }, do: { status: 500 } });
  expect((await synchronize()).heard).toEqual(["done"]);
  expect((await synchronize()).heard).toEqual(["1 to fetch", "done"]);
  expect(readFileSync(fileOf(1, "src/MobileContactModelConfig.js"), "utf8")).not.toBe("Too busy");
  expect(await synchronize()).toEqual({ heard: ["done"], asked: [] });
});

test("a file that was found sound is read again only when it was changed since", async () => {
  const readFiles = async () => {
    client.run("reads = []; readToEnd ??= Quovane.File.readToEnd");
    client.run("Quovane.File.readToEnd = function (config) { reads.push(config.name); readToEnd.call(this, config); }");
    const { heard } = await synchronize();
    return [heard[0], (client.run("reads") as string[]).filter((name) => /src|metadata\//.test(name)).length];
  };
  client.run("var reads, readToEnd");
  await synchronize();
  const files = filesOf(0).filter((name) => /^(src|metadata)\//.test(name));
  expect(await readFiles()).toEqual(["done", files.length]);
  // What was written just now may still be lost.
  for (const name of files) utimesSync(fileOf(0, name), 1e9, 1e9);
  expect([await readFiles(), await readFiles()]).toEqual([
    ["done", files.length],
    ["done", 0],
  ]);
  const name = fileOf(0, "src/Contact.js");
  writeFileSync(name, "\0".repeat(readFileSync(name).length));
  expect((await synchronize()).heard).toEqual(["1 to fetch", "done"]);
});

test("what a revision consists of is read once, and that of the one in use unless another is asked for", async () => {
  await synchronize();
  server.server.controls.structure({ modules: { Another: "" } });
  await synchronize();
  const read = (config = {}) =>
    callClient(
      client,
      async (Quovane: any, config: object) => {
        const { appMetadata, pathsConfig } = await new Promise<any>((success, failure) =>
          Quovane.Sync.AppStructureLoader.load({ ...config, success, failure }),
        );
        return [appMetadata.sys, appMetadata.sourcecode, appMetadata.models, Object.keys(pathsConfig.schemas).length];
      },
      config,
    );
  const [config, page] = ["MobileContactModelConfig", "MobileContactGridPage"];
  const current = [["appmanifest"], [config, page], models, 6];
  expect([await read(), await read({ revision: 1 })]).toEqual([current, current]);
  expect(await read({ revision: 1, force: true })).toEqual([["appmanifest"], [config, "Another", page], models, 7]);
  const checksums = { SourceCodes: [{ Key: page }], Models: [{ Key: "Contact" }] };
  writeFileSync(fileOf(0, "checksuminfo"), JSON.stringify(checksums));
  expect(await read({ force: true })).toEqual([["appmanifest"], [page], ["Contact"], 2]);
});

test("the server is asked for news when the last check is as long ago as the setting says", async () => {
  await synchronize();
  const { requests } = server.server.controls;
  const check = async (minutesAgo: number | null, period?: string) => {
    requests.clear();
    const use = async (Quovane: any, minutesAgo: number | null, period: string | null) => {
      Quovane.SysSettings = period ? { MobileAppCheckUpdatePeriod: period } : {};
      const last = minutesAgo === null ? null : new Date(Date.now() - minutesAgo * 60_000);
      Quovane.CurrentUserInfo.lastUpdateCheckDate = last;
      const isNew = await new Promise((success, failure) =>
        Quovane.Sync.AppUpdateManager.checkForUpdates({ success, failure }),
      );
      return [isNew, Quovane.CurrentUserInfo.lastUpdateCheckDate > (last ?? 0)];
    };
    return [...((await callClient(client, use, minutesAgo, period ?? null)) as boolean[]), requests.read().length];
  };
  expect(await check(null)).toEqual([false, true, 1]);
  server.server.controls.structure({ modules: { Another: "" } });
  expect([await check(22 * 60, "24"), await check(99_999)]).toEqual(Array(2).fill([false, false, 0]));
  expect(await check(26 * 60, "24")).toEqual([true, true, 1]);
});
