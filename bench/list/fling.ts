import type { CDPSession } from "playwright-core";

const duration = 1000;

/**
 * Moves content for a second, at a speed in pixels a second. Headless browsers have no flings like a phone's, so a finger
 * goes the whole way, and doesn't slow down: that is the hardest part of a fling.
 */
export async function fling(session: CDPSession, speed: number): Promise<void> {
  const [x, from] = [180, 700];
  await session.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [{ x, y: from }] });
  const begun = performance.now();
  for (let time = 0; time < duration; time = performance.now() - begun) {
    const touchPoints = [{ x, y: from - 20 - (time * speed) / 1000 }];
    // Like a finger, it doesn't wait for the page.
    void session.send("Input.dispatchTouchEvent", { type: "touchMove", touchPoints });
    await new Promise((resolve) => setTimeout(resolve, 12));
  }
  await session.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
}
