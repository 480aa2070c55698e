import { readdirSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { root } from "./install.js";

/**
 * Builds the entry pages, the script that stands in for the phone's shell on each page, and the host's own program.
 * @param {{ out?: string, watch?: boolean, onBuilt?: () => void }} [options]
 */
export async function build({ out = join(root, "build"), watch = false, onBuilt } = {}) {
  const { build: run } = await import("vite");
  const pages = join(root, "entry");
  const common = /** @type {const} */ ({ configFile: false, logLevel: watch ? "info" : "warn", clearScreen: false });
  const output = { emptyOutDir: true, sourcemap: true, watch: watch ? {} : null, reportCompressedSize: false };
  const notify = { name: "notify", closeBundle: () => onBuilt?.() };

  await run({
    ...common,
    root: pages,
    base: "./",
    publicDir: false,
    plugins: [notify],
    build: {
      ...output,
      outDir: join(out, "client"),
      target: "es2022",
      modulePreload: { polyfill: false },
      rolldownOptions: {
        input: readdirSync(pages)
          .filter((name) => name.endsWith(".html"))
          .map((name) => join(pages, name)),
      },
    },
  });
  await run({
    ...common,
    root,
    publicDir: false,
    build: {
      ...output,
      outDir: join(out, "page"),
      target: "es2022",
      lib: {
        entry: join(root, "dev/host/page/host.ts"),
        formats: ["iife"],
        name: "QVHostScript",
        fileName: () => "host.js",
      },
    },
  });
  await run({
    ...common,
    root,
    publicDir: false,
    build: { ...output, outDir: join(out, "host"), ssr: join(root, "dev/host/main.ts"), target: "node20" },
  });
}

/** Builds the client below the screen into one script, as Node.js runs it in a context of its own. */
export async function buildScript() {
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
