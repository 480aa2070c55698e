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
