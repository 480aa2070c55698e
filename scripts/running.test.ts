/*
 * Checks locks and folder marks against process numbers that run and one that doesn't, then starts
 * scripts/start.js on a taken port. The first two tests share one temporary folder, so the lock
 * must be gone before its files are listed.
 */
import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { listen } from "../dev/server/listen";
import { root } from "./install.js";
import { shareFolder, takeTurn } from "./running.js";

const folder = mkdtempSync(join(tmpdir(), "quovane-running-"));
afterAll(() => rmSync(folder, { recursive: true }));
/** No process has the highest number that systems give. */
const nobody = "4194305";

// An unowned lock is removed only when a second look, 300 ms later, finds the same content; ""
// counts as 0, which is no process number.
test.each(["", "0", "text", nobody])("a lock that holds '%s' keeps nobody waiting", (content) => {
  const lock = join(folder, "lock");
  writeFileSync(lock, content);
  takeTurn(lock)();
  expect(existsSync(lock)).toBe(false);
});

test("who shares a folder learns of the others that still run", () => {
  // The parent surely runs while this test does, so its mark must stay.
  const parent = String(process.ppid);
  for (const id of [parent, nobody]) writeFileSync(join(folder, `.used-by-${id}`), "");
  expect(shareFolder(folder)).toEqual([parent]);
  expect(readdirSync(folder).sort()).toEqual([`.used-by-${parent}`, `.used-by-${process.pid}`].sort());
});

test("a start on a port that is in use says so and leaves the build of whoever uses it", async () => {
  const server = createServer();
  const { port } = new URL(await listen(server));
  const used = join(root, "build/client", `used-${process.pid}`);
  mkdirSync(join(root, "build/client"), { recursive: true });
  writeFileSync(used, "");
  const env = { ...process.env, PORT: port };
  // The port is checked before anything is installed or built, so the start ends with 1 and the
  // marker file in build/client survives.
  const { status, stderr } = spawnSync(process.execPath, [join(root, "scripts/start.js")], { env, encoding: "utf8" });
  expect([status, stderr.trim(), existsSync(used)]).toEqual([
    1,
    expect.stringContaining(`Port ${port} is in use`),
    true,
  ]);
  rmSync(used);
  server.close();
});
