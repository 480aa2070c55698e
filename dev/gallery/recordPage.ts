/*
 * Shows one record of the demo company on a generated page and keeps its fields, its values and
 * the business rules in step. A user's change goes from the field into the record and then to the
 * rules. What these alter comes back by two events: one for a field's properties, one for a
 * column's value. Lines of embedded details take the same path with records of their own. `show`
 * is to be called once, after the constructor has made the panel.
 */
import { NavigationPanel } from "../../src/controls/bars/navigationPanel";
import { NumberField } from "../../src/controls/fields/numberField";
import type { ColumnSet } from "../../src/controls/record/columnSet";
import type { EmbeddedDetail } from "../../src/controls/record/embeddedDetail";
import { fieldIn, type RecordField } from "../../src/controls/record/fields";
import { EditPanel, type Fields, type RecordPanel, ViewPanel } from "../../src/controls/record/recordPanel";
import { ViewField } from "../../src/controls/record/viewField";
import { findText } from "../../src/core/texts/texts";
import type { CardViewMode } from "../../src/core/vocabulary/enums";
import type { Filter } from "../../src/data/filters/filter";
import type { BaseModel, BaseModelClass } from "../../src/data/models/baseModel";
import { CardViewGenerator } from "../../src/pages/generation/cardViewGenerator";
import { Button } from "../../src/screen/button";
import { Container } from "../../src/screen/container";
import { controlUtils } from "../../src/screen/helpers/controlUtils";
import { componentRegistry } from "../../src/screen/registry";
import { behaviour } from "../../src/sdk/behaviour";
import { recordPage } from "../../src/sdk/recordPage";
import type { FieldChange, RulesPage } from "../../src/sdk/rules/page";
import { BusinessRulesManager } from "../../src/sdk/rules/rulesManager";
import { type BusinessRuleEvent, BusinessRuleEvents } from "../../src/sdk/rules/vocabulary";
import { applicationConfig } from "../../src/structure/applicationConfig";
import { isEmpty } from "../../src/toolkit/objects";
import { companyRecord } from "./company";
import type { Group } from "./gallery";
import { showPage } from "./page";

/**
 * Part of every field's id: the generator gets it, and `findField` builds the same ids from it. If
 * the two differed, no change made by a rule would reach its field.
 */
const viewId = "record";
/**
 * Names the filter methods for a cast. Nothing checks at run time that the field has them.
 */
type Narrowed = RecordField & { addFilter(filter: Filter): void; removeFilter(name: string): void };

/** Shows a record in the least that a record page is: a generated panel, the rules, and what these change of the fields. */
export class PlainRecordPage implements RulesPage {
  readonly panel: RecordPanel;
  private readonly rules = BusinessRulesManager.create();
  /**
   * Records already followed, by object and not by id, so that none is listened to twice.
   */
  private readonly known = new Set<BaseModel>();

  constructor(
    readonly record: BaseModel,
    private readonly mode: CardViewMode,
  ) {
    const { modelName } = record;
    // The handlers are passed as plain methods, so `scope` is what gives them their `this`.
    const generator = CardViewGenerator.create({
      modelName,
      mode,
      viewId,
      columnSetsConfigs: recordPage.getColumnSets(modelName),
      changeModeOperations: { canUpdate: true },
      eventListeners: {
        scope: this,
        fieldChange: this.onFieldChange,
        embeddedDetailAdd: this.onDetailAdd,
        embeddedDetailItemApplied: this.onDetailItemApplied,
      },
    });
    const config = { isMain: true, scrollable: true, items: generator.generate() };
    this.panel = generator.isEdit() ? EditPanel.create(config) : ViewPanel.create(config);
    // Must be in place before the first rules run, which happens in `show`.
    this.rules.on("columnvaluechanged", this.onRecordColumnChange, this);
  }

  show(): Element {
    const title = findText(String(applicationConfig.getModelConfig(this.record.modelName).updateTitle)) ?? "";
    const bar = NavigationPanel.create({ docked: "top", title, backButton: true });
    // Runs the rules for saving, but leaves the record unsaved.
    bar.addButton(Button.create({ text: "Check", handler: () => this.run(this.record, BusinessRuleEvents.Save) }));
    const page = Container.create({ id: viewId, cls: "gallery-page", layout: "fit", items: [this.panel, bar] });
    page.on("destroy", () => this.rules.destroy());
    // The first rules run before the panel gets the record. `showFilled` has to come after it, as
    // it looks at the fields' values.
    this.follow(this.record);
    this.panel.setRecord(this.record);
    this.showFilled(this.panel.getColumns().primary);
    return showPage(page);
  }

  /** Listens to a record, and runs its rules for the first time. */
  private follow(record: BaseModel): void {
    if (this.known.has(record)) return;
    this.known.add(record);
    this.rules.add(record.self as BaseModelClass, behaviour.getBusinessRules(record.modelName));
    record.on("columnpropertychanged", this.recordColumnPropertyChange, this);
    // Comes last, so that the rules are known and the listener hears what this first run changes.
    this.run(record, BusinessRuleEvents.Load);
  }

  private run(record: BaseModel, event: BusinessRuleEvent, columnName: string | null = null): void {
    this.rules.executeRules({ records: [record], event, columnName });
  }

  /**
   * The page's own record has no id in its fields' ids. A detail line adds its record's id, which
   * keeps the same column apart in several lines. Columns without a field give undefined, and both
   * callers then do nothing.
   */
  private findField(record: BaseModel, column: string): RecordField | undefined {
    const id = record === this.record ? null : String(record.getId());
    return componentRegistry.get(controlUtils.getFieldId(viewId, column, this.mode, id)) as RecordField | undefined;
  }

  /** Fields to be changed in place are there only with a value, and sets with a field. The panel sees to numbers. */
  private showFilled(fields: Fields): void {
    if (this.panel instanceof EditPanel) return;
    for (const field of Object.values(fields)) {
      // True when value and visibility disagree: an empty field that is shown, or a filled one
      // that is hidden. In both cases the two lines below turn the visibility round.
      if (!(field instanceof ViewField || field instanceof NumberField) && isEmpty(field.value) === !field.hidden) {
        (field.parent as ColumnSet).setItemHidden?.(field, !field.hidden);
        field.setConfig({ hidden: !field.hidden });
      }
    }
    for (const item of this.panel.getItems()) if (item.initialConfig.detailConfig) item.show();
    // Follows the loop over the fields, because it asks which of them are still hidden. It shows
    // sets and never hides one.
    for (const set of this.panel.getItems() as ColumnSet[]) {
      if (set.getItems?.().some((item) => fieldIn(item) && !item.hidden)) set.show();
    }
  }

  onFieldChange(field: RecordField, value: unknown): void {
    // Asks the field for its panel, since a detail line's field belongs to another panel and
    // record than the page's. Changes that come from the record itself are dropped, or they would
    // be written back and run the rules again.
    const panel = controlUtils.getPanelFromField(field) as RecordPanel | null;
    // A picture shows itself; it belongs to a record of its own.
    if (field.changingFromRecord || !panel?.record || !field.name || field.name.includes(".")) return;
    // A select field stores the chosen record, not the bare value. The rules run afterwards, so
    // they find the new value in the record.
    panel.record.set(field.name, field.isSelect ? field.getRecord?.() : value);
    this.run(panel.record, BusinessRuleEvents.ValueChanged, field.name);
  }

  onDetailAdd(detail: EmbeddedDetail): void {
    if (detail.store) detail.addRecord(detail.store.createRecord({}) as BaseModel);
  }

  /** A line with one value shows it by itself. */
  onDetailItemApplied(record: BaseModel, item: Partial<RecordPanel>): void {
    // A line can be applied more than once; `follow` ignores a record it knows, while the fields
    // are checked each time.
    this.follow(record);
    if (item.getColumns) this.showFilled(item.getColumns().primary);
  }

  recordColumnPropertyChange(record: BaseModel, column: string, change: FieldChange): void {
    const field = this.findField(record, column);
    if (!field) return;
    // These four need methods of their own; what remains are plain settings for `setConfig`.
    const { addFilter, removeFilter, isValid, ...options } = change;
    // Removal goes first. The other way round, a new filter with the same name as the old one
    // could be taken away again.
    if (removeFilter) (field as Narrowed).removeFilter(removeFilter);
    if (addFilter) (field as Narrowed).addFilter(addFilter);
    // `isValid` is an object, so a verdict of false passes this test too and is shown with its
    // message.
    if (isValid) field.setIsValid(isValid.value, isValid.message);
    field.setConfig(options);
  }

  onRecordColumnChange(record: BaseModel, column: string): void {
    const field = this.findField(record, column);
    // Hands the panel just the one field, so the others aren't filled again.
    if (field) this.panel.setValues(record, { [column]: field });
  }
}

/** A group that shows a record of the demo company, to be changed or read. */
export function recordGroup(title: string, modelName: Parameters<typeof companyRecord>[0], mode: CardViewMode): Group {
  // The record is looked up and the page built when the group is opened, not when the module
  // loads.
  return { title, page: () => new PlainRecordPage(companyRecord(modelName), mode).show() };
}
