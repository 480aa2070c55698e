/*
 * Measures how soon the first rows of a section appear after a tap, and how evenly frames come
 * while someone types a search, with a hundred thousand records added. Signing in and copying rows
 * happen once at full speed; each round then goes to the accounts, slows the processor, taps and
 * compares the page's work before and after. The typing comes last and relies on the last round
 * having left the contacts open. Functions handed to page.evaluate run in the page, so they can
 * use nothing of this module but their arguments.
 */
import type { Page } from "playwright-core";
import { afterAll, expect, inject, test } from "vitest";
import { Phone } from "../tests/browser/phone";
import { median } from "./quantiles";
import { watchWork } from "./work";

const phone = new Phone();
afterAll(() => phone.close());

const count = 100_000;
const rounds = 7;

test(`a section with ${count.toLocaleString("en")} records, on a processor four times slower`, async () => {
  const page = await phone.open("LoginPage.html");
  await signIn(page);
  await page.evaluate(addContacts, count);
  const { session, readWork } = await watchWork(page);

  const [times, work] = [[], []] as number[][];
  // The first opening, which loads the section's scripts, doesn't count.
  for (let round = 0; round <= rounds; round++) {
    // The way to the menu lies before the slowdown and the first reading, so its work isn't
    // counted.
    await openMenu(page);
    await session.send("Emulation.setCPUThrottlingRate", { rate: 4 });
    const before = await readWork();
    const time = await page.evaluate(openSection);
    const after = await readWork();
    await session.send("Emulation.setCPUThrottlingRate", { rate: 1 });
    // Rounds 0 to 7 make eight openings, of which seven are kept.
    if (round === 0) continue;
    times?.push(time);
    work?.push(after - before);
  }
  console.log(`first rows ${median(times ?? []).toFixed(0)} ms after the tap, the page's slide included`);
  console.log(`${median(work ?? []).toFixed(0)} ms of the page's own work until then`);

  await session.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  // The note asks for the next frame again and again, so the list keeps growing while the test
  // types. It hangs on globalThis because the later evaluate shares no variables with this one.
  await page.evaluate(() => {
    const frames: number[] = [];
    const note = (time: number) => {
      frames.push(time);
      requestAnimationFrame(note);
    };
    requestAnimationFrame(note);
    Object.assign(globalThis, { frames });
  });
  await page.getByPlaceholder("Search").pressSequentially("penrose 99", { delay: 80 });
  const waits = await page.evaluate(() => {
    const { frames } = globalThis as unknown as { frames: number[] };
    // Leaving out the first frame makes the index point at the frame before: times of 0, 16 and 50
    // give waits of 16 and 34.
    return frames.slice(1).map((time, index) => time - (frames[index] as number));
  });
  // At 60 frames a second two frames last 33.3 ms, so a wait counts as late when more than one
  // frame was missed or nearly so.
  const slow = waits.filter((wait) => wait > 34).length;
  console.log(
    `typing: ${slow} of ${waits.length} frames came late, the worst after ${Math.max(...waits).toFixed(0)} ms`,
  );
  expect(times).toHaveLength(rounds);
});

async function signIn(page: Page): Promise<void> {
  const go = page.getByRole("button", { name: "Continue", exact: true });
  await go.waitFor();
  // Waits for the server's answer before Continue is tapped, so the setting is in place when the
  // client goes on.
  await page.evaluate(() => {
    const body = JSON.stringify({ manifest: [{ SyncOptions: { ModelDataImportLimit: 50 } }] });
    return fetch("server/__dev/structure", { method: "POST", body });
  });
  await go.tap();
  await page.getByLabel("Username").fill("ann");
  await page.getByLabel("Password").fill(inject("password"));
  await page.keyboard.press("Enter");
  await page.waitForURL(/MobileMainPage/, { timeout: 120_000 });
  await page.locator('[data-item-marker="Contact"]').waitFor();
}

/** Copies the contacts that there are until there are so many. */
function addContacts(count: number): Promise<void> {
  // biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
  const { DBExecutor } = (globalThis as any).Quovane;
  const ask = (sql: string) =>
    new Promise<{ rows: { item(index: number): Record<string, unknown> } }[]>((success, failure) =>
      DBExecutor.executeSql({ sqls: [sql], success, failure }),
    );
  return ask("SELECT * FROM Contact LIMIT 1").then(async ([found]) => {
    // Needs one contact to read the column names from. Id and Name are left out because the insert
    // makes them itself; the array turns into a list with commas inside the SQL.
    const names = Object.keys(found?.rows.item(0) ?? {}).filter((name) => name !== "Id" && name !== "Name");
    // The contacts are numbered from 0 and copied in turns: with three of them, i = 7 copies place
    // 1 and adds " 7" to its name. The id comes from i as well, so 255 begins with 000000ff and no
    // two copies share one.
    await ask(`WITH RECURSIVE
      number(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM number WHERE i < ${count}),
      known AS (SELECT *, ROW_NUMBER() OVER () - 1 AS place, COUNT(*) OVER () AS total FROM Contact)
      INSERT INTO Contact (Id, Name, ${names})
      SELECT printf('%08x-0000-4000-8000-%012x', i, i), Name || ' ' || i, ${names}
      FROM number JOIN known ON place = i % total`);
  });
}

/** Goes to another section, and opens the menu there. */
async function openMenu(page: Page): Promise<void> {
  const entry = page.locator('[data-item-marker="Account"]');
  const openFrom = (id: string) => page.locator(`#${id} [aria-label="Select Section"]`).tap();
  if (!(await entry.isVisible())) await openFrom("ContactGridPage");
  await entry.tap();
  await page.locator("#AccountGridPage .x-list-item").first().waitFor();
  // The old page must be gone, or openSection would find its rows at once and measure nothing.
  await page.locator("#ContactGridPage").waitFor({ state: "detached" });
  await openFrom("AccountGridPage");
  // A trial click waits until the entry is visible, at rest and not covered, but doesn't press it.
  await entry.click({ trial: true });
}

/** Taps on the section; answers how long it took until its first rows were painted. */
function openSection(): Promise<number> {
  const entry = document.querySelector('[data-item-marker="Contact"]') as HTMLElement;
  const start = performance.now();
  entry.click();
  return new Promise((done) => {
    const look = () => {
      const page = document.querySelector("#ContactGridPage");
      // Rows alone aren't enough: the page's own slide must have ended too.
      const isThere = page?.querySelector(".x-list-item .x-list-title") && page.getAnimations().length === 0;
      // The timeout lets the browser paint the frame in which the rows were found before the clock
      // is read.
      if (isThere) setTimeout(() => done(performance.now() - start));
      else requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
}
