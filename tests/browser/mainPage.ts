/*
 * Builds a small application on the opened gallery page: five test pages with logging controllers,
 * a configuration with three sections, and a launch that loads the main page. The controllers
 * write to one shared array, `steps`, while `shown` reads from the document which pages are
 * visible, so a test can compare what was called with what is on screen. Both become globals of
 * the page, next to the main view and the router's history, where later evaluations find them.
 */
import type { Page } from "playwright-core";
import type { Script } from "../contracts/client";
import type { Phone } from "./phone";

/** Starts the main page with three sections, whose lists and records tell what happens to them. */
export async function startMainPage(phone: Phone, manifest: object = {}): Promise<Page> {
  const page = await phone.open("gallery.html#empty");
  await page.waitForFunction("globalThis.stage");
  // Runs in the browser, where the variables of this module don't exist; the manifest therefore
  // has to be handed over as an argument.
  await page.evaluate((manifest) => {
    const { Quovane } = globalThis as Script;
    const steps: string[] = [];
    const pages = ["ContactGrid", "AccountGrid", "DealGrid", "ContactPreview", "DealEdit"];
    for (const name of pages) {
      // The name decides the type: "ContactGrid" gives "Grid" and "DealEdit" gives "Edit".
      const pageType = /Grid|Preview|Edit/.exec(name)?.[0];
      Quovane.define(`Test.view.${name}`, {
        extend: "Quovane.Container",
        options: { id: name, pageType, cls: "test-page" },
        initialize() {
          this.callBase();
          this.add(Quovane.create("Quovane.NavigationPanel", { docked: "top", title: name, menuButton: true }));
        },
      });
      // Gives back a function to install as a method, so nothing is noted until the client calls
      // it; then the grid of contacts adds "ContactGrid comes".
      const log = (step: string) => () => void steps.push(`${name} ${step}`);
      Quovane.define(`Test.controller.${name}`, {
        extend: "Quovane.Controller",
        setPageId(id: string) {
          this.pageId = id;
        },
        pageLoadComplete: log("comes"),
        launch: log("loads"),
        pageUnloadComplete: log("goes"),
        refreshDirtyData() {},
      });
      const classes = { controllerName: `Test.controller.${name}`, viewXClass: `Test.view.${name}` };
      Quovane.PageCache.addItem(`Mobile${name}Page`, classes);
    }
    Quovane.define("Test.Notice", { extend: "Quovane.Container", type: "testnotice", options: { cls: "test-page" } });
    document.body.replaceChildren(Quovane.Viewport.element.dom);
    Quovane.Router.initialize(new Quovane.HybridRouterManager());
    Quovane.core.initRoutes();
    const names = ["Contact", "Account", "Deal"];
    const section = (Model: string, Position: number) => ({
      Group: "all",
      Model,
      Position,
      Title: "Sys.MobileSettingsPage.Title",
    });
    // The manifest is spread last and not merged deeply: a `Modules` of its own replaces all three
    // sections.
    const configuration = {
      ModuleGroups: { all: {} },
      Modules: Object.fromEntries(names.map((name, index) => [name, section(name, index)])),
      Models: Object.fromEntries(names.map((name) => [name, {}])),
      ...manifest,
    };
    Quovane.ApplicationConfig.load([configuration]);
    Quovane.create("Quovane.app.Application", { controllers: ["MainPage"], launch: () => Quovane.core.loadMainPage() });
    // The ids come in the order of the document, not in the order in which the pages were opened.
    const shown = () =>
      [...document.querySelectorAll(".test-page")].filter((page) => page.checkVisibility()).map(({ id }) => id);
    const view = Quovane.util.getMainController().getView();
    Object.assign(globalThis, { steps, shown, view, routes: Quovane.Router.Manager.history });
  }, manifest);
  await page.evaluate(() => stage.settle());
  return page;
}
