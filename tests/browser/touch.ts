import type { Page } from "playwright-core";

type Place = readonly [x: number, y: number];

/** Moves a finger over the page: down at the first place, along the others, up at the last. */
export async function drag(page: Page, ...places: readonly Place[]): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const send = (type: "touchStart" | "touchMove" | "touchEnd", place?: Place) =>
    session.send("Input.dispatchTouchEvent", { type, touchPoints: place ? [{ x: place[0], y: place[1] }] : [] });
  const [first, ...further] = places;
  await send("touchStart", first);
  for (const place of further) await send("touchMove", place);
  await send("touchEnd");
  await session.detach();
}
