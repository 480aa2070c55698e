import { once } from "node:events";
import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { password } from "../server/servers";
import { businessServer } from "./businessServer";
import { Controls } from "./controls";
import { Device, type Page } from "./device";
import type { ToPage } from "./protocol";
import { Host } from "./server";

vi.mock("node:fs", async (original) => {
  const fs = await original<typeof import("node:fs")>();
  return { ...fs, appendFileSync: vi.fn(fs.appendFileSync) };
});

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
  device.makeFolders();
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
});

test("only the client's pages, people and programs of this machine are answered, and reading makes no device", async () => {
  writeFileSync(join(device.files, "a.txt"), "content");
  const cases: [headers: Record<string, string>, status: number][] = [
    [{}, 200],
    [{ "sec-fetch-site": "none" }, 200],
    [{ "sec-fetch-site": "same-origin", origin: address.origin }, 200],
    [{ "sec-fetch-site": "same-site" }, 403],
    [{ "sec-fetch-site": "cross-site" }, 403],
    [{ origin: "http://elsewhere.example" }, 403],
    [{ host: "elsewhere.example:80" }, 403],
  ];
  for (const [headers, status] of cases) {
    const [answered] = await send("/phone/files/persistent/a.txt", headers);
    expect.soft(answered, JSON.stringify(headers)).toBe(status);
  }
  for (const path of ["files/persistent/a.txt", "server/", "MobileMainPage.html"]) await send(`/stranger/${path}`);
  expect(readdirSync(join(folder, "devices"))).toEqual(["phone"]);
});

test("a file in the place of a device's folder is named to who opens the device", async () => {
  const file = join(folder, "devices", "blocked");
  writeFileSync(file, "");
  const answer = await fetch(new URL("/blocked/MobileMainPage.html", address));
  expect([answer.status, await answer.text()]).toEqual([500, expect.stringContaining(`${file} is a file`)]);
});

test("a call that can't be read, done or answered harms no other", async () => {
  const socket = new WebSocket(new URL("/phone/host?page=MobileMainPage", address));
  const answers: { id: number }[] = [];
  socket.on("message", (data) => answers.push(JSON.parse(data.toString())));
  await once(socket, "open");
  new Controls(device).answer("QVAppStore", "checkForUpdate", { value: 1n });
  const call = (id: number, service: string, action: string, args: string) =>
    `{"id":${id},"service":"${service}","action":"${action}","args":${args}}`;
  for (const message of [
    call(1, "QVKeyStore", "write", '["Password","key"]'),
    "{",
    "null",
    call(2, "QVKeyStore", "write", "5"),
    call(3, "QVKeyStore", "write", `["Deep",${"[".repeat(9000)}${"]".repeat(9000)}]`),
    call(4, "QVAppStore", "checkForUpdate", "[]"),
    call(5, "QVKeyStore", "read", '["Password"]'),
  ])
    socket.send(message);
  const failure = expect.any(String);
  await expect
    .poll(() => answers.toSorted((a, b) => a.id - b.id))
    .toEqual([{ id: 1 }, { id: 2, failure }, { id: 3 }, { id: 4, failure }, { id: 5, value: "key" }]);
  socket.close();
});

test("a page that was loaded while the client was built anew starts once more", async () => {
  const page = await (await fetch(new URL("/phone/", address))).text();
  const build = /data-build="(\d+)"/.exec(page)?.[1];
  const told: unknown[] = [];
  const open = async () => {
    const socket = new WebSocket(new URL(`/phone/host?page=Shell&build=${build}`, address));
    socket.on("message", (data) => told.push(JSON.parse(data.toString())));
    await once(socket, "open");
  };
  await open();
  host.reloadPages();
  await open();
  await expect.poll(() => told).toEqual([{ reload: true }, { reload: true }]);
});

test("a host leaves the files that another one is still writing for the same device", async () => {
  const incoming = join(device.folder, "incoming");
  mkdirSync(incoming);
  // No process has the highest number that systems give.
  for (const process of [String(globalThis.process.pid), "4194305"]) writeFileSync(join(incoming, `${process}-a`), "");
  connect();
  expect(readdirSync(incoming)).toEqual([`${process.pid}-a`]);
});

test("a file that finds no room to grow keeps what it had, and nothing of the addition", async () => {
  const file = join(device.files, "log.txt");
  writeFileSync(file, "kept");
  const address = "/phone/files/persistent/log.txt?append";
  vi.mocked(appendFileSync).mockImplementationOnce((path, data) => {
    writeFileSync(path, (data as Buffer).subarray(0, 1), { flag: "a" });
    throw Object.assign(new Error("No space"), { code: "ENOSPC" });
  });
  expect(await send(address, {}, "PUT")).toEqual([403, "application/json", ""]);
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

test("who looks around with the demo company's password needs no other after a restart of the host", async () => {
  const page = connect();
  await ask(page, "QVKeyStore", "write", "Password", password);
  await ask(page, "QVKeyStore", "write", "Certificate", "Pa55word!");
  const read = async (name: string) => {
    const restarted = new Device("phone", device.folder).connect("MobileMainPage", (message) => told.push(message));
    return ask(restarted, "QVKeyStore", "read", name);
  };
  expect([await read("Password"), await read("Certificate")]).toEqual([password, null]);
  await ask(page, "QVKeyStore", "erase", "Password");
  expect(await read("Password")).toBeNull();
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

test("what other applications of the phone would do is said beside it", async () => {
  connect("Shell");
  const page = connect();
  const cases: [service: string, action: string, given: unknown[], text: string, address?: string][] = [
    ["QVApplication", "openAddress", ["tel:+44770090,%23"], "Calls +44770090,#"],
    ["QVApplication", "openAddress", ["mailto:ann+50%@a.example?subject=Hello"], "Writes to ann+50%@a.example"],
    ["QVApplication", "openAddress", ["geo:0,0?q=72%20Northgate"], "Opens the map at 72 Northgate"],
    ["QVApplication", "openAddress", ["https://a.example/team"], "Opens https://a.example/team"],
    ["QVLinks", "openInBrowser", ["https://www.gov.uk/maps"], "Opens", "https://www.gov.uk/maps"],
    ["QVMaps", "buildRoute", [51, 0, "Bristol"], "Shows the way to Bristol"],
    ["QVEmailComposer", "showEmailComposer", [{ toRecipients: ["a@b", "c@d"] }], "Writes to a@b, c@d"],
  ];
  for (const [service, action, given] of cases) await ask(page, service, action, ...given);
  const errands = told.flatMap((message) => ("errand" in message ? message.errand : []));
  expect(errands).toEqual(cases.map(([, , , text, address]) => (address ? { text, address } : { text })));
});

test("a page synchronizes beside the main one until it stops, is killed, or another run takes its place", async () => {
  const main = connect();
  const call = (action: string, ...args: unknown[]) => ask(main, "QVSyncService", action, ...args);
  const state = async () => (await call("getSyncData")) as { isStarted: boolean };
  const run = (...steps: number[]) => call("run", { message: "Go" }, { syncSteps: steps, notificationCaption: "Sync" });
  expect([await state(), await run()]).toEqual([
    { isStarted: false, progressInfo: { message: "" } },
    [expect.stringContaining("/phone/")],
  ]);

  // Two windows show the phone: both tell of the run, and the newer one has it.
  for (const _window of [1, 2]) connect("Shell");
  await run(1);
  const first = connect("SyncServicePage");
  await ask(first, "QVSyncService", "setProgressInfo", { message: "Half" });
  await ask(first, "QVSyncService", "setExceptionData", { className: "Broken" });
  expect(await state()).toEqual({
    ...{ isStarted: true, progressInfo: { message: "Half" }, syncSteps: [1], exceptionData: { className: "Broken" } },
  });
  const half = told.flatMap((message) => ("background" in message ? (message.background ?? []) : [])).slice(-2);
  expect(half).toEqual([false, true].map((isHere) => ({ caption: "Sync", message: "Half", isHere })));
  await run(2);
  expect([first.isClosed, await state()]).toEqual([
    true,
    { isStarted: true, progressInfo: { message: "Go" }, syncSteps: [2] },
  ]);

  connect("SyncServicePage");
  let hasStopped = false;
  const stopped = call("stopSync").then(() => {
    hasStopped = true;
  });
  expect([(await state()).isStarted, hasStopped]).toEqual([false, false]);
  new Controls(device).kill("SyncServicePage");
  await stopped;
  expect(told.findLast((message) => "background" in message)).toEqual({ background: null });
});

test("two phones use one server as two users, and a snapshot has a phone's sign-in", async () => {
  const phones = [device, host.device("other")] as const;
  const send = (phone: Device, path: string, body?: object) =>
    fetch(new URL(`/phone/server/${path}`, address), {
      method: body ? "POST" : "GET",
      headers: { referer: `${address}${phone.name}/MobileMainPage.html` },
      body: JSON.stringify(body),
    });
  const users = () =>
    Promise.all(
      phones.map(async (phone) => {
        const answer = await send(phone, "Mobile/Services/MobileCodeService.ashx?functionName=getSystemInfo");
        return answer.ok ? (await answer.json()).UserInfo.CultureName : answer.status;
      }),
    );
  for (const [index, UserName] of ["ann", "ben"].entries()) {
    const UserPassword = businessServer(device).passwords.get(UserName);
    await send(phones[index] as Device, "ServiceModel/AuthService.svc/Login", { UserName, UserPassword });
  }
  const controls = new Controls(device);
  controls.snapshot();
  expect(await users()).toEqual(["en-GB", "de-DE"]);
  await ask(connect(), "QVCookie", "clearAll");
  expect(await users()).toEqual([401, "de-DE"]);
  controls.restore();
  expect(await users()).toEqual(["en-GB", "de-DE"]);
});
