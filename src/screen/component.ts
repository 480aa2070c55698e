import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import type { HandlerOf, ListenerOptions } from "#toolkit/events";
import { isPlainObject } from "#toolkit/objects";
import { alignedPlace } from "./alignment";
import { type AnimationSetting, animationOption, isLeaving, ScreenAnimation } from "./animations";
import { boxEvents } from "./boxes";
import { ComponentLook, type Docking } from "./componentLook";
import { ScreenElement } from "./element";
import { type Made, make } from "./make";
import type { Plugin } from "./plugin";
import { componentRegistry } from "./registry";
import { type Scrollable, Scroller, scrollerOf } from "./scroller";
import type { viewport } from "./viewport";

/** What a component needs to know of what holds it. */
export interface Parent extends Component {
  remove?(item: Component, destroy?: boolean): void;
  placeItem?(item: Component): void;
}

/**
 * Anything on the screen. Raises "initialize" once its elements stand, "show" and "hide" when that is done,
 * "hiddenchange", "painted" and "erased" as it comes on the screen and leaves it, "resize" and "destroy".
 */
@published("Quovane.Component", { type: "component" })
export class Component extends options(ComponentLook, {
  disabled: false,
  hidden: false,
  /** True, a direction or options let its content scroll. */
  scrollable: option<Scroller | null, Scrollable>(null),
  showAnimation: animationOption(),
  hideAnimation: animationOption(),
  plugins: null as readonly (string | Made<Plugin> | Plugin)[] | null,
}) {
  parent: Parent | null = null;
  isInitialized = false;
  /** The show or hide animation that it is in. */
  activeAnimation: ScreenAnimation | null = null;
  private isAppearing = false;
  private isLeaving = false;
  /** A hide asked for during an animation, with its arguments. */
  private awaitedHide: unknown[] | null = null;
  private readonly forwarded = new Set<string>();

  override construct(config: Record<string, unknown>): void {
    super.construct(config);
    this.initialize();
    this.isInitialized = true;
    if (this.markerValue) this.setMarkerValue(this.markerValue);
    for (const plugin of this.plugins ?? []) this.addPlugin(plugin);
    this.fire("initialize", this);
  }

  /** Runs once, when the elements stand and the first configuration is applied. */
  initialize(): void {}

  override updateDocked(docked: Docking | null, old?: Docking | null): void {
    super.updateDocked(docked, old);
    this.parent?.placeItem?.(this);
  }

  applyScrollable(given: Scrollable, old?: Scroller | null): Scroller | null {
    return scrollerOf(given, ScreenElement.of(this.contentElement), old);
  }

  updateScrollable(scroller: Scroller | null, old?: Scroller | null): void {
    this.fire("scrollablechange", this, scroller, old);
  }

  // States

  updateDisabled(disabled: boolean): void {
    this.element.toggleCls("x-item-disabled", disabled);
    this.element.setAttribute("aria-disabled", disabled ? "true" : null);
  }

  enable(): this {
    return this.setConfig({ disabled: false });
  }

  disable(): this {
    return this.setConfig({ disabled: true });
  }

  isDisabled(): boolean {
    return this.disabled;
  }

  updateHidden(hidden: boolean, old?: boolean): void {
    this.applyHiddenState(hidden);
    if (old === undefined) return;
    this.fire("hiddenchange", this, hidden, old);
    if (hidden) this.fire("hide", this);
    else if (!this.isAppearing) this.fire("show", this);
  }

  /** Makes the elements follow the hidden state, before anybody hears of it. */
  protected applyHiddenState(hidden: boolean): void {
    this.element.dom.hidden = hidden;
  }

  isHidden(): boolean {
    return this.hidden;
  }

  /** True only while it is on the screen: in the document, and neither it nor a parent hidden. */
  isPainted(): boolean {
    return !this.isDestroyed && this.element.dom.isConnected && this.element.dom.checkVisibility();
  }

  /** Whether it is on the screen to stay, and not sliding out. */
  isInSight(): boolean {
    return this.isPainted() && !isLeaving(this.element.dom);
  }

  applyShowAnimation(setting: AnimationSetting): ScreenAnimation | null {
    return ScreenAnimation.from(setting);
  }

  applyHideAnimation(setting: AnimationSetting): ScreenAnimation | null {
    return ScreenAnimation.from(setting, { out: true });
  }

  isAnimating(): boolean {
    return this.activeAnimation !== null;
  }

  /** Shows it, with the given animation or its own; false shows it at once. */
  show(...args: unknown[]): this {
    if (this.isDestroyed) return this;
    this.awaitedHide = null;
    if (this.isLeaving) this.activeAnimation?.stop();
    if (!this.hidden) return this;
    const animation = chooseAnimation(args[0], this.showAnimation, false);
    this.isAppearing = animation !== null;
    this.setConfig({ hidden: false });
    if (animation) {
      this.animate(animation, () => {
        this.isAppearing = false;
        this.fire("show", this);
      });
    }
    this.noteMove(animation?.motion ?? null);
    return this;
  }

  /** Hides it. While an animation runs, this waits for its end and then asks again. */
  hide(...args: unknown[]): this {
    if (this.isDestroyed || this.hidden) return this;
    if (this.activeAnimation) {
      this.awaitedHide = this.isLeaving ? null : args;
      return this;
    }
    const animation = this.isPainted() ? chooseAnimation(args[0], this.hideAnimation, true) : null;
    this.isLeaving = animation !== null;
    if (!animation) {
      this.noteMove(null);
      return this.setConfig({ hidden: true });
    }
    // A second tap on what is leaving isn't meant any more.
    this.element.dom.inert = true;
    this.animate(animation, () => {
      this.isLeaving = false;
      this.element.dom.inert = false;
      this.setConfig({ hidden: true });
    });
    this.noteMove(animation.motion);
    return this;
  }

  /** It is coming or going, with a slide or at once. */
  protected noteMove(_slide: Animation | null): void {}

  private animate(animation: ScreenAnimation, done: () => void): void {
    this.activeAnimation = animation;
    animation.run(this.element.dom, () => {
      this.activeAnimation = null;
      if (this.isDestroyed) return;
      done();
      const awaited = this.awaitedHide;
      this.awaitedHide = null;
      if (awaited) this.hide(...awaited);
    });
  }

  /** Shows it beside another component or element: "tc-bc" puts its top centre at the target's bottom centre. */
  showBy(target: Component | ScreenElement, alignment?: string | null): this {
    this.floats = true;
    if (!this.parent) find<typeof viewport>("Quovane.Viewport")?.add(this);
    this.show();
    this.alignTo(target, alignment);
    return this;
  }

  alignTo(target: Component | ScreenElement, alignment?: string | null): void {
    const { dom } = this.element;
    dom.classList.add("x-floating");
    const room = (dom.offsetParent ?? document.documentElement).getBoundingClientRect();
    const beside = (target instanceof Component ? target.element : target).dom.getBoundingClientRect();
    const size = { width: dom.offsetWidth, height: dom.offsetHeight };
    const { left, top } = alignedPlace(size, beside, room, alignment);
    Object.assign(dom.style, { left: `${left - room.left}px`, top: `${top - room.top}px`, right: "", bottom: "" });
  }

  // Events

  override on<S = this>(name: string, handler: HandlerOf<S>, scope?: S, config?: ListenerOptions | null): this {
    if (boxEvents.has(name) && !this.forwarded.has(name) && this.element) {
      this.forwarded.add(name);
      this.element.on(name, (_element, ...sizes) => {
        if (!this.isDestroyed) this.fire(name, this, ...sizes.slice(0, -1));
      });
    }
    return super.on(name, handler, scope, config);
  }

  /** Makes a plugin and runs its `init` with this component, which neither keeps nor destroys it. */
  addPlugin<T extends Plugin>(config: string | Made<T> | T): T {
    const plugin = make<T>(config, "Quovane.controls.plugin.Base");
    plugin.init(this);
    return plugin;
  }

  // Place in the tree

  getParent(): Parent | null {
    return this.parent;
  }

  /** Names what holds it, without making it one of that one's items. */
  setParent(parent: Parent | null): this {
    this.parent = parent;
    return this;
  }

  /** The nearest component above that passes. */
  up(test: (component: Component) => boolean): Component | null {
    for (let at = this.parent as Component | null; at; at = at.parent) if (test(at)) return at;
    return null;
  }

  /** Draws it into an element outside every container. */
  renderTo(target: ScreenElement | HTMLElement): this {
    (target instanceof ScreenElement ? target.dom : target).append(this.element.dom);
    return this;
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    this.activeAnimation?.stop();
    const scroller = this.readOption("scrollable");
    if (scroller instanceof Scroller) scroller.destroy();
    this.parent?.remove?.(this, false);
    this.parent = null;
    if (this.id) componentRegistry.remove(this.id, this);
    this.fire("destroy", this);
    super.destroy();
    this.element.destroy();
  }
}

/** The animation given for one time, where there is one, else the component's own; false and null stand for none. */
function chooseAnimation(given: unknown, own: ScreenAnimation | null, out: boolean): ScreenAnimation | null {
  if (given === false || given === null) return null;
  const isSetting = typeof given === "string" || isPlainObject(given) || given instanceof ScreenAnimation;
  return isSetting ? ScreenAnimation.from(given as AnimationSetting, { out }) : own;
}
