import { published } from "#toolkit/classes/publish";
import { Evented, type HandlerOf, type ListenerOptions } from "#toolkit/events";
import { boxEvents, watchBox } from "./boxes";
import { domEventName } from "./gestures";
import { classList, length, node, setAttribute } from "./nodes";

export interface ElementListenerOptions extends ListenerOptions {
  /** Hears only events from elements with this style class; the handler gets that element. */
  delegate?: string;
}

const wrappers = new WeakMap<Node, ScreenElement>();

/**
 * An element of the document. Its events are the gestures (see gestures.ts), "painted", "erased" and "resize", and the
 * browser's own; a handler gets the event, the element it is about, and its own options.
 */
@published("Quovane.Element")
export class ScreenElement extends Evented {
  dom!: HTMLElement;
  private readonly heard = new Set<string>();
  private delegates: { name: string; cls: string; key: string }[] = [];
  private stopWatching: (() => void) | null = null;

  /** The one wrapper of a node. */
  static of(dom: HTMLElement): ScreenElement {
    return wrappers.get(dom) ?? ScreenElement.create({ dom });
  }

  override construct(config: { dom?: HTMLElement }): void {
    super.construct(config);
    this.dom = config.dom ?? node("div");
    wrappers.set(this.dom, this);
  }

  // Events

  override on<S = this>(name: string, handler: HandlerOf<S>, scope?: S, options?: ElementListenerOptions | null): this {
    const cls = options?.delegate;
    const key = cls ? `${name} .${cls}` : name;
    if (cls && !this.delegates.some((known) => known.key === key)) this.delegates.push({ name, cls, key });
    if (boxEvents.has(name)) this.watchBox();
    else if (!this.heard.has(name)) {
      this.heard.add(name);
      this.dom.addEventListener(domEventName(name), this);
      if (name === "swipe") this.dom.classList.add("x-swipeable");
    }
    return super.on(key, handler, scope, options);
  }

  override un<S = this>(name: string, handler: HandlerOf<S>, scope?: S): this {
    for (const { name: known, key } of this.delegates) if (known === name) super.un(key, handler, scope);
    return super.un(name, handler, scope);
  }

  handleEvent(event: Event & { gesture?: string; isStopped?: boolean }): void {
    const name = event.gesture ?? event.type;
    const delegates = this.delegates.filter((delegate) => delegate.name === name);
    if (delegates.length > 0) {
      for (let at = event.target as Element | null; at && !event.isStopped; at = at.parentElement) {
        for (const { cls, key } of delegates) if (at.classList.contains(cls)) this.fire(key, event, at);
        if (at === this.dom) break;
      }
    }
    if (!event.isStopped || delegates.length === 0) this.fire(name, event, event.target);
  }

  private watchBox(): void {
    this.stopWatching ??= watchBox(this.dom, {
      painted: () => this.fire("painted", this),
      erased: () => this.fire("erased", this),
      resized: (width, height) => this.fire("resize", this, width, height),
    });
  }

  // Style

  addCls(cls: string | readonly string[]): this {
    this.dom.classList.add(...classList(cls));
    return this;
  }

  removeCls(cls: string | readonly string[]): this {
    this.dom.classList.remove(...classList(cls));
    return this;
  }

  replaceCls(old: string, cls: string): this {
    return this.removeCls(old).addCls(cls);
  }

  toggleCls(cls: string, isOn?: boolean): this {
    this.dom.classList.toggle(cls, isOn);
    return this;
  }

  hasCls(cls: string): boolean {
    return this.dom.classList.contains(cls);
  }

  /** Sets one inline style or several; numbers are pixels where a length is meant, none clears the style. */
  setStyle(style: string | Record<string, string | number | null>, value?: string | number | null): this {
    const styles = typeof style === "string" ? { [style]: value ?? null } : style;
    for (const [name, given] of Object.entries(styles)) {
      const key = name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
      const isPlain = /^(opacity|z-index|flex|order|font-weight|line-height)/.test(key);
      this.dom.style.setProperty(key, isPlain ? String(given ?? "") : length(given));
    }
    return this;
  }

  getStyle(name: string): string {
    return getComputedStyle(this.dom).getPropertyValue(name);
  }

  getAttribute(name: string): string | null {
    return this.dom.getAttribute(name);
  }

  setAttribute(name: string, value: string | null): this {
    setAttribute(this.dom, name, value);
    return this;
  }

  setTransitionDuration(milliseconds: number): void {
    this.dom.style.transitionDuration = `${milliseconds}ms`;
  }

  /** Moves the element by pixels, away from its place in the layout. */
  translate(x = 0, y = 0, z = 0): void {
    const isAtHome = !x && !y && !z;
    this.dom.style.transform = isAtHome ? "" : `translate3d(${x || 0}px, ${y || 0}px, ${z || 0}px)`;
  }

  /** Makes the element visible or not; it keeps its place either way. */
  setVisibility(isVisible: boolean): void {
    if (this.dom) this.dom.style.visibility = isVisible ? "" : "hidden";
  }

  show(): this {
    this.dom.hidden = false;
    return this;
  }

  hide(): this {
    this.dom.hidden = true;
    return this;
  }

  // Size and place

  getWidth(): number {
    return this.dom.offsetWidth;
  }

  getHeight(): number {
    return this.dom.offsetHeight;
  }

  getScrollHeight(): number {
    return this.dom.scrollHeight;
  }

  setWidth(width: number | string | null): void {
    this.dom.style.width = length(width);
  }

  setHeight(height: number | string | null): void {
    this.dom.style.height = length(height);
  }

  /** Where the element stands on the page, in whole pixels. */
  getXY(): [number, number] {
    const { left, top } = this.dom.getBoundingClientRect();
    return [Math.round(left + window.scrollX), Math.round(top + window.scrollY)];
  }

  getX(): number {
    return this.getXY()[0];
  }

  getY(): number {
    return this.getXY()[1];
  }

  // Content

  setText(text: string): this {
    this.dom.textContent = text;
    return this;
  }

  setMarkup(markup: string): this {
    this.dom.innerHTML = markup;
    return this;
  }

  append(child: ScreenElement | Node): this {
    this.dom.append(nodeOf(child));
    return this;
  }

  insertFirst(child: ScreenElement | Node): this {
    this.dom.prepend(nodeOf(child));
    return this;
  }

  insertBefore(child: ScreenElement | Node, before: ScreenElement | Node | null): this {
    this.dom.insertBefore(nodeOf(child), before && nodeOf(before));
    return this;
  }

  /** Takes the element out of the document; it lives on. */
  detach(): this {
    this.dom.remove();
    return this;
  }

  contains(other: ScreenElement | Node | null): boolean {
    return other !== null && this.dom.contains(nodeOf(other));
  }

  /** The first element inside with that style class. */
  down(cls: string): ScreenElement | null {
    const found = this.dom.querySelector<HTMLElement>(`.${CSS.escape(cls)}`);
    return found && ScreenElement.of(found);
  }

  /** The nearest element with that style class, beginning with this one. */
  up(cls: string): ScreenElement | null {
    const found = this.dom.closest<HTMLElement>(`.${CSS.escape(cls)}`);
    return found && ScreenElement.of(found);
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    this.stopWatching?.();
    for (const name of this.heard) this.dom.removeEventListener(domEventName(name), this);
    this.dom.remove();
    wrappers.delete(this.dom);
    super.destroy();
  }
}

function nodeOf(given: ScreenElement | Node): Node {
  return given instanceof ScreenElement ? given.dom : given;
}
