/*
 * Drops a list below a target component and keeps its width and position in step with that one,
 * and its height in step with the number of rows. Each change of the store leads to a new height.
 * Showing and hiding switch the listeners on the viewport on and off, and these close the list on
 * touches elsewhere or align it again after a resize. The list is destroyed along with its target.
 */
import type { Component } from "#screen/component";
import type { ScreenElement } from "#screen/element";
import type { Gesture } from "#screen/gestures";
import { viewport } from "#screen/viewport";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { RecordModel } from "#toolkit/records/record";
import type { Store } from "#toolkit/records/store";
import { List } from "./list";

/** A short list under a field, as wide as that one. Touching anything else closes it. */
@published("Quovane.controls.DropDownList", { also: ["Quovane.DropDownList"] })
export class DropDownList extends options(List, {
  /** The component under which it drops, and with which it goes. */
  target: null as Component | null,
  visibleItemsCount: 5,
  /** Of one row, in pixels. */
  itemHeight: 52,
  hidden: true,
}) {
  private isListening = false;
  private alignment: string | null = null;

  override initialize(): void {
    super.initialize();
    this.addCls("x-dropdown-list");
  }

  updateTarget(target: Component | null, old?: Component | null): void {
    // The former target has to be let go, or its end would still destroy a list that now belongs
    // to another.
    old?.un("destroy", this.destroy, this);
    target?.on("destroy", this.destroy, this);
  }

  override showBy(target: Component, alignment?: string | null): this {
    // The target is set first because alignWidth measures it, and the size is settled before the
    // base class places the list. The alignment is kept for placing it again after a resize.
    this.setConfig({ target });
    this.alignment = alignment ?? null;
    this.alignWidth();
    this.alignHeight();
    return super.showBy(target, alignment);
  }

  alignWidth(): void {
    if (this.target) this.setConfig({ width: this.target.element.getWidth() });
  }

  alignHeight(): void {
    // Three rows give 3 * 52 = 156 pixels, eight rows stop at 5 * 52 = 260 and the rest is reached
    // by scrolling; without rows the height is 0.
    this.setConfig({ height: Math.min(this.getRowCount(), this.visibleItemsCount) * this.itemHeight });
  }

  override updateStore(store: Store | null, old?: Store | null): void {
    // The base class takes in the change first, so that the rows are counted afterwards. The other
    // store handlers keep the same order.
    super.updateStore(store, old);
    this.alignHeight();
  }

  override onStoreRefresh(store: Store, keepsPlace?: boolean): void {
    super.onStoreRefresh(store, keepsPlace);
    this.alignHeight();
  }

  override onStoreAdd(store: Store, records: readonly RecordModel[]): void {
    super.onStoreAdd(store, records);
    this.alignHeight();
  }

  override onStoreRemove(store: Store, records: readonly RecordModel[], places: readonly number[]): void {
    super.onStoreRemove(store, records, places);
    this.alignHeight();
  }

  override onStoreClear(): void {
    super.onStoreClear();
    this.alignHeight();
  }

  // What happens around it while it is shown

  protected override applyHiddenState(hidden: boolean): void {
    super.applyHiddenState(hidden);
    if (hidden) this.stopListening();
    else this.listen();
  }

  private listen(): void {
    // The flag keeps the listeners from being added twice when the list is shown while already
    // visible, and lets stopListening be called at any time.
    if (this.isListening) return;
    this.isListening = true;
    viewport.element.on("tap", this.onViewportTap, this);
    viewport.element.on("touchmove", this.onViewportTouchMove, this);
    viewport.on("resize", this.onViewportResize, this);
  }

  private stopListening(): void {
    if (!this.isListening) return;
    this.isListening = false;
    viewport.element.un("tap", this.onViewportTap, this);
    viewport.element.un("touchmove", this.onViewportTouchMove, this);
    viewport.un("resize", this.onViewportResize, this);
  }

  /** The keyboard comes right after the list, and moves the field. */
  onViewportResize(): void {
    this.alignWidth();
    if (this.target) this.alignTo(this.target, this.alignment);
  }

  onViewportTap({ target }: Gesture): void {
    // A tap on the target leaves the list open, so the user can go on working in the field.
    // Without a target, only taps inside the list do.
    if (!this.holds(this.target?.element, target) && !this.holds(this.element, target)) this.hide();
  }

  onViewportTouchMove({ target }: Gesture): void {
    // Stricter than for a tap: a movement that starts on the target closes the list too, and only
    // one within the list, such as scrolling it, doesn't.
    if (!this.holds(this.element, target)) this.hide();
  }

  private holds(element: ScreenElement | undefined, target: EventTarget | null): boolean {
    return Boolean(element?.contains(target as Node | null));
  }

  override destroy(): void {
    // Can be reached both directly and through the target's "destroy", so a second call must do
    // nothing. The viewport outlives the list, and its listeners have to be taken off here.
    if (this.isDestroyed) return;
    this.stopListening();
    this.target?.un("destroy", this.destroy, this);
    super.destroy();
  }
}
