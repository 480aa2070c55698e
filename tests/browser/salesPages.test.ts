/*
 * Walks a signed-in user through one change of a deal and checks that two pages agree on it. The
 * dashboard's stage counts are read first, then the carousel is swiped to a deal in Qualification,
 * which is moved to Proposal on its own page. The dashboard is opened again and has to show one
 * deal fewer and one more. The three runs differ in screen size and in when the server can be
 * reached.
 */
import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { Phone } from "./phone";
import { openSignedIn } from "./signedIn";
import { drag } from "./touch";
import { button, choose, control, rest } from "./user";

let phone: Phone;
afterEach(() => phone.close());

const visible = (page: Page, selector: string) => page.locator(selector).filter({ visible: true });

/** What is said of a chart, as text. */
const read = (page: Page, title: string) =>
  page.locator(`[aria-label="${title}"] .x-chart-text`).textContent({ timeout: 30_000 });
/** The open deals in each stage. */
const readStages = async (page: Page) =>
  ((await read(page, "Open deals by stage")) ?? "").match(/\d+/g)?.map(Number) ?? [];

test.each([
  { size: "phone", mode: "offline" },
  { size: "tablet", mode: "online" },
  { size: "phone", mode: "hybrid" },
] as const)(
  "the sales dashboard and the carousel of deals follow what is done to a deal on a $size that works $mode",
  async ({ size, mode }) => {
    phone = new Phone({ size });
    const page = await openSignedIn(phone, mode);
    // The server is out of reach from the start except in hybrid mode. Online, the dashboard then
    // has to offer "Try again" and recover once the server is back; offline, it stays away to the
    // end.
    await control(page, "unavailable", { on: mode !== "hybrid" });

    await choose(page, "SalesDashboard");
    if (mode === "online") {
      await button(page, "Try again").waitFor();
      await control(page, "unavailable", { on: false });
      await button(page, "Try again").tap();
    }
    const [qualification = 0, ...others] = await readStages(page);
    const [target, forecast] = [
      await read(page, "Target reached in 12 months, %"),
      await read(page, "Forecast, £ thousand"),
    ];
    expect([target, forecast]).toEqual([
      expect.stringMatching(/: [1-9]\d+$/),
      expect.stringMatching(/Likely: \w+ [1-9]/),
    ]);
    // Equal tops mean that the first two cards stand side by side, which is expected of the tablet
    // alone.
    const cards = await visible(page, ".x-grid-layout .x-form-fieldset").evaluateAll((all) =>
      all.slice(0, 2).map((card) => card.getBoundingClientRect().top),
    );
    expect(cards[0] === cards[1]).toBe(size === "tablet");

    await choose(page, "DealCarousel");
    const stage = visible(page, ".x-carousel .x-item-active").getByText("Qualification");
    const carousel = visible(page, ".x-carousel");
    await carousel.waitFor();
    // The page slides in.
    await rest(page);
    const { x = 0, width = 0 } = (await carousel.boundingBox()) ?? {};
    while (!(await stage.isVisible())) {
      const title = await visible(page, ".x-carousel-indicator-title").innerText();
      const active = await page.evaluate(() =>
        document.querySelector(".x-carousel-indicator-active")?.matches(":last-child"),
      );
      // Fails at the last card instead of swiping on until the time runs out. The title is
      // compared with itself just to appear in the message.
      expect([title, active]).toEqual([title, false]);
      await drag(page, [x + width * 0.8, 500], [x + width * 0.5, 500], [x + width * 0.2, 500]);
      await page.waitForFunction(() => !document.querySelector(".x-carousel-moving"));
    }
    await visible(page, ".x-carousel .x-item-active").getByText("Show the deal").tap();
    const record = visible(page, ".x-preview-page");
    // What the device keeps is sent later: the server counts it only then.
    if (mode === "hybrid") await control(page, "rule", { match: { method: "MERGE" }, do: { hold: "deal" } });
    await record.locator("[id$=_Stage_Column]").tap();
    await page.getByRole("dialog").getByText("Proposal", { exact: true }).tap();

    await choose(page, "SalesDashboard");
    // In hybrid mode the chart is drawn while the write is still held, so the poll below proves
    // that it follows once the write is let go.
    await read(page, "Open deals by stage");
    if (mode === "hybrid") await control(page, "release", { name: "deal" });
    // Counts of 5, 2 and 1 have to become 4, 3 and 1.
    await expect.poll(() => readStages(page)).toEqual([qualification - 1, (others[0] ?? 0) + 1, others[1]]);
    expect(phone.errors).toEqual([]);
  },
  180_000,
);
