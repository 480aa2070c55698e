import type { Locator, Page } from "playwright-core";

type Place = readonly [x: number, y: number];

/** Where each page was tapped last. */
const lastPlaces = new WeakMap<Page, Place>();

/**
 * The client takes no taps for what is still arriving, and no text for a field behind a mask: all locators wait for that, as users do.
 */
export function tapWhatHasArrived(page: Page): void {
  const locators: Locator = Object.getPrototypeOf(page.locator("html"));
  const { tap, fill } = locators;
  locators.tap = async function (options) {
    await this.waitFor(options);
    await readAt(this.page(), await this.evaluate(untilArrived, true, options));
    await tap.call(this, options);
  };
  locators.fill = async function (value, options) {
    await this.waitFor(options);
    await this.evaluate(untilReachable, null, options);
    await fill.call(this, value, options);
  };
}

/** Runs on the page. */
async function untilReachable(element: Element): Promise<void> {
  const isCovered = () =>
    [...document.querySelectorAll("[data-item-marker=mobile-mask-active]")].some(
      (mask) => mask.checkVisibility() && mask.parentElement?.contains(element),
    );
  while (element.isConnected && isCovered()) await new Promise(requestAnimationFrame);
}

/** Taps a place as a user does, who has seen what is there. */
export async function tapAt(page: Page, ...place: Place): Promise<void> {
  await hasBeenSeen(page);
  await readAt(page, place);
  await page.touchscreen.tap(...place);
}

/** Taps twice as a hasty finger does, however busy the machine is. */
export async function tapTwice(page: Page, place: Place, between?: () => unknown, apart = 100): Promise<void> {
  await hasBeenSeen(page);
  await readAt(page, place);
  const time = Date.now();
  await touchAt(page, time, place);
  await between?.();
  await touchAt(page, time + apart, place);
}

/** Runs on the page; answers where the middle of the element is by then. What is tapped is brought into view, as a tap would. */
async function untilArrived(element: Element & { scrollIntoViewIfNeeded?(): void }, isTapped: boolean): Promise<Place> {
  const isMoving = ({ effect }: Animation) => effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY;
  while (document.getAnimations().some(isMoving)) await new Promise(requestAnimationFrame);
  if (isTapped) element.scrollIntoViewIfNeeded?.();
  // A row may have come to show another record just now: users read first.
  const row = isTapped && element.closest(".x-list-item");
  for (let read: string | null = null; row && read !== row.textContent; ) {
    read = row.textContent;
    await new Promise((done) => setTimeout(done, 200));
  }
  const { x, y, width, height } = element.getBoundingClientRect();
  return [x + width / 2, y + height / 2];
}

/** What came without a slide has been painted two frames later. Locators wait so long by themselves. */
const nextPicture = (page: Page) =>
  page.evaluate(() => new Promise((seen) => requestAnimationFrame(() => requestAnimationFrame(seen))));

async function hasBeenSeen(page: Page): Promise<void> {
  await page.locator("html").evaluate(untilArrived, false);
  await nextPicture(page);
}

/** At the place of the tap before, users read first. */
async function readAt(page: Page, place: Place): Promise<void> {
  const [x, y] = lastPlaces.get(page) ?? [Number.NaN, Number.NaN];
  lastPlaces.set(page, place);
  if (Math.hypot(place[0] - x, place[1] - y) < 40) await readFirst(page);
}

/** The client takes a tap on something new only once a user can have read it: for a touch that the test makes itself. */
export async function readFirst(page: Page): Promise<void> {
  await nextPicture(page);
  await page.evaluate(() => new Promise((read) => setTimeout(read, 300)));
}

/** Between two places, as the page is told, however busy the machine is. */
const stepTime = 16;

/** Moves a finger over the page: down at the first place, along the others, up at the last. */
export const drag = (page: Page, ...places: readonly Place[]) => touchAt(page, Date.now(), ...places);

/** Does so at a time, as the page is told; what is still to come is waited for. */
export async function touchAt(page: Page, time: number, ...places: readonly Place[]): Promise<void> {
  await new Promise((come) => setTimeout(come, time - Date.now()));
  const session = await page.context().newCDPSession(page);
  let timestamp = time;
  const send = (type: "touchStart" | "touchMove" | "touchEnd", place?: Place) => {
    const touchPoints = place ? [{ x: place[0], y: place[1] }] : [];
    const sent = session.send("Input.dispatchTouchEvent", { type, touchPoints, timestamp: timestamp / 1000 });
    timestamp += stepTime;
    return sent;
  };
  const [first, ...further] = places;
  await send("touchStart", first);
  for (const place of further) await send("touchMove", place);
  await send("touchEnd");
  await session.detach();
}

/** Where the middle of a control is. */
export async function middleOf(control: Locator): Promise<Place> {
  const { x, y, width, height } = (await control.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  return [x + width / 2, y + height / 2];
}

/** Swipes what shows a text on a preview page aside, and chooses the button behind it with a hasty finger. */
export async function editInPlace(page: Page, text: string): Promise<void> {
  const settle = () => page.evaluate(() => stage.settle());
  const { x, y } = (await page.getByText(text).first().boundingBox()) ?? { x: 0, y: 0 };
  const place = (shift: number) => [x + 100 - shift, y + 10] as const;
  await drag(page, place(0), place(20), place(80), place(150));
  await settle();
  const row = page.locator(".x-draggable-actions", { hasText: text }).first();
  await tapTwice(page, await middleOf(row.getByRole("button", { name: "Edit" })));
  await settle();
}
