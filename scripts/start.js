import { spawn } from "node:child_process";
import { randomBytes } from "node:crypto";
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { join } from "node:path";
import { installPackages, stop as refuse, root } from "./install.js";
import { shareFolder, takeTurn } from "./running.js";

if (process.env.PORT) await checkPort(process.env.PORT);
installPackages();
const watch = process.argv.includes("--watch");
const { build } = await import("./build.js");

/** The host's program, which answers the pages. @type {import("node:child_process").ChildProcess | undefined} */
let host;
let port = process.env.PORT;
/** Devices and their servers keep here what people have changed. */
const devices = join(root, ".devices");
if (statSync(devices, { throwIfNoEntry: false })?.isFile()) {
  refuse(`${devices} is a file, but devices keep their files in a folder of that name: move it away.`);
}
/** Others that were started from this folder and still run: what they use stays. */
const others = shareFolder(devices);
if (process.argv.includes("--fresh")) forgetDevices();
const password = process.env.PASSWORD || keptPassword();
let hasRun = false;
let isStopping = false;

const endTurn = takeTurn(join(devices, ".building"));
await build({ isUsed: others.length > 0, watch, onBuilt }).finally(endTurn);
startHost();

/** Stops unless a port can be used. @param {string} port */
async function checkPort(port) {
  /** @type {Record<string, string>} */
  const refusals = { EADDRINUSE: "is in use", EACCES: "is kept for the system", ERR_SOCKET_BAD_PORT: "is no port" };
  const server = createServer();
  try {
    await new Promise((resolve, reject) =>
      server.on("error", reject).listen(Number(port), "127.0.0.1", () => server.close(resolve)),
    );
  } catch (error) {
    const { code = "", message } = /** @type {NodeJS.ErrnoException} */ (error);
    refuse(`Port ${port} ${refusals[code] ?? message}: choose another with PORT, or leave PORT out.`);
  }
}

function forgetDevices() {
  if (others.length > 0)
    refuse(`The devices are in use by process ${others.join(" and ")}: end it before they are forgotten.`);
  for (const name of readdirSync(devices)) {
    if (!name.startsWith(".used-by-")) rmSync(join(devices, name), { recursive: true, force: true });
  }
}

/** The password with which people signed in last time, so that their phones still can. */
function keptPassword() {
  const file = join(devices, ".password");
  if (existsSync(file)) return readFileSync(file, "utf8");
  const made = randomBytes(6).toString("base64url");
  writeFileSync(file, made, { mode: 0o600 });
  return made;
}

/** Puts a newer build to use. @param {string} part */
function onBuilt(part) {
  if (part !== "host") host?.connected && host.send("reload");
  else if (isRunning()) host?.kill("SIGTERM");
  else if (host) startHost();
}

function isRunning() {
  return host?.exitCode === null && host.signalCode === null;
}

/** Starts the host's program; while watching, one that was ended for a newer build is started again. */
function startHost() {
  const program = join(root, "build/host/main.js");
  host = spawn(process.execPath, ["--enable-source-maps", program], {
    cwd: root,
    env: { ...process.env, PORT: port, PASSWORD: password },
    stdio: ["ignore", "inherit", "inherit", "ipc"],
  });
  host.on("message", (taken) => {
    port = String(taken);
    hasRun = true;
  });
  host.on("exit", (code) => {
    if (isStopping || !watch || !hasRun) process.exit(code ?? 0);
    else if (code) console.error("\nThe host has failed. It starts again when its files change.");
    else startHost();
  });
}

for (const signal of /** @type {const} */ (["SIGINT", "SIGTERM"])) process.on(signal, stop);

// Whoever ends npm ends only the shell between it and this program.
const parent = process.ppid;
if (process.env.npm_lifecycle_event) setInterval(() => process.ppid !== parent && stop(), 500).unref();

function stop() {
  isStopping = true;
  if (isRunning()) host?.kill("SIGTERM");
  else process.exit(0);
}
