import { getCurrentViewMode, getMainController } from "#core/application/pageOpening";
import { logger } from "#core/log/logger";
import { cancellableOperationManager } from "#core/operations/cancellableOperationManager";
import { ActionIcons, type ViewMode, ViewModes } from "#core/vocabulary/pages";
import { AnalyticsManagerEventNames } from "#core/vocabulary/runtime";
import { BaseModel } from "#data/models/baseModel";
import type { OperationConfig } from "#data/utilities/recordUtils";
import { Analytics } from "#device/facades/analytics";
import { images } from "#remote/files/images";
import { type Control, Controller } from "#screen/controller";
import { controllerEvents } from "#screen/controllerEvents";
import { hears } from "#screen/references";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { classNameOf, find } from "#toolkit/classes/registry";
import type { Handler } from "#toolkit/events";
import { Store } from "#toolkit/records/store";
import type { ActionBase, ActionCondition, ActionSettings } from "../actions/action";
import { type ActionConfig, ActionManager } from "../actions/actionManager";
import type { LivePage } from "../navigation/pageCache";
import type { PageHistoryItem } from "../navigation/pageHistoryItem";
import { pageNavigator } from "../navigation/pageNavigator";
import { ActionsPickerModel } from "./actionsPickerModel";
import type { ActionsRequest, BasePageView } from "./basePageView";

export interface PageEvent {
  eventName?: string;
  properties?: Readonly<Record<string, unknown>>;
}

/** What a page hands to an action that it executes. */
export type ActionData = Record<string, unknown>;

/**
 * The controller of a page. The navigator has it serve one opening after another and calls `pageLoadComplete`, `launch` and
 * `pageUnloadComplete` at their times. Raises "load", "launch", "unload" and "destroy" with itself.
 */
@published("Quovane.controller.BasePage")
@hears({
  view: { initialize: "initializeView", actionselected: "onActionSelected", createactionstore: "onCreateActionStore" },
})
export class BasePage extends options(Controller, { pageId: null as string | null }) implements LivePage {
  actionManager: ActionManager | null = null;
  /** Another one each time that the page begins to serve an opening, though it may have served that before. */
  private serving = {};

  /** Whether controller and view are kept for the next opening when the page closes. */
  static isCacheable(): boolean {
    return false;
  }

  /** Named by each page, `references(BasePage, { view: reference<ContactsView>("#ContactsPage") })`. */
  getView(): BasePageView | undefined {
    return this.getReference<BasePageView>("view");
  }

  getMainController() {
    return getMainController();
  }

  // The page's opening

  getPageHistoryItem(): PageHistoryItem | undefined {
    return pageNavigator.getPageHistoryItemById(this.pageId);
  }

  isClosed(): boolean {
    return !this.getPageHistoryItem();
  }

  updatePageId(): void {
    this.serving = {};
  }

  /** What was asked for one opening is answered to no other. */
  getServed(): unknown {
    return this.isClosed() ? null : this.serving;
  }

  pageLoadComplete(_isLaunch: boolean): void {
    this.fire("load", this);
  }

  override launch(): Promise<void> {
    this.initNavigationButtons();
    this.fire("launch", this);
    return Promise.resolve();
  }

  pageUnloadComplete(isRemoved: boolean): void {
    this.fire("unload", this);
    if (isRemoved) this.onRemoved();
  }

  /** Runs when the page has left the history. */
  onRemoved(): void {
    if (this.shouldCancelAsyncOperations()) this.cancelAllAsyncOperations();
  }

  loadData(): Promise<void> {
    return Promise.resolve();
  }

  /** Takes over what another page saved; where that isn't known, reads all anew. */
  refreshDirtyData(operationConfig?: OperationConfig | null): unknown {
    return operationConfig ? this.refreshDirtyDataByOperationConfig(operationConfig) : this.loadData();
  }

  refreshDirtyDataByOperationConfig(_operationConfig: OperationConfig): unknown {
    return undefined;
  }

  // View

  initializeView(_view: BasePageView): void {
    this.setViewActions(this.getActions());
  }

  setMasked(value: Parameters<BasePageView["setMasked"]>[0]): void {
    this.getView()?.setMasked(value);
  }

  getDefaultTitle(): string | null | undefined {
    return undefined;
  }

  getCustomTitle(): string | null | undefined {
    return undefined;
  }

  getTitle(): string | null | undefined {
    return this.getCustomTitle() || this.getDefaultTitle();
  }

  initializeNavigationTitle(): void {
    const title = this.getTitle() ?? null;
    const view = this.getView();
    view?.navigationPanel?.setConfig({ title: title ?? "" });
    view?.setMarkerValue(title);
  }

  initNavigationButtons(): void {
    const viewMode = getCurrentViewMode();
    this.initBackButton(viewMode);
    this.initMenuButton(viewMode);
  }

  initBackButton(_viewMode: ViewMode): void {
    const panel = this.getView()?.navigationPanel;
    const isEnabled = this.checkIsBackButtonEnabled();
    if (!panel || (!panel.backButton && !isEnabled)) return;
    if (panel.backButton) panel.backButton.setConfig({ hidden: !isEnabled });
    else panel.setConfig({ backButton: true });
    panel.refreshTitlePosition();
  }

  initMenuButton(_viewMode: ViewMode): void {}

  checkIsBackButtonEnabled(): boolean {
    const item = this.getPageHistoryItem();
    if (!item || item.isStartPage) return false;
    if (getCurrentViewMode() === ViewModes.SinglePage) return true;
    // Beside the list of a detail, the way back is that list's.
    return item.parent !== null && (item.isPrimary || !item.parent.getDetailConfig());
  }

  // Actions

  /** The condition holds for the first call, which makes the manager. */
  getActionManager(condition?: ActionCondition): ActionManager {
    this.actionManager ??= this.createActionManager(condition);
    return this.actionManager;
  }

  createActionManager(condition?: ActionCondition): ActionManager {
    const manager = ActionManager.create();
    manager.on("executionstart", "onActionExecutionStart", this);
    manager.on("executionend", "onActionExecutionEnd", this);
    this.actionManager = manager;
    this.initializeActionManagerItems(condition);
    return manager;
  }

  initializeActionManagerItems(_condition?: ActionCondition): void {}

  /** An action whose class is missing is left out: the page can do without it. */
  addActionIfExecutable(config: ActionConfig, condition?: ActionCondition): void {
    const { actionClassName, name } = config;
    if (actionClassName && !find(actionClassName)) {
      logger.error(`The action "${name}" has no class "${actionClassName}"`);
      return;
    }
    const manager = this.getActionManager();
    const action = manager.create(config);
    if (this.isActionExecutable(action, condition)) manager.add(action);
  }

  isActionExecutable(action: ActionBase, condition?: ActionCondition): boolean {
    return action.isExecutable(condition, this.getChangeMode());
  }

  /** A mask of `ChangeModes` by which actions are chosen; none allows all. */
  getChangeMode(): number | undefined {
    return undefined;
  }

  getActions(): ActionSettings[] {
    return this.getActionManager().getItems();
  }

  setViewActions(actions: readonly ActionSettings[]): void {
    this.getView()?.setConfig({ actions });
  }

  onActionSelected(action: ActionSettings, record?: unknown, actionData?: ActionData): void {
    this.executeAction(action, record, actionData);
  }

  /** Without a record the action gets that of its settings, where lists put the row that was touched. */
  executeAction(action: ActionSettings, record?: unknown, actionData?: ActionData): void | Promise<void> {
    const given = [record, action.record].find((one) => one instanceof BaseModel);
    const data = typeof actionData === "object" && actionData !== null ? actionData : {};
    data.cancellationId = this.getCancellationId("action");
    this.getActionManager().execute(action.name ?? "", given, data);
    const properties = { control: "action", value: action.name };
    this.trackAnalyticsEvent({ eventName: AnalyticsManagerEventNames.Tap, properties });
  }

  onActionExecutionStart(_action: ActionBase): void {}

  onActionExecutionEnd(_action: ActionBase, _success: boolean): void {}

  /** Makes what the view's picker lists. */
  onCreateActionStore(_view: BasePageView, request: ActionsRequest): void {
    const data: Record<string, unknown>[] = [];
    for (const action of request.actions) data.push(...[this.getActionStoreItem(action) ?? []].flat());
    request.store = Store.create({ model: ActionsPickerModel, data });
  }

  getActionStoreItem(action: ActionSettings): Record<string, unknown> | null | undefined {
    const { icon, iconStyle, iconCls } = action;
    const title = action.title ?? "";
    return {
      text: title,
      action,
      iconCls,
      iconStyle: `${iconStyle ?? ""}${icon ? images.getImageStyleByUrl(String(icon)) : ""}`,
      iconContent: iconCls === ActionIcons.Default ? title.charAt(0) : undefined,
    };
  }

  // Work that ends with the page

  shouldCancelAsyncOperations(): boolean {
    return cancellableOperationManager.isEnabled();
  }

  cancelAllAsyncOperations(): void {
    const name = classNameOf(this);
    cancellableOperationManager.cancelBy((id) => id.includes(name));
  }

  /** The key of the page's work of one kind. */
  getCancellationId(key?: string | null, shouldRegister?: boolean): string {
    const id = `${key || "default"}_${classNameOf(this)}`;
    if (shouldRegister === true) cancellableOperationManager.register(id);
    return id;
  }

  getAsyncQueueId(): string | undefined {
    if (this.shouldCancelAsyncOperations()) return this.getCancellationId("asyncQueueId");
    return this.getPageHistoryItem()?.rawConfig.asyncQueueId;
  }

  // Usage

  getAnalyticsEventProperties(config?: PageEvent | null): Required<PageEvent> {
    return {
      eventName: config?.eventName || AnalyticsManagerEventNames.Open,
      properties: { PageClassName: classNameOf(this), ...config?.properties },
    };
  }

  trackAnalyticsEvent(config?: PageEvent | null): void {
    Analytics.trackEvent(this.getAnalyticsEventProperties(config));
  }

  // End

  /** Takes out handlers that the controller has for a component. */
  removeListenerBySelector(listeners: Control[string], selector: string): void {
    for (const [name, handler] of Object.entries(listeners)) {
      const fn = typeof handler === "object" ? handler.fn : handler;
      controllerEvents.remove(selector, name, this.getHandler(fn as Handler | string), this);
    }
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    this.fire("destroy", this);
    super.destroy();
  }
}
