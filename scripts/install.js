import { execFileSync, spawnSync } from "node:child_process";
import { accessSync, constants, existsSync, readFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";
import { takeTurn } from "./running.js";

/** The project's folder. */
export const root = fileURLToPath(new URL("..", import.meta.url));

/** Ends the command with one sentence that says what is wrong. @param {string} sentence @returns {never} */
export function stop(sentence) {
  console.error(`\n${sentence}`);
  process.exit(1);
}

/** Installs the packages that the lock file names, unless they are here. */
export function installPackages() {
  const [major = 0, minor = 0] = process.versions.node.split(".").map(Number);
  if (major < 20 || (major === 20 && minor < 19)) {
    stop(`This project needs Node.js 20.19 or later; this is ${process.version}.`);
  }
  if (isInstalled()) return;
  const release = takeTurn(join(root, ".installing"));
  try {
    if (isInstalled()) return;
    console.log("Installing packages ...");
    const options = ["ci", "--no-audit", "--no-fund", "--loglevel=error"];
    const run = spawnSync("npm", options, { cwd: root, stdio: "inherit", shell: process.platform === "win32" });
    if (run.error) console.error("There is no npm, which comes with Node.js.");
  } finally {
    release();
  }
  if (!isInstalled()) stop("The packages could not be installed: 'npm ci' failed, its message stands above.");
}

/** Whether the packages here are those of the lock file; npm lists what it installed when it has finished. */
function isInstalled() {
  try {
    const [wanted, present] = ["package-lock.json", "node_modules/.package-lock.json"].map(
      (name) => JSON.parse(readFileSync(join(root, name), "utf8")).packages,
    );
    return Object.entries(wanted).every(
      ([path, { version, optional }]) => path === "" || optional || present[path]?.version === version,
    );
  } catch {
    return false;
  }
}

/** First what draws no window around its pages: a new page costs half the time there. */
const names = [
  "chromium-headless-shell",
  "chromium",
  "chromium-browser",
  "google-chrome",
  "google-chrome-stable",
  "chrome",
  "microsoft-edge",
];
const places = [
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  "/Applications/Chromium.app/Contents/MacOS/Chromium",
  "C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe",
  "C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe",
];

/** The path of a Chromium or Chrome of this machine; CHROME_PATH names another one. */
export function findBrowser() {
  const folders = (process.env.PATH ?? "").split(delimiter);
  const candidates = [
    process.env.CHROME_PATH,
    ...names.flatMap((name) => folders.map((at) => join(at, name))),
    ...places,
  ];
  return candidates.find((path) => path && isExecutable(path));
}

/** @param {string} path */
function isExecutable(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Finds a browser for the tests, or installs Debian's Chromium without windows. */
export function installBrowser() {
  const found = findBrowser();
  if (found) return found;
  const isRoot = process.getuid?.() === 0;
  const prefix = isRoot ? [] : ["sudo", "-n"];
  if (process.platform === "linux" && existsSync("/usr/bin/apt-get")) {
    console.log("Installing Chromium for the browser tests ...");
    const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
    /** @param {string[]} command */
    const apt = (...command) => {
      // A new machine often brings itself up to date meanwhile.
      const [file = "", ...args] = [...prefix, "apt-get", "-o", "DPkg::Lock::Timeout=300", ...command];
      execFileSync(file, args, { stdio: ["ignore", "ignore", "inherit"], env });
    };
    // Not every release has the first of these.
    for (const browser of ["chromium-headless-shell", "chromium"]) {
      if (findBrowser()) break;
      try {
        apt("update", "-qq");
        apt("install", "-y", "-qq", "--no-install-recommends", browser, "fonts-liberation");
      } catch {
        // The sentence below says what to do.
      }
    }
  }
  return (
    findBrowser() ?? stop("The browser tests need Chromium or Chrome: install one, or set CHROME_PATH to its file.")
  );
}
