import fs, { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { request } from "node:http";
import { syncBuiltinESMExports } from "node:module";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Controls } from "./controls";
import type { Device, Page } from "./device";
import type { ToPage } from "./protocol";
import { Host } from "./server";

let folder: string;
let host: Host;
let device: Device;
let address: URL;
const told: ToPage[] = [];

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "quovane-host-"));
  host = new Host({ client: folder, page: folder, devices: join(folder, "devices") });
  address = new URL(await host.listen());
  device = host.device("phone");
  told.length = 0;
});
afterEach(async () => {
  await host.close();
  rmSync(folder, { recursive: true, force: true });
});

const connect = (name = "MobileMainPage") => device.connect(name, (message) => told.push(message));

/** What a page is answered: a value, or its failure in a list. */
async function ask(page: Page, service: string, action: string, ...args: unknown[]): Promise<unknown> {
  const id = Math.random();
  await page.call({ id, service, action, args });
  const answer = told.find((message) => "id" in message && message.id === id);
  return answer && "failure" in answer ? [answer.failure] : (answer as { value?: unknown } | undefined)?.value;
}

/** Sends a request whose path goes out as it stands. */
function send(path: string, headers: Record<string, string> = {}, method = "GET"): Promise<[number, string, string]> {
  return new Promise((resolve, reject) => {
    const { hostname, port } = address;
    const call = request({ hostname, port, path, headers, method }, (answer) => {
      answer.resume();
      const { "content-type": type = "", "content-disposition": disposition = "" } = answer.headers;
      resolve([answer.statusCode ?? 0, type, disposition]);
    });
    call.on("error", reject).end(method === "PUT" ? "new" : undefined);
  });
}

test("files run as scripts only from the application's structure, and nothing outside the folder is served", async () => {
  const root = join(device.files, "Pellium700");
  for (const name of ["AppStructure/rev_1/src", "Downloads"]) mkdirSync(join(root, name), { recursive: true });
  for (const name of ["AppStructure/rev_1/src/Page.js", "Downloads/Page.js", "Downloads/a%20b.png", "Downloads/a.html"])
    writeFileSync(join(root, name), "content");
  writeFileSync(join(device.folder, "secret"), "secret");
  symlinkSync(join(device.folder, "secret"), join(root, "link"));

  const download = [200, "application/octet-stream", "attachment"];
  const cases: [path: string, expected: unknown[]][] = [
    ["Pellium700/AppStructure/rev_1/src/Page.js", [200, "text/javascript; charset=utf-8", ""]],
    ["Pellium700/Downloads/Page.js", download],
    ["Pellium700/Downloads/a.html", download],
    ["Pellium700/Downloads/a%20b.png", [200, "image/png", ""]],
    ["Pellium700/Downloads/a%2520b.png", [200, "image/png", ""]],
    ["Pellium700/Downloads/missing", [404, "application/json", ""]],
    ["../secret", [403, "application/json", ""]],
    ["%2e%2e/secret", [403, "application/json", ""]],
    ["..%2fsecret", [403, "application/json", ""]],
    ["Pellium700/link", [403, "application/json", ""]],
    ["Pellium700/bad%00name", [403, "application/json", ""]],
  ];
  for (const [path, expected] of cases) {
    expect.soft(await send(`/phone/files/persistent/${path}`), path).toEqual(expected);
  }
  const file = "/phone/files/persistent/Pellium700/Downloads/a.html";
  expect((await send(file, { origin: "http://elsewhere.example" }, "PUT"))[0]).toBe(403);
  expect((await send(file, { host: "elsewhere.example:80" }))[0]).toBe(403);
});

test("a file that finds no room to grow keeps what it had, and nothing of the addition", async () => {
  const file = join(device.files, "log.txt");
  writeFileSync(file, "kept");
  const address = "/phone/files/persistent/log.txt?append";
  const { appendFileSync } = fs;
  const full = vi.spyOn(fs, "appendFileSync").mockImplementation((path, data) => {
    appendFileSync(path, (data as Buffer).subarray(0, 1));
    throw Object.assign(new Error("No space"), { code: "ENOSPC" });
  });
  syncBuiltinESMExports();
  expect(await send(address, {}, "PUT")).toEqual([403, "application/json", ""]);
  full.mockRestore();
  syncBuiltinESMExports();
  expect(readFileSync(file, "utf8")).toBe("kept");
  await send(address, {}, "PUT");
  expect(readFileSync(file, "utf8")).toBe("keptnew");
});

test("passwords outlive a page, and neither the log nor the disk has them", async () => {
  const first = connect();
  await ask(first, "QVKeyStore", "write", "Password", "Pa55word!");
  first.close();
  const second = connect();
  expect(await ask(second, "QVKeyStore", "read", "Password")).toBe("Pa55word!");
  const controls = new Controls(device);
  controls.snapshot();
  expect(JSON.stringify(controls.calls())).not.toContain("Pa55word!");
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  const texts = files.map((file) => readFileSync(join(file.parentPath, file.name), "latin1"));
  expect(texts.join()).not.toContain("Pa55word!");
});

test("a database copied into place answers every open connection, and nothing of the old one comes back", async () => {
  const pages = [connect(), connect("SyncServicePage")] as const;
  const run = (page: Page, action: string, text: string) => ask(page, "QVDBEnginePlugin", action, null, [text]);
  for (const page of pages) await ask(page, "QVDBEnginePlugin", "openDatabase", null);
  await run(pages[0], "executeBatchChange", "CREATE TABLE t AS SELECT 'ready' AS a");
  await ask(pages[0], "QVFileSystem", "copy", "persistent", "client.db", "persistent", "/", "ready.db");
  await run(pages[1], "executeBatchChange", "UPDATE t SET a = 'changed'");
  expect(await ask(pages[0], "QVCopyDB", "copy", "missing.db")).toEqual(["not found"]);
  expect(await run(pages[0], "executeBatchSelect", "SELECT a FROM t")).toEqual([{ rows: [{ a: "changed" }] }]);
  await ask(pages[0], "QVCopyDB", "copy", "/ready.db");
  for (const page of pages) {
    expect(await run(page, "executeBatchSelect", "SELECT a FROM t")).toEqual([{ rows: [{ a: "ready" }] }]);
  }
});

test("SQL reaches the device's database and no other file", async () => {
  const page = connect();
  await ask(page, "QVDBEnginePlugin", "openDatabase", null);
  const secret = join(folder, "secret");
  writeFileSync(secret, "secret");
  const select = (text: string) => ask(page, "QVDBEnginePlugin", "executeBatchSelect", null, [text]);
  for (const text of [
    `SELECT readfile('${secret}')`,
    `SELECT [it's], "ReadFile" /* ' */ ('${secret}') FROM (SELECT 1 AS [it's])`,
    `SELECT 1 -- it's\n, writefile('${secret}', '')`,
    `SELECT * FROM fsdir('${folder}')`,
    `ATTACH '${secret}.db' AS other`,
    `COMMIT; VACUUM INTO '${secret}.db'`,
  ]) {
    expect
      .soft(await select(text), text)
      .toEqual([expect.objectContaining({ message: expect.stringContaining("knows no") })]);
  }
  const harmless = "SELECT 'it''s readfile(1)' AS [Attach], 1 AS attached -- vacuum";
  expect(await select(harmless)).toEqual([{ rows: [{ Attach: "it's readfile(1)", attached: 1 }] }]);
});

test("a test sets answers, raises events and returns to a snapshot", async () => {
  const controls = new Controls(device);
  const page = connect();
  controls.answer("QVAppStore", "checkForUpdate", { failure: "no store", times: 1 });
  expect([await ask(page, "QVAppStore", "checkForUpdate"), await ask(page, "QVAppStore", "checkForUpdate")]).toEqual([
    ["no store"],
    false,
  ]);
  controls.connection("none");
  controls.connection("4g");
  controls.event("pause");
  expect(await ask(page, "QVApplicationInfo", "getIsActive")).toBe(false);
  await ask(page, "QVSoftKeyBoard", "init");
  controls.keyboard(300);
  controls.answer("QVSynchronizationPlugin", "import", { silent: true });
  await ask(page, "QVSynchronizationPlugin", "import", {});
  controls.emit("QVSynchronizationPlugin", "import", { isStopped: true });
  expect(told.filter((message) => "event" in message || ("more" in message && message.more))).toEqual([
    { event: "offline" },
    { event: "online" },
    { event: "pause" },
    { id: expect.any(Number), value: "S300", more: true },
    { id: expect.any(Number), value: { isStopped: true }, more: true },
  ]);
  await ask(page, "QVFileSystem", "lookup", "persistent", "kept", "file", { create: true });
  controls.snapshot();
  await ask(page, "QVFileSystem", "remove", "persistent", "kept");
  controls.restore();
  expect(readdirSync(device.files)).toEqual(["kept"]);
});
