import { join } from "node:path";
import { chromium } from "playwright-core";
import { expect, test } from "vitest";
import { findBrowser, root } from "../scripts/install.js";
import type { Bench, Way } from "./list/page";
import { median, quantile } from "./quantiles";

const ways: readonly Way[] = ["by hand", "the list"];
const rounds = 5;
const flings = 3;

/** In milliseconds: the work of each frame, and all that the page did meanwhile, also between frames. */
interface Measured {
  readonly frames: number[];
  readonly wholes: number[];
}

test("scrolling a list of 10,000 records on a processor six times slower", async () => {
  const browser = await chromium.launch({ executablePath: findBrowser() });
  const page = await browser.newPage({ viewport: { width: 360, height: 740 }, hasTouch: true, isMobile: true });
  // Without its viewport line a page is laid out as wide as on a desk, with three times the rows.
  const viewport = '<meta name="viewport" content="width=device-width, initial-scale=1">';
  await page.setContent(`<!doctype html><html><head>${viewport}</head><body></body></html>`);
  for (const { name, text } of await buildPage()) {
    if (name.endsWith(".css")) await page.addStyleTag({ content: text });
    else await page.addScriptTag({ content: text });
  }
  const session = await page.context().newCDPSession(page);
  await session.send("Emulation.setCPUThrottlingRate", { rate: 6 });
  await session.send("Performance.enable");
  const readWork = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return (metrics.find(({ name }) => name === "TaskDuration")?.value ?? 0) * 1000;
  };
  const bench = await page.evaluateHandle(() => (globalThis as unknown as { bench: Bench }).bench);

  // The ways take turns, so that whatever else the machine does meets them alike. The first turn, in which the browser
  // reads the images and compiles the scripts, doesn't count.
  const work = new Map<Way, Measured>(ways.map((way) => [way, { frames: [], wholes: [] }]));
  for (let round = 0; round <= rounds; round++) {
    for (const way of ways) {
      await bench.evaluate((bench, way) => bench.show(way), way);
      const before = await readWork();
      const frames = await bench.evaluate((bench, flings) => bench.scroll(flings), flings);
      const whole = (await readWork()) - before;
      if (round === 0) continue;
      work.get(way)?.frames.push(...frames);
      work.get(way)?.wholes.push(whole / frames.length);
    }
  }
  await browser.close();

  const plain = median(work.get("by hand")?.wholes ?? []);
  for (const [way, { frames, wholes }] of work) {
    const quick = frames.filter((duration) => duration < 8).length / frames.length;
    const whole = median(wholes);
    console.log(
      `${way.padEnd(8)} ${(quick * 100).toFixed(1)}% of frames under 8 ms, 95% under ${quantile(frames, 0.95).toFixed(1)} ms; ` +
        `${whole.toFixed(2)} ms of work for each frame, also between frames, ` +
        `${(whole / plain).toFixed(2)} times the rows written by hand`,
    );
    expect(frames.length).toBeGreaterThan(100);
  }
});

/** The page's script and styles, made as the client's are. */
async function buildPage(): Promise<{ name: string; text: string }[]> {
  const { build } = await import("vite");
  const lib = { entry: join(root, "bench/list/page.ts"), formats: ["iife" as const], name: "bench" };
  const result = await build({
    configFile: false,
    logLevel: "warn",
    root,
    publicDir: false,
    build: { write: false, target: "es2022", lib },
  });
  const [bundle] = Array.isArray(result) ? result : [result];
  if (!bundle || !("output" in bundle)) throw new Error("The page was not built");
  return bundle.output.map((file) => ({
    name: file.fileName,
    text: file.type === "chunk" ? file.code : String(file.source),
  }));
}
