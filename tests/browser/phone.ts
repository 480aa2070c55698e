import { isDeepStrictEqual } from "node:util";
import { type Browser, type BrowserContext, chromium, type Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, inject } from "vitest";
import type { Stage } from "../../dev/gallery/stage";
import type { Controls } from "../../dev/host/controls";
import { findBrowser } from "../../scripts/install.js";
import { tapWhatHasArrived } from "./touch";

declare global {
  /** On the gallery's pages. */
  var stage: Stage;
}

/** Serves all test files of this process, and ends with it. */
let browser: Browser | undefined;

type Size = keyof typeof sizes;
const sizes = {
  phone: { width: 360, height: 740 },
  tablet: { width: 1024, height: 768 },
  /** A laptop's window, with a mouse. */
  desk: { width: 1440, height: 900 },
};

export interface PhoneOptions {
  size?: Size;
  /** The page's query, such as "platform=webkit". */
  query?: string;
  /** Names the device for other tests. */
  name?: string;
}

let count = 0;

/** A device of its own, with an empty folder: pages opened on it share database and files. */
export class Phone {
  readonly name: string;
  private context: BrowserContext | undefined;
  /** Errors that a page reported and that the test didn't expect. */
  readonly errors: string[] = [];

  constructor(private readonly options: PhoneOptions = {}) {
    this.name = options.name ?? `test-${process.pid}-${++count}`;
  }

  async open(file = "MobileMainPage.html", query = this.options.query ?? ""): Promise<Page> {
    const isFirst = !browser;
    // As on a phone in the language of the page, its number inputs write and read numbers as that does.
    const args = ["--enable-blink-features=LangAttributeAwareFormControlUI"];
    browser ??= await chromium.launch({ executablePath: findBrowser(), args });
    if (!this.context) {
      const { size = "phone" } = this.options;
      const mobile = size === "tablet" ? "" : "Mobile ";
      const device = {
        hasTouch: true,
        isMobile: true,
        deviceScaleFactor: 2,
        userAgent: `Mozilla/5.0 (Linux; Android 14) AppleWebKit/537.36 Chrome/120.0.0.0 ${mobile}Safari/537.36`,
      };
      this.context = await browser.newContext({ viewport: sizes[size], ...(size !== "desk" && device) });
    }
    // On a busy machine a synchronization takes its time, too.
    this.context.setDefaultTimeout(55_000);
    const page = await this.context.newPage();
    if (isFirst) tapWhatHasArrived(page);
    page.on("pageerror", (error) => this.errors.push(error.message));
    await page.goto(this.address(file, query));
    return page;
  }

  /** Opens a page that has all of the client's classes, and on which nothing else goes on. */
  async openQuiet(query = this.options.query ?? ""): Promise<Page> {
    const page = await this.open("gallery.html", `${query}#empty`);
    await readyQuiet(page);
    return page;
  }

  address(file: string, query = ""): string {
    return `${inject("hostAddress")}/${this.name}/${file}${query && !query.startsWith("#") ? `?${query}` : query}`;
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

/** Readies the client's classes as the start of an entry page does; after a reload, too. */
export async function readyQuiet(page: Page): Promise<void> {
  await page.evaluate(`new Promise((ready) => {
    Quovane.PlatformInitializer.initialize(Quovane.core.Platform);
    Quovane.core.ApplicationLauncherFn(ready);
  })`);
}

interface Gallery {
  readonly phone: Phone;
  readonly page: Page;
}

/** Phones whose tests are over, by size: to begin anew takes a quarter of the time that another phone would take. */
const spare = new Map<Size, Gallery>();

async function openGallery(size: Size): Promise<Gallery> {
  const used = spare.get(size);
  if (!used) {
    const phone = new Phone({ size });
    return { phone, page: await phone.open("gallery.html#empty") };
  }
  spare.delete(size);
  const { phone, page } = used;
  await phone.control("reset");
  await page.goto(phone.address("gallery.html#empty"));
  return used;
}

/**
 * Shows a group of the gallery anew before each test of a file; the group "empty" shows nothing but has all classes. The
 * tests share one page, which is emptied after each of them; one that replaced something for good leaves the next a new one.
 */
export function openGalleryEach(group: string, onOpen: (page: Page) => unknown, size: Size = "phone"): void {
  let gallery: Gallery | undefined;
  let isSpoilt = true;
  let hasEndedWell = false;
  let listeners: Listener[] = [];

  beforeEach(async () => {
    if (isSpoilt) {
      if (gallery) await gallery.page.reload();
      else gallery = await openGallery(size);
      await gallery.page.evaluate(
        () => new Promise((ready) => document.addEventListener("deviceready", ready, { once: true })),
      );
      listeners = await readListeners(gallery.page);
    }
    isSpoilt = true;
    hasEndedWell = false;
    const { page } = gallery as Gallery;
    await page.evaluate((group) => stage.show(group), group);
    await onOpen(page);
    await page.evaluate(() => stage.noteGlobals());
  });

  afterEach(async () => {
    if (!gallery) return;
    const { phone, page } = gallery;
    if (!isDeepStrictEqual(page.viewportSize(), sizes[size])) await page.setViewportSize(sizes[size]);
    const left = await page.evaluate(() => stage.empty());
    await expect.poll(() => page.evaluate(() => stage.findUnderWay())).toEqual([]);
    expect([left, phone.errors.splice(0)]).toEqual([[], []]);
    // The browser's driver and the rules of accessibility listen too: theirs are other scripts.
    const scripts = new Set(listeners.map(({ script }) => script));
    expect((await readListeners(page)).filter(({ script }) => scripts.has(script))).toEqual(listeners);
    isSpoilt = await page.evaluate(() => stage.hasChanged());
    hasEndedWell = true;
  });

  afterAll(async () => {
    if (!gallery || !hasEndedWell) return gallery?.phone.close();
    await gallery.page.unrouteAll();
    // What it shows would go on working.
    await gallery.page.goto("about:blank");
    spare.set(size, gallery);
  });
}

interface Listener {
  readonly script: string;
  readonly place: string;
}

/** The listeners on what outlives all that a test shows, each with its place in a script. */
async function readListeners(page: Page): Promise<Listener[]> {
  const session = await page.context().newCDPSession(page);
  const found = ["window", "document", "screen.orientation"].map(async (target) => {
    const { result } = await session.send("Runtime.evaluate", { expression: target });
    const { listeners } = await session.send("DOMDebugger.getEventListeners", { objectId: result.objectId ?? "" });
    return listeners.map(({ type, scriptId: script, lineNumber, columnNumber }) => {
      return { script, place: `${target} hears ${type}, line ${lineNumber + 1}:${columnNumber + 1}` };
    });
  });
  const all = (await Promise.all(found)).flat();
  await session.detach();
  return all;
}
