import type { System } from "#core/platform/system";

export type Orientation = "portrait" | "landscape";

/** What the web view tells about how the device is held. */
export interface Posture {
  readonly system: Pick<System, "name" | "major" | "isPhone" | "isTablet">;
  /** The screen's orientation type, such as "portrait-primary". */
  readonly type?: string | undefined;
  /** How far the screen is turned from its usual position, in degrees; none where the web view doesn't report turns. */
  readonly angle?: number | undefined;
  readonly width: number;
  readonly height: number;
}

/** Older Android systems count the turns from a position of their own. */
export function orientationOf({ system, type, angle, width, height }: Posture): Orientation {
  const named = (isLandscape: boolean): Orientation => (isLandscape ? "landscape" : "portrait");
  if (type) return named(/landscape/i.test(type));
  const { name, major, isTablet, isPhone } = system;
  if (angle !== undefined && name === "Android") {
    if (isTablet && major === 5) return named(![90, -90, 270].includes(angle));
    if (isTablet && major >= 6) return named(angle % 180 !== 0);
    if (isPhone && major >= 5) return named(Math.abs(angle) === 90);
  }
  return named(width > height);
}
