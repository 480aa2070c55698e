import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, inject } from "vitest";
import { ApplicationMode } from "#core/vocabulary/runtime";
import { Phone } from "./phone";
import { button, control, signIn } from "./user";

/** In the last one the records are at the server, and the device keeps what was opened. */
const modes = { offline: ApplicationMode.Offline, online: ApplicationMode.Online, hybrid: ApplicationMode.Online };
const hybridFeatures = ["UseMobileHybridMode", "UseMobileDataService", "UseDataServiceImport", "UseMobileRecents"];
export type Mode = keyof typeof modes;

/** For a first synchronization on a busy machine. */
export const patience = { timeout: 150_000 };

/**
 * Opens the main page for a user who has signed in, with a part of the company's records. Only the first test that asks for a
 * mode does sign in: all others, also of other files, begin with a copy of its device.
 */
export async function openSignedIn(phone: Phone, mode: Mode): Promise<Page> {
  const name = `signed-in-${mode}`;
  const turn = join(inject("devices"), `.${name}`);
  const isReady = join(turn, "ready");
  if (mkdirSync(turn, { recursive: true })) {
    await makeFirst(name, mode);
    writeFileSync(isReady, "");
  }
  await expect.poll(() => existsSync(isReady), patience).toBe(true);
  await phone.control("imitate", name);
  const page = await phone.open();
  await page.locator('[data-item-marker="Contact"]').waitFor();
  return page;
}

async function makeFirst(name: string, mode: Mode): Promise<void> {
  const phone = new Phone({ name });
  const page = await phone.open("LoginPage.html");
  await button(page, "Continue").waitFor();
  await control(page, "structure", { manifest: [{ SyncOptions: { ModelDataImportLimit: 50 } }] });
  await control(page, "feature", { code: "UseMobileSummaries", state: 1 });
  await control(page, "setting", { code: "MobileApplicationMode", value: modes[mode] });
  if (mode === "hybrid") for (const code of hybridFeatures) await control(page, "feature", { code, state: 1 });
  await button(page, "Continue").tap();
  await signIn(page, "ann", inject("password"));
  await page.waitForURL(/MobileMainPage/, patience);
  await page.locator('[data-item-marker="Contact"]').waitFor();
  await control(page, "snapshot", {});
  await phone.close();
  await phone.control("snapshot");
}
