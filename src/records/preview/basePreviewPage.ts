import { NumberField } from "#controls/fields/numberField";
import { messageBox } from "#controls/messages/messageBox";
import type { ColumnSet as ColumnSetComponent } from "#controls/record/columnSet";
import type { DetailItem } from "#controls/record/detailItems";
import type { EmbeddedDetail } from "#controls/record/embeddedDetail";
import { type RecordField, setItemHidden, unwrapped } from "#controls/record/fields";
import { forgetShown, isKeptHidden, keepHidden } from "#controls/record/hiddenColumns";
import type { ViewField } from "#controls/record/viewField";
import {
  type DetailConfig,
  getCurrentViewMode,
  getMainController,
  openEditPage,
  openPreviewPage,
  openStandardDetail,
} from "#core/application/pageOpening";
import type { Exception } from "#core/failures/exception";
import { AuthenticationException } from "#core/failures/exceptions";
import { system } from "#core/platform/system";
import { findText } from "#core/texts/texts";
import { ViewTypes } from "#core/vocabulary/enums";
import {
  type CardViewMode,
  CardViewModes,
  type PageType,
  PageTypes,
  type ViewMode,
  ViewModes,
} from "#core/vocabulary/pages";
import { serverReach } from "#data/application/serverReach";
import { detailsOf, restoreDetailsOf } from "#data/models/associatedRecords";
import type { BaseModel } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { endHolds, findHold, letWrite } from "#data/models/holds";
import { hasInput, isChangedSince } from "#data/models/userInput";
import type { DataOperation } from "#data/proxies/dataOperation";
import type { QueryConfig } from "#data/queries/queryConfig";
import type { BaseStore } from "#data/stores/baseStore";
import {
  getOperationConfigByOperation,
  getRecordColumnConfigByPath,
  type OperationConfig,
} from "#data/utilities/recordUtils";
import { TelephonyManager } from "#device/facades/telephony";
import { fileIntent } from "#device/transfer/fileIntent";
import type { ActionBase, ActionCondition, ActionSettings } from "#pages/actions/action";
import type { ActionConfig } from "#pages/actions/actionManager";
import type { BasePage } from "#pages/base/basePage";
import type { BasePageView } from "#pages/base/basePageView";
import { loadDetailDefaults, withOwner } from "#pages/defaults/detailRecord";
import type { EventListeners } from "#pages/generation/descriptions";
import { pageNavigator } from "#pages/navigation/pageNavigator";
import type { PageSettings } from "#pages/pageSettings";
import { downloadRecordFile } from "#remote/files/recordFile";
import type { Button } from "#screen/button";
import { Component } from "#screen/component";
import { whenNotTyping } from "#screen/focus";
import { domEventName, type Gesture } from "#screen/gestures";
import { controlUtils } from "#screen/helpers/controlUtils";
import { componentRegistry } from "#screen/registry";
import { recordPage } from "#sdk/recordPage";
import type { BaseRule } from "#sdk/rules/baseRule";
import type { FieldChange } from "#sdk/rules/page";
import { RequirementRule } from "#sdk/rules/requirementRule";
import { type BusinessRuleEvent, BusinessRuleEvents, RuleTypes } from "#sdk/rules/vocabulary";
import { mix } from "#toolkit/classes/mixin";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { find, isOrDerives } from "#toolkit/classes/registry";
import type { Evented } from "#toolkit/events";
import { isEmpty } from "#toolkit/objects";
import type { RecordModel } from "#toolkit/records/record";
import { Delay } from "#toolkit/timers";
import { Turns } from "#toolkit/turns";
import { BaseRecordPage } from "../page/baseRecordPage";
import { detailRecordOf } from "../page/fieldChanges";
import type { Saving } from "../page/saving";
import { replaceOutdated } from "../page/savingOperations";
import type { BasePreviewPageView } from "./basePreviewPageView";
import { type Editing, InPlaceEditing } from "./inPlaceEditing";
import { InPlaceEditors } from "./inPlaceEditors";
import { RefusalNotices } from "./refusalNotices";
import { SentValues } from "./sentValues";

const addDetailRecord = "addEmbeddedDetailRecord";

/** Shows a record to be read. Who may change it does so right there, and each valid change is saved at once. */
@published("Quovane.controller.BasePreviewPage", { also: ["Quovane.BasePreviewPageController"] })
export class BasePreviewPage extends options(mix(BaseRecordPage, InPlaceEditors), {
  pageType: PageTypes.Preview as PageType | null,
}) {
  readonly inPlaceEditing = new InPlaceEditing(this);
  private readonly additions = new Turns(this);
  /** A touch that has ended an editing does nothing else. */
  private endingTouch: Gesture | null = null;
  private hasJustLeftField = false;
  /** Ends when the rules have looked at what is to be saved. */
  private checking: Promise<void> | null = null;
  private readonly sentValues = new WeakMap<Saving, SentValues>();
  /** The saves that leave out new details, since one isn't complete. */
  private readonly withoutNew = new WeakSet<Saving>();
  private readonly refusals = new RefusalNotices();
  /** The rules that have found something missing in the latest run, each with the record. */
  private missing: [BaseModel, RequirementRule][] = [];
  /** The record of which the latest save couldn't reach the server, or was refused since nobody was signed in. */
  private unheard: BaseModel | null = null;
  /** A device may be connected all the time, and the server out of reach. */
  private readonly nextTry = new Delay(() => this.sendUnheard());
  /** The saves that the page has tried by itself. */
  private readonly ownTries = new WeakSet<Saving>();

  get inPlaceEditingConfig(): Editing | null {
    return this.inPlaceEditing.current;
  }

  set inPlaceEditingConfig(config: Editing | null) {
    this.inPlaceEditing.current = config;
  }

  override getView(): BasePreviewPageView | undefined {
    return super.getView() as BasePreviewPageView | undefined;
  }

  override getViewMode(): CardViewMode {
    return CardViewModes.Preview;
  }

  override getCustomTitle(): string | undefined {
    return findText(recordPage.getTitle(this.modelClass, "preview") ?? "");
  }

  override initializeView(view: BasePageView): void {
    super.initializeView(view);
    this.own(() => this.nextTry.cancel());
    this.initializeNavigationTitle();
    (view as BasePreviewPageView).panel?.on("preview", "onPreview", this);
    const stopEndingTap = (event: Event) => {
      if (this.endingTouch && (event as Gesture).beginning === this.endingTouch) (event as Gesture).stop();
    };
    view.element.dom.addEventListener(domEventName("tap"), stopEndingTap, true);
    if (system.isPhone) return;
    const mainPage = getMainController()?.getView() as Evented | undefined;
    mainPage?.on("modechange", this.onMainPageViewModeChange, this);
  }

  override getCardViewGeneratorListeners(): EventListeners {
    return {
      ...super.getCardViewGeneratorListeners(),
      draggableActionsButtonTap: this.onDraggableActionsButtonTap,
      draggableActionDragStart: this.onDraggableActionDragStart,
      draggableActionDragEnd: this.onDraggableActionDragEnd,
      fieldFocus: this.onFieldFocus,
      fieldBlur: this.onFieldBlur,
      detailSelected: this.onDetailSelected,
      viewFieldTap: this.onViewFieldTap,
      filePreview: this.onFilePreview,
    };
  }

  // Bar

  override initNavigationButtons(): void {
    super.initNavigationButtons();
    const isWanted = this.getChangeModeOperations().canUpdate;
    this.getView()?.showEditButton(isWanted)?.on("tap", "onEditButtonTap", this);
  }

  /** Beside a list the menu is reached from there. */
  override initMenuButton(viewMode: ViewMode): void {
    const panel = this.getView()?.navigationPanel;
    const isWanted = viewMode !== ViewModes.DualPage || pageNavigator.getAllHistoryItems().length <= 1;
    if (panel && Boolean(panel.menuButton) !== isWanted) panel.setConfig({ menuButton: isWanted });
  }

  onMainPageViewModeChange(viewMode: ViewMode = getCurrentViewMode()): void {
    if (this.isClosed()) return;
    this.initBackButton(viewMode);
    this.initMenuButton(viewMode);
  }

  onEditButtonTap(_button: Button, event: Gesture): void {
    this.openEditPage();
    event.stop();
  }

  onViewSwipeLeft(_event?: Gesture): void {
    if (this.getChangeModeOperations().canUpdate) this.openEditPage();
  }

  openEditPage(): void {
    // What waits here would be missing there, and be written over.
    if (this.restoreEmptied()) void this.saveInput();
    openEditPage(this.modelClass, { recordId: this.recordId });
  }

  /** Who went to add a record for a lookup may come back without one. */
  override pageLoadComplete(isLaunch: boolean): void {
    super.pageLoadComplete(isLaunch);
    this.inPlaceEditing.hear("lookupKept");
  }

  // The record

  override launch(): Promise<void> {
    this.setMasked(true);
    // A page that was kept may have been left with a row swiped aside.
    this.getView()?.currentDraggableCmp?.animateOffset(0);
    this.getView()?.showEditButton(this.getChangeModeOperations().canUpdate)?.disable();
    return super.launch();
  }

  override onLoadRecord(record: BaseModel, callback?: (() => void) | null): Promise<void> {
    // What is typed into this very record stays in it.
    this.completeInPlaceEditingComponent(record !== this.record);
    return super.onLoadRecord(record, () => {
      const view = this.getView();
      view?.setDefaultComponentState(record);
      view?.scrollToElement(this.lastInvalidElement);
      this.setMasked(false);
      if (this.getChangeModeOperations().canUpdate) view?.showEditButton(true)?.enable();
      callback?.call(this);
    });
  }

  /** Where an editor stands for a column, or for a whole new record, that is its field. */
  override getFieldByColumnName(column: string, record?: BaseModel | null): RecordField | undefined {
    const isEdited = this.getInPlaceEditingConfig() !== null || record?.phantom;
    const editor = isEdited ? this.getFieldByColumnNameAndMode(column, record, CardViewModes.Edit) : undefined;
    return editor ?? super.getFieldByColumnName(column, record);
  }

  showColumns(columns: readonly string[], record: BaseModel): void {
    for (const column of columns) {
      const field = this.getFieldByColumnName(column, record);
      keepHidden(record, column, false);
      if (field) setItemHidden(field, false);
    }
  }

  override doSetRecord(record: BaseModel): void {
    for (const one of [record, ...detailsOf(record)]) forgetShown(one);
    super.doSetRecord(record);
  }

  /**
   * A field is there as long as the record has something for it; what the user empties stays. Of numbers the panel knows more
   * than their fields say.
   */
  override doChangeField(field: RecordField, value: unknown, callback?: ((isValid: boolean) => void) | null): void {
    super.doChangeField(field, value, callback);
    if (!field.changingFromRecord || field instanceof NumberField) return;
    const isHidden = isKeptHidden(detailRecordOf(field) ?? this.record, field.name);
    setItemHidden(field, isHidden || isEmpty(value));
  }

  /** The user has to see what is missing. */
  override onBusinessRuleExecuted(record: BaseModel, rule: BaseRule, result: unknown): void {
    super.onBusinessRuleExecuted(record, rule, result);
    if (result !== false || rule.ruleType !== RuleTypes.Requirement) return;
    this.showColumns(rule.triggeredByColumns, record);
    if (rule instanceof RequirementRule && !record.phantom) this.missing.push([record, rule]);
  }

  override executeAllRules(
    event: BusinessRuleEvent,
    success?: ((isValid: boolean) => void) | null,
  ): Promise<{ isValid: boolean }> {
    this.refusals.begin();
    this.missing = [];
    return super.executeAllRules(event, success);
  }

  override recordColumnPropertyChange(record: BaseModel, column: string, change: FieldChange): void {
    super.recordColumnPropertyChange(record, column, change);
    const { value: isValid = true, message } = change.isValid ?? {};
    if (!isValid && message) this.refusals.note(message, this.getFieldByColumnName(column, record));
  }

  override processRulesAfterSave(isValid: boolean, success: () => void, failure?: (() => void) | null): void {
    if (isValid) this.refusals.takeBack();
    else this.refusals.tell();
    super.processRulesAfterSave(isValid, success, failure);
  }

  // Saving

  override onValueChangeBusinessRuleExecuted(isValid: boolean): void {
    if (isValid) this.doSaveData();
  }

  override doSaveData(): void {
    const saving = this.beginSaving();
    const save = saving.later(() => {
      if (!saving.record.isDirtyWithAssociations()) return;
      this.sentValues.set(saving, new SentValues(saving.record));
      super.doSaveData();
    });
    const saveOthers = saving.later(() => {
      this.checking = this.checkWithoutNew(saving, save);
    });
    // A script's own check may answer nothing but the callback.
    void this.executeAllRulesBeforeSave(save, saveOthers);
    const drop = () => {
      if (this.saving === saving && saving.state === "begun") this.saving = null;
    };
    void Promise.resolve(this.checking).then(() => Promise.resolve(this.checking).then(drop));
  }

  /** A number without its type holds up nothing that the user writes elsewhere: that is saved as if it weren't there yet. */
  private async checkWithoutNew(saving: Saving, save: () => void): Promise<void> {
    const { record } = saving;
    const details = detailsOf(record);
    const known = details.filter(({ phantom }) => !phantom);
    if (!record.dirty || record.phantom || known.length === details.length || record !== this.record) return;
    const request = { records: [record, ...known], event: BusinessRuleEvents.Save };
    const isValid = await new Promise<boolean>((success) => {
      const cancelled = () => success(false);
      if (this.businessRulesManager) this.businessRulesManager.executeRules({ ...request, success, cancelled });
      else cancelled();
    });
    if (!isValid || saving.isOver) return;
    this.withoutNew.add(saving);
    save();
  }

  override getQueryConfigForSave(): QueryConfig {
    const queryConfig = super.getQueryConfigForSave();
    const { saving } = this;
    if (!saving || !this.withoutNew.has(saving)) return queryConfig;
    for (const association of saving.record.associations.getRange()) {
      const name = association.getName();
      const hasNew = saving.record.getAssociationStore(name).getNewRecords().length > 0;
      if (hasNew) queryConfig.associationsConfig.removeAtKey(name);
    }
    return queryConfig;
  }

  override onDataSavingRequestSend(operation: DataOperation): void {
    this.showFilledIn();
    super.onDataSavingRequestSend(operation);
  }

  override onDataSavedSuccessfully(pageConfig?: PageSettings): void {
    this.showFilledIn();
    super.onDataSavedSuccessfully(pageConfig);
  }

  /** What the server won't delete is there still, and would hold up all further saves. */
  override onDataSavingFailed(exception?: Exception | null): void {
    const saving = this.getCurrentSaving();
    const { record, changes, item } = saving;
    const isMissed = Boolean(exception) && serverReach.isMissedBy(exception);
    const isRefused = exception && !record.isWritten() && !isMissed;
    // What was deleted since is on its way with a later save.
    const isErased = (row: RecordModel) => changes.get(row as BaseModel) === null;
    if (isRefused && restoreDetailsOf(record, isErased) && record === this.record) {
      whenNotTyping(this.getView()?.element.dom as HTMLElement, () => this.showRecordAgain());
    }
    if (record === this.record) this.unheard = isMissed || exception instanceof AuthenticationException ? record : null;
    // The user has read it already, and finds what they wrote where it was.
    const isTold = isMissed && this.ownTries.has(saving) && item !== undefined && pageNavigator.isStaying(item);
    super.onDataSavingFailed(isTold ? null : exception);
    if (isMissed && !this.isDestroyed) this.nextTry.start(60_000);
  }

  /**
   * What was written here looks as if it were saved: what couldn't reach the server is sent once more as soon as it may, but not
   * while the user is writing.
   */
  sendUnheard(): void {
    const { record } = this;
    const view = this.getView();
    if (!record || record !== this.unheard || !view) return;
    const send = async () => {
      await this.finishChecking();
      const isStopped = this.getInPlaceEditingConfig() || this.unreadableInput.find() || this.saving?.state === "begun";
      const isGone = this.isClosed() || this.getPageHistoryItem()?.isRecordGone;
      if (record !== this.record || record !== this.unheard || isStopped || isGone || !hasInput(record)) return;
      this.unheard = null;
      this.doSaveData();
      if (this.saving) this.ownTries.add(this.saving);
    };
    whenNotTyping(view.element.dom, new Turns(this).begin().only(send));
  }

  /** Shows what the model's handlers have set while the record was saved, but for the field in which the user is typing. */
  private showFilledIn(): void {
    const { saving } = this;
    if (!saving || saving.record !== this.record) return;
    for (const [record, column] of this.sentValues.get(saving)?.takeChanges() ?? []) {
      const field = this.getFieldByColumnName(column, record);
      if (!field?.element.dom.contains(document.activeElement)) this.onRecordColumnChange(record, column);
    }
  }

  override executeAllRulesBeforeSave(success: () => void, failure?: (() => void) | null): Promise<void> {
    this.checking = super.executeAllRulesBeforeSave(success, failure);
    return this.checking;
  }

  /** Waits until the rules have looked at all that was changed so far. */
  private async finishChecking(): Promise<void> {
    const manager = this.businessRulesManager;
    const event = BusinessRuleEvents.Save;
    await new Promise<void>((end) => {
      if (manager) manager.executeRules({ records: [], event, success: () => end(), cancelled: end });
      else end();
    });
    let checked: Promise<void> | null = null;
    while (checked !== this.checking) {
      checked = this.checking;
      await checked;
    }
  }

  /** What was typed last is looked at and saved, even if the page is left or shows another record. */
  override async stopOldBusinessRulesManager(): Promise<void> {
    await this.finishChecking();
    await super.stopOldBusinessRulesManager();
  }

  // Leaving the page

  override holdsInput(): boolean {
    return Boolean(this.getInPlaceEditingConfig()?.replacedComponent || this.isInputHeld()) || super.holdsInput();
  }

  async saveInput(): Promise<boolean> {
    if (this.unreadableInput.find() || this.getPageHistoryItem()?.isRecordGone) return true;
    this.endInPlaceEditing();
    await this.finishChecking();
    await this.finishScripts();
    if (!this.holdsInput()) return false;
    if (this.getInPlaceEditingConfig()) return true;
    this.doSaveData();
    const { saving } = this;
    await this.finishChecking();
    await this.finishScripts();
    return saving?.state === "begun";
  }

  restoreEmptied(): boolean {
    const { record } = this;
    if (!record || this.unreadableInput.find()) return false;
    // What rules have emptied belongs to what the user has changed.
    const typed = [record, ...detailsOf(record)].flatMap((one) =>
      Object.keys(one.modified)
        .filter((column) => isChangedSince(one, column, 0))
        .map((column) => ({ one, column })),
    );
    const emptied = typed.filter(({ one, column }) =>
      this.missing.some(
        ([other, rule]) => other === one && rule.triggeredByColumns.includes(column) && !rule.isMet(one),
      ),
    );
    if (emptied.length === 0 || emptied.length === typed.length) return false;
    for (const { one, column } of emptied) {
      one.rejectColumn(column);
      this.onRecordColumnChange(one, column);
    }
    return true;
  }

  /** Whether the user's input waits for a script before it is written. */
  private isInputHeld(): boolean {
    return this.record !== null && hasInput(this.record) && findHold(this.record) !== undefined;
  }

  private async finishScripts(): Promise<void> {
    if (this.record) await letWrite(this.record);
  }

  /** A script that holds it up may never answer. */
  dropInput(): void {
    if (this.record) endHolds(this.record);
    this.unreadableInput.clear();
    this.completeInPlaceEditingComponent(true);
    this.rejectChanges();
  }

  /**
   * Ends the editing as a touch on the page would, unless the user has gone to add a record for it. What couldn't be saved so
   * far is sent once more when the page closes.
   */
  override pageUnloadComplete(isRemoved: boolean): void {
    if (isRemoved && this.getPageHistoryItem()?.isRecordGone) this.dropInput();
    if (isRemoved) this.refusals.takeBack();
    const { activeElement } = document;
    if (this.getView()?.element.dom.contains(activeElement)) (activeElement as HTMLElement).blur();
    const { ignoreHiding, editing, shouldClose } = this.getInPlaceEditingConfig() ?? {};
    if (isRemoved || !ignoreHiding || editing || shouldClose) this.endInPlaceEditing();
    const ending = this.getInPlaceEditingConfig();
    const isUnderWay = ending || this.saving || this.businessRulesManager?.executionConfig;
    if (isRemoved && !isUnderWay && this.holdsInput()) this.doSaveData();
    if (!isRemoved && !ending && this.restoreEmptied()) void this.saveInput();
    void this.finishChecking().then(() => {
      const hasGone = isRemoved || this.isDestroyed;
      if (ending && hasGone && ending === this.getInPlaceEditingConfig()) this.inPlaceEditing.abandon();
    });
    super.pageUnloadComplete(isRemoved);
  }

  override createPageOperationConfig(operation?: DataOperation | null): OperationConfig | null {
    return getOperationConfigByOperation(operation, this.queryConfig?.columns, PageTypes.Preview);
  }

  /** Other pages show at once what was saved. */
  override async completeDataSaving(operation?: DataOperation | null): Promise<void> {
    const saving = this.getCurrentSaving();
    replaceOutdated(saving);
    const operationConfig = this.createPageOperationConfig(operation);
    await super.completeDataSaving(operation);
    const { item, state } = saving;
    if (state === "failed") return;
    if (pageNavigator.isPresent(item)) pageNavigator.refreshPreviousPages(operationConfig, item);
    // To where the user has gone on, the record may have come as it was before.
    else pageNavigator.refreshAllPages(operationConfig, item);
  }

  override refreshDirtyData(operationConfig?: OperationConfig | null): unknown {
    if (this.isOutdated()) this.inPlaceEditing.abandon();
    return super.refreshDirtyData(operationConfig);
  }

  // Editing in place

  /** The field loses the focus before the page hears of the touch that took it. */
  override onFieldBlur(): void {
    this.hasJustLeftField = this.getInPlaceEditingConfig() !== null;
    queueMicrotask(() => {
      this.hasJustLeftField = false;
    });
    super.onFieldBlur();
  }

  /** The first touch beside an editor only ends the editing. */
  override onViewTouch(event?: Gesture): void {
    super.onViewTouch();
    const editing = this.getInPlaceEditingConfig();
    const target = event?.target as Element | null | undefined;
    const editor = editing?.editComponent;
    const element = editor instanceof Component ? editor.element.dom : editor;
    const isElsewhere = target && !target.closest(".x-clear-icon") && !element?.contains(target);
    if ((!editing && !this.hasJustLeftField) || !isElsewhere) {
      this.getView()?.currentDraggableCmp?.animateOffset(0);
      return;
    }
    const { activeElement } = document;
    if (system.name === "iOS" && activeElement instanceof HTMLElement) activeElement.blur();
    if (!editing?.shouldClose) {
      this.endingTouch = event ?? null;
      event?.stop();
    }
    this.inPlaceEditing.hear("touchedElsewhere");
  }

  override onLookupAddButtonTap(field: RecordField & { store: BaseStore }): void {
    this.inPlaceEditing.hear("lookupAwaited");
    super.onLookupAddButtonTap(field);
  }

  /** A record that was just added is filled in right there. */
  override onEmbeddedDetailItemApplied(record: BaseModel, item: DetailItem, isNew?: boolean): void {
    if (!record.phantom || !isNew) {
      super.onEmbeddedDetailItemApplied(record, item);
      return;
    }
    const container = unwrapped(item.parent as Component) === item ? (item.parent as Component) : item;
    this.relateDetailRecord(record, (container.parent as EmbeddedDetail).name);
    const editor = this.getEmbeddedDetailItemInPlaceEdit(container, item);
    this.startInPlaceEditingComponent({
      editComponent: editor,
      replacedComponent: container,
      shouldExecuteRulesBeforeSave: true,
      completeEditingCallback: this.completeEmbeddedDetailItemInPlaceEditingCallback,
      cancelEditingCallback: this.cancelEmbeddedDetailItemInPlaceEditingCallback,
    });
    super.onEmbeddedDetailItemApplied(record, editor);
  }

  /** Details that are read don't say to whom a new record belongs. */
  private relateDetailRecord(record: BaseModel, detailName: string | null): void {
    const association = this.record?.associations.get(detailName ?? "");
    if (association) record.set(association.foreignKey, this.record);
  }

  // Actions

  override getActionManagerDefaultCondition(): ActionCondition {
    return "isVisibleInPreview";
  }

  override getCustomActions(): ActionConfig[] {
    return [...super.getCustomActions(), this.getAddAction()];
  }

  override isActionExecutable(action: ActionBase, condition?: ActionCondition): boolean {
    if (action.type === addDetailRecord) return this.getChangeModeOperations().canUpdate;
    return super.isActionExecutable(action, condition);
  }

  override executeAction(action: ActionSettings): Promise<void> {
    const viewMode = this.getViewMode();
    return super.executeAction(action, this.record, { pageType: PageTypes.Preview, viewMode });
  }

  override onActionExecutionStart(action: ActionBase): void {
    if (action.name === "add") this.openNewRecord();
    else if (action.type === addDetailRecord) {
      if (this.canEditNext()) {
        this.inPlaceEditing.endForNext();
        this.doActionAddEmbeddedDetailRecord(action);
      }
    } else return;
    action.executionEnd(true);
  }

  /** Beside this page a record may be under way already. */
  private openNewRecord(): void {
    const editPage = find<typeof BasePage>("Quovane.controller.BaseEditPage");
    const last = pageNavigator.getLastPageController();
    if (editPage && last && isOrDerives(last, editPage)) return;
    const detail = this.getDetailConfig();
    if (!detail) {
      openEditPage(this.modelClass, { isStartRecord: false });
      return;
    }
    const turn = this.additions.begin();
    loadDetailDefaults(detail, {
      success: turn.only((values) =>
        openEditPage(this.modelClass, { isStartRecord: false, defaultRecordData: withOwner(values, detail) }),
      ),
      failure: turn.only((exception: Exception) => this.onViewError(exception)),
    });
  }

  // Details

  doActionAddEmbeddedDetailRecord(action: ActionBase): void {
    const { modelName } = (action.record as BaseModel | null) ?? (this.record as BaseModel);
    const id = controlUtils.getColumnSetId(modelName, String(action.settings.detailName), CardViewModes.Preview);
    const detail = componentRegistry.get<EmbeddedDetail>(id);
    detail?.setConfig({ isCollapsed: false } satisfies Partial<ColumnSetComponent>);
    if (detail) this.createEmbeddedDetailItem(detail);
  }

  onDetailSelected(button: Button): void {
    const detailConfig = button.initialConfig.detailConfig as DetailConfig;
    openStandardDetail({ detailConfig, parentRecord: this.record as BaseModel });
  }

  // Fields that act

  /** Leads to the record in a lookup. */
  onPreview(recordId: unknown, field: ViewField): void {
    const { name, value } = field;
    const owner = field.getRecord() ?? this.record;
    const column = owner && name ? getRecordColumnConfigByPath(owner, name) : undefined;
    const modelName = column?.modelName ?? (isRecord(value) ? (value as BaseModel).modelName : undefined);
    if (modelName) openPreviewPage(modelName, { recordId });
  }

  onViewFieldTap(field: ViewField): void {
    if (field.viewType === ViewTypes.Phone) this.onPhoneViewFieldTap(field);
  }

  onPhoneViewFieldTap(field: ViewField): void {
    const telephony = TelephonyManager.create();
    telephony.on("callstarted", "onCallPhoneStarted" as never, this as never);
    telephony.on("callfinished", "onCallPhoneFinished" as never, this as never);
    telephony.call(String(field.value));
  }

  onCallPhoneStarted(): void {}

  onCallPhoneFinished(): void {}

  onFilePreview(field: ViewField): void {
    const record = field.getRecord();
    if (!record) return;
    const turn = new Turns(this).begin();
    downloadRecordFile({
      record,
      dataColumnName: field.name ?? "",
      fileName: String(field.displayValue ?? ""),
      success: turn.only((path, fileRecord) => this.openFileByPath(path, fileRecord)),
      failure: turn.only((exception: Exception) => this.onFileOpenFailure(exception)),
    });
  }

  openFileByPath(path: string | null | undefined, record: BaseModel, packageName?: string, className?: string): void {
    fileIntent.open({
      path: path ?? "",
      ...(packageName && { packageName }),
      ...(className && { className }),
      success: () => this.onFilePreviewStarted(record),
      close: (data) => this.onFilePreviewFinished(record, data),
      failure: (exception: Exception) => this.onFileOpenFailure(exception),
    });
  }

  onFileOpenFailure(exception: Exception): void {
    messageBox.showException(exception);
  }

  onFilePreviewStarted(_record: BaseModel): void {}

  onFilePreviewFinished(_record: BaseModel, _data: unknown): void {}
}
