import { join } from "node:path";
import { chromium } from "playwright-core";
import { expect, test } from "vitest";
import { findBrowser, root } from "../scripts/install.js";
import type { Way } from "./list/page";

const ways: readonly Way[] = ["by hand", "the list", "by a library"];
const rounds = 5;
const flings = 3;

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

  // The ways take turns, so that whatever else the machine does meets them alike. The first turn, in which the browser
  // reads the images and compiles the scripts, doesn't count.
  const work = new Map<Way, number[]>(ways.map((way) => [way, []]));
  for (let round = 0; round <= rounds; round++) {
    for (const way of ways) {
      const measured = await page.evaluate(
        ([way, flings]) => (globalThis as unknown as { run(...args: unknown[]): Promise<number[]> }).run(way, flings),
        [way, flings] as const,
      );
      if (round > 0) work.get(way)?.push(...measured);
    }
  }
  await browser.close();

  for (const measured of work.values()) measured.sort((a, b) => a - b);
  const plain = usual(work.get("by hand") as number[]);
  for (const way of ways) {
    const measured = work.get(way) as number[];
    const quick = measured.filter((duration) => duration < 8).length / measured.length;
    console.log(
      `${way.padEnd(13)} ${usual(measured).toFixed(2)} ms a frame, ${at(measured, 0.95).toFixed(2)} ms at 95%, ` +
        `${(quick * 100).toFixed(1)}% under 8 ms; ${(usual(measured) / plain).toFixed(2)} times the rows written by hand`,
    );
    expect(measured.length).toBeGreaterThan(100);
  }
});

/** The mean without the slowest frames, in which the machine did something else. */
const usual = (sorted: readonly number[]) => {
  const counted = sorted.slice(0, Math.floor(sorted.length * 0.95));
  return counted.reduce((sum, duration) => sum + duration, 0) / counted.length;
};
const at = (sorted: readonly number[], share: number) => sorted[Math.floor(sorted.length * share)] as number;

/** The page's script and styles, made as the client's are. */
async function buildPage(): Promise<{ name: string; text: string }[]> {
  const { build } = await import("vite");
  const lib = { entry: join(root, "bench/list/page.ts"), formats: ["iife" as const], name: "bench" };
  const result = await build({
    configFile: false,
    logLevel: "warn",
    root,
    publicDir: false,
    define: { "process.env.NODE_ENV": '"production"' },
    build: { write: false, target: "es2022", lib },
  });
  const [bundle] = Array.isArray(result) ? result : [result];
  if (!bundle || !("output" in bundle)) throw new Error("The page was not built");
  return bundle.output.map((file) => ({
    name: file.fileName,
    text: file.type === "chunk" ? file.code : String(file.source),
  }));
}
