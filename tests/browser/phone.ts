import { type Browser, type BrowserContext, chromium, type Page } from "playwright-core";
import { afterAll, beforeEach, expect, inject } from "vitest";
import type { Controls } from "../../dev/host/controls";
import { findBrowser } from "../../scripts/install.js";

let browser: Browser | undefined;

afterAll(async () => {
  await browser?.close();
  browser = undefined;
});

const sizes = { phone: { width: 360, height: 740 }, tablet: { width: 1024, height: 768 } };

export interface PhoneOptions {
  size?: keyof typeof sizes;
  /** The page's query, such as "platform=webkit". */
  query?: string;
}

let count = 0;

/** A device of its own, with an empty folder: pages opened on it share database and files. */
export class Phone {
  readonly name = `test-${process.pid}-${++count}`;
  private context: BrowserContext | undefined;
  /** Errors that a page reported and that the test didn't expect. */
  readonly errors: string[] = [];

  constructor(private readonly options: PhoneOptions = {}) {}

  async open(file = "MobileMainPage.html", query = this.options.query ?? ""): Promise<Page> {
    browser ??= await chromium.launch({ executablePath: findBrowser() });
    if (!this.context) {
      const mobile = this.options.size === "tablet" ? "" : "Mobile ";
      this.context = await browser.newContext({
        viewport: sizes[this.options.size ?? "phone"],
        hasTouch: true,
        isMobile: true,
        deviceScaleFactor: 2,
        userAgent: `Mozilla/5.0 (Linux; Android 14) AppleWebKit/537.36 Chrome/120.0.0.0 ${mobile}Safari/537.36`,
      });
    }
    const page = await this.context.newPage();
    page.on("pageerror", (error) => this.errors.push(error.message));
    await page.goto(`${inject("hostAddress")}/${this.name}/${file}${query ? `?${query}` : ""}`);
    return page;
  }

  /** Uses one of the device's controls for tests, by name. */
  async control<T = unknown>(name: keyof Controls, ...args: unknown[]): Promise<T> {
    const address = `${inject("hostAddress")}/${this.name}/controls/${name}`;
    const response = await fetch(address, { method: "POST", body: JSON.stringify(args) });
    if (!response.ok) throw new Error(await response.text());
    return (await response.json()) as T;
  }

  async close(): Promise<void> {
    await this.context?.close();
  }
}

/** Opens a group of the gallery anew before each test of a file; the group "empty" shows nothing but has all classes. */
export function openGalleryEach(group: string, onOpen: (page: Page) => unknown): void {
  const phone = new Phone();
  let page: Page | undefined;
  beforeEach(async () => {
    await page?.close();
    page = await phone.open(`gallery.html#${group}`);
    await onOpen(page);
  });
  afterAll(async () => {
    expect(phone.errors).toEqual([]);
    await phone.close();
  });
}
