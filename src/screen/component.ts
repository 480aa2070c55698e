import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import { Evented, type Handler, type ListenerOptions } from "#toolkit/events";
import { isPlainObject } from "#toolkit/objects";
import { encodeText } from "#toolkit/text/html";
import { alignedPlace } from "./alignment";
import { type AnimationSetting, animationOption, ScreenAnimation } from "./animations";
import { ScreenElement } from "./element";
import { type Made, make } from "./make";
import { classList, length, node } from "./nodes";
import { componentRegistry } from "./registry";
import { type Scrollable, type Scroller, scrollerOf } from "./scroller";

type Length = number | string | null;
export type Docking = "top" | "bottom" | "left" | "right";

/** What a component needs to know of what holds it. */
export interface Parent extends Component {
  remove?(item: Component, destroy?: boolean): void;
}

const boxEvents = new Set(["painted", "erased", "resize"]);

/**
 * Anything on the screen. Raises "initialize" once its elements stand, "show" and "hide" when that is done,
 * "hiddenchange", "painted" and "erased" as it comes on the screen and leaves it, "resize" and "destroy".
 */
@published("Quovane.Component", { type: "component" })
export class Component extends options(Evented, {
  id: null as string | null,
  itemId: null as string | null,
  name: null as string | null,
  /** Keeps its name in the attribute "data-item-marker", by which tests and scripts find it. */
  markerValue: null as string | null,
  baseCls: null as string | null,
  ui: null as string | null,
  cls: null as string | readonly string[] | null,
  /** How assistive technology calls it, where no text says so. */
  accessibleName: null as string | null,
  width: null as Length,
  height: null as Length,
  minWidth: null as Length,
  maxWidth: null as Length,
  minHeight: null as Length,
  maxHeight: null as Length,
  left: null as Length,
  top: null as Length,
  right: null as Length,
  bottom: null as Length,
  zIndex: null as number | null,
  centered: false,
  docked: null as Docking | null,
  /** Its share of the free room in a box layout. */
  flex: null as number | null,
  fullscreen: false,
  /** In scrolled content: "bottom" puts it below the rows. */
  scrollDock: null as "top" | "bottom" | null,
  /** Its content: as text, as markup, or as the markup that a function makes of `data`. */
  text: null as string | null,
  html: null as string | null,
  tpl: null as ((data: unknown) => string) | null,
  data: null as unknown,
  disabled: false,
  hidden: false,
  /** True, a direction or options let its content scroll. */
  scrollable: option<Scroller | null, Scrollable>(null),
  showAnimation: animationOption(),
  hideAnimation: animationOption(),
  plugins: null as readonly (string | Made | object)[] | null,
}) {
  element!: ScreenElement;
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
    this.element = ScreenElement.of(this.createElement());
    super.construct(config);
    this.initialize();
    this.isInitialized = true;
    if (this.markerValue) this.setMarkerValue(this.markerValue);
    for (const plugin of this.plugins ?? []) this.addPlugin(plugin);
    this.fire("initialize", this);
  }

  /** Makes the root element, with all that stands in it from the beginning. */
  protected createElement(): HTMLElement {
    return node("div");
  }

  /** Runs once, when the elements stand and the first configuration is applied. */
  initialize(): void {}

  /** The element that takes the content. */
  protected get contentElement(): HTMLElement {
    return this.element.dom;
  }

  // Names

  updateId(id: string | null, old?: string | null): void {
    if (old) componentRegistry.remove(old, this);
    this.element.setAttribute("id", id);
    if (id) componentRegistry.add(id, this);
  }

  setMarkerValue(value: string | null): this {
    this.keepOption("markerValue", value);
    this.getMarkerElement()?.setAttribute("data-item-marker", value === null ? null : encodeText(value));
    return this;
  }

  getMarkerElement(): ScreenElement | null {
    return this.element ?? null;
  }

  updateAccessibleName(name: string | null): void {
    this.element.setAttribute("aria-label", name);
  }

  // Look

  updateBaseCls(cls: string | null, old?: string | null): void {
    this.swapCls(cls, old);
  }

  updateUi(ui: string | null, old?: string | null): void {
    const base = this.baseCls ?? "x";
    this.swapCls(ui && `${base}-${ui}`, old && `${base}-${old}`);
  }

  updateCls(cls: string | readonly string[] | null, old?: string | readonly string[] | null): void {
    this.swapCls(cls, old);
  }

  private swapCls(cls: string | readonly string[] | null | undefined, old: typeof cls): void {
    this.element.dom.classList.remove(...classList(old));
    this.element.dom.classList.add(...classList(cls));
  }

  addCls(cls: string | readonly string[]): this {
    this.element.addCls(cls);
    return this;
  }

  removeCls(cls: string | readonly string[]): this {
    this.element.removeCls(cls);
    return this;
  }

  // Size and place

  updateWidth(width: Length): void {
    this.element.dom.style.width = length(width);
  }
  updateHeight(height: Length): void {
    this.element.dom.style.height = length(height);
  }
  updateMinWidth(width: Length): void {
    this.element.dom.style.minWidth = length(width);
  }
  updateMaxWidth(width: Length): void {
    this.element.dom.style.maxWidth = length(width);
  }
  updateMinHeight(height: Length): void {
    this.element.dom.style.minHeight = length(height);
  }
  updateMaxHeight(height: Length): void {
    this.element.dom.style.maxHeight = length(height);
  }
  updateLeft(left: Length): void {
    this.float("left", left);
  }
  updateTop(top: Length): void {
    this.float("top", top);
  }
  updateRight(right: Length): void {
    this.float("right", right);
  }
  updateBottom(bottom: Length): void {
    this.float("bottom", bottom);
  }
  updateZIndex(zIndex: number | null): void {
    this.element.dom.style.zIndex = String(zIndex ?? "");
  }
  updateFlex(flex: number | null): void {
    this.element.dom.style.flex = flex === null ? "" : `${flex} ${flex} 0`;
  }
  updateCentered(centered: boolean): void {
    this.element.toggleCls("x-centered", centered);
  }

  private float(side: Docking, value: Length): void {
    this.element.dom.style[side] = length(value);
    this.element.toggleCls("x-floating", this.isFloating());
  }

  /** Whether it lies over its parent's content rather than in it. */
  isFloating(): boolean {
    return this.centered || [this.left, this.top, this.right, this.bottom].some((value) => value !== null);
  }

  updateDocked(docked: Docking | null, old?: Docking | null): void {
    this.swapCls(docked && `x-docked-${docked}`, old && `x-docked-${old}`);
    if (old !== undefined) this.fire("dockedchange", this, docked, old);
  }

  updateFullscreen(fullscreen: boolean): void {
    this.element.toggleCls("x-fullscreen", fullscreen);
    if (fullscreen) find<{ add(item: Component): void }>("Quovane.Viewport")?.add(this);
  }

  // Content

  updateText(text: string | null): void {
    this.contentElement.textContent = text ?? "";
  }

  updateHtml(markup: string | null): void {
    this.contentElement.innerHTML = markup ?? "";
  }

  updateTpl(): void {
    this.fillTemplate();
  }

  updateData(): void {
    this.fillTemplate();
  }

  private fillTemplate(): void {
    if (this.tpl && this.data !== null) this.updateHtml(this.tpl(this.data));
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
    if (!animation) return this.setConfig({ hidden: true });
    this.animate(animation, () => {
      this.isLeaving = false;
      this.setConfig({ hidden: true });
    });
    return this;
  }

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
  showBy(target: Component | ScreenElement, alignment = "tc-bc"): this {
    const viewport = find<{ add(item: Component): void }>("Quovane.Viewport");
    if (!this.parent) viewport?.add(this);
    this.show();
    this.alignTo(target, alignment);
    return this;
  }

  alignTo(target: Component | ScreenElement, alignment?: string): void {
    const { dom } = this.element;
    dom.classList.add("x-floating");
    const room = (dom.offsetParent ?? document.documentElement).getBoundingClientRect();
    const beside = (target instanceof Component ? target.element : target).dom.getBoundingClientRect();
    const size = { width: dom.offsetWidth, height: dom.offsetHeight };
    const { left, top } = alignedPlace(size, beside, room, alignment);
    Object.assign(dom.style, { left: `${left - room.left}px`, top: `${top - room.top}px`, right: "", bottom: "" });
  }

  // Events

  override on(name: string, handler: Handler | string, scope?: unknown, config?: ListenerOptions): this {
    if (boxEvents.has(name) && !this.forwarded.has(name) && this.element) {
      this.forwarded.add(name);
      this.element.on(name, (_element, ...sizes) => {
        if (!this.isDestroyed) this.fire(name, this, ...sizes.slice(0, -1));
      });
    }
    return super.on(name, handler, scope, config);
  }

  /** Makes a plugin and runs its `init` with this component, which neither keeps nor destroys it. */
  addPlugin<T extends object>(config: string | Made | T): T {
    const plugin = make(config as string, "Quovane.controls.plugin.Base") as unknown as T;
    (plugin as { init?(component: Component): void }).init?.(this);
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
    (this.readOption("scrollable") as Scroller | null)?.destroy();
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
