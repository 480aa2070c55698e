import { environment } from "#toolkit/environment";

/** What the user agent tells about the device. Read the fields at the moment of use. */
export interface System {
  name: "Android" | "iOS" | "Windows" | "MacOS" | "Linux" | "Other";
  /** The full version as text, such as "4.4.2"; empty when it isn't told. */
  version: string;
  major: number;
  minor: number;
  isPhone: boolean;
  isTablet: boolean;
  isDesktop: boolean;
}

const patterns: readonly [System["name"], RegExp][] = [
  ["Android", /Android(?:[ /]([\d.]+))?/],
  ["iOS", /(?:iPhone|iPad|iPod)(?:.*? OS ([\d_]+))?/],
  ["Windows", /Windows(?: NT ([\d.]+))?/],
  ["MacOS", /Mac OS X(?: ([\d_.]+))?/],
  ["Linux", /Linux|X11/],
];

export function detectSystem(userAgent: string): System {
  const [name, pattern] = patterns.find(([, pattern]) => pattern.test(userAgent)) ?? ["Other", /$/];
  const version = (pattern.exec(userAgent)?.[1] ?? "").replaceAll("_", ".");
  const [major = 0, minor = 0] = version.split(".").map(Number);
  const isTablet = name === "iOS" ? /iPad/.test(userAgent) : name === "Android" && !/Mobile/.test(userAgent);
  const isDesktop = name !== "iOS" && name !== "Android";
  return { name, version, major, minor, isPhone: !isDesktop && !isTablet, isTablet, isDesktop };
}

/** The device that this script runs on. */
export const system: System = detectSystem(environment.userAgent);
