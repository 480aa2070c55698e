/*
 * Runs the import of files in a script client against a development server and a device folder,
 * and checks which paths the rows get and what is told of progress. `beforeEach` starts all three,
 * declares the models and copies the SysImage rows, so a test begins with rows whose files are
 * still at the server. A test then steers the server through `started.server.controls`, runs
 * `synchronize` and looks at the outcome with `read`. Helpers that take `Quovane` go through
 * `callClient`, which passes their own arguments after it.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type StartedServer, startServer } from "../../dev/server/servers";
import { id, smallCompany } from "../../dev/server/tests/smallCompany";
import { callClient } from "../../tests/offlineClient";
import { declare, descriptions, install } from "../../tests/offlineStory";
import { startOnline } from "../../tests/onlineClient";
import { type ScriptContext, testDevice } from "../../tests/scriptContext";

type Client = any;

const column = (name: string, type: string, referenceSchemaName?: string) => ({ name, type, referenceSchemaName });
const image = {
  name: "SysImage",
  primaryColumnName: "Id",
  primaryDisplayColumnName: "Name",
  columns: [
    column("Id", "guid"),
    column("CreatedBy", "lookup", "Contact"),
    column("CreatedOn", "datetime"),
    column("ModifiedBy", "lookup", "Contact"),
    column("ModifiedOn", "datetime"),
    column("Name", "string"),
    column("Data", "binary"),
  ],
};
const models = [...descriptions, image];

/**
 * Identifiers count up from `id(301)` in this order: "plain.txt" is 301, "gone.txt" 306, "empty"
 * 307. The second name is cleaned to "ab.tar.gz". The next three give no file name: a link, a name
 * that stands for a folder, and none at all.
 */
const names = ["plain.txt", "a/b\n.tar.gz", "https://example.com/c.txt", "..", "", "gone.txt", "empty"];
const files = names.map((Name, place) => {
  // The content is the row's place as text, "0" for "plain.txt" and "5" for "gone.txt", so the
  // bytes tell whose file it is.
  const Data = Uint8Array.from(Name === "empty" ? [] : Buffer.from(`${place}`));
  return { Id: id(301 + place), Name, Data, ModifiedBy: id(2), ModifiedOn: "2026-01-01T10:00:00.000Z" };
});
const company = {
  ...smallCompany,
  rows: (options: Parameters<typeof smallCompany.rows>[0]) =>
    Array.from(smallCompany.rows(options), ([model, rows]) => [model, model === "SysImage" ? files : rows] as const),
};

let started: StartedServer;
let device: ReturnType<typeof testDevice>;
let client: ScriptContext;
// The order counts: the client needs the server and the device, and `copy` comes last because it
// saves rows of models that must be declared by then.
beforeEach(async () => {
  started = await startServer({ company });
  device = testDevice();
  client = await startOnline(device, started, "ann", { reach: inPieces });
  await callClient(client, install, models);
  await callClient(client, declare, models);
  await callClient(client, copy);
});
afterEach(async () => {
  client.kill();
  device.remove();
  await started.close();
});

/**
 * Counts on from test to test, as nothing resets it.
 */
let pieces = 0;

/** What is read of the device comes in pieces, and their size is another each time. */
async function inPieces(address: URL, request: RequestInit | undefined, fetch: () => Promise<Response>) {
  const answer = await fetch();
  if (request || !address.pathname.includes("/files/")) return answer;
  const content = new Uint8Array(await answer.arrayBuffer());
  // Goes round 1, 2, 3 and back to 1. Six bytes at size 2 come as three pieces, so a reader that
  // takes the first piece for the whole loses four bytes. An empty file gives no piece, just the
  // end of the stream.
  const size = (pieces++ % 3) + 1;
  const body = new ReadableStream({
    start(controller) {
      for (let at = 0; at < content.length; at += size) controller.enqueue(content.slice(at, at + size));
      controller.close();
    },
  });
  return new Response(body, answer);
}

/** Brings the rows as they are on the server, without their files. */
async function copy(Quovane: Client): Promise<void> {
  const modelName = "SysImage";
  for (const record of await Quovane.DataUtils.load({ modelName, proxy: "odata" })) {
    // Makes the save an insert although the record was loaded. With `Replace` below, a row that is
    // already on the device is overwritten, which is why a second `copy` costs it its local path.
    record.phantom = true;
    record.setProxy("qvsql");
    // The record was loaded through "odata", so the proxy set above must hold for the save to
    // reach the device. The other two settings keep who changed the row and when, and leave
    // nothing waiting to be sent.
    const settings = { autoSetProxy: false, updateSysColumns: false, isLogged: false };
    const queryConfig = new Quovane.QueryConfig({
      ...{ modelName, ...settings },
      insertConflictResolutionStrategy: Quovane.QueryConflictResolutionStrategies.Replace,
    });
    await new Promise((success, failure) => record.save({ queryConfig, success, failure }));
  }
}

/** Brings the files; answers how that ended, and what was told of its progress. */
async function synchronize(Quovane: Client, config = {}) {
  const told: unknown[] = [];
  // All three ends resolve, so a failed import can be compared like a successful one: "success",
  // "stop" or the name of the exception's class.
  const end = await new Promise((resolve) =>
    Quovane.Sync.BinaryDataImportSyncModule.synchronize({
      ...{ modelName: "SysImage", binaryColumnName: "Data", ...config },
      importingFile: ({ itemsSynchronized, additionalInfo }: Client) => told.push([itemsSynchronized, additionalInfo]),
      success: () => resolve("success"),
      failure: (exception: Client) => resolve(exception.self.name),
      stopSync: () => resolve("stop"),
    }),
  );
  return [end, ...told];
}

/** What the rows on the device say: the ends of their paths, who changed the rows, and when. */
async function read(Quovane: Client) {
  const rows = await Quovane.DataUtils.load({ modelName: "SysImage", proxy: "qvsql", orderByColumns: ["Id"] });
  // A local path is cut to folder and file, so one ending in "301/plain.txt" gives just that. An
  // address with "SysImageCollection" in it is still the server's, and null stays null.
  const show = (value: string | null) =>
    value?.includes("SysImageCollection") ? "at the server" : (value?.split("/").slice(-2).join("/") ?? null);
  const paths = rows.map((row: Client) => show(row.get("Data")));
  const changes = rows.map((row: Client) => [row.get("ModifiedBy")?.getPrimaryColumnValue(), row.get("ModifiedOn")]);
  return { paths, changes, log: (await Quovane.DataUtils.load({ modelName: "SysMobileLog" })).length };
}

test("rows get their files, and what the server has none for goes without", async () => {
  const { controls } = started.server;
  const before = await callClient(client, read);
  // The row goes at the server after the copy, so the device asks for a file that isn't found.
  // That is no failure: the path becomes null. Skipped rows are counted but not told, so 303 to
  // 305 take the numbers 3 to 5 and "gone.txt" is told as 6.
  controls.row({ model: "SysImage", id: id(306), values: null });
  expect(await callClient(client, synchronize)).toEqual([
    "success",
    [1, "plain.txt"],
    [2, "a/b\n.tar.gz"],
    [6, "gone.txt"],
    [7, "empty"],
  ]);
  const there = "at the server";
  const paths = [`${id(301)}/plain.txt`, `${id(302)}/ab.tar.gz`, there, there, there, null, null];
  // Everything but the paths must equal what was read before: who changed the rows, when, and the
  // length of the log.
  expect(await callClient(client, read)).toEqual({ ...(before as object), paths });

  // Rows that are imported anew lose their paths.
  controls.clock({ offset: -3_600_000 });
  controls.row({ model: "SysImage", id: id(301), values: { Name: "new.txt" } });
  await callClient(client, copy);
  // With reading refused, a local path can come from the device's cache alone. Row 302 gets its
  // path back that way, with no progress told, while "new.txt" is asked for, refused and left with
  // null.
  controls.rights({ model: "SysImage", read: false });
  const [end, ...told] = (await callClient(client, synchronize)) as [string, ...[number, string][]];
  expect([end, told.map(([, name]) => name).sort()]).toEqual(["success", ["empty", "gone.txt", "new.txt"]]);
  expect(await callClient(client, read)).toMatchObject({ paths: [null, paths[1], there, there, there, null, null] });
});

/** Gives a row another file, as a user does. */
async function change(Quovane: Client, recordId: string): Promise<void> {
  const [record] = await Quovane.DataUtils.load({ modelName: "SysImage", proxy: "qvsql" }).then((rows: Client[]) =>
    rows.filter((row) => row.getPrimaryColumnValue() === recordId),
  );
  record.set("Data", "mine/new.png");
  // Unlike in `copy`, logging isn't turned off: the entry in the change log is how the import
  // knows that the row is the user's now.
  const queryConfig = new Quovane.QueryConfig({ modelName: "SysImage", columns: ["Data"], autoSetProxy: false });
  await new Promise((success, failure) => record.save({ queryConfig, success, failure }));
}

// Row 301 changes before the import and is left out when the rows are read. Row 302 changes while
// its file is on the way, and the update that writes the path passes it over. Without 301, row 302
// counts as 1 and "gone.txt" as 5.
test("a file that waits for the server stays, even if it came during the import", async () => {
  const { controls } = started.server;
  await callClient(client, change, id(301));
  controls.rule({ match: { path: `${id(302)}')/Data` }, do: { hold: "file" } });
  // Not awaited yet, because the user's change has to be saved while the import stands still at
  // the held request.
  const end = callClient(client, synchronize);
  await controls.held({ name: "file" });
  await callClient(client, change, id(302));
  controls.release({ name: "file" });
  expect(await end).toEqual(["success", [1, "a/b\n.tar.gz"], [5, "gone.txt"], [6, "empty"]]);
  const { paths } = (await callClient(client, read)) as { paths: string[] };
  expect(paths.slice(0, 2)).toEqual(["mine/new.png", "mine/new.png"]);
});

test("a file that can't be had costs only itself, and is asked for again; what stops all files ends the import", async () => {
  const { controls } = started.server;
  // Earlier rules are dropped first, so the new status stands alone; "always" refuses repeated
  // requests too.
  const refuse = (status: number) => {
    controls.rules.restore([]);
    controls.rule({ match: { path: `${id(302)}')/Data`, times: "always" }, do: { status } });
  };
  // Where the file is to be stands a folder.
  mkdirSync(join(device.files, "Pellium700/Downloads", id(303), "taken"), { recursive: true });
  // The link gets a proper file name, so row 303 is no longer skipped and its file runs into the
  // folder.
  controls.row({ model: "SysImage", id: id(303), values: { Name: "taken" } });
  await callClient(client, copy);
  // This status concerns all files, so the import ends at row 302. The file of 301 is saved by
  // then, and the next import counts it as done and begins telling at 2.
  refuse(503);
  expect(await callClient(client, synchronize)).toMatchObject(["ServiceUnavailable", [1, "plain.txt"], [2, names[1]]]);
  refuse(500);
  expect(await callClient(client, synchronize)).toEqual([
    "success",
    [2, names[1]],
    [3, "taken"],
    [6, "gone.txt"],
    [7, "empty"],
  ]);
  expect(await callClient(client, readMissing)).toEqual([id(302), id(303)]);
  controls.rules.restore([]);
  // A repeated import looks at the two rows noted as missing. Named by identifier, 302 keeps
  // ".gz", the part from the last dot, and 303 gets its bare identifier, which keeps it clear of
  // the folder "taken". Once both have files nothing is noted, and the last import succeeds
  // without telling of any row.
  const again = { isRepeated: true, binaryColumnConfig: { UseRecordIdAsFileName: true } };
  expect(await callClient(client, synchronize, again)).toEqual(["success", [1, names[1]], [2, "taken"]]);
  const { paths } = (await callClient(client, read)) as { paths: string[] };
  expect(paths.slice(0, 3)).toEqual([`${id(301)}/plain.txt`, `${id(302)}/${id(302)}.gz`, `${id(303)}/${id(303)}`]);
  expect(await callClient(client, synchronize, again)).toEqual(["success"]);
});

test("what somebody else says once in place of a file isn't kept, and a page that comes twice is the file", async () => {
  // Places count from 1 here, so place 1 is row 301 with the content "0". A page that comes once
  // is followed by another request, which the rule no longer catches; the same page twice is taken
  // as the file.
  const answers: [place: number, body: string, times: number][] = [
    [1, "<html>Sign in to the network", 1],
    [2, '{ "error": "Too many requests" }', 1],
    [6, "<svg/>", 2],
  ];
  for (const [place, body, times] of answers) {
    started.server.controls.rule({ match: { path: `${id(300 + place)}')/Data`, times }, do: { status: 200, body } });
  }
  expect(await callClient(client, synchronize)).toMatchObject(["success", {}, {}, {}, {}]);
  const { paths } = (await callClient(client, read)) as { paths: (string | null)[] };
  const contentOf = (path: string | null) =>
    path && readFileSync(join(device.files, "Pellium700/Downloads", path), "utf8");
  expect([0, 1, 5].map((place) => contentOf(paths[place] ?? null))).toEqual(["0", "1", "<svg/>"]);
});

/** Of which records the user reads that their files are missing. */
async function readMissing({ DataUtils }: Client) {
  const rows = await DataUtils.load({ modelName: "SysMobileSyncErrorLog" });
  return rows.map((row: Client) => JSON.parse(row.get("AdditionalData")).recordId).sort();
}

/** Erases a record here and at the server, of which there is a copy, and takes two photos: one for a record, one that nobody saves. */
async function leaveFiles(Quovane: Client, recordId: string): Promise<string[]> {
  // A promise resolves with one value, so the arguments of `success` come as an array; the camera
  // gives the url second.
  const ask = (object: Client, operation: string, config = {}) =>
    new Promise<Client>((success, failure) =>
      object[operation]({ ...config, success: (...given: Client[]) => success(given), failure }),
    );
  for (const proxy of ["odata", "qvsql"]) {
    const record = new Quovane.model.SysImage({ Id: recordId });
    record.phantom = false;
    record.setProxy(proxy);
    const settings = { modelName: "SysImage", autoSetProxy: false, isLogged: false };
    await ask(record, "erase", { queryConfig: new Quovane.QueryConfig(settings) });
  }
  const folders: string[] = [];
  for (let count = 0; count < 2; count++) {
    const [, url] = await ask(Quovane.Camera, "captureFromCamera", { size: 256 });
    folders.push(url.split("/").at(-2));
  }
  // Text that mentions two files, with "%2F" for the slashes: the first photo and the erased
  // record's file. The second photo is mentioned nowhere.
  const named = [`${folders[0]}%2Fphoto.png`, `${recordId}%2Fab.tar.gz`].map((path) => `('see%2F${path}')`);
  const sqls = ["CREATE TABLE [Own] ([Note] TEXT)", `INSERT INTO [Own] VALUES ${named.join(", ")}`];
  await ask(Quovane.DBExecutor, "executeSql", { sqls });
  return folders;
}

test("what nobody needs of the files goes with the next start, and all else stays", async () => {
  const { controls } = started.server;
  await callClient(client, synchronize);
  controls.row({ model: "SysImage", id: id(301), values: { Name: "new.txt" } });
  // Some phones have one file for both names.
  controls.row({ model: "SysImage", id: id(306), values: { Name: "Gone.txt" } });
  await callClient(client, copy);
  await callClient(client, synchronize);
  const [saved, unsaved] = (await callClient(client, leaveFiles, id(302))) as [string, string];
  const downloads = join(device.files, "Pellium700/Downloads");
  // The statements run before the removal, because what may go depends on what the tables say
  // then.
  const start = async (...sqls: string[]) => {
    await callClient(
      client,
      async ({ DBExecutor, core }: Client, sqls: string[]) => {
        await new Promise((success, failure) => DBExecutor.executeSql({ sqls, success, failure }));
        await new Promise<void>((success, failure) => core.LeftFiles.remove({ success, failure }));
      },
      sqls,
    );
    const names = readdirSync(downloads, { recursive: true, encoding: "utf8" });
    // Names without a slash are the folders themselves.
    return names.filter((name) => name.includes("/")).sort();
  };
  const kept = [`${id(301)}/new.txt`, `${id(306)}/Gone.txt`, `${id(306)}/gone.txt`, `${saved}/photo.png`];
  const left = [`${id(301)}/plain.txt`, `${id(302)}/ab.tar.gz`, `${unsaved}/photo.png`];
  // While this file is there, nothing is removed: all seven files are expected.
  const damaged = join(device.files, "damaged-1-client.db");
  writeFileSync(damaged, "");
  expect(await start()).toEqual([...kept, ...left].sort());
  rmSync(damaged);
  // The entry keeps the file of record 302, and the unsaved photo stays with it. "plain.txt" goes,
  // since row 301 now has "new.txt".
  const waits = `INSERT INTO [SysMobileLog] ([Id], [RecordId]) VALUES ('1', '${id(302)}')`;
  expect(await start(waits)).toEqual([...kept, ...left.slice(1)].sort());
  // With the log empty the unsaved photo goes. The text in Own still holds the erased record's
  // file and the first photo, until that table is emptied too.
  expect(await start("DELETE FROM [SysMobileLog]")).toEqual([...kept, `${id(302)}/ab.tar.gz`].sort());
  expect(await start("DELETE FROM [Own]")).toEqual(kept.sort().filter((name) => !name.startsWith(saved)));
});
