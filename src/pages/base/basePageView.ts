/*
 * Builds the frame of a page: the navigation bar, the mask, and a floating button with a picker
 * for actions. Setting the actions updates the quick actions and remakes the button from them; a
 * tap on it either fires the single action or opens the picker, whose rows come from a store that
 * a listener puts on the request. The button sits in a footer made on first need and rendered
 * straight into the page's element, so the page destroys footer and picker itself. The picker's
 * animation events drive the button's classes and the footer's stacking order.
 */
import { NavigationPanel } from "#controls/bars/navigationPanel";
import type { List } from "#controls/list/list";
import { SelectPicker } from "#controls/sheets/selectPicker";
import { text } from "#core/texts/texts";
import { constants } from "#core/vocabulary/constants";
import type { PageType } from "#core/vocabulary/pages";
import type { ScreenAnimation } from "#screen/animations";
import { Button } from "#screen/button";
import type { Component } from "#screen/component";
import { Container } from "#screen/container";
import type { Gesture } from "#screen/gestures";
import { type Made, makeGiven, type Setting } from "#screen/make";
import type { Scroller } from "#screen/scroller";
import { viewport } from "#screen/viewport";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { deepMerge } from "#toolkit/objects";
import type { RecordModel } from "#toolkit/records/record";
import type { Store } from "#toolkit/records/store";
import { Delay } from "#toolkit/timers";
import type { ActionSettings } from "../actions/action";

/** For whoever hears "createactionstore". */
export interface ActionsRequest {
  readonly actions: readonly ActionSettings[];
  /**
   * Has to be set while the event is being fired, since the view reads it directly afterwards.
   */
  store?: Store;
}

/**
 * A page: a bar at the top, the page's content, and one floating button for what can be done there. Its controller says what
 * that is, and hears "actionselected" (action) and "createactionstore" (view, request).
 */
@published("Quovane.view.BasePage")
export class BasePageView extends options(Container, {
  navigationPanel: option<NavigationPanel | null, Setting<NavigationPanel>>({ docked: "top" }),
  pageType: null as PageType | null,
  maskConfig: { indicator: false, transparent: true },
  delayedMaskConfig: { timeout: 300, indicator: true, transparent: false },
  actionsButton: option<Button | null, Setting<Button>>(false),
  actions: null as readonly ActionSettings[] | null,
  actionsPickerConfig: {
    cls: "x-actions-picker",
    component: { primaryColumn: "text", useIcons: true, cls: "x-actions-list" },
    enter: "down",
    exit: "down",
    maxHeight: "80%",
    tabletConfig: { centered: false, maxWidth: "100%" },
    toolbar: false,
    hideOnItemTap: true,
    deselectOnHide: true,
    popup: true,
  } as Made<SelectPicker>,
}) {
  /** What the button offers. */
  quickActions: readonly ActionSettings[] = [];
  private actionsPicker: SelectPicker | null = null;
  private actionsFooter: Container | null = null;
  /**
   * Started with the hide animation's own duration. The picker is looked up only when the delay
   * ends, so it may be gone by then.
   */
  private readonly hidingEnd = new Delay(() => this.actionsPicker?.hideAnimation?.stop());

  override initialize(): void {
    super.initialize();
    this.addCls("x-base-page");
  }

  // Bar

  applyNavigationPanel(setting: Setting<NavigationPanel>, old?: NavigationPanel | null): NavigationPanel | null {
    // Without a setting the old panel is hidden but kept, and a later true shows that same panel
    // again. A config given while there is a panel makes a new one, and the update then destroys
    // the old.
    this.element.toggleCls("x-navigation-panel-showed", Boolean(setting));
    old?.setConfig({ hidden: !setting });
    if (!setting || (setting === true && old)) return old ?? null;
    return this.createNavigationPanel(setting);
  }

  updateNavigationPanel(panel: NavigationPanel | null, old?: NavigationPanel | null): void {
    old?.destroy();
    if (!panel) return;
    panel.element.on("tap", "onNavigationPanelTap", this);
    panel.element.on("doubletap", "onNavigationPanelDoubleTap", this);
    this.insert(0, panel);
  }

  createNavigationPanel(setting: Setting<NavigationPanel>): NavigationPanel | null {
    // The given config is spread last, so its own docking wins over the top.
    return makeGiven<NavigationPanel>(setting, NavigationPanel, (config) => ({ docked: "top", ...config }));
  }

  onNavigationPanelTap(): void {}

  onNavigationPanelDoubleTap(): void {}

  /** What of the page scrolls. */
  getScroller(): Scroller | null {
    // With null, scrollToTop does nothing; a page with scrolling content overrides this.
    return null;
  }

  scrollToTop(animation?: boolean): void {
    this.getScroller()?.scrollTo(0, 0, animation);
  }

  // Mask

  override showDelayedMask(): void {
    super.showDelayedMask();
    // Taken back by setMasked(false), so a delayed mask must be ended that way for the actions to
    // reappear.
    this.setActionsVisibility(false);
  }

  override setMasked(masked: Parameters<Container["setMasked"]>[0]): this {
    super.setMasked(masked);
    // Only the exact value false brings the actions back; other values leave their visibility as
    // it is.
    if (masked === false) this.setActionsVisibility(true);
    return this;
  }

  // What can be done

  applyActions(actions: readonly ActionSettings[] | null): readonly ActionSettings[] {
    // A copy, so later changes to the caller's array don't reach the view; null becomes an empty
    // list.
    return [...(actions ?? [])];
  }

  updateActions(actions: readonly ActionSettings[]): void {
    // With no actions, getQuickActions isn't asked, so an override of it can't offer a button on
    // its own.
    this.setQuickActions(actions.length > 0 ? this.getQuickActions() : []);
  }

  getQuickActions(): readonly ActionSettings[] {
    return this.actions ?? [];
  }

  /** Makes the button anew, since it looks as many actions as there are. */
  setQuickActions(actions: readonly ActionSettings[]): void {
    // Must be set before the button's config, because applyActionsButton reads the icon, the name
    // and whether there is a button at all from this list.
    this.quickActions = actions;
    this.setConfig({ actionsButton: actions.length > 0 });
  }

  getActionsButtonIconCls(): string {
    return `x-actions-button-${this.quickActions.length === 1 ? "main" : "menu"}-icon`;
  }

  applyActionsButton(setting: Setting<Button>): Button | null {
    const [first, ...others] = this.quickActions;
    if (!first) return null;
    // A single action titled "Copy" names the button "Copy". With two actions, or one without a
    // title, the general text is used.
    const accessibleName = (others.length === 0 && first.title) || text("Sys.Actions.Title");
    const defaults = { iconCls: this.getActionsButtonIconCls(), accessibleName };
    return makeGiven<Button>(setting, Button, (config) => ({ ...defaults, ...config }));
  }

  updateActionsButton(button: Button | null, old?: Button | null): void {
    old?.destroy();
    // Without a button the footer isn't made just for this.
    if (!button) return;
    button.on("tap", "onActionsButtonTap", this);
    button.addCls("x-actions-button");
    this.getActionsContainer().add(button);
  }

  /** One action runs at once, several are offered. While they are, the button takes the offer back. */
  onActionsButtonTap(_button: Button, event: Gesture): void {
    event.stop();
    const { actionsPicker: picker, quickActions } = this;
    // Checked before the number of actions, so that a tap while the picker is open closes it and
    // doesn't fill and show it again.
    if (picker && !picker.isHidden()) {
      this.stopActiveAnimation(picker);
      picker.hide();
    } else if (quickActions.length > 1) this.showActionsPicker();
    else if (quickActions.length === 1) this.fire("actionselected", quickActions[0]);
  }

  // The footer in which the button floats

  getActionsContainer(): Container {
    if (!this.actionsFooter) {
      // Begins hidden and follows its content through the two listeners: the first button added
      // shows it, and removing one of two leaves it shown, while removing the last hides it.
      const buttons = Container.create({
        itemId: "buttonsContainer",
        cls: "qv-footer-container",
        layout: "hbox",
        hidden: true,
      });
      buttons.on("add", () => buttons.setConfig({ hidden: false }));
      buttons.on("remove", () => buttons.setConfig({ hidden: buttons.getItems().length === 0 }));
      this.actionsFooter = Container.create({
        cls: "qv-footer-container-outer",
        layout: { type: "hbox", pack: "center" },
        items: buttons,
      });
      // The picker's own button stays in reach while the picker is open.
      this.actionsFooter.element.setAttribute("data-beside-modal", "");
      // Rendered directly and not added as an item, which is why destroy ends the footer
      // explicitly.
      this.actionsFooter.setParent(this).renderTo(this.element);
      // Needs the field assigned above, as setActionsHidden returns early without a footer. It
      // also puts the class for shown actions on the page.
      this.setActionsHidden(false);
    }
    return this.actionsFooter.getItem("buttonsContainer") as Container;
  }

  addActionButton(itemId: string, config?: Made<Button>): void {
    // The config is spread last and can replace the item id. removeActionButton finds the button
    // by that id.
    const button = Button.create({ itemId, docked: "left", ...config });
    this.getActionsContainer().add(button.addCls("x-actions-button"));
  }

  removeActionButton(itemId: string): void {
    // Looks at the field first, so that removing a button never creates the footer.
    const buttons = this.actionsFooter && this.getActionsContainer();
    buttons?.remove(buttons.getItem(itemId));
  }

  /** Hidden in this way it keeps its place. */
  setActionsVisibility(isVisible: boolean): void {
    this.actionsFooter?.element.setVisibility(isVisible);
  }

  setActionsHidden(isHidden: boolean): void {
    // A call before the footer exists is not remembered: the footer is shown when it is made.
    if (!this.actionsFooter) return;
    this.actionsFooter.setConfig({ hidden: isHidden });
    this.element.toggleCls("x-actions-showed", !isHidden);
  }

  // The picker

  /** Offers the given actions, or the button's. */
  showActionsPicker(actions?: readonly ActionSettings[]): void {
    const picker = this.getActionsPicker(true, actions) as SelectPicker;
    // The picker is kept between openings, so it is added only while it has no parent.
    if (!picker.parent) this.add(picker);
    this.stopActiveAnimation(picker);
    picker.show();
  }

  getActionsPicker(createIfNotExist?: boolean, actions?: readonly ActionSettings[]): SelectPicker | null {
    // An existing picker gets a fresh store on each call, even with createIfNotExist false. That
    // flag only prevents making a picker, and then null is returned if there is none.
    if (this.actionsPicker) {
      const store = this.getActionsPickerStore(actions);
      this.actionsPicker.component?.setConfig({ store } as object);
    } else if (createIfNotExist !== false) {
      this.actionsPicker = this.createActionsPicker(this.getActionsPickerStore(actions));
    }
    return this.actionsPicker;
  }

  private createActionsPicker(store: Store | undefined): SelectPicker {
    const own = { accessibleName: text("Sys.Actions.Title"), component: { store } };
    // The merge has to be deep: both sides have a component, and a shallow one would lose either
    // the store or the list's settings.
    const picker = SelectPicker.create(deepMerge(own, this.actionsPickerConfig));
    picker.getModalMask()?.setConfig({ transparent: true });
    picker.showAnimation?.on("animationstart", "onActionsPickerShowAnimationStart", this);
    picker.hideAnimation?.on("animationstart", "onActionsPickerHideAnimationStart", this);
    picker.on("show", "onActionsPickerShow", this);
    picker.on("hide", "onActionsPickerHide", this);
    picker.on("itemtap", "onActionsPickerItemTap", this);
    // A picker with a height of its own keeps it.
    if (!picker.height) fitRows(picker);
    return picker;
  }

  getActionsPickerStore(actions?: readonly ActionSettings[]): Store | undefined {
    // The request is the way back for the result, since firing an event hands over no store. If no
    // listener fills it, the store is undefined.
    const request: ActionsRequest = { actions: actions ?? this.quickActions };
    this.fire("createactionstore", this, request);
    return request.store;
  }

  onActionsPickerItemTap(_list: Component, _index: number, _target: unknown, record: RecordModel): void {
    // The field holds the action's settings as the listener put them in the store, so the
    // controller gets the same kind of value as from a single action.
    this.fire("actionselected", record.get("action"));
  }

  onActionsPickerShowAnimationStart(): void {
    this.actionsButton?.addCls("x-actions-showing");
    this.raiseFooter(true);
  }

  onActionsPickerShow(): void {
    // Also clears the class left from the last closing. The footer is raised again here because a
    // picker without a show animation gives no start event.
    this.actionsButton?.removeCls(["x-actions-showing", "x-actions-hidden"]).addCls("x-actions-showed");
    this.raiseFooter(true);
  }

  onActionsPickerHideAnimationStart(animation: ScreenAnimation): void {
    this.actionsButton?.addCls("x-actions-hiding");
    this.hidingEnd.start(animation.duration);
  }

  onActionsPickerHide(): void {
    this.actionsButton?.removeCls(["x-actions-hiding", "x-actions-showed"]).addCls("x-actions-hidden");
    this.raiseFooter(false);
  }

  /** The button that opened the picker lies over it, to close it. */
  private raiseFooter(isRaised: boolean): void {
    // One below the highest index while raised, and 1 otherwise. Without the actions button the
    // footer's index stays untouched.
    if (this.actionsButton) this.actionsFooter?.setConfig({ zIndex: isRaised ? Number(constants.MaxZIndex) - 1 : 1 });
  }

  /** Ends the animation in which the picker comes or goes. */
  stopActiveAnimation(given?: SelectPicker | null): void {
    // Without a given picker this creates one, or refills the store of the one there is.
    const picker = given ?? (this.getActionsPicker(true) as SelectPicker);
    const animation = picker.isHidden() ? picker.showAnimation : picker.hideAnimation;
    // An animation that has no element is left alone.
    if (animation?.getElement()) animation.stop();
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    // Keeps the delay from ending after the page is gone.
    this.hidingEnd.cancel();
    (this.parent as Container | null)?.activeItemAnimation?.destroy();
    // Destroyed directly, since a picker that was made but not yet shown has no parent to do it.
    this.actionsPicker?.destroy();
    this.actionsFooter?.destroy();
    this.actionsPicker = this.actionsFooter = null;
    super.destroy();
  }
}

/** Keeps a picker as high as its list's rows, or as it may be. */
function fitRows(picker: SelectPicker): void {
  const list = picker.component as List;
  const inner = list.innerElement;
  const fit = () => {
    // Heights are only measured once the list is painted; a later resize runs this again.
    if (!list.isPainted()) return;
    // What the picker needs besides the rows, measured before either change. A picker of 400 with
    // an inner height of 340 gives 60, so rows of 199.5 make it 260, rounded up.
    const around = picker.element.getHeight() - inner.getHeight();
    const fitTo = (height: number) => picker.element.setHeight(Math.ceil(around + height));
    fitTo(list.getHeightWithin(Number.POSITIVE_INFINITY));
    // The first pass asks for the full height, which the picker's maximum may cut short. This one
    // measures the inner element again and fits the list to the room it really got.
    fitTo(list.getHeightWithin(inner.getHeight()));
  };
  // Rows that change size and a viewport that does both call for a new fit.
  inner.down("x-list-rows")?.on("resize", fit);
  viewport.on("resize", fit, picker);
}
