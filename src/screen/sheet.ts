import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Delay } from "#toolkit/timers";
import { type AnimationSetting, animationOption, type ScreenAnimation } from "./animations";
import { Container } from "./container";
import type { Direction } from "./gestures";
import { Mask } from "./masks/mask";
import { makeModal } from "./modality";
import { viewport } from "./viewport";

type Side = "left" | "right" | "top" | "bottom" | "up" | "down";

/** The way in which something moves that comes from a side. */
const inward: Record<Side, Direction> = {
  left: "right",
  right: "left",
  top: "down",
  up: "down",
  bottom: "up",
  down: "up",
};
const outward: Record<Side, Direction> = {
  left: "left",
  right: "right",
  top: "up",
  up: "up",
  bottom: "down",
  down: "down",
};

/** Unseen, the veil outlives a sheet that closes at once by so much: a double tap presses nothing beneath. */
const veilTime = 250;

/** Something modal that comes over the page, with a veil behind it. */
@published("Quovane.Sheet", { type: "sheet" })
export class Sheet extends options(Container, {
  baseCls: "x-sheet",
  hidden: true,
  modal: true,
  centered: true,
  /** A tap beside it closes it. */
  hideOnMaskTap: false,
  /** The sides from which it comes and to which it goes; they decide over the direction of its animations. */
  enter: null as Side | null,
  exit: null as Side | null,
  showAnimation: animationOption({ type: "slide", direction: "up" }),
  hideAnimation: animationOption({ type: "slide", direction: "down" }),
}) {
  private veil: Mask | null = null;
  private leaveModal: (() => void) | null = null;
  private readonly veilEnd = new Delay(() => this.veil?.removeCls("x-mask-gone").setConfig({ hidden: true }));

  override initialize(): void {
    super.initialize();
    const { dom } = this.element;
    dom.role = "dialog";
    dom.ariaModal = String(this.modal);
    dom.addEventListener("keydown", (event) => {
      if (event.key === "Escape" && !event.defaultPrevented) this.onMaskTap();
    });
  }

  override isFloating(): boolean {
    return true;
  }

  override applyShowAnimation(setting: AnimationSetting): ScreenAnimation | null {
    return this.directed(super.applyShowAnimation(setting), this.enter && inward[this.enter]);
  }

  override applyHideAnimation(setting: AnimationSetting): ScreenAnimation | null {
    return this.directed(super.applyHideAnimation(setting), this.exit && outward[this.exit]);
  }

  /** The veil goes as the sheet does. */
  updateHideAnimation(animation: ScreenAnimation | null): void {
    animation?.on("animationstart", () => this.veil?.addCls("x-mask-leaving"), this);
  }

  private directed(animation: ScreenAnimation | null, direction: Direction | null): ScreenAnimation | null {
    return animation && direction ? animation.setConfig({ direction }) : animation;
  }

  /** The veil behind it, made on first use. */
  getModalMask(): Mask | null {
    if (!this.modal) return null;
    if (!this.veil) {
      this.veil = Mask.create({ cls: "x-veil", hidden: true });
      // While it comes, a tap beside it is the second one of a hasty finger on what opened it.
      this.veil.on("tap", () => this.isAppearing || this.onMaskTap());
    }
    return this.veil;
  }

  onMaskTap(): void {
    if (this.hideOnMaskTap) this.hide();
  }

  protected override applyHiddenState(hidden: boolean): void {
    if (!hidden && !this.parent) viewport.add(this);
    const veil = hidden ? this.veil : this.getModalMask();
    if (!hidden) this.comeToFront(veil);
    super.applyHiddenState(hidden);
    this.veilEnd.cancel();
    if (hidden && veil && !veil.element.hasCls("x-mask-leaving")) {
      veil.addCls("x-mask-gone");
      this.veilEnd.start(veilTime);
    } else veil?.removeCls(["x-mask-leaving", "x-mask-gone"]).setConfig({ hidden });
    this.leaveModal?.();
    this.leaveModal = !hidden && this.modal ? makeModal(this.element.dom) : null;
  }

  /** What is shown last lies over what was shown before. */
  private comeToFront(veil: Mask | null): void {
    const place = this.element.dom.parentElement;
    if (veil) place?.append(veil.element.dom);
    place?.append(this.element.dom);
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    this.leaveModal?.();
    this.veilEnd.cancel();
    super.destroy();
    this.veil?.destroy();
  }
}
