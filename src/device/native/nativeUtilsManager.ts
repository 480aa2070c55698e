/*
 * Passes requests for phone utilities to one native plugin and checks the platform where a system
 * lacks the operation. Methods that take callbacks and expect an answer go through `answer` and
 * `callNamed`, so a failure arrives as an exception with the plugin's and the operation's name.
 * The two clearing methods hand the plugin's promise straight back, rejection included.
 */
import { logger } from "#core/log/logger";
import { platform } from "#core/platform/platform";
import { appDirectoryStructureService } from "#core/services/appDirectoryStructure";
import type { NativeUtilsManager } from "#device/facades/nativeUtils";
import { callPlugin, plugin } from "#device/plugins/bridge";
import { type Answers, answer, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { callNamed, messageOf, pluginException } from "./pluginCall";

const name = "QVNativeUtils";

class HybridNativeUtilsManager extends Base implements NativeUtilsManager {
  /** Only iOS has a log that takes lines. */
  log({ message, description }: { message: string; description: string }): void {
    if (platform.isIOS) plugin(name).log?.(message, description);
  }

  /** Only Android can tell. */
  hasNetworkConnection(config: Answers<[boolean]>): void {
    // Off Android the failure callback runs without an exception: it means that nobody can tell,
    // not that a call went wrong.
    if (platform.isAndroid) answer(config, async () => [await callNamed<boolean>(name, "hasNetworkConnection")]);
    else run(config.failure, config.scope, []);
  }

  getCertificatePaths(config: Answers<[string[]]>): void {
    const { ApplicationFullRootPath, ApplicationDataDirectoryPath } = appDirectoryStructureService();
    const root = ApplicationFullRootPath ?? "";
    // No separator is added, so the parts must bring their own: "/a/" and "b" give "/a/b" on
    // Android, "/a/" on iOS.
    const folder = platform.isIOS ? root : root + (ApplicationDataDirectoryPath ?? "");
    answer(config, async () => [await callNamed<string[]>(name, "getCertificatePaths", [folder])]);
  }

  async getDisplayCutout(): Promise<{ hasCutout?: boolean } | undefined> {
    try {
      return await callPlugin(name, "getDisplayCutout");
    } catch (error) {
      // A cutout only affects layout, so the failure ends in the log and the caller gets undefined
      // instead of a rejection.
      logger.error(pluginException(name, "getDisplayCutout", messageOf(error)));
      return undefined;
    }
  }

  clearFeaturesCache(): Promise<void> {
    return callPlugin(name, "clearFeaturesCache");
  }

  clearApplicationData(): Promise<void> {
    return callPlugin(name, "clearApplicationData");
  }
}

singleton(HybridNativeUtilsManager, "Quovane.nativeApi.HybridNativeUtilsManager", {
  also: ["Quovane.HybridNativeUtilsManager"],
});
