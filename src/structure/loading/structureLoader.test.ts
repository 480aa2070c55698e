/*
 * Checks the loading of modules, pages and the manifest by running real scripts in an offline
 * client and comparing how each load ended with which scripts ran, in order. `store` writes the
 * scripts of a test to the device and points the loader at them; `load` then makes the calls and
 * collects both results. The functions handed to `callClient` work on the client's globals, where
 * the scripts leave their traces in `ran` and `reverted`. A test therefore stores first and
 * overrides afterwards, since `store` sets both lists anew and replaces `revertToPrevious` by a
 * recorder.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { callClient, startClient } from "../../../tests/offlineClient";
import { type ScriptContext, testDevice } from "../../../tests/scriptContext";

/**
 * Kept apart from the client because files outlive it: a test can kill the client and start
 * another on the same device.
 */
let device: ReturnType<typeof testDevice>;
let client: ScriptContext;

beforeEach(async () => {
  device = testDevice();
  client = await startClient(device);
});
afterEach(() => device.remove());

/** A model whose lookups are given as "Column: Model", with a default record where a "!" follows. */
function model(name: string, ...lookups: string[]): string {
  const columns = lookups.map((lookup) => {
    // "Owner: Owner!" gives the column Owner, the model Owner and a constant default; "Type: Type"
    // gives no default. The mark decides whether the model is loaded together with those that the
    // pages share.
    const [column, target = ""] = lookup.split(": ");
    const defValue = target.endsWith("!") ? '{ type: Quovane.ModelColumnDefaultValueTypes.Const, value: "1" }' : null;
    return `{ name: "${column}", columnType: 2, modelName: "${target.replace("!", "")}", defValue: ${defValue} }`;
  });
  // The array of columns turns into text joined by commas. Without lookups a trailing comma is
  // left, which an array literal permits.
  return `Quovane.defineModel({ name: "${name}", columns: [{ name: "Id", columnType: 4 }, ${columns}] });`;
}

/** Stores modules as a revision in use; each tells in the list `ran` that it runs. Null stands for a missing file. */
async function store(modules: Record<string, string | null>, manifest = "Quovane.ApplicationConfig.load([{}]);") {
  await callClient(client, storeRevision, { ...modules, appmanifest: manifest });
  // The lists have to exist before any module runs, since the first statement of each stored
  // script pushes to `ran`.
  client.run("ran = []; reverted = []; Quovane.RevisionManager.revertToPrevious = () => reverted.push(true)");
}

async function storeRevision(Quovane: any, modules: Record<string, string | null>): Promise<void> {
  const ask = (object: any, operation: string, config: object = {}) =>
    new Promise<any>((success, failure) => object[operation]({ ...config, success, failure }));
  await ask(Quovane.ApplicationInfo, "initialize");
  await Quovane.ApplicationStructureInitializer.initialize();
  const { root, src } = Quovane.AppDirectoryStructure.getAppStructurePathConfigForRevision(0);
  for (const name of [root, src]) await ask(Quovane.Directory, "create", { name });
  const paths: any = { sys: {}, schemas: {} };
  for (const [name, text] of Object.entries(modules)) {
    const isSystem = name === "appmanifest";
    const path = `${isSystem ? root : src}/${name}.js`;
    // The path is registered even when the text is null, so the loader knows the module and fails
    // on its file. A name that isn't in `modules` at all has no path, which is a different case.
    (isSystem ? paths.sys : paths.schemas)[name] = path;
    // The push stands before the module's own text, so a module that throws is listed too.
    if (text !== null) await (await Quovane.File.create({ name: path })).write({ text: `ran.push("${name}");${text}` });
  }
  // No file is there. `loadApplicationScripts` drops this entry before it collects the paths;
  // otherwise "nowhere" would be requested along with the manifest.
  paths.sys.sysstrings = "nowhere";
  Quovane.CurrentUserInfo.applicationRevision = 0;
  Quovane.StructureLoader.initialize(paths);
}

/** Loads, one after the other or at once; answers how each load ended and what has run, in order. */
const load = (calls: [operation: string, config?: object][], isAtOnce = false) =>
  callClient(client, loadAll, calls, isAtOnce) as Promise<{ ends: string[]; ran: string[] }>;

async function loadAll(Quovane: any, calls: [string, object?][], isAtOnce: boolean) {
  const start = ([operation, config]: [string, object?]) =>
    new Promise((end) =>
      Quovane.StructureLoader[operation]({
        ...config,
        success: () => end("loaded"),
        failure: (exception: any) => end(exception.getMessage()),
        // A load that is cancelled or given up calls neither of the other two; without this
        // callback the promise would stay open and the test would hang.
        cancelled: () => end("no answer"),
      }),
    );
  const ends: unknown[] = [];
  // `Promise.all` keeps the order of the calls, so `ends` matches them whichever load finishes
  // first.
  if (isAtOnce) ends.push(...(await Promise.all(calls.map(start))));
  else for (const call of calls) ends.push(await start(call));
  const { ran } = globalThis as any;
  // Empties the list in place, so that the next `load` reports just what it ran itself.
  return { ends, ran: ran.splice(0) };
}

test("a module runs once, in its place, also when several ask for it at the same time; one that throws holds up no other", async () => {
  // C and D share a top-level `let`, so they must run in one global scope and in this order. A
  // second run of C would fail on the repeated declaration, and a second run of D would make `top`
  // 3.
  await store({ A: "throw new Error('no base')", B: "", C: "let top = 1", D: "top++" });
  const errors: string[] = [];
  client.Quovane.Logger.error = (exception: any) => errors.push(exception.getMessage());
  const first = await load(
    [
      ["loadModels", { modelNames: ["A", "B", "A", "Missing"] }],
      ["loadModels", { modelNames: ["B", "C", "D"] }],
    ],
    true,
  );
  expect(first).toEqual({ ends: ["loaded", "loaded"], ran: ["A", "B", "C", "D"] });
  expect(errors).toEqual(["A.js failed: no base"]);
  // A has thrown but counts as run: it isn't tried again.
  expect((await load([["loadModels", { modelNames: ["D", "A"] }]])).ran).toEqual([]);
  // An ordinary module that throws doesn't cost the revision, unlike a file that can't be loaded.
  expect([client.run("top"), client.run("reverted")]).toEqual([2, []]);
});

test("a load ends when another one begins under its key; what it was to run has run", async () => {
  await store({ A: "", B: "", Gone: null });
  client.run("Quovane.Features.isInitialized = () => true; Quovane.Features.getIsEnabled = () => true");
  const loads = [["A"], ["Gone"], ["A", "B"]].map((modelNames) => {
    return ["loadModels", { modelNames, cancellationId: "page" }] as [string, object];
  });
  // Each load supersedes the one before it. A was requested by the first, runs although that load
  // has ended, and isn't run again for the third, which adds B.
  expect(await load(loads, true)).toEqual({ ends: ["no answer", "no answer", "loaded"], ran: ["A", "B"] });
  // Gone has no file, but its load was superseded, so its failure doesn't give the revision up.
  expect(client.run("reverted.length")).toBe(0);
});

test.each(["a phone", "Windows"])(
  "on %s scripts run in their order, and who asks hears of those that are missing",
  async (host) => {
    await store({ A: "", B: "throw new Error('uncaught')", C: "" });
    if (host === "Windows") client.run("WinJS = {}");
    const use = async (Quovane: any) => {
      const { src } = Quovane.AppDirectoryStructure.getAppStructurePathConfigForRevision(0);
      const scripts = ["A", "Gone", "B", "C"].map((name) => `${src}/${name}.js`);
      const load = (isTold: boolean) =>
        new Promise((end) => {
          const failure = isTold ? (failed: string[]) => end(failed.map((path) => path.split("/").at(-1))) : null;
          // With no `failure` to call, the second load ends in `success` despite the missing file.
          Quovane.ScriptLoader.load({ scripts, useAbsolutePath: true, success: () => end("loaded"), failure });
        });
      const { ran } = globalThis as any;
      // The elements are evaluated from left to right, so `join` sees both loads. The result is
      // "ABCABC" because this loader, unlike the structure loader, runs a script again at each
      // request.
      return [await load(true), await load(false), ran.join("")];
    };
    expect(await callClient(client, use)).toEqual([["Gone.js"], "loaded", "ABCABC"]);
    expect(client.uncaught.map((error: any) => error.message)).toEqual(["uncaught", "uncaught"]);
  },
);

test.each([
  ["a module can't be loaded", { A: "", Gone: null }, undefined, "loadModels"],
  ["the manifest throws", {}, "throw new Error('no manifest')", "loadApplicationStructure"],
  [
    "a model that the manifest's file needs can't be loaded",
    { Gone: null },
    "Quovane.ApplicationConfig.load([{ SyncOptions: { ModelDataImportConfig: [{ Name: 'Gone', SyncFilter: {} }] } }]);",
    "loadApplicationStructure",
  ],
])("a revision is given up and nobody answered when %s", async (_, modules, manifest, operation) => {
  await store(modules, manifest);
  const { ends } = await load([[operation, { modelNames: Object.keys(modules) }]]);
  // Exactly one revert is expected. In the last case the system's scripts themselves succeed, and
  // `runSystemScripts` merely passes on the silence that comes from the needed model.
  expect([ends, client.run("reverted.length")]).toEqual([["no answer"], 1]);
});

test("a manifest's file that can't be written is left to the next start", async () => {
  await store({});
  // The rejection is an ordinary error and no silence, so `runSystemScripts` swallows it and the
  // load succeeds.
  client.run("Quovane.override('Quovane.File', { write: () => Promise.reject(new Error('full')) })");
  expect((await load([["loadApplicationStructure"]])).ends).toEqual(["loaded"]);
  const name = "Quovane.AppDirectoryStructure.getAppManifestFilePathForRevision(0)";
  expect(await client.run(`Quovane.File.exists({ name: ${name} })`)).toBe(false);
  client.kill();
  client = await startClient(device);
  await store({});
  await load([["loadApplicationStructure"]]);
  expect(await client.run(`new Promise((success) => Quovane.File.readToEnd({ name: ${name}, success }))`)).toBe("{}");
});

test("a page comes with the models that it needs and shows", async () => {
  const manifest = {
    CustomSchemas: ["Icons"],
    Models: {
      Contact: {
        RequiredModels: ["Account"],
        ModelExtensions: ["ContactRules"],
        PagesExtensions: ["ContactPages"],
      },
      Account: { ModelExtensions: ["AccountRules"] },
    },
  };
  const page = (name: string) => `Quovane.LastLoadedPageData = { controllerName: "${name}" };`;
  // Brings in each way of showing a model: a grid column, a path over several lookups, a column
  // that doesn't exist, a set on Contact itself, a set on another model and a standard detail.
  const rules = `
    const { gridQueryConfig, columnSets } = Quovane.ApplicationConfig.getModelConfig("Contact");
    gridQueryConfig.addColumns(["Type", "Account.City.Country.Name", "Nothing"]);
    const columns = new Quovane.OrderedCollection();
    columns.add({ name: "Job" });
    columnSets.add({ name: "main", columns });
    columnSets.add({ name: "Numbers", modelName: "Phone", columns });
    columnSets.add({ name: "Files", model: "File", isStandardDetail: true });`;
  await store(
    {
      ...{ ContactRules: rules, AccountRules: "", ContactPages: "", Icons: "" },
      Contact: model("Contact", "Account: Account", "Type: Type", "Job: Job", "Owner: Owner!"),
      Account: model("Account", "City: City"),
      City: model("City", "Country: Country"),
      Phone: model("Phone", "Job: Kind"),
      ...Object.fromEntries(["Type", "Job", "Owner", "Country", "File", "Kind"].map((name) => [name, model(name)])),
      MobileContactGridPage: page("Grid"),
      MobileContactPreviewPage: page("Preview"),
      Lonely: page("Lonely"),
      Left: page("Left"),
    },
    `Quovane.ApplicationConfig.load([${JSON.stringify(manifest)}]);`,
  );
  client.run("Quovane.AsyncOperationsQueueManager.startQueue()");
  expect((await load([["loadApplicationStructure"], ["loadCustomSchemas"]])).ran).toEqual(["appmanifest", "Icons"]);

  const grid = ["loadPage", { pageName: "MobileContactGridPage" }] as [string, object];
  // Account is required and so precedes Contact; Owner follows for its default value. Then come
  // the extensions in the order of their models, the pages' extensions and the page. Type, City
  // and Country come last, from the grid's columns; Job is absent because the grid doesn't show
  // it.
  expect(await load([grid])).toEqual({
    ends: ["loaded"],
    ran: [
      ...["Account", "Contact", "Owner", "AccountRules", "ContactRules", "ContactPages", "MobileContactGridPage"],
      ...["Type", "City", "Country"],
    ],
  });
  // What Contact's pages share has run already. Job comes from the set "main", and Kind from the
  // column Job of Phone.
  expect((await load([["loadPage", { pageName: "MobileContactPreviewPage" }]])).ran).toEqual([
    ...["MobileContactPreviewPage", "Job", "Phone", "File", "Kind"],
  ]);
  expect((await load([["loadPage", { pageName: "Lonely" }], grid])).ran).toEqual(["Lonely"]);
  // The grid's script didn't run a second time, so its classes had to be restored over those of
  // Lonely.
  expect(client.run("Quovane.LastLoadedPageData.controllerName")).toBe("Grid");
  const cancelled = load([["loadPage", { pageName: "Left" }]]);
  // Its script is on the way by now.
  await new Promise((next) => setImmediate(next));
  client.run("Quovane.AsyncOperationsQueueManager.cancelQueue()");
  expect([(await cancelled).ends, (await load([grid, ["loadPage", { pageName: "Left" }]])).ends]).toEqual([
    ["no answer"],
    ["loaded", "loaded"],
  ]);
  expect(client.run("Quovane.LastLoadedPageData.controllerName")).toBe("Left");
  expect((await load([["loadPage", { pageName: "Nowhere" }]])).ends).toEqual(['There is no page "Nowhere"']);
});

test("who loads two pages at once finds the classes of each", async () => {
  const names = ["MobileAccountGridPage", "MobileContactGridPage"];
  const pages = names.map((name) => [name, `Quovane.LastLoadedPageData = { controllerName: "${name}" };`]);
  const models = { Account: model("Account", "City: City"), City: model("City"), Contact: model("Contact") };
  const manifest = { Models: { Account: { Grid: names[0] }, Contact: { Grid: names[1] } } };
  // Gives the first page a model to load after its own script, which leaves the second page's
  // script time to replace `LastLoadedPageData`.
  const columns = "Quovane.ApplicationConfig.getModelConfig('Account').gridQueryConfig.addColumns(['City.Name']);";
  await store(
    { ...models, ...Object.fromEntries(pages) },
    `Quovane.ApplicationConfig.load([${JSON.stringify(manifest)}]); ${columns}`,
  );
  await load([["loadApplicationStructure"]]);
  const findClasses = (Quovane: any, names: string[]) =>
    Promise.all(
      names.map(
        (pageName) =>
          new Promise((resolve) => {
            // Read inside the callback, since the loader sets the page's classes just before it
            // answers and the other page's answer replaces them.
            const success = () => resolve(Quovane.LastLoadedPageData.controllerName);
            Quovane.StructureLoader.loadPage({ pageName, success });
          }),
      ),
    );
  // The second time the scripts have run already.
  for (const _ of [1, 2]) expect(await callClient(client, findClasses, names)).toEqual(names);
});
