/*
 * Shows a page of buttons, each of which brings up a notification of another kind. The table of
 * handlers doubles as the list of buttons, with the keys as their texts. The router is set up
 * before the page goes into the viewport, so it is ready by the time a button can be tapped.
 */
import { NavigationPanel } from "../../../src/controls/bars/navigationPanel";
import { messageBox } from "../../../src/controls/messages/messageBox";
import { notification } from "../../../src/controls/notifications/notification";
import { router } from "../../../src/device/router/router";
import { BaseRouterManager } from "../../../src/device/router/routerManager";
import { Button } from "../../../src/screen/button";
import { Container } from "../../../src/screen/container";
import { viewport } from "../../../src/screen/viewport";
import type { Group } from "../gallery";

/** What a tap on each button of the page shows. */
const shows: Record<string, () => void> = {
  "A run has ended": () => notification.show("Synchronization complete"),
  "A run has failed": () =>
    notification.show({
      message: "Synchronization error",
      // Runs as the notification's callback, not when it is shown; void drops the result of the
      // message box.
      callback: () => void messageBox.showMessage("The server can't be reached."),
    }),
  "A long text": () =>
    notification.show("The offer for Brightwater Clinics <Northern Europe> was changed by Andrea Lindqvist meanwhile"),
};

export const group: Group = {
  title: "Notifications",
  page: () => {
    // The manager comes first, then the route that names its methods for showing and hiding.
    router.initialize(BaseRouterManager.create());
    router.add("container", { handlers: { load: "baseShow", unload: "baseHide" }, ignoreBackDefault: true });
    const page = Container.create({ cls: "gallery-page", layout: "fit" });
    page.add(NavigationPanel.create({ docked: "top", title: "Contacts", menuButton: true }));
    const list = page.add(Container.create({ cls: "gallery-buttons", scrollable: true }));
    // Entries keep the order in which the table is written, so a new one at its end becomes the
    // last button.
    for (const [text, handler] of Object.entries(shows)) {
      list.add(Button.create({ text, cls: "x-button-secondary", handler }));
    }
    viewport.setActiveItem(page);
    // The page now lies within the viewport, so the viewport's element is what the gallery gets.
    return viewport.element.dom;
  },
};
