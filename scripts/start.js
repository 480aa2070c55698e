import { spawn } from "node:child_process";
import { join } from "node:path";
import { installPackages, root } from "./install.js";

installPackages();
const watch = process.argv.includes("--watch");
const { build } = await import("./build.js");

await build({
  watch,
  onBuilt: (part) => {
    if (part === "host") host.kill("SIGTERM");
    else host.send("reload");
  },
});

let isStopping = false;
let port = process.env.PORT;
let host = startHost();

/** Starts the host's program; one that was ended for a newer build is started again. */
function startHost() {
  const program = join(root, "build/host/main.js");
  const started = spawn(process.execPath, ["--enable-source-maps", program], {
    cwd: root,
    env: { ...process.env, PORT: port },
    stdio: ["ignore", "inherit", "inherit", "ipc"],
  });
  started.on("message", (taken) => {
    port = String(taken);
  });
  started.on("exit", (code) => {
    if (watch && !isStopping && code === 0) host = startHost();
    else process.exit(code ?? 0);
  });
  return started;
}

for (const signal of /** @type {const} */ (["SIGINT", "SIGTERM"])) {
  process.on(signal, () => {
    isStopping = true;
    host.kill("SIGTERM");
  });
}
