import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { installBrowser, installPackages, root } from "./install.js";

/** `npm run bench` measures everything; `npm run bench -- list` only the files whose names contain "list". */
installPackages();
installBrowser();
const program = join(root, "node_modules", ".bin", "vitest");
const args = [
  "run",
  ...process.argv.slice(2),
  "--project",
  "bench",
  "--reporter=dot",
  "--reporter=./scripts/benchReporter.js",
  "--disable-console-intercept",
];
const run = spawnSync(program, args, { cwd: root, stdio: "inherit", shell: process.platform === "win32" });
process.exit(run.status ?? 1);
