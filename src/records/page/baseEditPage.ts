import type { LookupEdit } from "#controls/fields/lookupEdit";
import { busyMask } from "#controls/masks/busyMask";
import type { DetailItem } from "#controls/record/detailItems";
import { fieldIn, type RecordField } from "#controls/record/fields";
import { openPreviewPage } from "#core/application/pageOpening";
import type { Exception } from "#core/failures/exception";
import { findText, text } from "#core/texts/texts";
import { type CardViewMode, CardViewModes, type PageType, PageTypes } from "#core/vocabulary/pages";
import type { BaseModel } from "#data/models/baseModel";
import { endHolds, findHold } from "#data/models/holds";
import { modelUtils } from "#data/models/modelUtils";
import type { DataOperation } from "#data/proxies/dataOperation";
import type { QueryConfig } from "#data/queries/queryConfig";
import { getOperationConfigByOperation, type OperationConfig } from "#data/utilities/recordUtils";
import { router } from "#device/router/router";
import type { ActionCondition } from "#pages/actions/action";
import type { BasePageView } from "#pages/base/basePageView";
import type { EventListeners } from "#pages/generation/descriptions";
import { isTypedOn } from "#pages/navigation/leaving";
import { pageNavigator } from "#pages/navigation/pageNavigator";
import type { Button } from "#screen/button";
import type { Gesture } from "#screen/gestures";
import { behaviour } from "#sdk/behaviour";
import { recordPage } from "#sdk/recordPage";
import type { BaseRule } from "#sdk/rules/baseRule";
import { columnAt } from "#sdk/rules/columns";
import { RequirementRule } from "#sdk/rules/requirementRule";
import { applicationConfig } from "#structure/applicationConfig";
import { answer } from "#toolkit/answer";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { Turns } from "#toolkit/turns";
import type { BaseEditPageView } from "./baseEditPageView";
import { BaseRecordPage } from "./baseRecordPage";
import { findOpenings } from "./goneRecords";
import { findUnsavedPicture } from "./recordPictures";
import { type Saving, savedForSure } from "./saving";
import { replaceOutdated } from "./savingOperations";
import { watchSave } from "./silentScripts";

/** Changes a record, or begins a new one, until the user saves it or goes back. */
@published("Quovane.controller.BaseEditPage", { also: ["Quovane.BaseEditPageController"] })
export class BaseEditPage extends options(BaseRecordPage, {
  isInsertOperation: false,
  pageType: PageTypes.Edit as PageType | null,
}) {
  /** Opens its picker when the page is shown again. */
  currentLookup: LookupEdit | null = null;
  /** Ends looking whether a script holds up the save. */
  private endWatch = () => {};
  /** The input that has the focus. */
  currentEditComponent: HTMLElement | null = null;

  override getView(): BaseEditPageView | undefined {
    return super.getView() as BaseEditPageView | undefined;
  }

  override getViewMode(): CardViewMode {
    return CardViewModes.Edit;
  }

  override getActionManagerDefaultCondition(): ActionCondition {
    return "isVisibleInEdit";
  }

  override initializeView(view: BasePageView): void {
    super.initializeView(view);
    const { saveButton, cancelButton } = view as BaseEditPageView;
    saveButton?.on("tap", "onSaveButtonTap", this);
    cancelButton?.on("tap", "onCancelButtonTap", this);
  }

  override initBackButton(): void {}

  override launch(): Promise<void> {
    this.setMasked(true);
    this.getView()?.saveButton?.disable();
    this.lastInvalidElement = null;
    return super.launch();
  }

  override pageLoadComplete(isLaunch: boolean): void {
    super.pageLoadComplete(isLaunch);
    this.currentLookup?.showPicker();
    this.currentLookup = null;
  }

  /** A rule that never answers would hold up the next record of a page that is kept. */
  override pageUnloadComplete(isRemoved: boolean): void {
    const { record, saving } = this;
    if (isRemoved && record && !(saving && !saving.isOver)) endHolds(record);
    // No answer ends that of a save without changes, nor of one that a script has done in its own way.
    if (isRemoved && !(record && findHold(record))) this.endWatch();
    super.pageUnloadComplete(isRemoved);
  }

  // What is read

  override initializeQueryConfig(): void {
    super.initializeQueryConfig();
    this.addBusinessRuleColumnsToQueryConfig(this.queryConfig as QueryConfig);
  }

  /** Rules look at columns that the page doesn't show, of the records in lookups, too. */
  addBusinessRuleColumnsToQueryConfig(queryConfig: QueryConfig): void {
    for (const query of [...queryConfig.associationsConfig.getRange(), queryConfig]) {
      const { businessRulesModelColumns } = applicationConfig.getModelConfig(query.modelName ?? "");
      query.addColumns(businessRulesModelColumns);
      this.updateLookupFieldColumnsConfig(businessRulesModelColumns);
    }
  }

  updateLookupFieldColumnsConfig(columns: readonly string[]): void {
    for (const path of columns) {
      const [lookup = "", column] = modelUtils.getLookupPathColumns(path);
      const field = column ? (this.getFieldByColumnName(lookup) as LookupEdit | undefined) : undefined;
      field?.setConfig({ columnsConfig: [...new Set([...(field.columnsConfig ?? []), column as string])] });
    }
  }

  // The record

  override loadData(): Promise<void> {
    this.isInsertOperation = !this.namesRecord();
    this.initializeNavigationTitle();
    return super.loadData();
  }

  override loadRecord(): void {
    if (this.isInsertOperation) this.loadRecordWithDefaultValues();
    else super.loadRecord();
  }

  /** A new record may have been made by whoever opened the page. */
  loadRecordWithDefaultValues(): void {
    const item = this.getPageHistoryItem();
    if (item?.newRecord) {
      this.showFirst(item.newRecord);
      return;
    }
    const turn = new Turns(this).begin();
    this.modelClass.createWithDefaultValues(
      turn.only((record: BaseModel) => this.showFirst(record)),
      turn.only((exception: Exception) => this.defaultExceptionHandler(exception)),
      this,
      { isCancelable: true, cancellationId: this.getCancellationId() },
    );
  }

  override onLoadRecord(record: BaseModel, callback?: (() => void) | null): Promise<void> {
    if (this.isInsertOperation) this.applyDefaultRecordData(record);
    return super.onLoadRecord(record, () => {
      if (!this.isInsertOperation) this.getView()?.scrollToElement(this.lastInvalidElement);
      this.setMasked(false);
      this.enableSaveButton();
      callback?.call(this);
    });
  }

  /** The values that the opener wants. A record that comes again has them, or what the user made of them. */
  private applyDefaultRecordData(record: BaseModel): void {
    const item = this.getPageHistoryItem();
    for (const [column, value] of Object.entries(item?.defaultRecordData ?? {})) {
      if (item?.record !== record) record.set(column, value);
      this.queryConfig?.addColumn(column);
    }
  }

  override doSetRecord(record: BaseModel): void {
    super.doSetRecord(record);
    this.markRequiredFields(record);
  }

  override onEmbeddedDetailItemApplied(record: BaseModel, item: DetailItem): void {
    super.onEmbeddedDetailItemApplied(record, item);
    this.markRequiredFields(record);
  }

  override onBusinessRuleExecuted(record: BaseModel, rule: BaseRule, result: unknown): void {
    super.onBusinessRuleExecuted(record, rule, result);
    if (rule instanceof RequirementRule) this.markRequiredFields(record);
  }

  /** Where one of several columns has to be filled, none is marked any more once one is. */
  private markRequiredFields(record: BaseModel): void {
    if (this.findAwaitingDetail(record)) return;
    const rules = behaviour.getBusinessRules(record.modelName).filter((rule) => rule instanceof RequirementRule);
    for (const column of new Set(rules.flatMap((rule) => rule.triggeredByColumns))) {
      const component = this.getFieldByColumnName(column, record);
      const asking = rules.filter(({ triggeredByColumns }) => triggeredByColumns.includes(column));
      const marksRequired =
        Boolean(columnAt(record, column)?.isRequired) ||
        asking.some((rule) => rule.triggeredByColumns.length === 1 || !rule.isMet(record));
      if (component) fieldIn(component)?.setConfig({ marksRequired });
    }
  }

  override getDefaultTitle(): string | null | undefined {
    return this.isInsertOperation ? text("Sys.NewRecordMessage") : super.getDefaultTitle();
  }

  override getCustomTitle(): string | undefined {
    return findText(recordPage.getTitle(this.modelClass, this.isInsertOperation ? "create" : "update") ?? "");
  }

  // Buttons and focus

  enableSaveButton(): void {
    this.getView()?.saveButton?.enable();
  }

  onCancelButtonTap(_button: Button, event: Gesture): void {
    router.back();
    event.stop();
  }

  override getCardViewGeneratorListeners(): EventListeners {
    return {
      ...super.getCardViewGeneratorListeners(),
      fieldFocus: this.onFieldFocus,
      fieldBlur: this.onFieldBlur,
    };
  }

  onFieldFocus(_field: RecordField, event: FocusEvent): void {
    this.currentEditComponent = event.target as HTMLElement;
  }

  onFieldBlur(): void {
    this.currentEditComponent = null;
  }

  // Saving

  /** What was typed last is taken over as its field is left. */
  onSaveButtonTap(_button: Button, event: Gesture): void {
    this.currentEditComponent?.blur();
    this.getView()?.saveButton?.disable();
    busyMask.show();
    this.checkAndSave();
    event.stop();
  }

  private checkAndSave(previous?: Saving): void {
    const unreadable = this.unreadableInput.find();
    if (unreadable) {
      this.unreadableInput.show(unreadable);
      this.lastInvalidElement = unreadable.element;
      this.processRulesAfterSave(false, () => {});
      return;
    }
    const saving = this.beginSaving(previous);
    this.endWatch = watchSave(this, saving);
    this.executeAllRulesBeforeSave(
      saving.later(() => {
        if (saving.isOver) return;
        if (saving.record.isDirtyWithAssociations()) {
          this.attempt(saving, () => this.onBeforeDataSave(() => this.attempt(saving, () => this.doSaveData())));
          return;
        }
        router.back();
        busyMask.hide();
      }),
    );
  }

  /** Scripts save in their own way. One that throws before anything is sent has failed. */
  private attempt(saving: Saving, save: () => unknown): void {
    const failure = saving.later((exception: Exception) => {
      if (saving.state === "begun") this.onDataSavingFailed(exception);
      else environment.reportUncaught(exception);
    });
    answer({ failure }, async () => {
      // The user may have ended what a script held up.
      if (!saving.isOver) await save();
      return [];
    });
  }

  /** The record refers to its picture, so that is saved first, and in the same place: without a connection on the device. */
  onBeforeDataSave(callback: () => void): void {
    const saving = this.getCurrentSaving();
    const { record } = saving;
    const unsaved = findUnsavedPicture(record);
    if (!unsaved) {
      callback.call(this);
      return;
    }
    const { picture, queryConfig } = unsaved;
    this.keepIfNew(record);
    picture.setProxyType(record.getProxyType());
    picture.save({
      ...savedForSure,
      queryConfig,
      success: saving.later(() => {
        picture.commitWithAssociations();
        callback.call(this);
      }),
      failure: saving.later((exception: Exception) => {
        if (picture.isWritten()) picture.commitWithAssociations();
        this.onDataSavingFailed(exception);
      }),
      cancelled: saving.later(() => this.onDataSavingFailed(null)),
    });
  }

  override processRulesAfterSave(isValid: boolean, success: () => void, failure?: (() => void) | null): void {
    if (!isValid) {
      this.endWatch();
      this.saving = null;
      this.enableSaveButton();
    }
    super.processRulesAfterSave(isValid, success, failure);
  }

  override onDataSavingFailed(exception?: Exception | null): void {
    super.onDataSavingFailed(exception);
    this.enableSaveButton();
  }

  override createPageOperationConfig(operation?: DataOperation | null): OperationConfig | null {
    return getOperationConfigByOperation(operation, this.queryConfig?.columns, PageTypes.Edit);
  }

  /**
   * What was typed since the record was sent is sent next; then the page is left. Only once: handlers may change the record
   * after each save.
   */
  private saveWhatFollowed(saving: Saving): boolean {
    const { record, item, previous } = saving;
    const isShown = record === this.record && pageNavigator.isPresent(item);
    if (!isShown || this.useOptimisticEditing() || previous) return false;
    this.currentEditComponent?.blur();
    if (!record.isDirtyWithAssociations() && !this.unreadableInput.find()) return false;
    pageNavigator.markPreviousPagesAsDirty();
    this.checkAndSave(saving);
    return true;
  }

  override async completeDataSaving(operation?: DataOperation | null): Promise<void> {
    const saving = this.getCurrentSaving();
    replaceOutdated(saving);
    if (this.saveWhatFollowed(saving)) return;
    const operationConfig = this.createPageOperationConfig(operation);
    await super.completeDataSaving(operation);
    if (saving.state === "failed") return;
    const { item } = saving;
    if (!pageNavigator.isPresent(item)) pageNavigator.refreshAllPages(operationConfig);
    else if (this.useOptimisticEditing()) pageNavigator.refreshPreviousPages(operationConfig, item);
    else {
      this.showSavedBehind(saving);
      pageNavigator.markPreviousPagesAsDirty(operationConfig);
      pageNavigator.refreshListBeside(item);
    }
    saving.later(() => this.doAfterSaving(operationConfig))();
  }

  /** The user comes back to what they have saved, however long the server takes to answer the reading. */
  private showSavedBehind({ record, item }: Saving): void {
    for (const opening of findOpenings(record.modelName, record.getId())) {
      const page = opening === item ? null : pageNavigator.getControllerOf(opening);
      if (page instanceof BaseRecordPage) page.showUntilRead(record.clone());
    }
  }

  /** Leaves the page, unless the user has done so. */
  doAfterSaving(operationConfig?: OperationConfig | null): void {
    const { record, item, pageConfig } = this.getCurrentSaving();
    if (pageNavigator.isPresent(item)) {
      // A new record is shown in place of all pages but the first. Who has begun something on one of them goes back to that.
      const others = pageNavigator.getChildrenHistoryItems().filter((other) => other !== item);
      if (this.shouldOpenPreviewPageOnSave() && !isTypedOn(others)) {
        const recordId = record.getPrimaryColumnValue();
        openPreviewPage(this.modelClass, { recordId, isStartRecord: true, direction: "right", operationConfig });
      } else router.back();
    }
    pageConfig?.onDataSaved?.call(this, record);
  }

  /** A new record is shown as it was saved. */
  shouldOpenPreviewPageOnSave(): boolean {
    const pageConfig = this.getPageConfig();
    const hasPreview = Boolean(applicationConfig.getModelConfig(this.modelClass).Preview);
    return (
      this.isInsertOperation && hasPreview && pageConfig !== undefined && pageConfig.openPreviewPageOnSave !== false
    );
  }
}
