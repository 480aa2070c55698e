/*
 * Puts up a sheet with a logo, a title, a message and two buttons, and gives the main menu the
 * action that opens it. The action creates a new sheet and shows it; both buttons end in hide,
 * which also destroys the sheet, so none is kept for a second showing. The menu item and the about
 * button report their taps to analytics, the close button doesn't.
 */
import { openUrl } from "#core/addresses/leaving";
import { getMainController } from "#core/application/pageOpening";
import { text } from "#core/texts/texts";
import { AnalyticsManagerEventNames } from "#core/vocabulary/enums";
import { Analytics } from "#device/facades/analytics";
import { BaseMenuAction } from "#pages/actions/menuActions";
import { Button } from "#screen/button";
import { Container } from "#screen/container";
import { Label } from "#screen/label";
import { Sheet } from "#screen/sheet";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { MainPageController } from "../mainPage/mainPageController";

/**
 * Taps go out under one event name, so the control value is what tells them apart.
 */
const trackTap = (control: string) =>
  Analytics.trackEvent({ eventName: AnalyticsManagerEventNames.Tap, properties: { control } });

/** Invites to the yearly conference. Each showing is a sheet of its own. */
@published("Quovane.view.MarketingEventPage", { also: ["Quovane.MarketingEventPage"] })
export class MarketingEventPage extends options(Sheet, {
  cls: "qv-marketing-event-page",
  showAnimation: null,
  hideAnimation: null,
  hideOnMaskTap: true,
}) {
  override initialize(): void {
    super.initialize();
    const [id, cls] = ["MarketingEventPage", "qv-marketing-event-page"];
    const close = Button.create({
      id: `${id}CloseButton`,
      cls: `${cls}-close-button`,
      docked: "top",
      accessibleName: text("Sys.Picker.Button.Close"),
      listeners: { tap: () => this.onCloseButtonTap() },
    });
    const title = Label.create({
      id: `${id}Title`,
      cls: `${cls}-title`,
      text: text("Sys.MarketingEvent.Page.Title"),
    });
    const logo = Container.create({ docked: "left", cls: `${cls}-logo` });
    const about = Button.create({
      id: `${id}AboutButton`,
      cls: "x-button-primary-blue",
      text: text("Sys.MarketingEvent.Page.AboutButton.Label").toUpperCase(),
    });
    // This listener sits on the element and not in the config, so the page is passed along as the
    // scope in which the method runs.
    about.element.on("tap", this.onAboutButtonTap, this);
    this.add([
      close,
      Container.create({ docked: "top", cls: `${cls}-top-bar`, items: [logo, title] }),
      Label.create({ id: `${id}Message`, cls: `${cls}-message`, html: text("Sys.MarketingEvent.Page.Message") }),
      Container.create({ docked: "bottom", cls: `${cls}-bottom-container`, layout: { type: "hbox" }, items: [about] }),
    ]);
  }

  override hide(): this {
    super.hide();
    // The sheet is hidden while it still exists and destroyed after that. Whoever holds on to the
    // returned page must not show it again.
    this.destroy();
    return this;
  }

  onAboutButtonTap(): void {
    trackTap("MarketingEventAboutButton");
    openUrl(text("Sys.MarketingEvent.Page.AboutButton.Link"), true);
    this.hide();
  }

  onCloseButtonTap(): void {
    this.hide();
  }
}

/** For the main menu, where configuration has it. */
@published("Quovane.core.action.MarketingEventAction")
export class MarketingEventAction extends BaseMenuAction {
  override execute(): void {
    this.executionStart();
    MarketingEventPage.create().show();
    // Where there is no main controller or no view, nothing is deselected and the action still
    // runs to its end.
    (getMainController() as MainPageController | undefined)?.getView()?.deselectMenu();
    this.executionEnd(true);
    trackTap("MarketingEventMenuItem");
  }
}
