import { spawnSync } from "node:child_process";
import { availableParallelism } from "node:os";
import { join } from "node:path";
import { installBrowser, installPackages, root, stop } from "./install.js";

/** Half of its time a test in the browser waits until pages have slid in and come to rest. */
const browserWorkers = Math.ceil(availableParallelism() * 1.5);

const steps = [
  { name: "types", says: "types", command: "tsc", args: [] },
  { name: "lint", says: "lint and format", command: "biome", args: ["check", "--error-on-warnings"] },
  { name: "unit", says: "unit tests", command: "vitest", args: ["run", "--project", "unit"] },
  {
    name: "browser",
    says: "browser tests",
    command: "vitest",
    args: ["run", "--project", "browser", `--maxWorkers=${browserWorkers}`],
  },
];

// `npm test` runs every step, and `npm test -- types unit` only those. What else is named chooses among their tests, as in
// `npm test -- unit src/records`.
const given = process.argv.slice(2);
const named = steps.filter(({ name }) => given.includes(name));
const choice = given.filter((word) => !named.some(({ name }) => name === word));
if (choice.length > 0 && !(named.length > 0 && named.every(({ command }) => command === "vitest"))) {
  const names = steps.map(({ name }) => name).join(", ");
  stop(`"${choice[0]}" is none of the steps, which are ${names}. To choose tests, say whose: unit src/records.`);
}

installPackages();
/** @type {string[]} */
const failed = [];
let passed = 0;
for (const { name, says, command, args } of named.length > 0 ? named : steps) {
  if (name === "browser") installBrowser();
  console.log(`\n== ${says}`);
  const program = join(root, "node_modules", ".bin", command);
  const options = { cwd: root, stdio: /** @type {"inherit"} */ ("inherit"), shell: process.platform === "win32" };
  const run = spawnSync(program, [...args, ...choice], options);
  if (run.status === 0) passed++;
  else failed.push(says);
}
if (failed.length > 0) console.error(`\nNot in order: ${failed.join(", ")}.`);
console.log(`\nchecks: ${passed} passed, ${failed.length} failed`);
process.exit(failed.length > 0 ? 1 : 0);
