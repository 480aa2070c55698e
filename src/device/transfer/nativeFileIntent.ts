/*
 * Opens a file through the device's plugin and tells the opener when the user comes back. `open`
 * wraps the plugin call in a promise, and `doOpen` picks the plain or the explicit call. On
 * Android the pending callback waits in `closeCallback` until `onResume` takes it; there is one
 * slot, so a later open replaces an earlier callback.
 */
import { createException } from "#core/failures/exceptions";
import { platform } from "#core/platform/platform";
import { application } from "#core/startup/application";
import { text } from "#core/texts/texts";
import { toAbsoluteUrl } from "#device/files/filePaths";
import { plugin } from "#device/plugins/bridge";
import { answer, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import type { OpenFileConfig } from "./fileIntent";

class HybridFileIntentManager extends Base {
  /** Hears that the user is back from the file opened last. */
  closeCallback: (() => void) | null = null;

  open(config: OpenFileConfig): void {
    const { packageName, className, close, scope } = config;
    // A new function for each call, so the failure branch can tell by identity whether the slot
    // still holds its own callback or that of a later open.
    const onClose = (...data: unknown[]) => run(close, scope, data);
    answer(config, async () => {
      const address = toAbsoluteUrl(config.path);
      await promised<void>(({ success, failure }) =>
        this.doOpen(address, success, failure, onClose, packageName, className),
      ).catch((error) => {
        // Nobody comes back from a file that didn't open.
        if (this.closeCallback === onClose) this.closeCallback = null;
        throw this.getException(error);
      });
      return [];
    });
  }

  doOpen(
    address: string,
    success: () => void,
    failure: (message: string) => void,
    close: () => void,
    packageName?: string,
    className?: string,
  ): void {
    const intent = plugin("QVFileIntent");
    // Set before the plugin is called, so that a failure finds it there to clear.
    if (platform.isAndroid) this.closeCallback = close;
    if (platform.isAndroid && packageName) {
      intent.openExplicitly?.(address, packageName, className, success, failure, close);
      return;
    }
    if (platform.isAndroid) application.on("resume", this.onResume, this, { single: true });
    intent.open?.(address, success, failure);
  }

  onResume(): void {
    // The slot is emptied first: a `close` that opens another file at once keeps the callback it
    // has just set.
    const close = this.closeCallback;
    this.closeCallback = null;
    close?.();
  }

  getException(errorInfo: string) {
    return createException("Quovane.FileIntentException", { message: text("Sys.Exception.FileOpenError"), errorInfo });
  }
}

singleton(HybridFileIntentManager, "Quovane.HybridFileIntentManager");
