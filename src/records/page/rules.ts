/*
 * Connects a page's record and its details with a rules manager, and carries what the rules find
 * back to the fields. The manager is made first; each run then takes in rules that have come since
 * and starts on one record or on the record with its details. During a run the manager asks the
 * page whether a rule applies and reports its result, while changes to column properties arrive as
 * record events and end in the field's marks. The page shares the manager, the last invalid
 * element and a flag that tells a rule's value from the user's.
 */
import { messageBox } from "#controls/messages/messageBox";
import { fieldIn, setItemHidden } from "#controls/record/fields";
import { keepHidden } from "#controls/record/hiddenColumns";
import type { Exception } from "#core/failures/exception";
import { detailsOf } from "#data/models/associatedRecords";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { TextField } from "#screen/fields/textField";
import { whenNotTyping } from "#screen/focus";
import { behaviour } from "#sdk/behaviour";
import { ActivationRule } from "#sdk/rules/activationRule";
import type { BaseRule } from "#sdk/rules/baseRule";
import type { FieldChange } from "#sdk/rules/page";
import { BusinessRulesManager, type RulesRequest } from "#sdk/rules/rulesManager";
import { type BusinessRuleEvent, BusinessRuleEvents } from "#sdk/rules/vocabulary";
import type { BusinessRule } from "#structure/pageSettings";
import { promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import type { Associations } from "#toolkit/records/associations";
import type { BaseRecordPage } from "./baseRecordPage";
import { changeShownField } from "./fieldChanges";

/** The rules that were configured when a manager took those of its page, or has heard of since. */
const known = new WeakMap<BusinessRulesManager, Set<BusinessRule>>();

/** The business rules of the record that a page shows, and what they change of its fields. */
export class RecordRules extends Base {
  createBusinessRulesManager(this: BaseRecordPage): BusinessRulesManager {
    const manager = BusinessRulesManager.create();
    this.businessRulesManager = manager;
    manager.on("beforeruleexecute", "onBeforeBusinessRuleExecute", this);
    manager.on("ruleexecuted", "onBusinessRuleExecuted", this);
    manager.on("failure", "onBusinessRuleExecutionFailed", this);
    // Notes what `behaviour` lists, not what `getBusinessRules` answers: a rule that a page's own
    // version leaves out counts as heard and isn't added later as a late one.
    known.set(manager, new Set(this.getShownModels().flatMap((model) => behaviour.getBusinessRules(model))));
    this.addBusinessRules(manager);
    return manager;
  }

  private getShownModels(this: BaseRecordPage): BaseModelClass[] {
    const details = this.getAssociations().getRange();
    return [this.modelClass, ...details.map((detail) => detail.getAssociatedModel() as BaseModelClass)];
  }

  /**
   * Rules may come while a record is shown: a required column's with the field that is made for it, others with the modules of
   * another page. They hold from the next run on.
   */
  private addLateRules(this: BaseRecordPage): void {
    const manager = this.businessRulesManager;
    const heard = manager && known.get(manager);
    // Without a manager, or with one that wasn't made by `createBusinessRulesManager`, there is
    // nothing to compare with.
    if (!heard) return;
    for (const model of this.getShownModels()) {
      const late = behaviour.getBusinessRules(model).filter((rule) => !heard.has(rule));
      if (late.length === 0) continue;
      // Noted at once, so that a model which occurs twice among the shown ones gets its late rules
      // only once.
      for (const rule of late) heard.add(rule);
      // The late rules join those the manager has, and all are put in order of position: 10 and 30
      // with a late 20 become 10, 20, 30. At equal positions the earlier ones stay in front, since
      // the sort is stable.
      const rules = [...(manager.rules[model.getName()] ?? []), ...(late as unknown[] as BaseRule[])];
      manager.add(
        model,
        rules.sort((a, b) => a.position - b.position),
      );
    }
  }

  addBusinessRules(this: BaseRecordPage, manager: BusinessRulesManager): void {
    manager.add(this.modelClass, this.getBusinessRules());
    this.addAssociatedBusinessRules(this.getAssociations(), manager);
  }

  getBusinessRules(this: BaseRecordPage): BusinessRule[] {
    return behaviour.getBusinessRules(this.modelClass);
  }

  addAssociatedBusinessRules(this: BaseRecordPage, associations: Associations, manager: BusinessRulesManager): void {
    associations.each((association) => {
      const model = association.getAssociatedModel() as BaseModelClass;
      manager.add(model, behaviour.getBusinessRules(model));
    });
  }

  getAssociations(this: BaseRecordPage): Associations {
    return this.modelClass.getAssociations();
  }

  async stopOldBusinessRulesManager(this: BaseRecordPage): Promise<void> {
    const manager = this.businessRulesManager;
    // Resolves once the manager calls back, or at once where the page has none yet.
    if (manager) await new Promise<void>((callback) => manager.stopExecutingRules({ callback }));
  }

  /** Runs the rules of the record and, but for its loading, of its details. Ends silently when one fails. */
  async executeAllRules(
    this: BaseRecordPage,
    event: BusinessRuleEvent,
    success?: ((isValid: boolean) => void) | null,
  ): Promise<{ isValid: boolean }> {
    // Cleared before the run, so that an element found afterwards belongs to this run and not to
    // an earlier one.
    this.lastInvalidElement = null;
    const record = this.record as BaseModel;
    const records = event === BusinessRuleEvents.Load ? [record] : [record, ...detailsOf(record)];
    this.addLateRules();
    const isValid = await promised<boolean>((answers) =>
      this.businessRulesManager?.executeRules({ records, event, ...answers }),
    );
    // The callback hears the outcome before whoever awaits the promise does.
    run(success, this, [isValid]);
    return { isValid };
  }

  executeRulesForRecord(
    this: BaseRecordPage,
    { record, ...request }: Omit<RulesRequest, "records" | "scope"> & { record: BaseModel },
  ): void {
    this.addLateRules();
    this.businessRulesManager?.executeRules({ ...request, records: [record], scope: this });
  }

  /** A rule runs if the page shows a column that it is about. */
  onBeforeBusinessRuleExecute(this: BaseRecordPage, record: BaseModel, rule: BaseRule): boolean {
    // An activation rule is judged by the columns that it acts on, others by those that trigger
    // them.
    const columns = rule instanceof ActivationRule ? rule.dependentColumnNames : rule.triggeredByColumns;
    // All items of a detail have the same fields.
    const shown = this.findAwaitingDetail(record)?.findShownRecord() ?? record;
    // A rule without columns runs in any case. The lookup takes a record of the detail that is
    // already shown, because `getFieldByColumnName` would make an item for one that still awaits
    // it, merely to answer this question.
    return columns.length === 0 || columns.some((column) => this.getFieldByColumnName(column, shown));
  }

  onBusinessRuleExecuted(this: BaseRecordPage, record: BaseModel, rule: BaseRule, result: unknown): void {
    const [column] = rule.triggeredByColumns;
    // Only a result of exactly false blames a field; undefined doesn't. The first triggering
    // column stands for the whole rule.
    if (result !== false || !column || !rule.blamesField) return;
    const field = this.getFieldByColumnName(column, record);
    if (!field) return;
    this.getColumnSetByColumnName(column, record)?.setConfig({ isCollapsed: false });
    const fields = rule.triggeredByColumns.map((one) => this.getFieldByColumnName(one, record));
    // Of a rule on two columns, one hidden and one visible, nothing is uncovered. Only if both are
    // hidden or have no field does the first one appear, and only during a save.
    const isSaving = this.businessRulesManager?.executionConfig?.event === BusinessRuleEvents.Save;
    // What another rule has hidden can't be put right.
    if (isSaving && fields.every((one) => !one || one.isHidden())) setItemHidden(field, false);
    // Each further refusal overwrites this, so the element of the last one remains after the run.
    this.lastInvalidElement = field.element;
  }

  /** Only a page that can't show its record is left. */
  onBusinessRuleExecutionFailed(this: BaseRecordPage, _record: BaseModel, _rule: BaseRule, exception: Exception): void {
    if (this.isRecordShown) messageBox.showException(exception);
    else this.defaultExceptionHandler(exception);
  }

  changeListenersOnRecordEventsOnLoad(this: BaseRecordPage, record: BaseModel): void {
    for (const one of [record, ...detailsOf(record)]) this.changeListenersOnRecordEvents(one);
  }

  changeListenersOnRecordEvents(
    this: BaseRecordPage,
    record: BaseModel | null | undefined,
    unsubscribe?: boolean,
  ): void {
    if (unsubscribe) record?.un("columnpropertychanged", "recordColumnPropertyChange", this);
    else record?.on("columnpropertychanged", "recordColumnPropertyChange", this);
  }

  recordColumnPropertyChange(this: BaseRecordPage, record: BaseModel, column: string, change: FieldChange): void {
    // Comes before the early returns, so that the state is kept even where no field exists yet.
    if (typeof change.hidden === "boolean") keepHidden(record, column, change.hidden);
    // A field that is still to be made will have nothing wrong.
    const isFine = change.isValid?.value && Object.keys(change).length === 1;
    // Looking for the field would make the item of an awaiting detail just to say that all is
    // well. A change with nothing but a valid verdict ends here; one that also has `hidden` has
    // two keys and goes on.
    if (isFine && this.findAwaitingDetail(record)) return;
    const component = this.getFieldByColumnName(column, record);
    const field = component && fieldIn(component);
    if (!field) return;
    const { executionConfig, currentRule } = this.businessRulesManager ?? {};
    // The execution's config stands for the run and the current rule for the judge. Refusals add
    // up while the config is the same object, and a different one makes the marks start anew.
    changeShownField(field, change, (isValid) => this.marks.mark(field, isValid, executionConfig, currentRule));
  }

  onRecordColumnChange(
    this: BaseRecordPage,
    record: BaseModel,
    column: string,
    _oldValue?: unknown,
    _newValue?: unknown,
  ): void {
    const component = this.getFieldByColumnName(column, record);
    const field = component && fieldIn(component);
    if (!field) return;
    const show = () => {
      // The call may have waited until the user stopped typing, and the field may be gone by then.
      if (field.isDestroyed) return;
      // Setting the field can lead to `doChangeField`, which would take the value for the user's
      // input and run the rules of the column again. The flag prevents both.
      this.columnValueChangedFromBusinessRule = true;
      try {
        this.getView()?.panel?.setValues(record, { [column]: field });
      } finally {
        // `doChangeField` resets the flag only if the field reports a change, so it is also reset
        // here, even after an error. Otherwise the user's next change would be passed over.
        this.columnValueChangedFromBusinessRule = false;
      }
    };
    // What the user types there just now counts more.
    if (field instanceof TextField && field.isBeingTyped()) whenNotTyping(field.element.dom, show);
    else show();
  }
}
