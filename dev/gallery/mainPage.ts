import { startup } from "../../src/core/startup/startup";
import { router } from "../../src/device/router/router";
import { HybridRouterManager } from "../../src/device/router/routerManager";
import { pageCache } from "../../src/pages/navigation/pageCache";
import { pageHistory } from "../../src/pages/navigation/pageHistory";
import { Application } from "../../src/screen/application";
import { viewport } from "../../src/screen/viewport";

/** Shows the application's own main page, on which nothing was opened yet. It takes these pages' controllers along when it goes. */
export function showMainPage(...pageControllers: string[]): HTMLElement {
  const manager = HybridRouterManager.create();
  router.initialize(manager);
  startup.initRoutes();
  pageHistory.removeAll();
  pageCache.clear();
  const application = Application.create({ controllers: ["MainPage"] });
  startup.loadMainPage();
  viewport.activeItem?.on("destroy", () => {
    manager.destroy();
    for (const name of ["MainPage", ...pageControllers]) application.removeController(name);
  });
  return viewport.element.dom;
}
