import { messageBox } from "#controls/messages/messageBox";
import { featureUtils } from "#core/application/featureUtils";
import type { Exception } from "#core/failures/exception";
import { logger } from "#core/log/logger";
import { asyncOperationsQueueManager as queues } from "#core/operations/asyncOperation";
import { text } from "#core/texts/texts";
import { performanceCounter } from "#core/usage/performanceCounter";
import { ModelEvents, ProxyType, SyncPriority } from "#core/vocabulary/enums";
import { ActionIcons, ChangeModes, type PageType } from "#core/vocabulary/pages";
import { AnalyticsManagerEventNames } from "#core/vocabulary/runtime";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { EventManager } from "#data/models/eventManager";
import { QueryConfig } from "#data/queries/queryConfig";
import type { ModelCacheManager } from "#data/services/modelCache";
import { Association } from "#data/stores/association";
import { type ChangeOperations, dataUtils } from "#data/utilities/dataUtils";
import { router } from "#device/router/router";
import { actions } from "#sdk/actions";
import { recordPage } from "#sdk/recordPage";
import { section } from "#sdk/section";
import { applicationConfig } from "#structure/applicationConfig";
import { features } from "#structure/features";
import { lookupCache } from "#structure/loading/lookupCache";
import { modelCache } from "#sync/caches/modelCache";
import { syncManager } from "#sync/queue/syncManager";
import { type Answers, answer, isSilence, promised, run } from "#toolkit/answer";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { classNameOf } from "#toolkit/classes/registry";
import { Turns } from "#toolkit/turns";
import type { ActionBase, ActionCondition, ActionSettings } from "../actions/action";
import type { ActionConfig } from "../actions/actionManager";
import { pageNavigator } from "../navigation/pageNavigator";
import type { PageDetail, PageSettings } from "../pageSettings";
import { type ActionData, BasePage, type PageEvent } from "./basePage";
import type { BasePageView } from "./basePageView";

interface ModelPageEvent extends PageEvent {
  /** Stands for the configuration of a page that is closed by now. */
  pageConfig?: PageSettings;
}

/**
 * The controller of a page that shows records of one model, its static `Model`. `launch` loads the lookups that the model
 * needs and then, with `loadData`, what the page shows.
 */
@published("Quovane.controller.BaseModelPage", {
  also: ["Quovane.BaseModelPageController", "Quovane.controller.BaseConfigurationPage"],
  ownStatics: { Model: () => null },
})
export class BaseModelPage extends options(BasePage, {
  pageType: null as PageType | null,
  queryConfig: null as QueryConfig | null,
}) {
  declare static Model: BaseModelClass | null;
  areLookupsLoaded = false;
  /** Whether the page reads the records that are kept on the device. */
  useCache?: boolean;
  /** What was allowed when the page's actions were chosen. */
  private shownChangeMode: number | undefined;
  /** Several failures at once lead back once. */
  private readonly departures = new Turns(this);

  /** The page's model; only bases have none. */
  get modelClass(): BaseModelClass {
    return (this.self as unknown as typeof BaseModelPage).Model as BaseModelClass;
  }

  getModelName(): string {
    return this.modelClass.getName();
  }

  // The page's opening

  /** How the page was opened; none once it is closed. */
  getPageConfig(): PageSettings | undefined {
    const item = this.getPageHistoryItem();
    if (!item) {
      logger.warn(`Can't get page config in '${classNameOf(this)}'. Possibly page has been already closed`);
    }
    return item?.rawConfig;
  }

  /** What the page shows belongs to one record, of which it is a detail. A link leads from there to records of their own. */
  getDetailConfig(): PageDetail | undefined {
    const item = this.getPageHistoryItem();
    const detail = item?.getDetailConfig();
    if (!item || !detail?.model || item.isPrimary || item.rawConfig.isStartRecord) return detail;
    const modelName = typeof detail.model === "string" ? detail.model : detail.model.getName();
    return modelName === this.getModelName() ? detail : undefined;
  }

  isDetail(): boolean {
    return Boolean(this.getDetailConfig());
  }

  getParentRecord(): BaseModel | undefined {
    return this.getDetailConfig()?.parentRecord;
  }

  /** The identifier of the record to which those of a detail refer: the parent, or one that the parent refers to as well. */
  getOwnerId(): unknown {
    const { parentRecord, masterColumnName } = this.getDetailConfig() ?? {};
    return parentRecord?.getLookupPrimaryColumnValue(masterColumnName || parentRecord.getIdProperty());
  }

  override initializeView(view: BasePageView): void {
    super.initializeView(view);
    view.on("error", "onViewError", this);
    view.element.on("touchstart", "onViewTouch", this);
    this.initializeModelHandlers();
  }

  /** What the touch starts belongs to this page. */
  onViewTouch(): void {
    const queueId = this.getPageHistoryItem()?.rawConfig.asyncQueueId;
    if (queueId && !this.shouldCancelAsyncOperations()) queues.setCurrentQueueId(queueId);
  }

  onViewError(exception: Exception): void {
    messageBox.showException(exception);
  }

  /**
   * For a page that can't go on: it is left when the user has read why, unless it is by then. One that lies beneath another page
   * tries again when the user comes back to it.
   */
  defaultExceptionHandler(exception: Exception): void {
    const turn = this.departures.begin();
    const leave = turn.only(() => {
      const item = this.getPageHistoryItem();
      if (item && !pageNavigator.isPresent(item)) pageNavigator.markAsDirty(item);
      else router.back();
    });
    messageBox.showException(exception, null, null, leave);
  }

  // Launching

  override pageLoadComplete(isLaunch: boolean): void {
    if (isLaunch) this.followChangeMode();
    super.pageLoadComplete(isLaunch);
    const item = this.getPageHistoryItem();
    if (!item) {
      logger.warn("Error in using of page history in pageLoadComplete() method");
      return;
    }
    if (!isLaunch && !item.isDirty) this.removePerformanceCounters();
    item.rawConfig.onPageLoaded?.call(this, isLaunch);
  }

  /** Ends early when the page is left, or serves another opening, meanwhile. */
  override async launch(): Promise<void> {
    const turn = new Turns(this).begin();
    const launched = super.launch();
    this.initializeQueryConfig();
    await turn.wait(launched);
    await turn.wait(this.computeUseCache());
    let isTold = false;
    try {
      await turn.wait(
        promised<void>(({ failure, ...answers }) => {
          const tell = (exception: Exception) => {
            isTold = true;
            failure(exception);
          };
          this.loadRequiredData({ ...answers, failure: tell });
        }),
      );
    } catch (error) {
      // What a script throws instead nobody has heard of.
      if (isSilence(error) || !isTold) throw error;
      return;
    }
    await turn.wait(this.loadData());
  }

  initializeQueryConfig(): void {}

  loadRequiredData(config: Answers): void {
    performanceCounter.start(this.getLoadDataCounterKey());
    const leave = new Turns(this).begin().only((exception: Exception) => this.defaultExceptionHandler(exception));
    const failure = (exception: Exception) => {
      run(config.failure, config.scope, [exception]);
      leave(exception);
    };
    this.loadLookups(() => run(config.success, config.scope, []), failure, null, config.cancelled);
  }

  beforeLoadData(): Promise<void> {
    return this.computeUseCache();
  }

  /** Ends early as well: what a page reads after this is for the opening that asked for it. */
  override async loadData(): Promise<void> {
    const turn = new Turns(this).begin();
    await turn.wait(super.loadData());
    await turn.wait(this.beforeLoadData());
  }

  // Lookups

  /** Loads the lookups that the page's columns need, once for the life of the controller. */
  loadLookups(
    success: () => void,
    failure: (exception: Exception) => void,
    scope?: unknown,
    cancelled?: Answers["cancelled"],
  ): void {
    if (this.areLookupsLoaded) {
      run(success, scope, []);
      return;
    }
    answer({ success, failure, cancelled, scope }, async () => {
      const model = this.modelClass;
      const cancellationId = this.getCancellationId("lookup");
      const given = this.getLookupsQueryConfig();
      // Without columns it stands for all of them, those of the model's details included.
      const queryConfig = given.columns.length > 0 ? given : null;
      await promised<void>(({ success, failure, cancelled }) =>
        model.loadLookups(success, failure, null, queryConfig, { cancellationId, cancelled }),
      );
      await promised<void>((answers) => this.loadLookupsForRequiredModels({ cancellationId, model, ...answers }));
      this.areLookupsLoaded = true;
      return [];
    });
  }

  getLookupsQueryConfig(): QueryConfig {
    return QueryConfig.create({ modelName: this.getModelName() });
  }

  /** Those that the model's configuration names. */
  loadLookupsForRequiredModels(config: { cancellationId?: string; model: BaseModelClass } & Answers): void {
    const { model, ...request } = config;
    const { RequiredModels: required } = applicationConfig.getModelConfig(model);
    const modelNames = (Array.isArray(required) ? required : []).filter((name) => model.isSimpleLookup(name));
    const proxy = dataUtils.getSimpleLookupProxy(this.getLookupsQueryConfig());
    lookupCache.load({ modelNames, proxy, ...request });
  }

  addModelAssociations(): void {
    for (const { modelName, primaryKey, foreignKey, name, filters } of recordPage
      .getColumnSets(this.modelClass)
      .getRange()) {
      if (!modelName) continue;
      const models = { ownerModel: this.getModelName(), associatedModel: modelName };
      this.modelClass.getAssociations().add(Association.create({ ...models, primaryKey, foreignKey, name, filters }));
    }
  }

  // What may be done

  /** A mask of `ChangeModes`: what the detail allows, or the section. */
  override getChangeMode(): number {
    const { changeMode } = this.getDetailConfig() ?? section.getConfig(this.modelClass);
    return typeof changeMode === "number" ? changeMode : ChangeModes.All;
  }

  getChangeModes(): ChangeOperations {
    return dataUtils.getChangeModeOperations(this.getChangeMode());
  }

  getChangeModeOperations(): ChangeOperations {
    return this.getChangeModes();
  }

  private followChangeMode(): void {
    if (this.actionManager && this.shownChangeMode !== this.getChangeMode()) this.onChangeModeChange();
  }

  /** A page that was kept is opened where other things are allowed. Pages with fields make those anew, too. */
  onChangeModeChange(): void {
    this.actionManager = null;
    this.setViewActions(this.getActions());
  }

  /** The setting by which actions say that they belong on such a page. */
  getActionManagerDefaultCondition(): ActionCondition | undefined {
    return undefined;
  }

  override initializeActionManagerItems(condition?: ActionCondition): void {
    if (this.modelClass) {
      this.shownChangeMode = this.getChangeMode();
      const wanted = condition || this.getActionManagerDefaultCondition();
      for (const action of actions.get(this.modelClass).getRange()) this.addActionIfExecutable(action, wanted);
    }
    for (const action of this.getCustomActions()) this.addActionIfExecutable(action);
  }

  override isActionExecutable(action: ActionBase, condition?: ActionCondition): boolean {
    return action.name === "add" ? this.getChangeModes().canCreate : super.isActionExecutable(action, condition);
  }

  /** Those that belong to the page, not to the model. */
  getCustomActions(): ActionConfig[] {
    return [];
  }

  getAddAction(): ActionConfig {
    const title = text("Sys.EmbeddedDetail.AddButton.Caption");
    return { name: "add", title, iconCls: ActionIcons.Add, isQuickAction: true, useMask: false };
  }

  override async executeAction(action: ActionSettings, record?: unknown, actionData?: ActionData): Promise<void> {
    await this.computeUseCache();
    await super.executeAction(action, record, { ...this.getDefaultActionData(), ...actionData });
  }

  getDefaultActionData(): ActionData {
    return { proxyType: this.getProxyType() };
  }

  useOptimisticEditing(): boolean {
    return applicationUtils.useOptimisticEditing();
  }

  // Where the records come from

  isDataServiceSupported(): boolean {
    return featureUtils.useDataService() && applicationUtils.isOnlineMode();
  }

  /** Says which of the model's records are kept on the device, for a detail those of its record; none where none are. */
  getDataCacheManager(): ModelCacheManager | null {
    const parent = this.getParentRecord();
    const parentConfig = parent && { modelName: parent.modelName, recordId: parent.getId() };
    return modelCache.getManager(this.getModelName(), parentConfig);
  }

  canUseCache(): boolean {
    return Boolean(this.getDataCacheManager());
  }

  /** Decides over `useCache`. */
  computeUseCache(): Promise<void> {
    return Promise.resolve();
  }

  getUseCache(): boolean | undefined {
    return this.useCache;
  }

  setUseCache(useCache: boolean): void {
    this.useCache = useCache;
  }

  getProxyType(): ProxyType | undefined {
    return this.useCache ? ProxyType.Offline : undefined;
  }

  // Changes made offline

  initializeModelHandlers(): void {
    if (applicationUtils.isOnlineMode() || !features.getIsEnabled("UseMobileOfflineAutoExport")) return;
    for (const event of [ModelEvents.AfterInsert, ModelEvents.AfterUpdate, ModelEvents.AfterDelete]) {
      EventManager.addHandler(this.modelClass, event, "autoExport", this.runExportIfNeededOnModelEvent);
    }
  }

  /** Runs on the saved record; the save doesn't wait for the export. */
  runExportIfNeededOnModelEvent(handlerConfig: Answers, { queryConfig }: { queryConfig: QueryConfig }): void {
    if (queryConfig.isLogged) syncManager.runExport({}, { priority: SyncPriority.Maximum });
    run(handlerConfig.success, handlerConfig.scope, []);
  }

  // Usage

  getLoadDataCounterKey(): string {
    return `LoadData_${this.instanceId}`;
  }

  getSaveDataCounterKey(): string {
    return `SaveData_${this.instanceId}`;
  }

  removePerformanceCounters(): void {
    performanceCounter.remove(this.getPageConfig()?.counterKey ?? "");
    performanceCounter.remove(this.getLoadDataCounterKey());
  }

  /** The class of the proxy that loaded the page's data. */
  getLoadProxyName(): string | undefined {
    return undefined;
  }

  getAnalyticPerfomanceProperties(eventName: string, given?: PageSettings): Record<string, unknown> {
    if (eventName === AnalyticsManagerEventNames.Save) {
      return { SaveDataDuration: performanceCounter.getDuration(this.getSaveDataCounterKey()) };
    }
    if (eventName !== AnalyticsManagerEventNames.Open) return {};
    const pageConfig = given ?? this.getPageConfig();
    const LoadDataDuration = performanceCounter.getDuration(this.getLoadDataCounterKey());
    const LoadPageDuration = performanceCounter.getDuration(pageConfig?.counterKey ?? "") || LoadDataDuration;
    const ProviderType = this.getLoadProxyName();
    return { LoadDataDuration, LoadPageDuration, ...(ProviderType && { ProviderType }) };
  }

  override getAnalyticsEventProperties(config?: ModelPageEvent | null): Required<PageEvent> {
    const { eventName, properties } = super.getAnalyticsEventProperties(config);
    const pageConfig = config?.pageConfig ?? this.getPageConfig();
    const target = pageConfig?.type && `${this.isDetail() ? "Detail" : ""}${pageConfig.type}`;
    const isOpening = eventName === AnalyticsManagerEventNames.Open && pageConfig;
    return {
      eventName,
      properties: {
        TargetName: target || this.pageType,
        PageModelName: this.getModelName(),
        ...(isOpening && { IsForward: Boolean(pageConfig.isForward) }),
        ...this.getAnalyticPerfomanceProperties(eventName, pageConfig),
        ...properties,
      },
    };
  }
}
