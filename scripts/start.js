import { spawn } from "node:child_process";
import { join } from "node:path";
import { installPackages, root } from "./install.js";

installPackages();
const watch = process.argv.includes("--watch");
const { build } = await import("./build.js");

/** @type {import("node:child_process").ChildProcess | undefined} */
let host;
await build({ watch, onBuilt: () => host?.send?.("reload") });

host = spawn(process.execPath, ["--enable-source-maps", join(root, "build/host/main.js")], {
  cwd: root,
  stdio: ["ignore", "inherit", "inherit", "ipc"],
});
for (const signal of /** @type {const} */ (["SIGINT", "SIGTERM"])) process.on(signal, () => host?.kill("SIGTERM"));
host.on("exit", (code) => process.exit(code ?? 0));
