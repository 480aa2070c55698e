import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { type AnimationSetting, animationOption, type ScreenAnimation } from "./animations";
import { noteArrival } from "./arrivals";
import { Container } from "./container";
import type { Direction, Gesture } from "./gestures";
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

  override initialize(): void {
    super.initialize();
    const { dom } = this.element;
    dom.role = "dialog";
    dom.ariaModal = String(this.modal);
    dom.addEventListener("keydown", (event) => {
      if (event.key === "Escape" && !event.defaultPrevented) this.onEscape();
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
      this.veil.on("tap", () => this.onMaskTap());
    }
    return this.veil;
  }

  onMaskTap(): void {
    if (this.hideOnMaskTap) this.hide();
  }

  /** The key does what a tap beside it does. */
  protected onEscape(): void {
    this.onMaskTap();
  }

  protected override applyHiddenState(hidden: boolean): void {
    if (!hidden && !this.parent) viewport.add(this);
    const veil = hidden ? this.veil : this.getModalMask();
    if (!hidden) this.comeToFront(veil);
    super.applyHiddenState(hidden);
    veil?.removeCls("x-mask-leaving").setConfig({ hidden });
    this.leaveModal?.();
    this.leaveModal = !hidden && this.modal ? this.beModal() : null;
  }

  private beModal(): () => void {
    const leave = makeModal(this.element.dom);
    viewport.element.on("tap", "onTapBeyondVeil", this);
    return () => {
      viewport.element.un("tap", "onTapBeyondVeil", this);
      leave();
    };
  }

  /** The veil ends with the page in which the sheet lies: a tap on the one beside it reaches only what holds both. */
  onTapBeyondVeil({ target }: Gesture): void {
    const { dom } = this.element;
    if (target !== dom && (target as Element).contains(dom)) this.onMaskTap();
  }

  /** It lies over the whole screen, and gives back what is beneath it. */
  protected override noteMove(slide: Animation | null): void {
    noteArrival(document.body, slide);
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
    super.destroy();
    this.veil?.destroy();
  }
}
