import { busyMask } from "#controls/masks/busyMask";
import { messageBox } from "#controls/messages/messageBox";
import { openEditPage } from "#core/application/pageOpening";
import type { Exception } from "#core/failures/exception";
import { performanceCounter } from "#core/usage/performanceCounter";
import { ProxyType } from "#core/vocabulary/enums";
import { AnalyticsManagerEventNames } from "#core/vocabulary/runtime";
import type { BaseModel } from "#data/models/baseModel";
import type { DataOperation } from "#data/proxies/dataOperation";
import { QueryConfig } from "#data/queries/queryConfig";
import { isDeviceAsked, type ModelCacheManager, modelCacheService } from "#data/services/modelCache";
import { RecordUpdater } from "#data/utilities/recordUpdater";
import type { OperationConfig } from "#data/utilities/recordUtils";
import type { PageHistoryItem } from "#pages/navigation/pageHistoryItem";
import { pageNavigator } from "#pages/navigation/pageNavigator";
import type { PageSettings } from "#pages/pageSettings";
import { BusinessRuleEvents } from "#sdk/rules/vocabulary";
import { applicationConfig } from "#structure/applicationConfig";
import { isSilence, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import type { BaseRecordPage } from "./baseRecordPage";

/** Leaving the page cancels no save. A lost connection is told here, where the user can try again, and nowhere else. */
export const savedForSure = { isCancelable: false, suppressRequestEvents: true } as const;

/** A save of a page's record. By the time of its answer the page may be closed, or show another record. */
export interface Saving {
  readonly record: BaseModel;
  readonly item: PageHistoryItem | undefined;
  readonly pageConfig: PageSettings | undefined;
  /** The columns that it writes. */
  readonly columns: readonly string[];
  hasFailed?: boolean;
  isCompleted?: boolean;
  isAnswered?: boolean;
  /** The server is told at once, though the device keeps some of its records. */
  isSent?: boolean;
  /** Keeps the record on the device in place of the page's own manager. */
  keeper?: ModelCacheManager | null;
}

/**
 * Another page may hold unsaved values of the same record, such as those that the server has refused. What was saved since
 * takes their place, or they would be written over it some day.
 */
export function replaceOutdated({ record, columns }: Saving): void {
  for (const { record: other } of pageNavigator.getAllHistoryItems()) {
    const isSame = other?.modelName === record.modelName && other.getId() === record.getId();
    if (!other || !isSame || other === record) continue;
    const outdated = columns.filter((column) => other.isModified(column));
    for (const column of outdated) other.set(column, other.modified[column]);
    RecordUpdater.create().update(other, record, outdated);
  }
}

/** The pages that already show a new record, which the server then refused. */
const pagesOfMissing = (record: BaseModel): PageHistoryItem[] =>
  record.phantom ? pageNavigator.getAllHistoryItems().filter(({ recordId }) => recordId === record.getId()) : [];

/** What was typed on a page that was left meanwhile comes back, so that the user can correct it. */
function openAgain({ record, pageConfig }: Saving): void {
  const items = pageNavigator.getAllHistoryItems();
  const isShown = items.some((item) => item.record === record);
  if (isShown || items.length === 0 || !record.isDirtyWithAssociations()) return;
  if (!applicationConfig.getModelConfig(record.modelName).Edit) return;
  const { defaultRecordData, onDataSaved, openPreviewPageOnSave } = pageConfig ?? {};
  openEditPage(record.modelName, {
    unsavedRecord: record,
    recordId: record.phantom ? null : record.getId(),
    // In place of the page that shows the new record already.
    isStartRecord: pagesOfMissing(record).includes(items.at(-1) as PageHistoryItem),
    defaultRecordData,
    onDataSaved,
    openPreviewPageOnSave,
  });
}

/** New records that were sent to the server. Where no answer came, it may have them. */
const sent = new WeakSet<BaseModel>();

/** Of records that it doesn't keep the device may have copies, since others belong to them. Without a connection these are seen. */
function updateCopy({ record, columns }: Saving): void {
  const copy = record.clone();
  for (const column of columns) copy.markModified(column);
  copy.setProxyType(ProxyType.Offline);
  const settings = { isLogged: false, updateSysColumns: false, suspendModelEvents: true };
  const queryConfig = QueryConfig.create({ modelName: record.modelName, columns: [...columns], ...settings });
  copy.save({ queryConfig, isCancelable: false, shouldInsertLookups: true });
}

/** Saving the record of a page. */
export class RecordSaving extends Base {
  /** The rules decide whether the record can be saved. One that fails is told, and the record isn't saved. */
  async executeAllRulesBeforeSave(
    this: BaseRecordPage,
    success: () => void,
    failure?: (() => void) | null,
  ): Promise<void> {
    let isValid = false;
    try {
      ({ isValid } = await this.executeAllRules(BusinessRuleEvents.Save));
    } catch (error) {
      if (!isSilence(error)) throw error;
    }
    this.processRulesAfterSave(isValid, success, failure);
  }

  processRulesAfterSave(
    this: BaseRecordPage,
    isValid: boolean,
    success: () => void,
    failure?: (() => void) | null,
  ): void {
    if (isValid) {
      run(success, this, []);
      return;
    }
    this.getView()?.scrollToElement(this.lastInvalidElement);
    run(failure, this, []);
    busyMask.hide();
  }

  /** Inserting a record adds to the columns of its query, so each save has one of its own. */
  getQueryConfigForSave(this: BaseRecordPage): QueryConfig {
    const queryConfig = (this.queryConfig as QueryConfig).clone();
    queryConfig.addColumns(Object.keys(this.record?.modified ?? {}));
    return queryConfig;
  }

  createSaving(this: BaseRecordPage): Saving {
    const item = this.recordItem;
    const record = this.record as BaseModel;
    return { record, item, pageConfig: item?.rawConfig, columns: Object.keys(record.modified) };
  }

  /** For callers that don't say which save they mean. Scripts that write the record in their own way have begun none. */
  getCurrentSaving(this: BaseRecordPage): Saving {
    return this.saving && !this.saving.isAnswered ? this.saving : this.createSaving();
  }

  /**
   * Where opened records are kept on the device, a new one is made there, too, and sent from there. Without a connection that
   * of a detail as well, which its own model's manager keeps then.
   */
  keepIfNew(this: BaseRecordPage, saving: Saving): void {
    const { modelName, phantom } = saving.record;
    if (!phantom) return;
    saving.keeper = this.isDetail() && isDeviceAsked() ? modelCacheService().getManager(modelName) : null;
    if (saving.keeper || this.shouldPutToCache()) this.setUseCache(true);
  }

  /** What was sent arrives, even if the page is left. */
  doSaveData(this: BaseRecordPage): void {
    const saving = this.createSaving();
    const { record } = saving;
    this.saving = saving;
    performanceCounter.start(this.getSaveDataCounterKey());
    this.keepIfNew(saving);
    const isMaybeSent = sent.has(record);
    saving.isSent = modelCacheService().isEnabled() && !this.getUseCache();
    if (saving.isSent && record.phantom) sent.add(record);
    record.save({
      ...savedForSure,
      isMaybeSent,
      queryConfig: this.getQueryConfigForSave(),
      afterRequest: (operation) => this.onDataSavingRequestSend(operation, saving),
      success: () => this.onDataSavedSuccessfully(saving.pageConfig, saving),
      failure: (exception) => this.onDataSavingFailed(exception, saving),
      cancelled: () => this.onDataSavingFailed(null, saving),
    });
  }

  /** With optimistic editing a save is done as soon as it is sent. */
  onDataSavingRequestSend(this: BaseRecordPage, operation: DataOperation, saving = this.getCurrentSaving()): void {
    if (this.useOptimisticEditing() && !saving.hasFailed) this.completeDataSaving(operation, saving);
  }

  onDataSavedSuccessfully(this: BaseRecordPage, pageConfig?: PageSettings, saving = this.getCurrentSaving()): void {
    saving.record.commitWithAssociations();
    if (saving.isSent) updateCopy(saving);
    if (!this.useOptimisticEditing()) this.completeDataSaving(null, saving);
    else if (saving.keeper) void this.putToCacheIfAvailable(saving.record, saving.keeper);
    saving.isAnswered = true;
    this.trackAnalyticsEvent({ eventName: AnalyticsManagerEventNames.Save, ...(pageConfig && { pageConfig }) });
    performanceCounter.remove(this.getSaveDataCounterKey());
  }

  async completeDataSaving(
    this: BaseRecordPage,
    _operation?: DataOperation | null,
    saving = this.getCurrentSaving(),
  ): Promise<void> {
    saving.isCompleted = true;
    await this.putToCacheIfAvailable(saving.record, saving.keeper ?? undefined);
    busyMask.hide();
  }

  /** The page stays as it is, for another try. Without an exception somebody else has told why. */
  onDataSavingFailed(this: BaseRecordPage, exception?: Exception | null, saving = this.getCurrentSaving()): void {
    performanceCounter.remove(this.getSaveDataCounterKey());
    saving.hasFailed = saving.isAnswered = true;
    // Only what follows a write has failed then: the next save mustn't write the same again.
    if (saving.record.isWritten()) saving.record.commitWithAssociations();
    if (!saving.isCompleted) busyMask.hide({ force: true });
    if (exception) messageBox.showException(exception, () => openAgain(saving));
    // What other pages show may have been saved, or may not.
    if (pageNavigator.isPresent(saving.item)) pageNavigator.markPreviousPagesAsDirty();
    else pageNavigator.refreshAllPages(null, pagesOfMissing(saving.record));
  }

  /** What other pages are told of a save; each kind of page says it. */
  createPageOperationConfig(this: BaseRecordPage, _operation?: DataOperation | null): OperationConfig | null {
    return null;
  }
}
