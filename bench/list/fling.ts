import type { CDPSession } from "playwright-core";

/** How far a phone moves its content after a fling of that speed in pixels a second, by the time since. */
function flight(speed: number) {
  const friction = 0.015 * 9.80665 * 39.37 * 160 * 0.84;
  const decline = Math.log(0.78) / Math.log(0.9);
  const strength = Math.log((0.35 * speed) / friction);
  const duration = 1000 * Math.exp(strength / (decline - 1));
  const distance = friction * Math.exp((decline / (decline - 1)) * strength);
  return { duration, at: (time: number) => distance * (1 - (1 - Math.min(1, time / duration)) ** decline) };
}

/** Moves the content as a fling does: headless browsers have no flings, so a finger goes the whole way. */
export async function fling(session: CDPSession, speed: number): Promise<void> {
  const { duration, at } = flight(speed);
  const [x, from] = [180, 700];
  await session.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [{ x, y: from }] });
  const begun = performance.now();
  for (let time = 0; time < duration; time = performance.now() - begun) {
    const touchPoints = [{ x, y: from - 20 - at(time) }];
    // Like a finger, it doesn't wait for the page.
    void session.send("Input.dispatchTouchEvent", { type: "touchMove", touchPoints });
    await new Promise((resolve) => setTimeout(resolve, 12));
  }
  await session.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
}
