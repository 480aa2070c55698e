import { text } from "#core/texts/texts";
import type { ConfigOf } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { Delay } from "#toolkit/timers";
import { LoadMask } from "../masks/loadMask";
import { CardContainer } from "./cardContainer";

type MaskOptions = ConfigOf<LoadMask>;

/** A container that can be masked: `masked` takes true, options or a mask to show it, false to hide it. */
export class MaskedContainer extends options(CardContainer, {
  masked: option<LoadMask | null, LoadMask | MaskOptions | boolean | null>(null),
  /** Options of every mask of this container. */
  maskConfig: null as MaskOptions | null,
  /** Options that a mask takes when it still stands after `timeout` milliseconds. */
  delayedMaskConfig: null as (MaskOptions & { timeout?: number }) | null,
}) {
  private readonly maskDelay = new Delay(() => this.showDelayedMask());

  setMasked(masked: LoadMask | MaskOptions | boolean | null): this {
    const present = this.getMask();
    if (!masked) {
      this.maskDelay.cancel();
      present?.setConfig({ hidden: true });
      return this;
    }
    const mask = masked instanceof LoadMask ? masked : this.makeMask(masked === true ? {} : masked, present);
    if (present && present !== mask) present.setConfig({ hidden: true });
    this.keepOption("masked", mask);
    this.addMask(mask);
    mask.setConfig({ hidden: false });
    if (this.delayedMaskConfig && !this.maskDelay.isPending) this.maskDelay.start(this.delayedMaskConfig.timeout ?? 0);
    return this;
  }

  private makeMask(given: MaskOptions, present: LoadMask | null): LoadMask {
    const defaults = { message: text("Sys.DefaultMask.LoadingText"), indicator: false, transparent: true };
    const config = { ...defaults, ...this.maskConfig, ...given };
    return present ? present.setConfig(config) : LoadMask.create(config);
  }

  /** The mask last used, shown or not. */
  getMask(): LoadMask | null {
    const mask = this.readOption("masked") as LoadMask | null | undefined;
    return mask && !mask.isDestroyed ? mask : null;
  }

  isMasked(): boolean {
    return this.getMask()?.hidden === false;
  }

  /** Places the mask over the container. */
  addMask(mask: LoadMask): void {
    mask.setParent(this);
    if (mask.element.dom.parentNode !== this.element.dom) this.element.append(mask.element);
  }

  /** The mask has stood for a while: it takes its second look. */
  showDelayedMask(): void {
    const mask = this.getMask();
    if (!mask || mask.hidden) return;
    const { timeout: _, ...config } = this.delayedMaskConfig ?? {};
    mask.setConfig(config);
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    this.maskDelay.cancel();
    const mask = this.getMask();
    super.destroy();
    mask?.destroy();
  }
}
