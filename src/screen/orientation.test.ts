/*
 * Checks which source decides the orientation: the reported type first, then the angle by Android
 * version and device, then the longer side.
 */
import { expect, test } from "vitest";
import { orientationOf, type Posture } from "./orientation";

const upright = { width: 600, height: 900 };
const android = (major: number, isTablet: boolean) => ({
  name: "Android" as const,
  major,
  isTablet,
  isPhone: !isTablet,
});

// All but the last are upright in size, so "landscape" there must come from type or angle. The
// last is a phone below Android 5, whose angle isn't considered.
test.each<[string, Posture, string]>([
  ["what the screen reports", { ...upright, system: android(14, false), type: "Landscape-Primary" }, "landscape"],
  ["Android 5 tablets upright at 90 degrees", { ...upright, system: android(5, true), angle: -90 }, "portrait"],
  ["and lying at none", { ...upright, system: android(5, true), angle: 0 }, "landscape"],
  ["later tablets lying at 90", { ...upright, system: android(8, true), angle: 90 }, "landscape"],
  ["phones lying at 90, not at 180", { ...upright, system: android(8, false), angle: 180 }, "portrait"],
  ["else the longer side", { width: 900, height: 600, system: android(4, false), angle: 0 }, "landscape"],
])("the orientation follows %s", (_, posture, orientation) => {
  expect(orientationOf(posture)).toBe(orientation);
});
