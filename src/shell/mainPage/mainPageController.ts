import { busyMask } from "#controls/masks/busyMask";
import { messageBox } from "#controls/messages/messageBox";
import { reloadPage } from "#core/addresses/leaving";
import { openGridPage } from "#core/application/pageOpening";
import { isInputTyped } from "#core/application/typedInput";
import {
  createExceptionByError,
  Exception,
  InvalidParameterException,
  NoInternetConnectionException,
} from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import type { MainPageService, PageConfig } from "#core/services/screenApplication";
import { type AuthenticationFailure, application } from "#core/startup/application";
import { startup } from "#core/startup/startup";
import { text } from "#core/texts/texts";
import { PagePosition, PageTypes, type ViewMode } from "#core/vocabulary/pages";
import { applicationUtils } from "#data/application/applicationUtils";
import { hasWork } from "#data/models/userInput";
import { mobileProfileManager } from "#database/local/profileManager";
import { Connection } from "#device/facades/connection";
import { DynamicLink } from "#device/facades/dynamicLink";
import { pushNotification } from "#device/facades/pushNotification";
import type { State } from "#device/router/history";
import { router } from "#device/router/router";
import type { RouteConfig } from "#device/router/routerManager";
import type { AbstractAction } from "#pages/actions/action";
import { canLeave, isTypedOnPages } from "#pages/navigation/leaving";
import { type PageClasses, pageCache } from "#pages/navigation/pageCache";
import type { PageHistoryItem } from "#pages/navigation/pageHistoryItem";
import { pageNavigator } from "#pages/navigation/pageNavigator";
import type { PageSettings } from "#pages/pageSettings";
import { ListPage } from "#records/list/listPage";
import { BaseRecordPage } from "#records/page/baseRecordPage";
import { requestManager } from "#remote/requests/requestManager";
import { loginManager } from "#remote/signIn/loginManager";
import { PageLoginProvider } from "#remote/signIn/pageLoginProvider";
import { Container } from "#screen/container";
import { Controller } from "#screen/controller";
import { hears, reference, references } from "#screen/references";
import { features } from "#structure/features";
import { structureLoader } from "#structure/loading/structureLoader";
import { syncServiceProgress } from "#sync/background/syncServiceProgress";
import { syncLogPage } from "#sync/entry/outcomes";
import { takeNews } from "#sync/errorLog/news";
import { syncManager } from "#sync/queue/syncManager";
import { published } from "#toolkit/classes/publish";
import { root } from "#toolkit/classes/registry";
import { environment } from "#toolkit/environment";
import { deepMerge } from "#toolkit/objects";
import type { BaseMainPage } from "./baseMainPage";
import {
  catchUp,
  followServer,
  onExportEnd,
  readAllAnew,
  readListsOfNewDay,
  sendUnheard,
  tellOfRefusals,
} from "./catchingUp";
import type { MainMenu, MenuRecord } from "./mainMenu";
import type { MenuItem } from "./menuItems";
import { SummonsKeeper } from "./summons";

/** A synchronization with conflicts has set it before the application started anew. */
const conflictsKey = "showSyncConflicts";
/** Offers another try when the server was lost. */
const retryPage = "mobileretryconnectpageview";

/** How many places the router takes off before the next one. */
type Offset = Pick<RouteConfig, "offset"> | null;
type BasePageOptions = { direction?: "left" | "right" } | null;

/**
 * The one door through which pages are opened: each opening becomes a route of the router, whose handlers are the operations
 * here that load pages, come back to them and leave them.
 */
@published("Quovane.controller.MainPage")
@hears({ view: { initialize: "initializeMainPage", show: "onViewShowed" } })
export class MainPageController
  extends references(Controller, { view: reference<BaseMainPage>("#MainPageView") })
  implements MainPageService
{
  /** The page whose scripts are being loaded. Who opens another one, or goes back, wants it no more. */
  private awaited: PageSettings | null = null;
  /** The way back from where the user was when the latest page was chosen: they still are if it doesn't come. */
  private wayBefore: readonly State[] = [];
  private readonly summons = new SummonsKeeper(this);

  override init(): void {
    super.init();
    requestManager.on("connectionlost", this.onRequestManagerConnectionLost, this);
    application.on("authenticationfailed", this.onAuthenticationFailed, this);
    // What waits for the end of the sign-in is opened after that.
    application.on("signinleft", this.onSignInLeft, this, { order: "before" });
    pageNavigator.on("pagefailed", this.leaveFailedPage, this);
    syncServiceProgress.on("recordschanged", readAllAnew, this);
    // Whoever asked for a run hears of its end first.
    for (const event of ["finish", "failure"]) syncServiceProgress.on(event, tellOfRefusals, this, { order: "after" });
    for (const event of ["syncfinish", "syncfailed"]) syncManager.on(event, onExportEnd, this);
    this.own(router.takeBack(() => this.onBack()));
  }

  /** Popups and the menu, which lie above the page, have routes of their own. */
  private onBack(): boolean {
    const { Manager: manager } = router;
    const item = pageNavigator.getPresentItem();
    const isPage = manager?.history.getCurrentState()?.scope === this;
    if (!manager || !item || !isPage || this.awaited || manager.isBackLocked || busyMask.isMasked()) return false;
    return !canLeave([item], () => (manager.shouldCloseApp() ? applicationUtils.exitApplication() : router.back()));
  }

  initializeMainPage(): void {
    this.getView()?.getMenuList().on("select", this.onListSelect, this);
    application.on("resume", catchUp, this);
    for (const event of ["resume", "online"]) {
      application.on(event, readListsOfNewDay, this);
      application.on(event, followServer, this);
      application.on(event, sendUnheard, this);
    }
    if (features.getIsEnabled("UseMobilePushNotifications")) pushNotification.initialize();
    if (features.getIsEnabled("UseMobileDynamicLink")) DynamicLink.initialize();
  }

  /** The start: the menu opens, and nothing else until the user chooses. */
  onViewShowed(view: BaseMainPage): void {
    // Whoever comes back from a sign-in page sees again what they left.
    if (view.cardIsEmpty !== null) return;
    view.setConfig({ cardIsEmpty: true });
    view.toggleMenu();
    this.summons.resume();
    this.checkSyncConflicts();
  }

  /** Back at the start, from a page that was opened before any section was chosen. */
  returnToStart(): void {
    pageNavigator.leaveAll();
    this.showMenuAlone();
  }

  private showMenuAlone(): void {
    const view = this.getView();
    if (!view) return;
    view.deselectMenu();
    view.getCard().setActiveItem(null);
    view.setConfig({ cardIsEmpty: true });
    router.route("menu", view, [], { offset: -1 });
  }

  getViewMode(): ViewMode {
    return (this.getView() as BaseMainPage).mode;
  }

  // What the last synchronization has left

  checkSyncConflicts(): void {
    mobileProfileManager.loadData({
      key: conflictsKey,
      success: (row) => {
        if (row?.get("Value")) this.showSyncConflicts();
        else void tellOfRefusals();
      },
      failure: () => {},
    });
  }

  /** Asks only once, whatever the answer. */
  showSyncConflicts(): void {
    messageBox.showConfirmation({
      message: text("Sys.Synchronization.ConflictsMessageBox.Text"),
      yesText: text("Sys.Synchronization.ConflictsMessageBox.YesButton"),
      noText: text("Sys.Synchronization.ConflictsMessageBox.NoButton"),
      yesCallback: () => this.openMobileSyncLogPage(),
    });
    mobileProfileManager.saveData({ key: conflictsKey, value: null, failure: (exception) => logger.error(exception) });
    void takeNews();
  }

  openMobileSyncLogPage(): void {
    this.getView()?.closeMenu(0);
    this.openPage({ isStartPage: true, ...syncLogPage });
  }

  // Opening pages

  openPage(config: PageConfig): void {
    const hasClasses = Boolean(config.controllerName);
    const needed = hasClasses ? "viewXClass" : "pageSchemaName";
    if (!config[needed]) {
      logger.error(InvalidParameterException.create({ parameter: needed }));
      return;
    }
    // The script of a notification or a link opens it: the user has chosen neither to leave a page nor to lose anything.
    const isSummoned = this.summons.latest !== null;
    const open = () => {
      // The way back leads past what the user has called before, but not past the section that they have chosen last.
      if (this.awaited?.isStartPage !== true || config.isStartPage === true) this.giveUp();
      this.layStart(config);
      this.keepWay(router.Manager?.history.copy());
      const offset = isSummoned ? this.coverPopups(this.getOffset(config)) : this.getOffset(config);
      const routeConfig = { ...(config.routeConfig as RouteConfig | undefined), ...offset };
      router.route(hasClasses ? "page" : "record", this, [config], routeConfig);
    };
    if (!isSummoned || canLeave(this.getPagesLeftFor(config), open)) open();
  }

  /** The pages that end when this one opens. */
  private getPagesLeftFor({ isStartPage, isStartRecord }: PageConfig): PageHistoryItem[] {
    if (isStartPage === true) return pageNavigator.getAllHistoryItems();
    return isStartRecord === true ? pageNavigator.getChildrenHistoryItems() : [];
  }

  /** Takes off the router's way the popups that stay there while something else is shown, the uppermost first. */
  private takePopups(): State[] {
    const popups: State[] = [];
    const history = router.Manager?.history;
    // What one of them has opened for a moment, such as the choice of a date, is left.
    if (history?.getCurrentState()?.ignoreBack && isStayingPopup(history.getState(1))) router.back();
    while (isStayingPopup(history?.getCurrentState())) popups.push(history?.popState() as State);
    return popups;
  }

  /** They would lie over the page. They come again with what was typed there. Answers what is left to take off the way. */
  private coverPopups(offset: Offset): Offset {
    const popups = this.takePopups();
    for (const { scope } of popups) (scope as Container).cover();
    if (popups.length === 0 || offset?.offset === -1) return offset;
    // They belong to a list, which stays when another record takes the place of the one beside it.
    router.Manager?.applyOffset(offset?.offset);
    for (const state of popups.reverse()) router.Manager?.history.pushState(state);
    return null;
  }

  /** Before the user has chosen a section, the way back from a page leads to the menu. */
  private layStart({ isStartPage }: PageConfig): void {
    const history = router.Manager?.history;
    const isFirst = history?.getLength() === 0 || (history?.getLength() === 1 && history.getCurrentState()?.ignoreBack);
    if (isFirst && isStartPage !== true) router.route("start", this, [], { skipLoading: true });
  }

  /** The router leaves as many places behind as the navigator closes pages. */
  private getOffset(config: PageConfig): Offset {
    if (config.isStartPage === true) return { offset: -1 };
    return config.isStartRecord === true ? { offset: this.getPagesLeftFor(config).length } : null;
  }

  /** Opens a page that is known by its classes. */
  loadPage(given: PageSettings): void {
    const { controllerName, viewXClass } = given;
    const config = { pageSchemaName: controllerName, pagePosition: PagePosition.Primary, ...given };
    const name = config.pageSchemaName ?? "";
    if (!pageCache.hasItem(name)) pageCache.addItem(name, { controllerName, viewXClass });
    this.forward(config);
  }

  loadModelPage(config: PageSettings): void {
    this.doLoadRecordPage(config.pageSchemaName ?? "", config);
  }

  /** Opens a page that is known by its name: its script says which classes it has. */
  doLoadRecordPage(pageName: string, config: PageSettings): void {
    const open = (classes: object) => this.forward(deepMerge({}, classes, config));
    const known = pageCache.getItem(pageName);
    if (known) {
      open(known.initialConfig);
      return;
    }
    this.setAwaited(config);
    const success = () => {
      const classes = root.LastLoadedPageData as PageClasses;
      pageCache.addItem(pageName, classes);
      if (this.awaited !== config) return;
      this.awaited = null;
      open(classes);
    };
    const failure = (exception: Error) => {
      if (this.awaited === config) this.onPageFailure(exception);
    };
    structureLoader.loadPage({ pageName, success, failure });
  }

  /** The page below can't be used any more: a record opened from it would come after a page that never came. */
  private setAwaited(config: PageSettings | null): void {
    const givenUp = this.awaited;
    this.awaited = config;
    this.getView()?.element.toggleCls("x-page-awaited", config !== null);
    givenUp?.onPageGivenUp?.();
  }

  /** What comes over a page only for a moment, such as the menu, has gone by then. */
  private keepWay(states: readonly State[] = []): void {
    this.wayBefore = states.filter(({ ignoreBack }) => !ignoreBack);
  }

  private giveUp(): void {
    if (!this.awaited) return;
    router.Manager?.history.restore(this.wayBefore);
    this.setAwaited(null);
  }

  private forward(config: PageSettings): void {
    this.setAwaited(null);
    pageNavigator.forward(config);
  }

  /** The page that was chosen doesn't come: the user can choose it again, or another one. */
  private onPageFailure(exception: Error): void {
    this.giveUp();
    // Who opened it may have covered the screen until it comes.
    busyMask.hide({ force: true });
    this.getView()?.deselectMenu();
    this.resume();
    if (!this.awaited && !this.getView()?.hasChildElements()) this.showMenuAlone();
    messageBox.showException(exception);
  }

  /** The page has come, and fails as it opens: the user is where they were before, or at the menu. */
  private async leaveFailedPage(page: PageHistoryItem, error: unknown): Promise<void> {
    // The menu marks the entry that was chosen only after this.
    await Promise.resolve();
    const isOpen = () => pageNavigator.isStaying(page);
    for (let places = router.Manager?.history.getLength() ?? 0; places > 1 && isOpen(); places--) router.back();
    if (isOpen()) this.returnToStart();
    page.rawConfig.onPageGivenUp?.();
    const exception = error instanceof Exception ? error : createExceptionByError(error as Error);
    startup.logWindowError(exception);
    startup.showUncaughtException(exception, true);
  }

  /** A section that was chosen right before the page, and a popup that it covered, come now. */
  private resume(): void {
    const state = router.Manager?.history.getCurrentState();
    if (state?.name === "record" || isStayingPopup(state)) router.Manager?.callStateOperation("reload", state);
  }

  // Coming back to pages, and leaving them

  reloadModelPage(config: PageSettings): void {
    if (this.isOpen(config)) return;
    this.keepWay(router.Manager?.history.copy().slice(0, -1));
    this.loadModelPage({ ...config, direction: "right" });
  }

  reloadPage(config: PageSettings): void {
    if (!this.isOpen(config)) this.loadPage({ ...config, direction: "right" });
  }

  /** What the navigator still holds has been shown by it. */
  private isOpen({ pageSchemaName, controllerName }: PageSettings): boolean {
    return pageNavigator.getIsPageLoaded(pageSchemaName ?? controllerName ?? "");
  }

  unloadLastPage(): void {
    if (this.awaited) this.giveUp();
    else {
      pageNavigator.backward();
      const { isRecordGone, rawConfig, record } = pageNavigator.getPresentItem() ?? {};
      const isPassedOver = isRecordGone && !(record && hasWork(record));
      if (isPassedOver && rawConfig?.type === PageTypes.Preview) router.back();
    }
  }

  // Pages that stand outside the history

  setBasePage(name: string, options?: BasePageOptions): void {
    this.setAwaited(null);
    pageNavigator.setActiveBasePage(name, options);
  }

  resetBasePage(name: string): void {
    this.setBasePage(name);
    this.selectMenuItem(name, false, true);
    // Who comes back to it has gone on since: what was read in vain then is read again.
    if (name === retryPage) this.tryAgain();
  }

  /** Nothing happens while the device has no connection, or if the user goes on before that is known. */
  tryAgain(): void {
    const history = router.Manager?.history;
    const state = history?.getCurrentState();
    Connection.isConnected((isConnected) => {
      if (isConnected && history?.getCurrentState() === state) this.goOn();
    });
  }

  /** Opens the section that is selected; without one the user comes back to the page before, or to the menu. */
  goOn(): void {
    const view = this.getView();
    if (view?.getSelectedMenuItem()?.data.isModule) this.openSelectedMenuPage();
    else if ((router.Manager?.history.getLength() ?? 0) > 1) router.back();
    else view?.toggleMenu();
  }

  // The menu

  onListSelect(_list: MainMenu, item: MenuRecord): void {
    const { action } = item.data;
    if (action) this.executeMenuAction(action);
    else this.doSelectMenuPage(item);
  }

  executeMenuAction(action: AbstractAction): void {
    action.execute();
  }

  doSelectMenuPage(item: MenuRecord): void {
    this.getView()?.getCard().show();
    this.openPageByMenuItem(item);
  }

  openPageByMenuItem({ data }: MenuRecord): void {
    this.getView()?.setConfig({ cardIsEmpty: false });
    this.doOpenPageByMenuItem(data);
    if (!data.isModule && !data.xtype) logger.warn("Opening page with unsupported parameters");
  }

  doOpenPageByMenuItem({ isModule, modelName = "", controllerName, viewXClass = "" }: MenuItem): void {
    if (isModule) this.openSection(modelName);
    else if (controllerName) this.openPage({ controllerName, isStartPage: true, viewXClass });
  }

  /** To the router, going where the user is already is no step. */
  private openSection(modelName: string): void {
    const item = pageNavigator.getPresentItem();
    const page = item && pageNavigator.getControllerOf(item);
    openGridPage(modelName, { isStartPage: true, modelName });
    const isStill = pageNavigator.isPresent(item) && !this.awaited;
    if (isStill && page instanceof ListPage && page.getModelName() === modelName) page.startOver();
  }

  openSelectedMenuPage(): void {
    const selected = this.getView()?.getSelectedMenuItem();
    if (selected) this.openPageByMenuItem(selected);
  }

  selectModule(modelName: string): void {
    this.selectMenuItem(modelName);
  }

  selectMenuItem(name: string, keepExisting?: boolean, suppressEvent?: boolean): void {
    this.getView()?.selectByName(name, keepExisting, suppressEvent);
  }

  // When the server is lost

  /**
   * The page that offers another try closes all others: where the user has typed something, a message has to do. On a sign-in
   * page neither is needed, since signing in is another try.
   */
  onRequestManagerConnectionLost(): void {
    busyMask.hide({ force: true });
    if (PageLoginProvider.isPageOpen()) return;
    if (!hasInput(isTypedOnPages)) {
      // Their pages close, and the way back leads to those.
      for (const { scope } of this.takePopups()) (scope as Container).baseHide();
      router.route("basepage", this, [retryPage]);
      return;
    }
    const page = pageNavigator.getLastPageController();
    messageBox.showException(NoInternetConnectionException.create(), null, null, () => leaveIfEmpty(page));
  }

  /** Has the user sign in anew: once, however many requests have failed. */
  onAuthenticationFailed(_application: unknown, given?: AuthenticationFailure | null): void {
    busyMask.hide({ force: true });
    if (PageLoginProvider.isPageOpen()) return;
    this.summons.keepForReload();
    const { showMessage, ...answers } = given ?? {};
    const success = () => {
      if (!hasInput()) {
        reloadPage();
        return;
      }
      // The user may have gone back before the server answered.
      if (PageLoginProvider.isPageOpen()) router.back();
      readMissingRows();
      sendUnheard();
    };
    const config = { success, failure: messageBox.showException.bind(messageBox), ...answers };
    const login = () => {
      if (PageLoginProvider.isPageOpen()) return;
      if (!loginManager.hasWindow()) this.coverPopups(null);
      loginManager.login(config);
    };
    if (showMessage) messageBox.showMessage(loginManager.getAuthFailedMessage(), null, login);
    else login();
  }

  /** The way back from the sign-in page ends first. */
  private onSignInLeft(): void {
    const page = pageNavigator.getLastPageController();
    environment.setTimeout(() => leaveIfEmpty(page), 0);
  }
}

const isStayingPopup = (state: State | undefined) => state?.ignoreBack === false && state.scope instanceof Container;

/** A page may have been waiting for its record when the server was lost: nobody brings that any more. */
function leaveIfEmpty(page: ReturnType<typeof pageNavigator.getLastPageController>): void {
  const isEmpty = page instanceof BaseRecordPage && !page.isRecordShown;
  if (isEmpty && page === pageNavigator.getLastPageController()) router.back();
}

/** Lists that couldn't be read while nobody was signed in are read now. */
function readMissingRows(): void {
  for (const item of pageNavigator.getAllHistoryItems()) {
    const page = pageNavigator.getControllerOf(item);
    if (page instanceof ListPage && page.areRowsOutdated) page.loadData();
  }
}

/** Whether a page holds what the user has typed and not saved, or one that was left has it on its way. */
function hasInput(isTyped = isInputTyped): boolean {
  // A field tells what stands in it when it is left.
  (document.activeElement as HTMLElement | null)?.blur();
  return isTyped() || pageNavigator.getAllHistoryItems().some(({ record }) => record && hasWork(record));
}
