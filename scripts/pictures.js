import { fork } from "node:child_process";
import { once } from "node:events";
import { rmSync } from "node:fs";
import { join } from "node:path";
import { build } from "./build.js";
import { installBrowser, installPackages, root } from "./install.js";

// Takes the pictures of the README anew, of a phone and a tablet on which somebody looks around for the first time.

installPackages();
const executablePath = installBrowser();
const { chromium } = await import("playwright-core");
const folder = join(root, `build/pictures-${process.pid}`);
await build({ out: join(folder, "build") });
const host = fork(join(folder, "build/host/main.js"), { cwd: folder });
const [port] = await once(host, "message");
const browser = await chromium.launch({ executablePath });

const phone = await open("phone", { width: 1440, height: 900 });
await phone.page.addStyleTag({
  content: "body { background: none !important } .phone { box-shadow: none !important }",
});
for (const [section, name] of [
  ["Contact", "contact"],
  ["Deal", "deal"],
]) {
  await show(phone, section);
  await phone.page.locator(".phone").screenshot({ path: join(root, `docs/${name}.png`), omitBackground: true });
  await phone.page.goBack();
  await rest(phone);
}
const tablet = await open("tablet", { width: 1180, height: 820 });
await show(tablet, "Contact");
await tablet.page.screenshot({ path: join(root, "docs/tablet.png") });
await tablet.page.frame("application")?.evaluate(stopClock, nextTuesday());
await choose(tablet, "Activity");
await tablet.application.locator(".x-schedule-item").first().waitFor();
await rest(tablet);
await tablet.page.screenshot({ path: join(root, "docs/schedule.png") });

await browser.close();
host.disconnect();
await once(host, "exit");
rmSync(folder, { recursive: true });

/** Opens a device and looks at the demo company. @param {string} name @param {{ width: number, height: number }} viewport */
async function open(name, viewport) {
  const page = await browser.newPage({ viewport, deviceScaleFactor: 1.5 });
  page.setDefaultTimeout(200_000);
  await page.goto(`http://127.0.0.1:${port}/${name}/`);
  const application = page.frameLocator("[name=application]");
  await application.getByText("Demo login").click();
  await application.getByRole("button", { name: "Next" }).click();
  await application.locator("[data-item-marker=Contact]").waitFor();
  return { page, application };
}

/** A morning on which much is still to come. */
function nextTuesday() {
  const day = new Date();
  const wait = (9 - day.getDay()) % 7 || 7;
  return new Date(day.getFullYear(), day.getMonth(), day.getDate() + wait, 10, 30).getTime();
}

/** Runs on the page, for which it is that time from now on. @param {number} now */
function stopClock(now) {
  Date.now = () => now;
  globalThis.Date = new Proxy(Date, {
    construct: (target, parts) => Reflect.construct(target, parts.length > 0 ? parts : [now]),
  });
}

/** Opens a section. @param {Awaited<ReturnType<typeof open>>} device @param {string | undefined} section */
async function choose(device, section) {
  const { application } = device;
  const entry = application.locator(`[data-item-marker=${section}]:not(.x-base-page)`);
  await rest(device);
  if (!(await entry.isVisible())) await application.getByRole("button", { name: "Select Section" }).first().click();
  await rest(device);
  await entry.click();
  await rest(device);
}

/**
 * Shows the first record of a section that has a picture, or else the first.
 * @param {Awaited<ReturnType<typeof open>>} device @param {string | undefined} section
 */
async function show(device, section) {
  const { application } = device;
  await choose(device, section);
  const rows = application.locator(".x-base-page .x-list-item").filter({ visible: true });
  await rows.first().waitFor();
  await rest(device);
  const pictured = rows.filter({ has: application.locator(".x-icon:not(.x-icon-default)") });
  await ((await pictured.count()) > 0 ? pictured : rows).first().click();
  await rest(device);
}

/** Waits until all has come, and stands still. @param {Awaited<ReturnType<typeof open>>} device */
async function rest({ page }) {
  await page.waitForTimeout(1000);
  await page.frame("application")?.waitForFunction(() => {
    const isEndless = (/** @type {Animation} */ { effect }) =>
      effect?.getComputedTiming().endTime === Number.POSITIVE_INFINITY;
    return document.getAnimations().every(isEndless);
  });
}
