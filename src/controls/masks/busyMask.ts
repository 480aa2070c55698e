import { logger } from "#core/log/logger";
import { system } from "#core/platform/system";
import { text } from "#core/texts/texts";
import { run } from "#toolkit/answer";
import { options } from "#toolkit/classes/options";
import { singleton } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";
import { type MaskManager, type MaskRequest, webKitMaskManager } from "./maskManagers";

export interface MaskConfig extends MaskRequest {
  /** Runs when the user cancels; giving it shows the cancel button. */
  cancelCallback?: () => void;
  scope?: unknown;
}

interface CancelButton {
  cancelCallback?: () => void;
  scope?: unknown;
  isVisible?: boolean;
  caption?: string;
  success?: () => void;
  failure?: (error: unknown) => void;
}

/** A button for who has waited long enough. It takes the place of the cancel button. */
interface Offer {
  readonly caption: string;
  readonly work: () => void;
}

/**
 * The one busy mask of the application. Every `show` needs its `hide`; input is blocked from the first on, and the spinner
 * is seen when the work takes longer than the delay. Raises "cancel".
 */
class BusyMask extends options(Evented, {}) {
  DelayBeforeLoadMask = system.name === "iOS" ? 1000 : 2000;
  IsCancelButtonVisible: boolean | undefined = undefined;
  /** Draws the mask and holds the count; start-up chooses it. */
  Manager: MaskManager = webKitMaskManager;
  private offered: Offer | null = null;

  show(config?: MaskConfig | null): void {
    const manager = this.Manager;
    manager.maskCount++;
    const { cancelCallback, scope, ...given } = config ?? {};
    const request: MaskRequest = { ...given, delay: given.delay ?? this.DelayBeforeLoadMask };
    request.message ||= text("Sys.DefaultMask.LoadingText");
    if (cancelCallback) {
      if (typeof request.showCancelButton !== "boolean") request.showCancelButton = true;
      request.cancelButtonCaption = (request.cancelButtonCaption || text("Sys.Mask.CancelButton.Label")).toUpperCase();
      this.on("cancel", cancelCallback, scope);
    }
    this.IsCancelButtonVisible = Boolean(request.showCancelButton);
    request.onCancel = () => this.onCancel();
    manager.show(request);
    this.showOffer();
  }

  showImmediately(config?: MaskConfig | null): void {
    this.show({ ...config, delay: 0 });
  }

  /** Takes back one `show`, or all of them with `force`. */
  hide(config?: ({ force?: boolean } & Pick<MaskRequest, "success" | "failure">) | null): void {
    const manager = this.Manager;
    const isForced = config?.force === true;
    if (manager.maskCount > 0 || isForced) {
      manager.maskCount = isForced ? 0 : manager.maskCount - 1;
      manager.hide(config ?? {});
      this.clearListeners();
    }
    if (manager.maskCount === 0) {
      this.IsCancelButtonVisible = false;
      this.offered = null;
    }
  }

  uncover(): void {
    try {
      this.hide({ force: true });
    } catch (error) {
      logger.error(error);
    }
    if (!this.Manager.maskCount) return;
    this.Manager.maskCount = 0;
    this.Manager.hide({});
    this.offered = null;
  }

  /** The button outlives whatever else is shown and hidden meanwhile. Without a mask nobody waits, and there is none. */
  offer(caption: string, work: () => void): () => void {
    if (!this.isMasked()) return () => {};
    const offer: Offer = { caption, work };
    this.offered = offer;
    this.showOffer();
    return () => {
      if (this.offered !== offer) return;
      this.offered = null;
      this.Manager.setCancelButton({ isVisible: false });
    };
  }

  private showOffer(): void {
    const { offered, Manager: manager } = this;
    if (offered) manager.setCancelButton({ caption: offered.caption, isVisible: true });
  }

  setMessage(config: string | { message: string }): void {
    this.Manager.setMessage(typeof config === "string" ? { message: config } : config);
  }

  isMasked(): boolean {
    return this.Manager.maskCount > 0;
  }

  setCancelButton(config: CancelButton): void {
    if (config.cancelCallback) this.on("cancel", config.cancelCallback, config.scope);
    if (config.isVisible === this.IsCancelButtonVisible && !config.caption) return;
    this.IsCancelButtonVisible = config.isVisible;
    this.Manager.setCancelButton(config);
  }

  onCancel(): void {
    if (this.offered) run(this.offered.work, null, []);
    else this.fire("cancel");
  }
}

export const busyMask = singleton(BusyMask, "Quovane.Mask");
