import { fork } from "node:child_process";
import { rmSync } from "node:fs";
import { availableParallelism } from "node:os";
import { join } from "node:path";
import { buildScript, checks } from "./build.js";
import { installPackages, root, stop } from "./install.js";

// Synchronizes while all goes wrong that can. `npm run simulate -- 10000` tries so many seeds, and `-- 500-10000` those from the
// first number on, for as many seconds at most as a further number says. It tells of the first after which something was missing.
// `npm run simulate -- seed 42` shows that one step by step.

const [first = "300", second = "Infinity"] = process.argv.slice(2);
const [last = 0, start = 1] = first.split("-").map(Number).reverse();
const limit = Number(second);
const seedsOfProcess = 200;
/** Without a limit each process would take gigabytes before it clears away, and the machine would stand still. */
const execArgv = ["--enable-source-maps", "--max-semi-space-size=64", "--max-old-space-size=1000"];
if (!(limit > 0) || !(last > 0 || first === "seed")) stop("Say how many seeds, or `seed` and the number of one.");

installPackages();
const program = await buildSimulation();
await buildScript();
if (first === "seed") fork(program, [second]).on("exit", (code) => process.exit(code ?? 1));
else await tryAll();

/** Bundles the program that simulates; it finds the scripts of this folder where they are. */
async function buildSimulation() {
  const { build } = await import("vite");
  const outDir = join(root, `build/simulation-${process.pid}`);
  process.on("exit", () => rmSync(outDir, { recursive: true, force: true }));
  process.on("SIGTERM", () => process.exit(1));
  await build({
    ...{ root, configFile: false, publicDir: false, logLevel: "warn" },
    build: {
      ...{ ssr: join(root, "tests/simulation/main.ts"), target: "node20", outDir, minify: false, sourcemap: true },
      rolldownOptions: { checks, external: [/scripts\/\w+\.js$/] },
    },
  });
  return join(outDir, "main.js");
}

async function tryAll() {
  /** @typedef {import("../tests/simulation/main.ts").Report} Report */
  /** @type {Report | undefined} */
  let worst;
  let next = start;
  let done = 0;
  const began = Date.now();
  const goesOn = () => next <= last && !worst && Date.now() - began < limit * 1000;
  /** Has a process of its own try some seeds. Each leaves something in the memory, which goes with the process. */
  const trySome = () => {
    const child = fork(program, { execArgv });
    let left = seedsOfProcess;
    child.on("message", (/** @type {"ready" | Report} */ report) => {
      if (report !== "ready") {
        done++;
        if (report.faults.length > 0 && !(worst && worst.seed < report.seed)) worst = report;
        if (done % 1000 === 0) console.log(`${done} seeds`);
      }
      // Those before the one that has failed are under way: one of them may fail, too.
      if (left-- > 0 && goesOn()) child.send(next++);
      else child.disconnect();
    });
    return new Promise((ended) => child.on("exit", ended));
  };
  const codes = await Promise.all(
    Array.from({ length: Math.min(availableParallelism(), last - next + 1) }, async () => {
      let code = 0;
      while (code === 0 && goesOn()) code = await trySome();
      return code;
    }),
  );
  if (worst) {
    const { seed, story, faults } = worst;
    console.error([...story, "", ...faults, "", `Seed ${seed} failed: npm run simulate -- seed ${seed}`].join("\n"));
    process.exit(1);
  }
  if (done < next - start) stop(`A process ended before its time (${codes.join(", ")}).`);
  console.log(`${done} seeds, and nothing was lost (${Math.round((Date.now() - began) / 1000)} s).`);
}
