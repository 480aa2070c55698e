/*
 * Runs stopwatches on a test clock, so durations are exact and no real time passes.
 */
import { expect, test } from "vitest";
import { TestClock } from "../../../tests/clock";
import { performanceCounter } from "./performanceCounter";

test("a stopwatch runs from its last start to its stop, or to now, and is asked once", async () => {
  const clock = new TestClock();
  const giveBack = clock.install();
  const key = performanceCounter.start(null);
  await clock.advance(5);
  performanceCounter.stop(key);
  await clock.advance(10);
  performanceCounter.start("other");
  // The 10 ms after the stop don't count; the first reading removes the stopwatch, so the second
  // gives 0.
  expect([performanceCounter.getDuration(key), performanceCounter.getDuration(key)]).toEqual([5, 0]);
  performanceCounter.stop("other");
  // Starting anew drops the earlier stop.
  performanceCounter.start("other");
  await clock.advance(20);
  expect([performanceCounter.getDuration("other"), performanceCounter.items.size]).toEqual([20, 0]);
  giveBack();
});
