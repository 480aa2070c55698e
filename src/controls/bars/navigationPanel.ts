import { getMainController } from "#core/application/pageOpening";
import { text } from "#core/texts/texts";
import { applicationUtils } from "#data/application/applicationUtils";
import { router } from "#device/router/router";
import { noteStep } from "#screen/arrivals";
import { Button } from "#screen/button";
import type { Gesture } from "#screen/gestures";
import { makeGiven } from "#screen/make";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { fillUp, isPlainObject } from "#toolkit/objects";
import { TitleBar, type ToolButton, type ToolItem } from "./titleBar";

type ToolSetting = Button | ToolButton | boolean | null;

/** The bar at the top of a page: its title, its buttons, the way back and the way to the menu. */
@published("Quovane.controls.NavigationPanel", { also: ["Quovane.NavigationPanel"], type: "qvnavigationpanel" })
export class NavigationPanel extends options(TitleBar, {
  /** A swipe to the right opens the main menu, one to the left closes it. */
  showMenuOnSwipe: true,
  backButton: option<Button | null, ToolSetting>(null),
  menuButton: option<Button | null, ToolSetting>(null),
}) {
  override initialize(): void {
    super.initialize();
    this.addCls("x-navigation-panel");
    this.element.on("swipe", "onSwipe", this);
  }

  applyBackButton(setting: ToolSetting): Button | null {
    const defaults = { iconCls: "x-back", align: "left", accessibleName: text("Sys.NavigationPanel.BackButton") };
    const tap = (button: Button, event: Gesture) => this.onBackButtonTap(button, event);
    return makeGiven<Button>(setting, Button, ({ listeners, ...config }) =>
      fillUp(config, defaults, { listeners: { tap, ...listeners } }),
    );
  }

  updateBackButton(button: Button | null, old?: Button | null): void {
    if (old) this.removeToolItem(old);
    if (!button) return;
    noteStep(button.element.dom, "back");
    this.addToolItem(button, button.initialConfig.index as number | undefined);
  }

  applyMenuButton(setting: ToolSetting): Button | null {
    const own = { name: "menubutton", iconCls: "x-menu-icon", align: "left" };
    const accessibleName = text("Sys.MainPageView.EmptyCard.SelectSection");
    const button = makeGiven<Button>(setting, Button, (config) => ({ accessibleName, ...config, ...own }));
    return button?.on("tap", "onMenuButtonTap", this) ?? null;
  }

  updateMenuButton(button: Button | null, old?: Button | null): void {
    if (old) this.removeToolItem(old);
    if (button) this.addToolItem(button, 0);
  }

  /** A listener of the button's "beforeback" that answers false keeps the page. */
  onBackButtonTap(button: Button, event: Gesture): void {
    if (button.fire("beforeback", button)) router.leave();
    event.stop();
  }

  onMenuButtonTap(_button: Button, event: Gesture): void {
    getMainController()?.getView()?.toggleMenu();
    event.stop();
  }

  /** Before anything is downloaded there is no menu, and the swipe is left to others. */
  onSwipe(event: Gesture): void {
    if (!this.showMenuOnSwipe || applicationUtils.isAppEmpty() || !event.direction) return;
    getMainController()?.getView()?.toggleInDirection(event.direction);
    event.stop();
  }

  /** Adds a button, to the right unless its `align` or `navigationPosition` says "left". */
  addButton(given: ToolItem, index?: number): Button {
    return this.addToolItem<Button>(isPlainObject(given) ? { xtype: "button", ...given } : given, index);
  }

  removeButton(button: Button): void {
    this.removeToolItem(button);
  }
}
