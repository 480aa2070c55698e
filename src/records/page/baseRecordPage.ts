import { messageBox } from "#controls/messages/messageBox";
import type { Exception } from "#core/failures/exception";
import { ItemNotFoundException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { text } from "#core/texts/texts";
import { performanceCounter } from "#core/usage/performanceCounter";
import { isEmptyGuid } from "#core/values/guid";
import { constants } from "#core/vocabulary/constants";
import type { CardViewMode } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModel } from "#data/models/baseModel";
import { endHolds } from "#data/models/holds";
import type { LoadOneConfig } from "#data/models/modelRecord";
import { hasInput, hasWork } from "#data/models/userInput";
import type { DataOperation } from "#data/proxies/dataOperation";
import { isRecordOnDevice } from "#data/proxies/deviceOrServer";
import { isUnknownToServer } from "#data/proxies/toldRecords";
import { RecordUpdater } from "#data/utilities/recordUpdater";
import type { OperationConfig } from "#data/utilities/recordUtils";
import { updateBeneath } from "#data/utilities/updateBeneath";
import { BaseModelPage } from "#pages/base/baseModelPage";
import type { BasePageView } from "#pages/base/basePageView";
import type { CardViewGenerator } from "#pages/generation/cardViewGenerator";
import type { Description, EventListeners } from "#pages/generation/descriptions";
import type { PageHistoryItem } from "#pages/navigation/pageHistoryItem";
import { pageNavigator } from "#pages/navigation/pageNavigator";
import type { ScreenElement } from "#screen/element";
import { TextField } from "#screen/fields/textField";
import { whenNotTyping } from "#screen/focus";
import { recordPage } from "#sdk/recordPage";
import type { RulesPage } from "#sdk/rules/page";
import type { BusinessRulesManager } from "#sdk/rules/rulesManager";
import { BusinessRuleEvents } from "#sdk/rules/vocabulary";
import { applicationConfig } from "#structure/applicationConfig";
import { type Answers, isSilence, run } from "#toolkit/answer";
import { mix } from "#toolkit/classes/mixin";
import { published } from "#toolkit/classes/publish";
import { classNameOf, createByName } from "#toolkit/classes/registry";
import { type Turn, Turns } from "#toolkit/turns";
import type { BaseRecordPageView } from "./baseRecordPageView";
import { RecordDetails } from "./embeddedDetails";
import { FieldMarks } from "./fieldMarks";
import { RecordFields } from "./fields";
import { findOpenings, isMissed, leaveOut, readOpeningsAnew } from "./goneRecords";
import { RecordRules } from "./rules";
import type { Saving } from "./saving";
import { RecordSaving } from "./savingOperations";
import { watchOpening } from "./silentScripts";
import { UnreadableInput } from "./unreadableInput";

/**
 * The controller of a page that shows one record of its model: it reads the record, has the rules run over it, takes over what
 * the user changes, and saves it. What the user hasn't saved stays with the page's opening, whatever is opened over it.
 */
@published("Quovane.controller.BaseRecordPage", { also: ["Quovane.BaseRecordPageController"] })
export class BaseRecordPage
  extends mix(BaseModelPage, RecordFields, RecordRules, RecordDetails, RecordSaving)
  implements RulesPage
{
  record: BaseModel | null = null;
  recordId: unknown;
  /** Runs the rules of the record shown. */
  businessRulesManager: BusinessRulesManager | null = null;
  /** The last field that the rules of a run refused. */
  lastInvalidElement: ScreenElement | null = null;
  /** Set while a field takes the value that a rule has given its column. */
  columnValueChangedFromBusinessRule = false;
  /** Whether this opening of the page shows its record. */
  isRecordShown = false;
  /** The save for which operations run: the latest, unless an answer comes to another one. */
  saving: Saving | null = null;
  /** How many saves the page has heard of: what was asked for before one of them is older than what that saved. */
  savesHeard = 0;
  /** The opening for which the record is shown: the page may serve another one while it is still saved. */
  recordItem: PageHistoryItem | undefined;
  /** Whether the user has read that a save missed a detail, which the next reading then takes off the page. */
  isLossTold = false;
  /** Whether the page shows a detail of a record that the server doesn't know yet. */
  isOwnerUnknown = false;
  private readonly reads = new Turns(this);
  private readonly bindings = new Turns(this);
  /** For a record that the user adds from a lookup. */
  readonly lookupAdditions = new Turns(this);
  /** Ends when the page shows the latest record, at which rules still look. */
  private binding: Promise<void> | null = null;
  readonly marks = new FieldMarks();
  readonly unreadableInput = new UnreadableInput();

  static override isCacheable(): boolean {
    return true;
  }

  override getView(): BaseRecordPageView | undefined {
    return super.getView() as BaseRecordPageView | undefined;
  }

  /** In what mode the page's fields are made; each kind of page has its own. */
  getViewMode(): CardViewMode | undefined {
    return undefined;
  }

  getRecordId(): unknown {
    return this.getPageHistoryItem()?.recordId;
  }

  override getDefaultTitle(): string | null | undefined {
    return this.modelClass.Caption;
  }

  // Launching

  override async launch(): Promise<void> {
    this.isRecordShown = false;
    this.saving = null;
    // A page that was kept still shows the record of another opening.
    this.getView()?.panel?.hide();
    this.getView()?.scrollToTop();
    this.addModelAssociations();
    await super.launch();
    void this.followServer();
  }

  override initializeQueryConfig(): void {
    const queryConfig = applicationConfig.getRecordQueryConfig(this.getModelName(), this.canUseCache());
    this.setConfig({ queryConfig });
  }

  override loadRequiredData(config: Answers): void {
    this.recordId = this.getRecordId();
    super.loadRequiredData(config);
  }

  /** The page's fields, of what the configuration says of the model. */
  override initializeView(view: BasePageView): void {
    super.initializeView(view);
    const { panel } = view as BaseRecordPageView;
    panel?.on("lookupaddbuttontap", "onLookupAddButtonTap", this);
    panel?.add(this.getColumnSets(this.getModelName()));
  }

  /** Fields depend on what the user may do. */
  override onChangeModeChange(): void {
    super.onChangeModeChange();
    const panel = this.getView()?.panel;
    panel?.removeAll();
    panel?.add(this.getColumnSets(this.getModelName()));
  }

  getColumnSets(modelName: string): Description[] {
    const config = this.getCardViewGeneratorConfig(modelName);
    return createByName<CardViewGenerator>(this.getCardViewGeneratorClassName(), config).generate();
  }

  getCardViewGeneratorClassName(): string {
    return constants.DefaultCardViewGeneratorClassName;
  }

  getCardViewGeneratorConfig(modelName: string): Record<string, unknown> {
    return {
      modelName,
      columnSetsConfigs: recordPage.getColumnSets(modelName),
      mode: this.getViewMode(),
      viewId: this.getView()?.id,
      eventListeners: this.getCardViewGeneratorListeners(),
      changeModeOperations: this.getChangeModeOperations(),
    };
  }

  getCardViewGeneratorListeners(): EventListeners {
    return {
      scope: this,
      fieldChange: this.onFieldValueChange,
      lookupStoreBeforeLoad: this.onLookupStoreBeforeLoad,
      embeddedDetailItemBeforeDelete: this.onEmbeddedDetailItemBeforeDelete,
      embeddedDetailItemApplied: this.onEmbeddedDetailItemApplied,
      embeddedDetailAdd: this.onEmbeddedDetailAddButtonTap,
      embeddedDetailExpandButtonTap: this.onEmbeddedDetailExpandButtonTap,
    };
  }

  // Loading the record

  /** What the user has done to a record and not saved isn't taken away by reading that anew. */
  hasUnsavedInput(record = this.record): boolean {
    if (!record) return false;
    const { saving } = this;
    const isBeingSaved = saving?.record === record && !saving.isOver;
    return isBeingSaved || hasWork(record) || (record === this.record && this.holdsInput());
  }

  override async loadData(): Promise<void> {
    await super.loadData();
    const item = this.getPageHistoryItem();
    const { record: known, operationConfig, rawConfig } = item ?? {};
    const isShown = this.isRecordShown && known === this.record;
    if (known && (this.hasUnsavedInput(known) || (!isShown && known === rawConfig?.unsavedRecord))) {
      // The page may have served another opening meanwhile.
      if (isShown) this.loadBeneath(known);
      else
        this.showFirst(known, () => {
          this.executeMissedRules(known);
          this.loadBeneath(known);
        });
    } else if (!known && operationConfig?.action === "create") this.loadRecordByOperationConfig(operationConfig);
    else this.loadRecord();
  }

  /** Others may have changed what the user hasn't. */
  private loadBeneath(known: BaseModel): void {
    const isThere = !known.phantom && known.getId() === this.recordId && !this.getPageHistoryItem()?.isRecordGone;
    if (isThere && this.hasUnsavedInput(known)) this.loadRecord();
  }

  /** Shows a record that was just made, without reading it. */
  loadRecordByOperationConfig({ record }: OperationConfig): void {
    record.commitWithAssociations();
    this.showFirst(record);
  }

  /** Whether the page was opened for a record that is there already. */
  namesRecord(): boolean {
    return Boolean(this.recordId) && !isEmptyGuid(this.recordId);
  }

  loadRecord(): void {
    if (this.namesRecord()) this.modelClass.load(this.recordId, this.getLoadOperationConfig());
    else {
      // A link may have lost its end. Any record would do then.
      const message = text("Sys.Exception.RecordNotFoundException");
      this.defaultExceptionHandler(ItemNotFoundException.create({ message }));
    }
  }

  getLoadOperationConfig(): LoadOneConfig {
    const turn = this.reads.begin();
    const { savesHeard } = this;
    return {
      isCancelable: true,
      asyncQueueId: this.getAsyncQueueId(),
      cancellationId: this.getCancellationId(),
      queryConfig: this.queryConfig?.clone(),
      proxyType: this.getProxyType(),
      purpose: "show",
      scope: this,
      // The page can do without.
      suppressRequestEvents: this.isRecordShown && this.hasUnsavedInput(),
      success: turn.only((record?: BaseModel) => {
        performanceCounter.stop(this.getLoadDataCounterKey());
        if (record && savesHeard === this.savesHeard) this.showBeneathCaret(record);
        this.whenFieldLeft(turn, () => {
          if (record) this.takeRecord(record, savesHeard);
          else this.onRecordMissing();
        });
      }),
      failure: (_record: unknown, operation: DataOperation) => {
        const exception = operation.getError() as Exception;
        this.whenFieldLeft(turn, () => {
          const item = this.getPageHistoryItem();
          if (isMissed(exception)) this.onRecordMissing();
          else if (!item || !this.isRecordShown || !this.hasUnsavedInput()) this.defaultExceptionHandler(exception);
          else pageNavigator.markAsDirty(item);
        });
      },
    };
  }

  /**
   * What comes while the user types in a field of the page waits until that has told what was typed. While rules look at the
   * record that was read before, another one would have to wait for them, and take the place of what was typed by then.
   */
  private whenFieldLeft(turn: Turn, work: () => void): void {
    const view = this.getView();
    const again = turn.only(() => this.whenFieldLeft(turn, work));
    if (this.binding && this.record?.getId() === this.recordId) this.binding.then(again, again);
    else if (view && this.isRecordShown) whenNotTyping(view.element.dom, turn.only(work));
    else turn.only(work)();
  }

  /** Who has only touched a text is about to add something to it, and not to what it was before. */
  private showBeneathCaret(record: BaseModel): void {
    if (!this.isRecordShown || this.record?.getId() !== record.getId()) return;
    const { activeElement } = document;
    const fields = Object.values(this.getView()?.panel?.getColumns().primary ?? {});
    const field = fields.find(({ element }) => element.dom.contains(activeElement));
    if (!(field instanceof TextField) || field.isBeingTyped()) return;
    const input = activeElement as HTMLInputElement;
    const { selectionStart: start, selectionEnd: end, value } = input;
    this.showBeneath(record);
    if (start === null || end === null || start === value.length) return;
    // What is selected is about to be replaced, unless others have done that.
    const isLeft = value.slice(start, end) === input.value.slice(start, end);
    input.setSelectionRange(start, isLeft ? end : start);
  }

  /** Shows what was read, beneath what the user has typed meanwhile. */
  private takeRecord(record: BaseModel, savesHeard: number): void {
    const isShown = this.isRecordShown && this.record?.getId() === record.getId();
    if (isShown && savesHeard !== this.savesHeard) {
      // The device may have the record by now, and the server not yet what was saved.
      void this.computeUseCache().then(() => this.loadRecord());
      return;
    }
    const list = this.getPageHistoryItem()?.parent;
    // The device's copy may be older than what the list has from the server.
    if (list && !this.getUseCache()) pageNavigator.getControllerOf(list)?.followRecord?.(record);
    if (isShown && this.hasUnsavedInput()) this.showBeneath(record);
    else this.showFirst(record);
    this.isLossTold = false;
  }

  private showBeneath(present: BaseModel): void {
    const record = this.record as BaseModel;
    updateBeneath(record, present, this.isLossTold);
    this.changeListenersOnRecordEventsOnLoad(record);
    this.getView()?.panel?.setRecord(record);
  }

  /** The record that was asked for isn't there. */
  private onRecordMissing(): void {
    const modelName = this.getModelName();
    // Notifications and links speak of records that the next synchronization will bring.
    const isAwaited = !applicationUtils.isOnlineMode() && findOpenings(modelName, this.recordId).length === 0;
    if (!isAwaited) leaveOut(modelName, this.recordId);
    // Nobody comes back to this page.
    if (!isAwaited && !pageNavigator.isPresent(this.getPageHistoryItem())) return;
    const message = text(`Sys.Exception.${isAwaited ? "RecordNotOnDevice" : "RecordNotFoundException"}`);
    this.onRecordGone(ItemNotFoundException.create({ message }));
  }

  /** Others have deleted the record. What was typed stays until the user leaves it. */
  onRecordGone(exception: Exception): void {
    if (this.isRecordShown && this.hasUnsavedInput()) messageBox.showException(exception);
    else this.defaultExceptionHandler(exception);
  }

  /** A page that can't show its record would lie behind its mask for ever. */
  protected showFirst(record: BaseModel, callback?: (() => void) | null): void {
    const shown = (async () => this.onLoadRecord(record, callback))();
    if (!this.isRecordShown) void pageNavigator.leaveIfFailed(this.getPageHistoryItem(), shown);
  }

  async onLoadRecord(record: BaseModel, callback?: (() => void) | null): Promise<void> {
    await this.setRecord(record);
    run(callback, this, []);
  }

  /** Ends early when another record comes, or the page goes, before the record is shown. */
  async setRecord(record: BaseModel): Promise<void> {
    const turn = new Turns(this).begin();
    const binding = this.bindRecord(record);
    this.binding = binding;
    const end = () => {
      if (this.binding === binding) this.binding = null;
    };
    binding.then(end, end);
    await turn.wait(binding);
    if (record.phantom) return;
    const { isPutToCache } = await turn.wait(this.putToCacheIfAvailable(record));
    if (isPutToCache) await turn.wait(this.computeUseCache());
  }

  private async bindRecord(record: BaseModel): Promise<void> {
    const turn = this.bindings.begin();
    // What the opening holds unsaved is there at once, and stays whatever becomes of the rules.
    const isHeld = !this.isRecordShown && this.getPageHistoryItem()?.record === record;
    if (this.record) await turn.wait(this.stopOldBusinessRulesManager());
    this.getView()?.panel?.show();
    this.doSetRecord(record);
    this.isRecordShown ||= isHeld;
    const rules = this.executeAllRules(BusinessRuleEvents.Load);
    const endWatch = watchOpening(record, this.getView()?.getMask());
    try {
      if (!isHeld) await turn.wait(rules);
    } finally {
      endWatch();
    }
    this.isRecordShown = true;
  }

  doSetRecord(record: BaseModel): void {
    const panel = this.getView()?.panel;
    if (this.record && this.record !== record) {
      this.changeListenersOnRecordEvents(this.record, true);
      this.marks.clear(Object.values(panel?.getColumns().primary ?? {}));
      this.unreadableInput.clear();
    }
    this.createBusinessRulesManager();
    this.record = record;
    // What is read on the device is written there, too.
    if (this.getUseCache() && !record.phantom) record.setProxyType(this.getProxyType() ?? null);
    const item = this.getPageHistoryItem();
    if (item) item.record = record;
    this.recordItem = item;
    // The panel may raise it while it takes the record.
    panel?.on("itemsupdated", "onPanelItemsUpdated", this, { single: true });
    this.changeListenersOnRecordEventsOnLoad(record);
    panel?.setRecord(record);
    this.businessRulesManager?.on("columnvaluechanged", "onRecordColumnChange", this);
  }

  /** The record can be seen as a whole. */
  onPanelItemsUpdated(): void {
    const counterKey = this.getPageHistoryItem()?.rawConfig.counterKey;
    if (counterKey) performanceCounter.stop(counterKey);
    this.trackAnalyticsEvent();
  }

  override getLoadProxyName(): string | undefined {
    return this.record ? classNameOf(this.record.getProxy()) : undefined;
  }

  // The end of an opening

  /** What is on its way to be saved is lost no more. Handlers may have to run before it is written. */
  holdsInput(): boolean {
    const { record, saving } = this;
    const isOnItsWay = saving?.record === record && ["sent", "ahead"].includes(saving.state) && !record.isAwaited();
    return record !== null && ((!isOnItsWay && hasInput(record)) || this.unreadableInput.find() !== null);
  }

  /** A page that another one covers goes on: what that one chooses for it is a change like any other. */
  override pageUnloadComplete(isRemoved: boolean): void {
    super.pageUnloadComplete(isRemoved);
    if (!isRemoved) return;
    const { record } = this;
    // A rule that never lets it be shown would hold up the next record of a page that is kept.
    if (record && this.binding && !hasInput(record) && !record.isAwaited()) endHolds(record);
    void this.stopOldBusinessRulesManager().then(() => {
      if (record && record === this.record) this.changeListenersOnRecordEvents(record, true);
    });
  }

  // Kept records

  override async computeUseCache(): Promise<void> {
    const record = { modelName: this.getModelName(), recordId: this.getRecordId(), isDetail: this.isDetail() };
    const turn = new Turns(this).begin();
    const manager = this.getDataCacheManager();
    const ownerId = manager && this.getOwnerId();
    this.isOwnerUnknown = Boolean(ownerId) && (await turn.wait(isUnknownToServer(ownerId)));
    this.setUseCache(await turn.wait(isRecordOnDevice(record, manager)));
  }

  override setUseCache(useCache: boolean): void {
    super.setUseCache(useCache);
    this.record?.setProxyType(this.getProxyType() ?? null);
  }

  shouldPutToCache(): boolean {
    const isWanted = this.getDataCacheManager()?.shouldPutToCache() === true;
    return isWanted && this.getPageHistoryItem()?.rawConfig.shouldPutToCache !== false;
  }

  /** Answers once the record can be changed on the device. What belongs to it may take long to come: nobody waits for that. */
  async putToCacheIfAvailable(
    record: BaseModel,
    manager = this.shouldPutToCache() ? this.getDataCacheManager() : null,
  ): Promise<{ isPutToCache: boolean }> {
    if (!manager) return { isPutToCache: false };
    const put = manager.putRecord(record);
    put.catch((error) => logger.error(error as Exception));
    const stored = manager.whenStored?.(record.getId()) ?? put;
    return Promise.race([put, stored]).then(
      () => ({ isPutToCache: true }),
      () => ({ isPutToCache: false }),
    );
  }

  /**
   * Others may have changed a record since the device has kept it. What the server has is read meanwhile: nobody waits for that,
   * nor hears of a failure.
   */
  async followServer(): Promise<void> {
    const manager = this.getUseCache() ? this.getDataCacheManager() : null;
    const { recordId } = this;
    const item = this.getPageHistoryItem();
    if (!manager || !item) return;
    try {
      if (await manager.synchronizeRecord(recordId)) readOpeningsAnew(this.getModelName(), recordId, item);
    } catch (error) {
      if (!isSilence(error)) logger.warn(error);
    }
  }

  // After a save of another page

  override refreshDirtyData(operationConfig?: OperationConfig | null): unknown {
    if (!operationConfig) this.addModelAssociations();
    return super.refreshDirtyData(operationConfig);
  }

  override refreshDirtyDataByOperationConfig(operationConfig: OperationConfig): unknown {
    super.refreshDirtyDataByOperationConfig(operationConfig);
    const { record } = this;
    const { action, record: saved } = operationConfig;
    if (record && action === "destroy" && !isSame(record, saved)) return this.loadData();
    if (!record || action !== "update") return undefined;
    this.savesHeard++;
    return this.whenFieldLeft(new Turns(this).begin(), () => this.showSaved(operationConfig));
  }

  /** Shows what another page has saved of the record until that is read anew. */
  showUntilRead(saved: BaseModel): void {
    if (this.isRecordShown && this.record && isSame(this.record, saved)) this.showBeneath(saved);
  }

  private showSaved({ record: saved, modifiedColumns, useSourceRecord }: OperationConfig): void {
    const record = this.record as BaseModel;
    const isOwn = isSame(record, saved);
    const hasInput = this.hasUnsavedInput();
    if (isOwn && hasInput) this.showBeneath(saved);
    else if (isOwn && (useSourceRecord || !modifiedColumns)) this.onLoadRecord(saved);
    else {
      const updater = RecordUpdater.create();
      if (isOwn) updater.update(record, saved, modifiedColumns);
      else updater.updateWithAssociations(record, saved);
      if (hasInput) this.getView()?.panel?.setRecord(record);
      else this.onLoadRecord(record);
    }
  }
}

const isSame = (one: BaseModel, other: BaseModel) => one.getPrimaryColumnValue() === other.getPrimaryColumnValue();
