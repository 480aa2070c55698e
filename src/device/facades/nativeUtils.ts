import type { Answers } from "#toolkit/answer";
import { singleton } from "#toolkit/classes/publish";
import { objectFacade } from "./facade";

export interface NativeUtilsManager {
  log(line: { message: string; description: string }): void;
  hasNetworkConnection(config: Answers<[boolean]>): void;
  /** The names of the certificate files in the application's folder. */
  getCertificatePaths(config: Answers<[string[]]>): void;
  getDisplayCutout(): Promise<{ hasCutout?: boolean } | undefined>;
  clearFeaturesCache(): Promise<void>;
  clearApplicationData(): Promise<void>;
}

/** Small questions to the native side. */
export const nativeUtils = singleton(
  class extends objectFacade<NativeUtilsManager>({
    calls: ["log", "hasNetworkConnection", "getCertificatePaths"],
    promises: ["getDisplayCutout", "clearFeaturesCache", "clearApplicationData"],
  }) {},
  "Quovane.NativeUtils",
);
