import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join, relative } from "node:path";
import { fileURLToPath } from "node:url";
import { root } from "./install.js";
import { resources } from "./resources.js";

/**
 * The oldest browsers in which the client runs: those of iOS 16, with which some phones end, and the first that know the unit
 * "lh" of its styles. What scripts miss there is in src/toolkit/oldestBrowsers.ts.
 */
const oldestBrowsers = ["safari16.4", "chrome109"];

/** The client's largest script has 1,228 kB. When the build warns, it has grown by a tenth: see what came in, or raise this. */
const largestScript = 1350;

/** That a build took long says nothing of it on a busy machine. */
export const checks = { bundlerTimings: false };

/**
 * Builds the entry pages, the script that stands in for the phone's shell on each page, and the host's own program. While
 * watching, it answers after the first builds and then tells which part was built again. What an earlier build has left
 * goes, unless somebody still uses it.
 * @param {{ out?: string, isUsed?: boolean, watch?: boolean, onBuilt?: (part: string, seconds: number) => void }} [options]
 */
export async function build({ out = join(root, "build"), isUsed = false, watch = false, onBuilt } = {}) {
  const vite = await import("vite");
  const pages = join(root, "entry");
  const names = [...readdirSync(pages).filter((name) => name.endsWith(".html")), "gallery.html"];
  const input = names.map((name) => join(pages, name));
  const script = join(root, "dev/host/page/host.ts");
  // What a chunk that is loaded later shares with the client stays in the client's: its start would load two.
  const output = { codeSplitting: { groups: [{ name: "everything", test: isLoadedAtStart }] } };
  /** @type {Record<string, import("vite").InlineConfig>} */
  const parts = {
    client: {
      root: pages,
      base: "./",
      plugins: [gallery(join(pages, "gallery.html")), resources()],
      build: { target: oldestBrowsers, modulePreload: { polyfill: false }, rolldownOptions: { input, output } },
    },
    page: {
      build: {
        target: "es2022",
        lib: { entry: script, formats: ["iife"], name: "QVHostScript", fileName: () => "host.js" },
      },
    },
    host: { build: { ssr: join(root, "dev/host/main.ts"), target: "node20" } },
  };
  for (const [part, config] of Object.entries(parts)) {
    const result = await vite.build({
      root,
      configFile: false,
      publicDir: false,
      logLevel: "warn",
      ...config,
      plugins: [...(config.plugins ?? []), ...(isUsed ? [] : [leftovers()])],
      build: {
        emptyOutDir: false,
        sourcemap: true,
        // Whoever saves a file waits for it.
        minify: watch ? false : undefined,
        reportCompressedSize: false,
        chunkSizeWarningLimit: largestScript,
        watch: watch ? {} : null,
        outDir: join(out, part),
        ...config.build,
        rolldownOptions: { checks, ...config.build?.rolldownOptions },
      },
    });
    if ("on" in result) await watched(result, (seconds) => onBuilt?.(part, seconds));
  }
}

/** @param {string} id */
function isLoadedAtStart(id) {
  const path = relative(root, id).replaceAll("\\", "/");
  return /^(src|resources)\//.test(path) && !path.startsWith("src/rich/charts/library/");
}

/** Removes what an earlier build has left, once the new files stand: a page that is loaded meanwhile finds its own. */
function leftovers() {
  return /** @type {import("vite").Plugin} */ ({
    name: "leftovers",
    writeBundle({ dir = "" }, files) {
      for (const name of readdirSync(dir, { recursive: true, encoding: "utf8" })) {
        const file = join(dir, name);
        if (!Object.hasOwn(files, name.replaceAll("\\", "/")) && statSync(file).isFile()) rmSync(file);
      }
    },
  });
}

/**
 * Waits for the first build of a watcher that succeeds, and reports the later ones.
 * @param {import("vite").Rolldown.RolldownWatcher} watcher @param {(seconds: number) => void} onBuilt
 */
function watched(watcher, onBuilt) {
  return /** @type {Promise<void>} */ (
    new Promise((resolve) => {
      let isFirst = true;
      let hasFailed = false;
      let began = 0;
      watcher.on("event", ({ code }) => {
        if (code === "START") [hasFailed, began] = [false, performance.now()];
        if (code === "ERROR") hasFailed = true;
        if (code !== "END" || hasFailed) return;
        if (isFirst) resolve();
        else onBuilt((performance.now() - began) / 1000);
        isFirst = false;
      });
    })
  );
}

/**
 * Builds the gallery of dev/gallery as if its page stood among the entry pages, whose scripts it shares.
 * @param {string} page
 */
function gallery(page) {
  return {
    name: "gallery",
    /** @param {string} id */
    resolveId: (id) => (id === page ? id : null),
    /** @param {string} id */
    load: (id) => (id === page ? readFileSync(join(root, "dev/gallery/gallery.html"), "utf8") : null),
  };
}

/**
 * Answers the client below the screen as one script, which Node.js runs in a context of its own. Tests ask for it from many
 * processes: it is built once for each state of the code.
 */
export async function buildScript() {
  const [sources, folder] = [join(root, "src"), join(root, "build/script")];
  const names = readdirSync(sources, { recursive: true, encoding: "utf8" }).filter((name) =>
    /(?<!\.test)\.ts$/.test(name),
  );
  const hash = createHash("sha1");
  for (const name of names.sort()) hash.update(name).update(readFileSync(join(sources, name)));
  const file = join(folder, `${hash.digest("hex")}.js`);
  if (existsSync(file)) return readFileSync(file, "utf8");
  const code = await bundleScript();
  mkdirSync(folder, { recursive: true });
  for (const name of readdirSync(folder)) {
    const old = join(folder, name);
    const { mtimeMs = Number.POSITIVE_INFINITY } = statSync(old, { throwIfNoEntry: false }) ?? {};
    if (mtimeMs < Date.now() - 3_600_000) rmSync(old, { force: true });
  }
  const part = `${file}-${process.pid}`;
  writeFileSync(part, code);
  renameSync(part, file);
  return code;
}

async function bundleScript() {
  const { build: run } = await import("vite");
  const lib = { entry: join(root, "src/belowScreen.ts"), formats: /** @type {["iife"]} */ (["iife"]), name: "client" };
  const result = await run({
    configFile: false,
    logLevel: "warn",
    root,
    publicDir: false,
    build: { write: false, minify: false, sourcemap: "inline", target: "node20", lib },
  });
  const [bundle] = Array.isArray(result) ? result : [result];
  if (!bundle || !("output" in bundle)) throw new Error("The client's script was not built");
  return bundle.output[0].code;
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await build({ out: process.argv[2] });
