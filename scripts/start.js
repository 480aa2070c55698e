import { spawn } from "node:child_process";
import { randomBytes } from "node:crypto";
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { join } from "node:path";
import { installPackages, stop as refuse, root } from "./install.js";
import { shareFolder, takeTurn } from "./running.js";

let port = process.env.PORT;
if (port) {
  const obstacle = await findObstacle(port);
  if (obstacle) refuse(`Port ${port} ${obstacle}: choose another with PORT, or leave PORT out.`);
}
installPackages();
const watch = process.argv.includes("--watch");
const { build } = await import("./build.js");

/** The host's program, which answers the pages. @type {import("node:child_process").ChildProcess | undefined} */
let host;
/** Devices and their servers keep here what people have changed. */
const devices = join(root, ".devices");
if (statSync(devices, { throwIfNoEntry: false })?.isFile()) {
  refuse(`${devices} is a file, but devices keep their files in a folder of that name: move it away.`);
}
/** Others that were started from this folder and still run: what they use stays. */
const others = shareFolder(devices);
if (process.argv.includes("--fresh")) forgetDevices();
const password = process.env.PASSWORD || keptPassword();
/** Phones that have signed in look for their server where it was then. */
const portFile = join(devices, ".port");
let isPortKept = true;
port ||= await findKeptPort();
let hasRun = false;
let isStopping = false;

const endTurn = takeTurn(join(devices, ".building"));
await build({ isUsed: others.length > 0, watch, onBuilt }).finally(endTurn);
startHost();

/** Why a port can't be used, if it can't. @param {string} port @returns {Promise<string | undefined>} */
async function findObstacle(port) {
  /** @type {Record<string, string>} */
  const refusals = { EADDRINUSE: "is in use", EACCES: "is kept for the system", ERR_SOCKET_BAD_PORT: "is no port" };
  const server = createServer();
  try {
    await new Promise((resolve, reject) =>
      server.on("error", reject).listen(Number(port), "127.0.0.1", () => server.close(resolve)),
    );
    return undefined;
  } catch (error) {
    const { code = "", message } = /** @type {NodeJS.ErrnoException} */ (error);
    return refusals[code] ?? message;
  }
}

/** The port of last time, unless somebody else has taken it. */
async function findKeptPort() {
  if (!existsSync(portFile)) return undefined;
  const kept = readFileSync(portFile, "utf8");
  const obstacle = await findObstacle(kept);
  if (!obstacle) return kept;
  isPortKept = false;
  console.log(
    `Port ${kept} ${obstacle}, so another one has to do. Phones that signed in there can't synchronize here.`,
  );
  return undefined;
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

/** Puts a newer build to use. @param {string} part @param {number} seconds */
function onBuilt(part, seconds) {
  console.log(`${new Date().toLocaleTimeString("en-GB")} Built again: ${part} (${seconds.toFixed(1)} s).`);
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
    if (!hasRun) welcome(port);
    hasRun = true;
  });
  host.on("exit", (code) => {
    if (isStopping || !watch || !hasRun) process.exit(code ?? 0);
    else if (code) console.error("\nThe host has failed. It starts again when its files change.");
    else startHost();
  });
}

/** Says where the application is, and how to get in. @param {string} port */
function welcome(port) {
  if (isPortKept) writeFileSync(portFile, port);
  const address = `http://127.0.0.1:${port}`;
  console.log(`
Quovane Mobile runs on a phone at  ${address}/phone/
          and on a tablet at  ${address}/tablet/

Tap "Demo login", or sign in as ann with the password ${password}.
What you change is there the next time; npm start -- --fresh begins anew.`);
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
