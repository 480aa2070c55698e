import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { installBrowser, installPackages, root } from "./install.js";

const steps = {
  types: { says: "types", command: "tsc", args: [] },
  lint: { says: "lint and format", command: "biome", args: ["check", "--error-on-warnings"] },
  unit: { says: "unit tests", command: "vitest", args: ["run", "--project", "unit"] },
  browser: { says: "browser tests", command: "vitest", args: ["run", "--project", "browser"] },
};

/** `npm test` runs every step; `npm test -- types unit` only those. */
const wanted = process.argv.slice(2);
const unknown = wanted.find((name) => !Object.hasOwn(steps, name));
if (unknown) {
  console.error(`There is no step "${unknown}"; the steps are ${Object.keys(steps).join(", ")}.`);
  process.exit(1);
}

installPackages();
/** @type {string[]} */
const failed = [];
let passed = 0;
for (const [name, { says, command, args }] of Object.entries(steps)) {
  if (wanted.length > 0 && !wanted.includes(name)) continue;
  if (name === "browser") installBrowser();
  console.log(`\n== ${says}`);
  const program = join(root, "node_modules", ".bin", command);
  const run = spawnSync(program, args, { cwd: root, stdio: "inherit", shell: process.platform === "win32" });
  if (run.status === 0) passed++;
  else failed.push(says);
}
if (failed.length > 0) console.error(`\nNot in order: ${failed.join(", ")}.`);
console.log(`\nchecks: ${passed} passed, ${failed.length} failed`);
process.exit(failed.length > 0 ? 1 : 0);
