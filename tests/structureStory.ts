import { expect } from "vitest";
import { company } from "../dev/server/company";
import type { Column, Model } from "../dev/server/store/model";

// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
type Client = any;

/** A client and its server, wherever they run. */
export interface Teller {
  /** Runs a function that uses nothing but its arguments in the client's script context; answers plain data. */
  call(use: unknown, ...args: unknown[]): Promise<unknown>;
  restart(): Promise<void>;
  /** Uses a control of the business server. */
  control(name: string, body: object): Promise<unknown>;
}

/** What every start does before the application's structure is used. */
export async function begin(Quovane: Client): Promise<void> {
  const ask = (object: Client, operation: string) =>
    new Promise<Client>((success, failure) => object[operation]({ success, failure }));
  await ask(Quovane.ApplicationInfo, "initialize");
  await Quovane.ApplicationStructureInitializer.initialize();
  const row = await ask(Quovane.MobileSettingsManager, "load");
  if (row) Quovane.CurrentUserInfo.saveFromRecord(row);
  Quovane.LoginManager.initialize({});
  await new Promise<void>((callback) => Quovane.Features.initialize({ callback }));
}

/** Downloads the structure; answers what has come of it, and the numbers that the next start goes by. */
export async function download(Quovane: Client) {
  let fetched = 0;
  const result = await new Promise<Client>((synchronizationEnd) =>
    Quovane.Sync.AppStructureSyncModule.synchronize({
      ...{ culture: "en-GB", synchronizationEnd, failure: () => synchronizationEnd("failed") },
      itemSynchronized: () => fetched++,
    }),
  );
  const row = await new Promise<Client>((success) => Quovane.MobileSettingsManager.load({ success }));
  const revisions = [row.get("ApplicationRevision"), row.get("NewApplicationRevision")];
  if (result === "failed") return { result, revisions };
  const { isFirstSync, isMetadataChanged, newRevision } = result;
  return { isFirstSync, isMetadataChanged, newRevision, fetched, revisions };
}

/** Runs the whole structure of the current revision, or hears that it is given up. */
async function load(Quovane: Client) {
  const revision = Quovane.CurrentUserInfo.getCurrentRevision();
  const failures: string[] = [];
  const { error } = Quovane.Logger;
  Quovane.Logger.error = (exception: Client) => failures.push(exception.getMessage?.() ?? String(exception));
  const loaded = async () => {
    const ask = (object: Client, operation: string, config = {}) =>
      new Promise<Client>((success, failure) => object[operation]({ ...config, success, failure }));
    const { pathsConfig, appMetadata } = await ask(Quovane.Sync.AppStructureLoader, "load", { revision });
    Quovane.StructureLoader.initialize(pathsConfig);
    await ask(Quovane.StructureLoader, "loadApplicationStructure");
    await ask(Quovane.StructureLoader, "loadModels", { modelNames: appMetadata.models });
    await ask(Quovane.StructureLoader, "loadModels", { modelNames: appMetadata.sourcecode });
    return "loaded";
  };
  const reverted = new Promise((resolve) =>
    Quovane.RevisionManager.on("revisionreverted", (isLeft: boolean) => resolve({ isLeft })),
  );
  const outcome = await Promise.race([loaded(), reverted]);
  Quovane.Logger.error = error;
  // Of what modules build on not everything is written yet.
  return {
    revision,
    outcome,
    failures: failures.filter((failure) => !/ needs the class /.test(failure)),
  };
}

/** Opens a page that has no module, with the text that is written for it; answers the page's controller, or what failed. */
async function openPage(Quovane: Client, pageName: string, text: string) {
  Quovane.override("Quovane.CodeGeneration.PageCodeGenerator", { generate: () => text });
  return new Promise((success) =>
    Quovane.StructureLoader.loadPage({
      pageName,
      success: () => success(Quovane.LastLoadedPageData.controllerName),
      failure: (exception: Client) => success(exception.getMessage()),
    }),
  );
}

/** Saves a record as an offline user does, with the columns given; answers how many changes wait for the server. */
async function save(Quovane: Client, values: object) {
  const Visit = Quovane.model.Visit;
  const record = new Visit(values);
  const queryConfig = new Quovane.QueryConfig({ modelName: "Visit", columns: Object.keys(values) });
  await new Promise((success, failure) => record.save({ queryConfig, success, failure }));
  return (await Quovane.DataUtils.load({ modelName: "SysMobileLog" })).length;
}

async function removeModule(Quovane: Client, revision: number, name: string) {
  const { src } = Quovane.AppDirectoryStructure.getAppStructurePathConfigForRevision(revision);
  await new Promise((success, failure) => Quovane.File.remove({ name: `${src}/${name}.js`, success, failure }));
}

/** The visits on the device, with all the columns that their model has now. */
async function read(Quovane: Client) {
  const visits = await Quovane.DataUtils.load({ modelName: "Visit", orderByColumns: ["Title"] });
  const names = ["Title", "Report", "Rating", "Latitude"];
  return visits.map((visit: Client) => names.map((name) => visit.get(name) ?? null));
}

/** The model of visits as the server has it next: a column is gone, one is new, and one has become another type. */
function changedVisit(): Model {
  const visit = company.models.find(({ name }) => name === "Visit") as Model;
  const kept = visit.columns.filter(({ name }) => name !== "Report");
  const columns = kept.map((column): Column => (column.name === "Latitude" ? { ...column, type: "string" } : column));
  return { ...visit, columns: [...columns, { name: "Rating", type: "number" }] };
}

/** An application whose structure changes while its user works without a connection. */
export async function tellStructureStory({ call, restart, control }: Teller): Promise<void> {
  const start = async () => {
    await restart();
    await call(begin);
    return call(load);
  };
  await control("structure", { modules: { MobileBroken: "throw new Error('nothing to stand on')" } });
  await call(begin);
  const first = await call(download);
  expect(first).toMatchObject({ isFirstSync: true, isMetadataChanged: true, newRevision: 0, revisions: [0, 0] });
  const loaded = { outcome: "loaded", failures: ["MobileBroken.js failed: nothing to stand on"] };
  expect(await start()).toEqual({ ...loaded, revision: 0 });
  const page = 'Quovane.LastLoadedPageData = { controllerName: "Written" };';
  expect(await call(openPage, "MobileOrderPreviewPage", page)).toBe("Written");
  expect(await call(openPage, "MobileOrderPreviewPage", `${page} throw new Error("no base")`)).toContain("no base");
  expect(await call(save, { Title: "First", Report: "All is well", Latitude: 50.5 })).toBe(1);

  await control("structure", { models: [changedVisit()] });
  await control("rule", { match: { path: "getModelMetadata" }, do: { status: 500 } });
  expect(await call(download)).toEqual({ result: "failed", revisions: [0, 0] });
  await control("rule", { match: { path: "getModelMetadata" }, do: { drop: "after" } });
  const second = { isFirstSync: false, isMetadataChanged: true, newRevision: 1, fetched: 1, revisions: [0, 1] };
  expect(await call(download)).toEqual(second);
  expect(await call(download)).toEqual({ ...second, isMetadataChanged: false, fetched: 0 });
  expect(await start()).toEqual({ ...loaded, revision: 1 });
  expect(await call(save, { Title: "Second", Rating: 5 })).toBe(2);
  expect(await call(read)).toEqual([
    ["First", null, null, "50.5"],
    ["Second", null, 5, null],
  ]);

  await call(removeModule, 1, "Contact");
  expect(await start()).toMatchObject({ revision: 1, outcome: { isLeft: true } });
  expect(await start()).toEqual({ ...loaded, revision: 0 });
  expect(await call(read)).toEqual([
    ["First", "All is well", null, 50.5],
    ["Second", null, null, null],
  ]);
}
