import { spawnSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { TestProject } from "vitest/node";
import { Host } from "../../dev/host/server";
import { password } from "../../dev/server/servers";
import { root } from "../../scripts/install.js";

/** Builds the client once for all browser tests and serves it to devices that are thrown away afterwards. */
export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const out = join(root, "build", `test-${process.pid}`);
  const build = spawnSync(process.execPath, [join(root, "scripts/build.js"), out], { cwd: root, encoding: "utf8" });
  if (build.status !== 0) throw new Error(`The client could not be built:\n${build.stdout}${build.stderr}`);
  const devices = mkdtempSync(join(tmpdir(), "quovane-devices-"));
  const host = new Host({ client: join(out, "client"), page: join(out, "page"), devices });
  project.provide("hostAddress", await host.listen());
  project.provide("password", password);
  project.provide("devices", devices);
  return async () => {
    await host.close();
    for (const folder of [devices, out]) rmSync(folder, { recursive: true, force: true });
  };
}

declare module "vitest" {
  interface ProvidedContext {
    hostAddress: string;
    /** The folder in which the host's devices have theirs. */
    devices: string;
    /** Of all users of the host's business servers. */
    password: string;
  }
}
