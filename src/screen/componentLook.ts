import { options } from "#toolkit/classes/options";
import { find } from "#toolkit/classes/registry";
import { Evented } from "#toolkit/events";
import { encodeText } from "#toolkit/text/html";
import { ScreenElement } from "./element";
import { classList, length, node } from "./nodes";
import { componentRegistry } from "./registry";

type Length = number | string | null;
export type Docking = "top" | "bottom" | "left" | "right";

/** The part of a component that can be seen: its elements, names, look, place and content. */
export class ComponentLook extends options(Evented, {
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
}) {
  element!: ScreenElement;
  /** It lies over its parent's content though no option places it. */
  protected floats = false;

  override construct(config: Record<string, unknown>): void {
    this.element = ScreenElement.of(this.createElement());
    super.construct(config);
  }

  /** Makes the root element, with all that stands in it from the beginning. */
  protected createElement(): HTMLElement {
    return node("div");
  }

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
    const present = this.element.dom.classList;
    // Also without a class to take away the browser would write the attribute anew.
    if (old) present.remove(...classList(old));
    if (cls) present.add(...classList(cls));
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
    return (
      this.floats || this.centered || [this.left, this.top, this.right, this.bottom].some((value) => value !== null)
    );
  }

  updateDocked(docked: Docking | null, old?: Docking | null): void {
    this.swapCls(docked && `x-docked-${docked}`, old && `x-docked-${old}`);
    if (old !== undefined) this.fire("dockedchange", this, docked, old);
  }

  updateFullscreen(fullscreen: boolean): void {
    this.element.toggleCls("x-fullscreen", fullscreen);
    if (fullscreen) find<{ add(item: ComponentLook): void }>("Quovane.Viewport")?.add(this);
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
}
