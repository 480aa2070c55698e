import { List } from "../../../src/controls/list/list";
import { openPage } from "../../../src/core/application/pageOpening";
import { system } from "../../../src/core/platform/system";
import { coreRoutes } from "../../../src/core/startup/routes";
import { PagePosition, ViewModes } from "../../../src/core/vocabulary/pages";
import { router } from "../../../src/device/router/router";
import { BaseRouterManager } from "../../../src/device/router/routerManager";
import { BasePage } from "../../../src/pages/base/basePage";
import { BasePageView } from "../../../src/pages/base/basePageView";
import type { ShownPage } from "../../../src/pages/navigation/moves";
import { pageCache } from "../../../src/pages/navigation/pageCache";
import { pageHistory } from "../../../src/pages/navigation/pageHistory";
import { pageNavigator } from "../../../src/pages/navigation/pageNavigator";
import type { PageSettings } from "../../../src/pages/pageSettings";
import { Application } from "../../../src/screen/application";
import { Button } from "../../../src/screen/button";
import type { Component } from "../../../src/screen/component";
import { Container } from "../../../src/screen/container";
import type { Controller } from "../../../src/screen/controller";
import { TextField } from "../../../src/screen/fields/textField";
import { reference, references } from "../../../src/screen/references";
import { viewport } from "../../../src/screen/viewport";
import { options } from "../../../src/toolkit/classes/options";
import { published } from "../../../src/toolkit/classes/publish";
import { Store } from "../../../src/toolkit/records/store";
import { Contact, makeContacts } from "../contacts";
import type { Group } from "../gallery";

const contacts = makeContacts(60);
const { Primary, Secondary } = PagePosition;

/** Opens a page after the present one, or as a section. */
function open(name: string, config: PageSettings): void {
  const classes = { controllerName: `Quovane.controller.Gallery${name}`, viewXClass: `Quovane.view.Gallery${name}` };
  openPage({ ...classes, ...config });
}

/** What the pages have in common: a title, and actions that open the page for editing. */
class GalleryPage extends BasePage {
  getPossibleActions(): string[] {
    return [];
  }

  override initializeActionManagerItems(): void {
    for (const name of this.getPossibleActions()) {
      this.addActionIfExecutable({ name, title: name, iconCls: `x-action-${name.toLowerCase()}`, useMask: false });
    }
  }

  override onActionExecutionStart(): void {
    open("Edit", { recordId: this.getRecordId(), pagePosition: Secondary });
  }

  getRecordId(): number {
    return Number(this.getPageHistoryItem()?.recordId ?? 0);
  }

  override getDefaultTitle(): string {
    return String(contacts[this.getRecordId()]?.get("Name"));
  }

  override launch(): Promise<void> {
    this.initializeNavigationTitle();
    return super.launch();
  }
}

@published("Quovane.controller.GalleryContacts")
export class GalleryContacts extends references(GalleryPage, { view: reference<BasePageView>("#GalleryContacts") }) {
  override getPossibleActions(): string[] {
    return ["Add"];
  }

  override getDefaultTitle(): string {
    return "Contacts";
  }
}

@published("Quovane.view.GalleryContacts")
export class GalleryContactsView extends options(BasePageView, { id: "GalleryContacts", layout: { type: "fit" } }) {
  override initialize(): void {
    super.initialize();
    const store = Store.create({ model: Contact, data: contacts });
    const list = List.create({ store, primaryColumn: "Name", subtitleColumns: ["JobTitle"], imageColumn: "Photo" });
    list.on("itemtap", (_list, recordId) => {
      open("Contact", { recordId, isStartRecord: true, pagePosition: Secondary });
    });
    this.add(list);
  }

  override getScroller() {
    return this.down<List>("list")?.scrollable ?? null;
  }
}

@published("Quovane.controller.GalleryContact")
export class GalleryContact extends references(GalleryPage, { view: reference<BasePageView>("#GalleryContact") }) {
  override getPossibleActions(): string[] {
    return ["Phone", "Email", "Edit", "Copy", "Delete"];
  }
}

@published("Quovane.view.GalleryContact")
export class GalleryContactView extends options(BasePageView, { id: "GalleryContact" }) {
  override initialize(): void {
    super.initialize();
    const colleague = {
      text: "Next contact",
      handler: () => open("Contact", { recordId: 7, pagePosition: Secondary }),
    };
    const others = { text: "Colleagues", handler: () => open("Contacts", { pagePosition: Primary }) };
    const items = [colleague, others].map((config) => Button.create({ ...config, cls: "x-button-secondary" }));
    this.add(Container.create({ cls: "gallery-buttons", items }));
  }
}

@published("Quovane.controller.GalleryEdit")
export class GalleryEdit extends references(GalleryPage, { view: reference<BasePageView>("#GalleryEdit") }) {}

@published("Quovane.view.GalleryEdit")
export class GalleryEditView extends options(BasePageView, { id: "GalleryEdit" }) {
  override initialize(): void {
    super.initialize();
    const items = ["Name", "Telephone", "City"].map((label) => TextField.create({ label }));
    this.add(Container.create({ cls: "gallery-buttons", items }));
  }
}

/** Stands for the main page: one card on a phone, and on a tablet a second one beside it. */
class GalleryMainPage extends Container {
  private panes: Container[] = [];

  override initialize(): void {
    super.initialize();
    this.setConfig({ layout: "hbox" });
    for (const flex of system.isPhone ? [1] : [2, 3]) {
      this.panes.push(this.add(Container.create({ layout: "card", flex, cls: "gallery-page" })));
    }
    pageNavigator.on("navigate", this.onNavigate, this);
  }

  openPage(config: PageSettings): void {
    const offset = config.isStartPage ? -1 : config.isStartRecord ? pageNavigator.getChildrenHistoryItems().length : 0;
    router.route("page", this, [config], { offset });
  }

  loadPage(config: PageSettings): void {
    const { controllerName = "", viewXClass } = config;
    pageCache.addItem(controllerName, { controllerName, viewXClass });
    pageNavigator.forward({ pageSchemaName: controllerName, ...config });
  }

  unloadLastPage(): void {
    pageNavigator.backward();
  }

  getViewMode() {
    return this.panes.length > 1 ? ViewModes.DualPage : ViewModes.SinglePage;
  }

  onNavigate(page: Component, direction: "left" | "right" | null, done: () => void, scope: object, shown: ShownPage) {
    const pane = this.panes[shown.pagePosition === Secondary ? this.panes.length - 1 : 0] as Container;
    if (this.panes.length > 1 && !shown.hasSplitPage) this.panes[1]?.setConfig({ hidden: pane === this.panes[0] });
    const isSliding = direction && this.panes.length === 1 && pane.getItems().length > 0;
    pane.animateActiveItem(page, isSliding ? { type: "slide", direction, duration: 300 } : null, () =>
      done.call(scope),
    );
  }
}

class GalleryApplication extends Application {
  readonly mainPage = GalleryMainPage.create();

  override getController<T extends Controller = Controller>(name: string): T | undefined {
    return name === "MainPage" ? (this.mainPage as unknown as T) : super.getController(name);
  }
}

export const group: Group = {
  title: "Pages that open each other",
  page: () => {
    router.initialize(BaseRouterManager.create());
    for (const [name, route] of Object.entries(coreRoutes)) router.add(name, route);
    pageHistory.removeAll();
    pageCache.clear();
    viewport.setActiveItem(GalleryApplication.create().mainPage);
    open("Contacts", { isStartPage: true, pagePosition: Primary });
    return viewport.element.dom;
  },
};
