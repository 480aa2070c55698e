import { text } from "#core/texts/texts";
import { plugin } from "#device/plugins/bridge";
import { LoadMask } from "#screen/masks/loadMask";
import { viewport } from "#screen/viewport";
import { run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";

type Callback = ((value?: unknown) => void) | undefined;

export interface MaskRequest {
  message?: string;
  /** Milliseconds until the spinner is seen; input is blocked at once. */
  delay?: number;
  showCancelButton?: boolean;
  cancelButtonCaption?: string;
  onCancel?: () => void;
  success?: Callback;
  failure?: Callback;
}

export interface MaskManager {
  /** Shows without their hide; the busy mask counts, its manager reads. */
  maskCount: number;
  show(config: MaskRequest): void;
  hide(config: Pick<MaskRequest, "success" | "failure">): void;
  setMessage(config: { message: string }): void;
  setCancelButton(config: { caption?: string; isVisible?: boolean; success?: Callback; failure?: Callback }): void;
}

/** The mask that the phone's shell draws over the whole screen. */
class HybridMaskManager extends Base implements MaskManager {
  maskCount = 0;

  show(config: MaskRequest): void {
    const { message, delay, showCancelButton, cancelButtonCaption, onCancel, success, failure } = config;
    const caption = cancelButtonCaption || "";
    plugin("QVMask").show?.(message, delay, this.maskCount, showCancelButton, caption, onCancel, success, failure);
  }

  hide({ success, failure }: Pick<MaskRequest, "success" | "failure"> = {}): void {
    plugin("QVMask").hide?.(this.maskCount, success, failure);
  }

  setMessage({ message }: { message: string }): void {
    plugin("QVMask").setMessage?.(message.replaceAll("<br>", "\r\n"));
  }

  setCancelButton({ caption, isVisible, success, failure }: Parameters<MaskManager["setCancelButton"]>[0]): void {
    plugin("QVMask").setCancelButton?.(caption || "", isVisible, success, failure);
  }
}

/** A mask within the page, over all that it shows. It has a cancel button only once that is set. */
class WebKitMaskManager extends Base implements MaskManager {
  maskCount = 0;
  maskComponent: LoadMask | null = null;
  /** The shows whose delay isn't over. */
  private delays: unknown[] = [];
  private onCancel: (() => void) | undefined;

  getMaskComponent(): LoadMask {
    if (!this.maskComponent || this.maskComponent.isDestroyed) {
      this.maskComponent = LoadMask.create({ transparent: true, indicator: false, message: "" });
      this.maskComponent.on("cancel", () => this.onCancel?.());
    }
    return this.maskComponent;
  }

  isShowed(): boolean {
    return viewport.isMasked();
  }

  /** A mask that is up already keeps its look until it is to be seen. */
  showComponent(isTransparent: boolean, message?: string): void {
    if (isTransparent && this.isShowed()) return;
    this.getMaskComponent().setConfig({
      message: message ?? "",
      transparent: isTransparent,
      indicator: !isTransparent,
    });
  }

  show({ message, delay, onCancel }: MaskRequest): void {
    this.onCancel = onCancel;
    this.showComponent(true);
    viewport.setMasked(this.getMaskComponent());
    if (delay) this.delays.push(environment.setTimeout(() => this.delayedShow(message), delay));
    else this.delayedShow(message);
  }

  delayedShow(message?: string): void {
    if (this.maskCount > 0) this.showComponent(false, message);
  }

  hide(_config?: object): void {
    if (this.maskCount > 0) return;
    // The next mask would else be seen too early, with the message of this one.
    for (const delay of this.delays.splice(0)) environment.clearTimeout(delay);
    this.maskComponent?.setConfig({ cancelButton: null });
    viewport.setMasked(false);
  }

  setMessage({ message }: { message: string }): void {
    this.getMaskComponent().setConfig({ message });
  }

  setCancelButton({ caption, isVisible, success }: Parameters<MaskManager["setCancelButton"]>[0]): void {
    const mask = this.getMaskComponent();
    if (isVisible && !mask.indicator) this.showComponent(false, text("Sys.DefaultMask.LoadingText"));
    mask.setConfig({ cancelButton: isVisible ? (caption ?? "") : null });
    run(success, null, []);
  }
}

export const hybridMaskManager = singleton(HybridMaskManager, "Quovane.HybridMaskManager");
export const webKitMaskManager = singleton(WebKitMaskManager, "Quovane.WebKitMaskManager");
