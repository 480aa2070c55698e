import { busyMask } from "#controls/masks/busyMask";
import { messageBox } from "#controls/messages/messageBox";
import { openEditPage } from "#core/application/pageOpening";
import type { Exception } from "#core/failures/exception";
import { AuthenticationException, ItemNotFoundException } from "#core/failures/exceptions";
import { application } from "#core/startup/application";
import { text } from "#core/texts/texts";
import { performanceCounter } from "#core/usage/performanceCounter";
import { AnalyticsManagerEventNames } from "#core/vocabulary/runtime";
import { detailsOf } from "#data/models/associatedRecords";
import type { BaseModel } from "#data/models/baseModel";
import { type InputMoment, inputMomentOf, isChangedSince } from "#data/models/userInput";
import type { DataOperation } from "#data/proxies/dataOperation";
import { findSubstitute, isDeviceAlone, isRecordOnDevice } from "#data/proxies/deviceOrServer";
import type { QueryConfig } from "#data/queries/queryConfig";
import type { ModelCacheManager } from "#data/services/modelCache";
import { RecordUpdater } from "#data/utilities/recordUpdater";
import type { OperationConfig } from "#data/utilities/recordUtils";
import type { PageHistoryItem } from "#pages/navigation/pageHistoryItem";
import { pageNavigator } from "#pages/navigation/pageNavigator";
import type { PageSettings } from "#pages/pageSettings";
import { isPressedUntouched } from "#screen/gestures";
import { BusinessRuleEvents } from "#sdk/rules/vocabulary";
import { applicationConfig } from "#structure/applicationConfig";
import { modelCache } from "#sync/caches/modelCache";
import { isSilence, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import type { RecordModel } from "#toolkit/records/record";
import type { BaseRecordPage } from "./baseRecordPage";
import { isGone, isMissed, isOwnerMissed, leaveOut } from "./goneRecords";
import { Saving } from "./saving";

/**
 * Another page may hold unsaved values of the same records, such as those that the server has refused. What was saved since
 * takes their place, or they would be written over it some day.
 */
export function replaceOutdated(saving: Saving): void {
  const changes = [...saving.changes].filter(([, columns]) => columns?.length !== 0);
  for (const item of pageNavigator.getAllHistoryItems()) {
    const { record } = item;
    if (!record || record === saving.record) continue;
    for (const other of [record, ...detailsOf(record)]) {
      const [saved, columns = null] = changes.find(([one]) => isSame(one, other)) ?? [];
      if (saved) replaceOlder(other, saved, columns, saving.inputMoment);
    }
    // Where the user is by now, something may have been deleted since.
    if (pageNavigator.isPresent(item)) continue;
    for (const association of record.associations.getRange()) {
      const store = record.getAssociationStore(association.getName());
      const isSaved = (row: RecordModel) => changes.some(([one]) => isSame(one, row as BaseModel));
      store.clearRemovedRecords(store.getRemovedRecords().filter(isSaved));
    }
  }
}

const isSame = (one: BaseModel, other: BaseModel) => one.modelName === other.modelName && one.getId() === other.getId();

/** What is saved may have been typed long before, such as what was refused and is sent once more. */
function replaceOlder(other: BaseModel, saved: BaseModel, columns: readonly string[] | null, since: InputMoment): void {
  const momentOf = (column: string) => Math.min(since, inputMomentOf(saved, column) ?? since);
  const isOlder = (column: string) => other.isModified(column) && !isChangedSince(other, column, momentOf(column));
  const outdated = (columns ?? Object.keys(other.modified)).filter(isOlder);
  for (const column of outdated) other.rejectColumn(column);
  if (columns && outdated.length > 0) RecordUpdater.create().update(other, saved, outdated);
}

/** The pages that already show a new record, which the server then refused. */
const pagesOfMissing = (record: BaseModel): PageHistoryItem[] =>
  record.phantom ? pageNavigator.getAllHistoryItems().filter(({ recordId }) => recordId === record.getId()) : [];

/** What was typed on a page that was left meanwhile comes back, so that the user can correct it. */
function openAgain({ record, pageConfig }: Saving): void {
  const items = pageNavigator.getAllHistoryItems();
  const isShown = items.some((item) => item.record === record);
  if (isShown || !record.isDirtyWithAssociations()) return;
  if (!applicationConfig.getModelConfig(record.modelName).Edit) return;
  const { defaultRecordData, onDataSaved, openPreviewPageOnSave } = pageConfig ?? {};
  const last = items.at(-1);
  // In place of the page that shows the new record already.
  const isStartRecord = last !== undefined && pagesOfMissing(record).includes(last);
  openEditPage(record.modelName, {
    unsavedRecord: record,
    recordId: record.phantom ? null : record.getId(),
    isStartRecord,
    defaultRecordData,
    onDataSaved,
    // Whoever is at another record by now goes back to that.
    openPreviewPageOnSave: last?.record && !isStartRecord ? false : openPreviewPageOnSave,
  });
}

function tellFailed(saving: Saving, exception: Exception, goOn?: () => void): void {
  messageBox.showException(exception, null, null, () => {
    // A page whose failure took the message's place is left first.
    queueMicrotask(() => {
      openAgain(saving);
      goOn?.();
    });
  });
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
    if (isValid && !this.getUseCache() && isDeviceAlone()) await this.findCopy();
    this.processRulesAfterSave(isValid, success, failure);
  }

  /** What was opened at a server that can't be asked any more is changed on the device, where that has it. */
  private async findCopy(this: BaseRecordPage): Promise<void> {
    const { record } = this;
    const manager = this.getDataCacheManager();
    if (!record || record.phantom || !manager) return;
    const question = { modelName: record.modelName, recordId: record.getId(), isDetail: this.isDetail() };
    const isThere = await isRecordOnDevice(question, manager).catch(() => false);
    if (isThere && record === this.record) this.setUseCache(true);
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
    run(failure, this, []);
    busyMask.hide();
    this.showRefusal();
  }

  /** Leads to what has to be put right. Keys and screen readers go on from there, and read why. */
  private showRefusal(this: BaseRecordPage): void {
    const view = this.getView();
    const refused = view?.element.dom.querySelectorAll<HTMLElement>("[aria-invalid]") ?? [];
    const first = isPressedUntouched() && [...refused].find((input) => input.checkVisibility());
    if (first) first.focus();
    else view?.scrollToElement(this.lastInvalidElement);
  }

  /** Inserting a record adds to the columns of its query, so each save has one of its own. */
  getQueryConfigForSave(this: BaseRecordPage): QueryConfig {
    const queryConfig = (this.queryConfig as QueryConfig).clone();
    queryConfig.addColumns(Object.keys(this.record?.modified ?? {}));
    return queryConfig;
  }

  beginSaving(this: BaseRecordPage, previous?: Saving | null): Saving {
    const saving = new Saving(this, this.record as BaseModel, this.recordItem, previous);
    this.saving = saving;
    return saving;
  }

  /** Scripts that write the record in their own way may have begun none. */
  getCurrentSaving(this: BaseRecordPage): Saving {
    return this.saving ?? new Saving(this, this.record as BaseModel, this.recordItem);
  }

  /**
   * Where opened records are kept on the device, a new one is made there, too, and sent from there. Without a connection, or
   * after a record that is still to be sent, that of a detail as well, which its own model's manager keeps then.
   */
  keepIfNew(this: BaseRecordPage, { modelName, phantom }: BaseModel): ModelCacheManager | null {
    if (!phantom) return null;
    const keeper = this.isDetail() ? findSubstitute(modelName, this.isOwnerUnknown) : null;
    if (keeper || this.shouldPutToCache()) this.setUseCache(true);
    return keeper;
  }

  /** What was sent arrives, even if the page is left. */
  doSaveData(this: BaseRecordPage): void {
    const saving = this.saving?.state === "begun" ? this.saving : this.beginSaving();
    performanceCounter.start(this.getSaveDataCounterKey());
    const keeper = this.keepIfNew(saving.record);
    saving.send({ keeper, isServerTold: modelCache.isEnabled() && !this.getUseCache() });
  }

  /** With optimistic editing a save is done as soon as it is sent. */
  onDataSavingRequestSend(this: BaseRecordPage, operation: DataOperation): void {
    if (this.useOptimisticEditing() && this.getCurrentSaving().state !== "failed") this.completeDataSaving(operation);
  }

  onDataSavedSuccessfully(this: BaseRecordPage, pageConfig?: PageSettings): void {
    const saving = this.getCurrentSaving();
    const { record, place } = saving;
    saving.succeed();
    this.savesHeard++;
    if (!this.useOptimisticEditing()) this.completeDataSaving(null);
    else if (place.keeper) void this.putToCacheIfAvailable(record, place.keeper);
    this.trackAnalyticsEvent({ eventName: AnalyticsManagerEventNames.Save, ...(pageConfig && { pageConfig }) });
    performanceCounter.remove(this.getSaveDataCounterKey());
  }

  async completeDataSaving(this: BaseRecordPage, _operation?: DataOperation | null): Promise<void> {
    const saving = this.getCurrentSaving();
    saving.goOn();
    await this.putToCacheIfAvailable(saving.record, saving.place.keeper ?? undefined);
    busyMask.hide();
  }

  /** The page stays as it is, for another try. Without an exception somebody else has told why. */
  onDataSavingFailed(this: BaseRecordPage, exception?: Exception | null): void {
    const saving = this.getCurrentSaving();
    performanceCounter.remove(this.getSaveDataCounterKey());
    if (saving.fail()) busyMask.hide({ force: true });
    if (exception instanceof AuthenticationException) {
      openAgain(saving);
      application.handleAuthenticationFailure({ showMessage: true });
    } else if (exception && !saving.record.phantom && (isMissed(exception) || isOwnerMissed(exception)))
      void this.tellMissed(saving, exception);
    else if (exception) tellFailed(saving, exception);
    else if (saving.isOrphaned) openAgain(saving);
    // What other pages show may have been saved, or may not.
    if (pageNavigator.isPresent(saving.item)) pageNavigator.markPreviousPagesAsDirty();
    else pageNavigator.refreshAllPages(null, pagesOfMissing(saving.record));
  }

  /** What others have deleted meanwhile lets go of the page, or the page of that. */
  private async tellMissed(this: BaseRecordPage, saving: Saving, exception: Exception): Promise<void> {
    const { record, item } = saving;
    if (await isGone(record)) {
      const letGo = () => leaveOut(record.modelName, record.getId());
      letGo();
      const told = ItemNotFoundException.create({ message: text("Sys.Exception.RecordNotFoundException") });
      if (pageNavigator.isPresent(item)) this.onRecordGone(told);
      // The page that brings back what was typed needn't look for the record.
      else tellFailed(saving, told, letGo);
      return;
    }
    tellFailed(saving, exception, () => {
      if (!isMissed(exception) || record !== this.record || !pageNavigator.isPresent(item)) return;
      this.isLossTold = true;
      void this.loadData();
    });
  }

  /** What other pages are told of a save; each kind of page says it. */
  createPageOperationConfig(this: BaseRecordPage, _operation?: DataOperation | null): OperationConfig | null {
    return null;
  }
}
