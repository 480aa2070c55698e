/*
 * Declares the service for native log lines and the display cutout. By default lines are dropped
 * and the cutout resolves to undefined, which callers must expect.
 */
import { service } from "#toolkit/classes/service";

/** Small questions to the native side. */
export interface NativeUtilsService {
  log(line: { message: string; description: string }): void;
  getDisplayCutout(): Promise<{ hasCutout?: boolean } | undefined>;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.NativeUtils": NativeUtilsService;
  }
}

export const nativeUtilsService = service("Quovane.NativeUtils", {
  log: () => {},
  getDisplayCutout: async () => undefined,
});
