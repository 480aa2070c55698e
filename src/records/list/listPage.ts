import type { FilterValues } from "#controls/filters/filterColumn";
import { messageBox } from "#controls/messages/messageBox";
import { featureUtils } from "#core/application/featureUtils";
import type { Exception } from "#core/failures/exception";
import { findText } from "#core/texts/texts";
import { type PageState, PageTypes } from "#core/vocabulary/pages";
import { applicationUtils } from "#data/application/applicationUtils";
import type { AbstractFoldersData, AbstractSummariesData } from "#data/application/listProviders";
import type { Filter } from "#data/filters/filter";
import type { BaseStore } from "#data/stores/baseStore";
import type { OperationConfig } from "#data/utilities/recordUtils";
import { Connection } from "#device/facades/connection";
import type { ActionBase, ActionCondition, ActionSettings } from "#pages/actions/action";
import type { ActionConfig } from "#pages/actions/actionManager";
import { BaseModelPage } from "#pages/base/baseModelPage";
import { pageNavigator } from "#pages/navigation/pageNavigator";
import { images } from "#remote/files/images";
import { hears } from "#screen/references";
import { gridPage } from "#sdk/gridPage";
import { applicationConfig } from "#structure/applicationConfig";
import type { ColumnItem } from "#structure/pageSettings";
import { type Answers, isSilence, run, toldFailureOf } from "#toolkit/answer";
import { mix } from "#toolkit/classes/mixin";
import { published } from "#toolkit/classes/publish";
import { classNameOf } from "#toolkit/classes/registry";
import { Turns } from "#toolkit/turns";
import { ExtendedFilters } from "./extendedFilters";
import { ListFilters } from "./filters";
import { FolderChoice, type FolderDescription } from "./folderChoice";
import { ListFolders } from "./folders";
import { FoundCount } from "./foundCount";
import type { Grid, ListPageView } from "./listPageView";
import { ListLoading } from "./loading";
import { ListProfile } from "./profile";
import { FilterResults } from "./resultPanel";
import { ListRows } from "./rows";
import { ListSearch } from "./search";
import { ListSummaries } from "./summaries";
import { Totals } from "./totals";

/** The conditions that the user has put together in the filters' form, and what was entered there. */
export interface ExtendedFiltersChoice {
  filters: Filter | null;
  values: FilterValues | null;
}

/**
 * The list of a model's records, in a section or as a detail of one record. Each of the modules beside this one has one of
 * its sides; here they meet the page's life. Raises "dataloaded" with itself after each read.
 */
@published("Quovane.controller.BaseGridPage", { also: ["Quovane.BaseGridPageController"] })
@hears({
  view: {
    beforeinitializegrid: "beforeInitializeGrid",
    initializegrid: "initializeGrid",
    extendedfiltersselect: "onExtendedFiltersSelect",
    extendedfilterschange: "onExtendedFiltersChange",
    extendedfilterspickerinitialize: "onExtendedFiltersPickerInitialize",
    statebuttontap: "onStateButtonTap",
    folderbuttontap: "onFolderButtonTap",
    summarybuttontap: "onSummaryButtonTap",
    folderexpanded: "onFolderExpanded",
    folderchange: "onFolderChange",
    resultpanelclearbuttontap: "onResultPanelClearButtonTap",
    resultpaneltitletap: "onResultPanelTitleTap",
  },
})
export class ListPage extends mix(
  BaseModelPage,
  ListLoading,
  ListProfile,
  ListSearch,
  ListFilters,
  ExtendedFilters,
  FilterResults,
  ListFolders,
  ListSummaries,
  ListRows,
) {
  extendedFilters!: ExtendedFiltersChoice;
  totalCountStore: BaseStore | null = null;
  foldersDataInstance: AbstractFoldersData | null = null;
  summariesDataInstance: AbstractSummariesData | null = null;
  recordPageColumns: readonly ColumnItem[] | null = null;
  /** The rows are still those of the read before one that failed: what comes next may not belong to them. */
  areRowsOutdated = false;
  /** By which filters they were chosen. */
  shownConditions = "";
  /** A section shows all that the server has, of which the device may keep a part. */
  isWholeShown = false;
  /** The details of a record are read on the device, which hasn't kept them. */
  mayLackRecords = false;
  readonly folderChoice = new FolderChoice(this);
  readonly totals = new Totals(this);
  readonly foundCount = new FoundCount(this);
  readonly loads = new Turns(this);
  readonly corrections = new Turns(this);
  readonly additions = new Turns(this);
  readonly formOpenings = new Turns(this);
  private hasLaunched = false;

  get folder(): FolderDescription | null {
    return this.folderChoice.folder;
  }

  set folder(folder: FolderDescription | null) {
    this.folderChoice.folder = folder;
  }

  get folderFilters(): unknown {
    return this.folderChoice.filters;
  }

  set folderFilters(filters: unknown) {
    this.folderChoice.filters = filters;
  }

  get areSummariesEnabled(): boolean {
    return this.totals.areEnabled;
  }

  set areSummariesEnabled(areEnabled: boolean) {
    this.totals.areEnabled = areEnabled;
  }

  override construct(config: object): void {
    super.construct(config);
    this.setExtendedFilters(null, null);
  }

  override getView(): ListPageView | undefined {
    return this.getReference<ListPageView>("view");
  }

  override initializeView(view: ListPageView): void {
    super.initializeView(view);
    this.initializeNavigationTitle();
    this.initializeFilterPanel(view);
    view.showSectionIcon(images.getModuleImageUrl(this.getModelName()));
    if (this.isDetail()) view.addCls("qv-grid-detail-page");
  }

  initializeGrid(grid: Grid): void {
    grid.on("itemtap", "onItemTap", this, { order: "before" });
    // The touched row may have no page, or one that is still to come.
    grid.on("itemtap", "markRecordBeside", this, { order: "after" });
    grid.on("disclosuretap", "onGridDisclosureTap", this);
    grid.store?.on("beforeload", "onBeforeLoadStore", this);
    grid.store?.on("beforerefresh", "reachesView", this);
    grid.store?.on("load", "onStoreLoad", this);
  }

  override getDefaultTitle(): string | null | undefined {
    const section = applicationConfig.getModuleConfigByModel(this.modelClass);
    return section ? section.Title : this.modelClass.Caption;
  }

  override getCustomTitle(): string | undefined {
    return findText(gridPage.getConfig(this.modelClass).gridTitle ?? "");
  }

  override initMenuButton(): void {
    const panel = this.getView()?.navigationPanel;
    if (!panel?.menuButton) panel?.setConfig({ menuButton: true });
  }

  // Start

  /** First come the user's choices from last time, so that the first read brings what they leave. */
  override async launch(): Promise<void> {
    const turn = new Turns(this).begin();
    // The page slides in with its buttons.
    this.initNavigationButtons();
    const loading = this.loads.begin(this);
    // What was chosen and shown in another opening of a page that is kept isn't meant for this one.
    if (this.hasLaunched) {
      this.setExtendedFilters(null, null);
      this.folderChoice.forget();
      this.getStore()?.clearData();
    }
    this.hasLaunched = true;
    try {
      await turn.wait(this.loadProfileData((values) => this.onProfileDataLoaded(values)));
      this.synchronizeFromCacheIfAvailable();
      this.importProfileIfNeeded();
      this.updateResultPanel();
      if (this.shouldShowData()) this.on("dataloaded", () => this.trackAnalyticsEvent(), null, { single: true });
      else this.trackAnalyticsEvent();
      await turn.wait(super.launch());
      this.synchronizeToCacheIfAvailable();
    } catch (error) {
      const toldFailure = toldFailureOf(error);
      if (toldFailure && turn.isCurrent()) this.explainAbsence(toldFailure as Exception);
      if (isSilence(error)) throw error;
      this.defaultExceptionHandler(error as Exception);
    } finally {
      // A read that has begun goes on.
      loading.end();
    }
  }

  /** A section has no page before it: it says why it shows nothing, and offers another try. */
  override defaultExceptionHandler(exception: Exception): void {
    if (this.isLeft()) this.readWhenSeen();
    else if (!this.getPageHistoryItem()?.isStartPage) super.defaultExceptionHandler(exception);
    else {
      messageBox.showException(exception);
      this.explainAbsence(exception);
    }
  }

  override initializeQueryConfig(): void {
    const queryConfig = gridPage.getQueryConfig(this.modelClass).clone();
    const isBatch = applicationUtils.isOnlineMode() && !featureUtils.useDataService();
    this.setConfig({ queryConfig: queryConfig.setConfig({ isBatch }) });
  }

  /** A list that waits for a search needs nothing yet. */
  override loadRequiredData(config: Answers): void {
    if (this.shouldShowData()) super.loadRequiredData(config);
    else run(config.success, config.scope, []);
  }

  override async loadData(): Promise<void> {
    await super.loadData();
    this.loadStore();
  }

  /** The whole list doesn't give way to the records that are kept because the user has opened one of them. */
  override async beforeLoadData(): Promise<void> {
    const turn = new Turns(this).begin();
    await turn.wait(super.beforeLoadData());
    if (this.isWholeShown && Connection.isOnline() && this.getStore()?.getCount()) this.setUseCache(false);
  }

  override async computeUseCache(): Promise<void> {
    const turn = new Turns(this).begin();
    this.setUseCache(await turn.wait(this.decideOverCache()));
  }

  /** The folder isn't named above what is read on the device, and comes back with the server. */
  override setUseCache(useCache: boolean): void {
    const hasChanged = useCache !== this.getUseCache();
    super.setUseCache(useCache);
    if (hasChanged && this.folder?.id) this.updateResultPanel();
  }

  override getLoadProxyName(): string | undefined {
    const proxy = this.getStore()?.getProxy();
    return proxy && classNameOf(proxy);
  }

  /** The page is seen again. */
  override pageLoadComplete(isLaunch: boolean): void {
    if (pageNavigator.getLastPageController() === this) {
      this.getView()?.setActionsHidden(false);
      this.getView()?.grid?.deselectAll?.();
    }
    super.pageLoadComplete(isLaunch);
  }

  override refreshDirtyDataByOperationConfig(operationConfig: OperationConfig): void {
    super.refreshDirtyDataByOperationConfig(operationConfig);
    this.updateRows(operationConfig);
  }

  // Actions

  override getCustomActions(): ActionConfig[] {
    return [...super.getCustomActions(), this.getAddAction()];
  }

  override getActionManagerDefaultCondition(): ActionCondition | undefined {
    return "isVisibleInGrid";
  }

  override onActionExecutionStart(action: ActionBase): void {
    if (action.name === "add") this.executeAddAction();
    else super.onActionExecutionStart(action);
  }

  override executeAction(action: ActionSettings, record?: unknown): Promise<void> {
    return super.executeAction(action, record, { pageType: PageTypes.Grid, asyncQueueId: this.getAsyncQueueId() });
  }

  override onChangeModeChange(): void {
    super.onChangeModeChange();
    this.getList()?.setConfig({ actions: this.getRecordActions(this.getActions()) });
  }

  // State

  setState(state: PageState): void {
    this.getView()?.setConfig({ state });
  }

  onStateButtonTap(): void {}
}
