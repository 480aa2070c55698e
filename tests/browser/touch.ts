import type { Page } from "playwright-core";

type Place = readonly [x: number, y: number];

/** Between two places, as the page is told, however busy the machine is. */
const stepTime = 16;

/** Moves a finger over the page: down at the first place, along the others, up at the last. */
export async function drag(page: Page, ...places: readonly Place[]): Promise<void> {
  const session = await page.context().newCDPSession(page);
  let timestamp = Date.now();
  const send = (type: "touchStart" | "touchMove" | "touchEnd", place?: Place) => {
    const touchPoints = place ? [{ x: place[0], y: place[1] }] : [];
    timestamp += stepTime;
    return session.send("Input.dispatchTouchEvent", { type, touchPoints, timestamp: timestamp / 1000 });
  };
  const [first, ...further] = places;
  await send("touchStart", first);
  for (const place of further) await send("touchMove", place);
  await send("touchEnd");
  await session.detach();
}

/** Swipes what shows a text on a preview page aside, and chooses the button behind it. */
export async function editInPlace(page: Page, text: string): Promise<void> {
  const settle = () => page.evaluate(() => stage.settle());
  const { x, y } = (await page.getByText(text).first().boundingBox()) ?? { x: 0, y: 0 };
  const place = (shift: number) => [x + 100 - shift, y + 10] as const;
  await drag(page, place(0), place(20), place(80), place(150));
  await settle();
  const row = page.locator(".x-draggable-actions", { hasText: text }).first();
  await row.getByRole("button", { name: "Edit" }).tap();
  await settle();
}
