import { isAnimationBuggy } from "#core/platform/device";
import { settingOf } from "#core/values/systemSettings";
import { NativeStatusBarStyle } from "#core/vocabulary/enums";
import { type ViewMode, ViewModes } from "#core/vocabulary/pages";
import { statusBarManager } from "#device/facades/statusBarManager";
import { router } from "#device/router/router";
import { PageMenuAction } from "#pages/actions/menuActions";
import { canLeave } from "#pages/navigation/leaving";
import type { ShownPage } from "#pages/navigation/moves";
import { pageNavigator } from "#pages/navigation/pageNavigator";
import { images } from "#remote/files/images";
import type { Component } from "#screen/component";
import { Container } from "#screen/container";
import type { Gesture } from "#screen/gestures";
import { type Made, makeGiven, type Setting } from "#screen/make";
import { takeFocus } from "#screen/modality";
import { node } from "#screen/nodes";
import { oncePainted } from "#screen/painted";
import { viewport } from "#screen/viewport";
import { run } from "#toolkit/answer";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { createByType } from "#toolkit/classes/registry";
import { Delay } from "#toolkit/timers";
import { MainMenu, type MenuRecord } from "./mainMenu";
import { MenuDrag } from "./menuDrag";
import { readActions, readSections } from "./menuItems";
import { MenuSlide } from "./menuSlide";
import { PageFocus } from "./pageFocus";

/** How a page comes in; `done` has to be called when it is there. */
export interface PageChange {
  readonly direction: "left" | "right";
  readonly done: () => void;
}

const unmaskTime = 50;

/**
 * The page in which all others are shown: the menu, and beside it the card with the present page. The router's route "menu"
 * opens and closes the menu, so that the device's back button does it, too.
 */
@published("Quovane.view.BaseMainPage", { type: "mainpageview" })
export class BaseMainPage extends options(Container, {
  id: "MainPageView",
  cls: "x-navigation",
  layout: { type: "fit" },
  // Its "show" begins the main page's work.
  hidden: true,
  duration: 250,
  defaultAnimation: { type: "slide", direction: "left", duration: 300 } as const,
  menuWidth: 256,
  /** No page has been chosen yet. */
  cardIsEmpty: null as boolean | null,
  /** On a tablet, whether the page can be used beside the open menu. */
  isPageActiveOnMenuShow: null as boolean | null,
  isMenuClosed: true,
  card: option<Container, Made<Container>>({ cls: "x-navigation-container", layout: { type: "card" } }),
  menuList: option<MainMenu, Setting<MainMenu>>(true),
}) {
  mode: ViewMode = ViewModes.SinglePage;
  /** The entry to begin with. */
  startPageName: string | null = null;
  /** Base pages by their types. */
  readonly cache = new Map<string, Component>();
  /** The menu was pushed out: the router hears of it when it is out. */
  private routeBackOnAnimationEnd = false;
  private veil!: HTMLElement;
  private slide!: MenuSlide;
  private leaveMenu: (() => void) | null = null;
  private pageFocus!: PageFocus;
  private readonly unmasking = new Delay(() => this.card.setMasked(false));

  protected override createElement(): HTMLElement {
    const element = super.createElement();
    this.veil = node("div", "x-navigation-veil");
    element.append(this.veil);
    return element;
  }

  override initialize(): void {
    statusBarManager.setContentStyle(NativeStatusBarStyle.Light);
    super.initialize();
    pageNavigator.on("navigate", this.onNavigate, this);
    viewport.on("orientationchange", this.onOrientationChange, this);
    this.own(() => {
      this.unmasking.cancel();
      this.pageFocus.destroy();
    });
  }

  // What it is made of

  applyCard(given: Made<Container>): Container | null {
    return makeGiven(given, Container);
  }

  updateCard(card: Container): void {
    card.element.dom.role = "main";
    this.pageFocus = new PageFocus(card.element.dom);
    this.add(card);
  }

  getCard(): Container {
    return this.readOption("card") as Container;
  }

  applyMenuList(given: Setting<MainMenu>): MainMenu | null {
    const place = { left: 0, top: 0, bottom: 0, width: this.menuWidth };
    return makeGiven(given, MainMenu, (config) => ({ ...place, ...config }));
  }

  updateMenuList(menu: MainMenu): void {
    menu.element.dom.role = "navigation";
    this.add(menu);
    this.fillMenu(menu);
    const logo = settingOf("MobileLogoImage");
    const address = images.formatUrlForBackgroundImage(images.getBase64ImageUrl(String(logo)));
    if (logo) menu.element.setStyle("background-image", `url(${address})`);
    menu.on("itemtap", this.onMenuItemTap, this, { order: "before" });
    menu.element.on("keydown", ({ key }: KeyboardEvent) => {
      if (key === "Escape" && !this.isMenuClosed && !this.cardIsEmpty) this.toggleMenu();
    });
    this.slide = new MenuSlide(menu.element.dom, this.veil, this.menuWidth, () => this.onSlideEnd());
    new MenuDrag(menu, this.slide, {
      canClose: () => !this.isMenuClosed && !this.cardIsEmpty,
      onRelease: (isClosing) => {
        this.routeBackOnAnimationEnd = isClosing;
      },
    });
  }

  getMenuList(): MainMenu {
    return this.readOption("menuList") as MainMenu;
  }

  private fillMenu(menu: MainMenu): void {
    const { items, startPageName } = readSections();
    const actions = readActions();
    for (const { action } of actions) {
      action?.on("executionstart", () => {
        if (action.disableSelection === true) this.deselectMenu();
      });
      action?.on("executionend", (_action, success) => {
        if (success !== false) return;
        if (!this.isMenuClosed) this.toggleMenu();
        this.deselectMenu();
      });
    }
    menu.showItems(items, actions);
    this.startPageName = startPageName;
  }

  // The menu's entries

  setStartPageName(name: string): void {
    if (this.menuList.hasItem(name)) this.startPageName = name;
  }

  selectStartPage(keepExisting?: boolean, suppressEvent?: boolean): void {
    this.selectByName(this.startPageName ?? "", keepExisting, suppressEvent);
  }

  selectByName(name: string, keepExisting?: boolean, suppressEvent?: boolean): void {
    this.menuList.selectByName(name, keepExisting, suppressEvent);
  }

  getSelectedMenuItem(): MenuRecord | null {
    return this.menuList.getSelectedItem();
  }

  deselectMenu(): void {
    this.menuList.deselectAll();
  }

  /** The menu goes as soon as it is touched, and then the entry's page comes. */
  onMenuItemTap(menu: MainMenu, _index: number, _row: unknown, record: MenuRecord, event: Gesture): boolean {
    event.stop();
    const { action } = record.data;
    const choose = () => {
      this.toggleMenu();
      menu.selectByTap(record);
    };
    const isPage = !action || action instanceof PageMenuAction;
    if (isPage && !canLeave(pageNavigator.getAllHistoryItems(), choose)) return false;
    this.toggleMenu();
    return true;
  }

  // Opening and closing the menu

  toggleMenu(): void {
    // At the start the splash screen lies over it, and nobody would see it slide.
    if (this.isMenuClosed) router.route("menu", this, this.cardIsEmpty ? [0] : []);
    else router.back();
  }

  /** Answers a swipe: to the right the menu comes, to the left it goes. */
  toggleInDirection(direction: string): void {
    if (direction === (this.isMenuClosed ? "right" : "left")) this.toggleMenu();
  }

  /** Runs when the router enters "menu". */
  openMenu(duration?: number): void {
    this.menuList.show();
    this.addCls("x-menu-shown");
    // Until the menu has gone: the first page would else come out of the dark.
    this.element.toggleCls("x-card-empty", this.cardIsEmpty === true);
    this.leaveMenu ??= takeFocus(this.menuList.element.dom);
    this.setCardMasked(true);
    this.isMenuClosed = false;
    this.slideMenu(0, duration);
  }

  /** Runs when the router leaves "menu"; a duration of 0 closes it at once. */
  closeMenu(duration?: number): void {
    this.routeBackOnAnimationEnd = false;
    this.setCardMasked(false);
    this.leaveMenu?.();
    this.leaveMenu = null;
    this.isMenuClosed = true;
    this.slideMenu(this.slide.closed, duration);
  }

  layoutMenu(): void {
    if (!this.isMenuClosed) this.slideMenu(0);
  }

  private slideMenu(offset: number, duration: number = this.duration): void {
    this.slide.slideTo(offset, isAnimationBuggy() ? 0 : duration);
  }

  private onSlideEnd(): void {
    if (this.routeBackOnAnimationEnd) {
      this.routeBackOnAnimationEnd = false;
      router.back();
      // The router may have had no way back.
      this.layoutMenu();
    } else if (this.isMenuClosed) this.removeCls("x-menu-shown");
  }

  /** Keeps touches, keys and screen readers from the page; a touch beside the open menu closes that. */
  setCardMasked(isMasked: boolean): void {
    this.unmasking.cancel();
    const { card } = this;
    // The mask in the card is to be touched.
    card.innerElement.dom.inert = isMasked;
    if (!isMasked) {
      if (card.isMasked()) this.unmasking.start(unmaskTime);
    } else if (card.getInnerItems().length > 0) {
      card.setMasked(true);
      card.getMask()?.on("tap", this.toggleMenu, this, { order: "before" });
      card.getMask()?.on("swipe", this.toggleMenu, this, { order: "before" });
    }
  }

  // Pages

  /** Shows the page that the navigator has opened, or the base page of a type, and calls back when it is there. */
  onNavigate(
    page: Component | string,
    direction: PageChange["direction"] | null,
    callback: () => void,
    scope: unknown,
    pageOptions: ShownPage,
  ): void {
    const done = () => {
      run(callback, scope, []);
      this.pageFocus.arrive();
    };
    const isAnimated = direction && this.isAnimated(page) && this.hasChildElements();
    // Pages that are left close only when the new one is seen in its place.
    const change = isAnimated ? { direction, done: () => void oncePainted(done) } : null;
    this.setConfig({ cardIsEmpty: false });
    if (typeof page === "string") this.showBasePage(page, change);
    else {
      this.doActiveConfigurationPage(page, change, pageOptions);
      // Another page follows, to which the user comes back.
      if (!pageOptions.hasSplitPage) this.pageFocus.follow(page, !pageOptions.navigateForward);
    }
    if (!change) done();
  }

  private showBasePage(type: string, change: PageChange | null): void {
    let page = this.cache.get(type);
    if (page) page.fire("refresh", page);
    else {
      page = createByType<Component>(type);
      this.cache.set(type, page);
    }
    this.placePage(this.card, page, change);
    this.pageFocus.follow(page, false);
  }

  /** Makes a page the one that a container shows. */
  protected placePage(container: Container, page: Component, change: PageChange | null): void {
    if (!change) container.setActiveItem(page);
    else {
      const { direction, done } = change;
      container.animateActiveItem(page, { ...this.defaultAnimation, direction }, done);
    }
  }

  // What phones and tablets do in their own ways

  /** Whether there is a page. */
  hasChildElements(): boolean {
    return false;
  }

  onOrientationChange(): void {}

  /** Puts a page of the navigator into its place. */
  doActiveConfigurationPage(_page: Component, _change: PageChange | null, _options: ShownPage): void {}

  isAnimated(_page: Component | string): boolean {
    return false;
  }
}
