/*
 * Asks the QVAppStore plugin whether an update exists and opens the store; a failed check reaches
 * the caller as a plugin exception that names the class and the method.
 */
import { createException } from "#core/failures/create";
import type { Exception } from "#core/failures/exceptions";
import { callPlugin, plugin } from "#device/plugins/bridge";
import { type Answers, answer } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { messageOf } from "./pluginCall";

const className = "QVAppStore";

/** The phone's store. */
class HybridAppStore extends Base {
  checkForUpdate(config: Answers<[boolean]>): void {
    answer(config, async () => {
      try {
        return [await callPlugin<boolean>(className, "checkForUpdate")];
      } catch (error) {
        throw this.getException(error, "checkForUpdate");
      }
    });
  }

  openAppStore(): void {
    // The optional call does nothing where the plugin lacks this method, and no result or failure
    // is passed on.
    plugin(className).openAppStore?.();
  }

  getException(error: unknown, method: string): Exception {
    return createException("Quovane.PluginException", { className, method, message: messageOf(error) });
  }
}

singleton(HybridAppStore, "Quovane.nativeApi.HybridAppStore", { also: ["Quovane.HybridAppStore"] });
