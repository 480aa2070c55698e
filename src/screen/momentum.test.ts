/*
 * Moves content on in steps of 16 ms until it rests, and compares where, when and between which
 * extremes it went for coasting, easing by axis and the return from beyond either end.
 */
import { expect, test } from "vitest";
import { easingOf, type MomentumSetting, type Motion, moveOn } from "./momentum";

/** Moves content that can be scrolled by 1000 pixels until it rests; answers where, when, and the way between. */
function run(motion: Motion, setting: MomentumSetting = {}): Record<"rest" | "time" | "least" | "most", number> {
  const places = [motion.position];
  let now = motion;
  // Velocity 0 alone is no rest: coasting can stop just beyond an end and must still spring back.
  // The limit ends a run that doesn't settle.
  do {
    now = moveOn(now, 1000, 16, easingOf(setting, "x"));
    places.push(Math.round(now.position));
  } while (places.length < 1000 && (now.velocity !== 0 || now.position < 0 || now.position > 1000));
  // The start is a place but no step: 107 places make 106 * 16 = 1696 ms.
  const time = (places.length - 1) * 16;
  return { rest: Math.round(now.position), time, least: Math.min(...places), most: Math.max(...places) };
}

/**
 * Friction stays 0.5, so lasting is 10 * 1 / 0.5 = 20 instead of 600.
 */
const short = { momentum: { acceleration: 1 } };

test.each<[string, Motion, MomentumSetting, ReturnType<typeof run>]>([
  ["coasts after a fling", { position: 100, velocity: 1 }, {}, { rest: 664, time: 1696, least: 100, most: 664 }],
  ["coasts less far", { position: 100, velocity: 1 }, { x: short }, { rest: 119, time: 64, least: 100, most: 119 }],
  [
    "has its easing by axis",
    { position: 100, velocity: 1 },
    { y: short },
    { rest: 664, time: 1696, least: 100, most: 664 },
  ],
  [
    "returns from before its beginning",
    { position: -100, velocity: 0 },
    {},
    { rest: 0, time: 752, least: -100, most: 0 },
  ],
  ["swings out beyond its end", { position: 990, velocity: 2 }, {}, { rest: 1000, time: 848, least: 990, most: 1088 }],
])("content %s", (_, motion, setting, course) => {
  expect(run(motion, setting)).toEqual(course);
});
