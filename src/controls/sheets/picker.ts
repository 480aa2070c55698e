/*
 * Builds a sheet at the bottom edge from a title, a component and a toolbar. The apply methods
 * make these parts from options; the update methods put them into the sheet and take the former
 * ones out. Taps on the toolbar's buttons reach handlers that raise the picker's own event and
 * then ask a shouldHide method whether to close. Beside this, the touch handlers share the start
 * of a drag and shift the sheet by a translate, which has to be cleared again once the sheet is
 * hidden.
 */
import { isAnimationBuggy } from "#core/platform/device";
import { system } from "#core/platform/system";
import type { AnimationSetting, ScreenAnimation } from "#screen/animations";
import type { Component } from "#screen/component";
import type { Item } from "#screen/containers/itemContainer";
import type { Gesture } from "#screen/gestures";
import { type Made, makeGiven, type Setting } from "#screen/make";
import { Sheet } from "#screen/sheet";
import type { ConfigOf } from "#toolkit/classes/base";
import { declaredOptions, option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { deepCopy, deepMerge, isPlainObject } from "#toolkit/objects";
import { TitleBar } from "../bars/titleBar";
import { PickerToolbar } from "./pickerToolbar";

export type TitleSetting = string | Made<TitleBar> | null;
export type ToolbarSetting = Setting<PickerToolbar>;

/**
 * A sheet that rises over the page and holds one component to choose in. Raises "choose", "cancel" and "clear" (picker).
 * It closes by its buttons, by a tap beside it, by a swipe down on its top edge and by the device's back button.
 */
@published("Quovane.controls.Picker", { also: ["Quovane.Picker"], type: "qvpicker" })
export class Picker extends options(Sheet, {
  layout: { type: "fit" },
  popup: true,
  centered: false,
  bottom: 0,
  hideOnMaskTap: true,
  /** How far the finger has to go, and how high the edge is on which it has to start. */
  headerSwipeDistance: 10,
  headerSwipeableHeight: 35,
  /** Options that replace the others on devices that are no phones. */
  tabletConfig: null as ConfigOf<Sheet> | null,
  component: option<Component | null, Item | null>(null),
  title: option<Component | null, TitleSetting>(null),
  toolbar: option<PickerToolbar | null, ToolbarSetting>(true),
}) {
  /**
   * The page height at which a drag on the top edge began; null while no such drag is under way.
   */
  private headerTouch: number | null = null;

  override initConfig(config: Record<string, unknown>): void {
    super.initConfig(system.isPhone ? config : this.mergeTabletConfig(config));
  }

  /** What the class itself wants on tablets decides over what the caller wants there. */
  protected mergeTabletConfig(config: Record<string, unknown>): Record<string, unknown> {
    const levels: unknown[] = [];
    // Walks from the object's own class up to the base and puts each find in front, so the base
    // comes first and the most derived class is merged last and wins.
    for (let at = Object.getPrototypeOf(this); at; at = Object.getPrototypeOf(at)) {
      levels.unshift(declaredOptions(at)?.tabletConfig);
    }
    const tablet = deepMerge({}, config.tabletConfig as object | null, ...levels.filter(isPlainObject));
    // Only the keys that the tablet options touch are copied, so nested values can be merged
    // without changing the caller's objects. With {a: {x: 1, y: 2}} given and {a: {y: 3}} for
    // tablets, a becomes {x: 1, y: 3}.
    const replaced = Object.fromEntries(Object.keys(tablet).map((key) => [key, deepCopy(config[key])]));
    return { ...config, ...deepMerge(replaced, tablet) };
  }

  override initialize(): void {
    super.initialize();
    this.addCls("x-picker");
    this.element.on("touchstart", "onHeaderTouchStart", this);
    this.element.on("touchmove", "onHeaderTouchMove", this);
    this.element.on("touchend", "onHeaderTouchEnd", this);
  }

  override applyShowAnimation(setting: AnimationSetting): ScreenAnimation | null {
    return isAnimationBuggy() ? null : super.applyShowAnimation(setting);
  }

  override applyHideAnimation(setting: AnimationSetting): ScreenAnimation | null {
    return isAnimationBuggy() ? null : super.applyHideAnimation(setting);
  }

  applyComponent(given: Item | null): Component | null {
    return given ? this.makeItem(given) : null;
  }

  updateComponent(component: Component | null, old?: Component | null): void {
    if (component) this.add(component);
    if (old) this.remove(old);
  }

  applyToolbar(setting: ToolbarSetting): PickerToolbar | null {
    return makeGiven<PickerToolbar>(setting, PickerToolbar);
  }

  updateToolbar(toolbar: PickerToolbar | null, old?: PickerToolbar | null): void {
    old?.destroy();
    if (!toolbar) return;
    toolbar.on("choosebuttontap", "onChooseButtonTap", this);
    toolbar.on("cancelbuttontap", "onCancelButtonTap", this);
    toolbar.on("clearbuttontap", "onClearButtonTap", this);
    this.add(toolbar);
  }

  applyTitle(given: TitleSetting): Component | null {
    if (given === null) return null;
    // The title comes last so that the text from nameAfter stands over the one in a given object.
    return TitleBar.create({ docked: "top", ...(isPlainObject(given) ? given : {}), title: this.nameAfter(given) });
  }

  /** The sheet is called what its title says. */
  protected nameAfter(given: TitleSetting): string {
    const title = isPlainObject(given) ? given.title : given;
    // An explicit accessible name goes before the title. With neither, null takes the attribute
    // away rather than leaving an empty label.
    this.element.dom.ariaLabel = this.accessibleName ?? (title ? String(title) : null);
    return String(title ?? "");
  }

  updateTitle(title: Component | null, old?: Component | null): void {
    old?.destroy();
    if (title) this.insert(0, title);
  }

  /**
   * This and the next two are asked after the event has been raised; a subclass that returns false
   * keeps the sheet open.
   */
  shouldHideOnClear(): boolean {
    return true;
  }

  shouldHideOnCancel(): boolean {
    return true;
  }

  shouldHideOnChoose(): boolean {
    return true;
  }

  onChooseButtonTap(): void {
    this.fire("choose", this);
    if (this.shouldHideOnChoose()) this.hide();
  }

  onCancelButtonTap(): void {
    this.fire("cancel", this);
    if (this.shouldHideOnCancel()) this.hide();
  }

  onClearButtonTap(): void {
    this.fire("clear", this);
    if (this.shouldHideOnClear()) this.hide();
  }

  onHeaderTouchStart({ pageY }: Gesture): void {
    const top = this.element.getY();
    // Both bounds are exclusive: with the sheet's top at 300 and a height of 35, a touch at 310
    // starts a drag, while one at 300 or 335 doesn't.
    if (pageY > top && pageY < top + this.headerSwipeableHeight) this.headerTouch = pageY;
  }

  /** The sheet goes down with the finger. */
  onHeaderTouchMove({ pageY }: Gesture): void {
    if (this.headerTouch !== null) this.pullTo(pageY - this.headerTouch);
  }

  onHeaderTouchEnd({ pageY, isCancelled }: Gesture): void {
    const start = this.headerTouch;
    // Cleared before pullTo runs, since that reads it to decide whether the sheet still counts as
    // pulled.
    this.headerTouch = null;
    if (start === null) return;
    // With a start at 310 and a distance of 10, letting go at 320 closes the sheet and at 319 it
    // goes back. A cancelled touch doesn't close it, however far it went.
    const isPulledOut = !isCancelled && pageY >= start + this.headerSwipeDistance;
    if (isPulledOut) this.hide();
    // While the sheet is animating out it keeps its offset, so it doesn't jump back up first;
    // applyHiddenState clears the offset later.
    if (!isPulledOut || !this.isAnimating()) this.pullTo(0);
  }

  private pullTo(distance: number): void {
    this.element.toggleCls("x-picker-pulled", this.headerTouch !== null);
    // Above its starting point the finger moves nothing: 12 gives "0 12px", but -5 removes the
    // translate.
    this.element.setStyle("translate", distance > 0 ? `0 ${distance}px` : null);
  }

  protected override applyHiddenState(hidden: boolean): void {
    super.applyHiddenState(hidden);
    // Clears what a swipe left behind, or the sheet would be shown next time at the shifted place.
    if (hidden) this.pullTo(0);
  }
}
