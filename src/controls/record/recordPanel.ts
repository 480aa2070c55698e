import type { BaseModel } from "#data/models/baseModel";
import type { Component } from "#screen/component";
import { Container } from "#screen/container";
import { FieldSet } from "#screen/fieldSet";
import { EventHandler } from "#screen/helpers/eventHandler";
import { oncePainted } from "#screen/painted";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Turns } from "#toolkit/turns";
import { ImageField } from "../fields/imageField";
import { NumberField } from "../fields/numberField";
import { ChosenRecords, isChosenColumn } from "./chosenRecords";
import { fieldIn, type RecordField, setItemHidden, unwrapped } from "./fields";
import { isLeftOut } from "./hiddenColumns";

export type Fields = Record<string, RecordField>;

/** What the panel needs of an embedded detail. It raises "itemsupdated" when the items show their records. */
interface Detail extends FieldSet {
  readonly isCollapsed: boolean;
  setRecords(record: BaseModel): void;
}

export interface PanelColumns {
  /** The fields of the record's own columns, by name. */
  primary: Fields;
  /** The embedded details, by the names of their associations. */
  association: Record<string, Detail>;
  recordPanelItems: RecordPanelItem[];
}

/**
 * Shows one record in the fields that somebody put into it: `setRecord` finds them by their names. Raises "itemsupdated"
 * when the details show their records, too. On a page's main panel (`isMain` in its configuration) its fields and details
 * also raise "preview" (id, field), "fielderror" (exception), "lookupaddbuttontap" (field), "embeddeddetailaddbuttontap"
 * (detail) and "embeddeddetailitemapplied" (record, item, isNew).
 */
@published("Quovane.controls.RecordPanel", { also: ["Quovane.RecordPanel"], type: "qvrecordpanel" })
export class RecordPanel extends options(Container, { record: null as BaseModel | null }) {
  private readonly showings = new Turns(this);
  private readonly chosenRecords = new ChosenRecords(this);

  override construct(config: { isMain?: boolean }): void {
    super.construct(config);
  }

  override initialize(): void {
    super.initialize();
    this.own(() => this.chosenRecords.follow(null));
    this.addCls("x-record-coming");
    let stay = () => {};
    const come = () => {
      stay = oncePainted(() => this.removeCls("x-record-coming"));
    };
    this.element.on("painted", come, null, { single: true });
    this.own(() => stay());
  }

  setRecord(record: BaseModel | null | undefined): this {
    if (!record) return this;
    const isShown = record === this.record;
    this.keepOption("record", record);
    const turn = this.showings.begin();
    const { primary, association, recordPanelItems } = this.getColumns();
    // What was typed and can't be read isn't in the record: filled anew, the field would forget it.
    const isKept = (field: RecordField) => isShown && field instanceof NumberField && field.holdsNoNumber();
    this.setValues(record, Object.fromEntries(Object.entries(primary).filter(([, field]) => !isKept(field))));
    this.chosenRecords.follow(record);
    const updates = EventHandler.create();
    if (record.associations.getCount() > 0) {
      for (const detail of Object.values(association)) {
        // A detail of which the record has nothing has nothing to report.
        const isAwaited = !detail.isCollapsed && record.associations.get(detail.name ?? "");
        if (isAwaited) updates.addEvent("itemsupdated", detail);
        detail.setRecords(record);
      }
    }
    for (const item of recordPanelItems) item.setConfig({ record });
    updates.handle(turn.only(() => void this.fire("itemsupdated")));
    return this;
  }

  getChosenColumns(): string[] {
    return Object.values(this.getColumns().primary).flatMap(chosenColumnsOf);
  }

  showChosenColumns(paths: readonly string[]): void {
    const fields = Object.entries(this.getColumns().primary);
    const concerned = fields.filter(([, field]) => chosenColumnsOf(field).some((path) => paths.includes(path)));
    if (this.record) this.setValues(this.record, Object.fromEntries(concerned));
  }

  /** What the panel holds at this moment. Fields within details belong to the records of those. */
  getColumns(): PanelColumns {
    const columns: PanelColumns = {
      primary: Object.create(null),
      association: Object.create(null),
      recordPanelItems: [],
    };
    for (const item of this.getItems()) collect(item, columns);
    return columns;
  }

  setValues(record: BaseModel, fields: Fields): this {
    for (const [name, field] of Object.entries(fields)) {
      field.changingFromRecord = true;
      try {
        if (field.displayColumn) field.displayValue = record.get(field.displayColumn) ?? null;
        // An image field finds its column by itself.
        field.setConfig({ value: (field as Component) instanceof ImageField ? record : (record.get(name) ?? null) });
        field.suitRecord?.(record);
      } finally {
        delete field.changingFromRecord;
      }
    }
    return this;
  }
}

/**
 * What a field shows of a record to which its own refers, and the column that says what its value is. An image field reads its
 * picture by itself.
 */
function chosenColumnsOf(field: RecordField): string[] {
  if ((field as Component) instanceof ImageField) return [];
  const { typeColumn } = Object(field.initialConfig.viewType) as { typeColumn?: string };
  return [...[field.name, field.displayColumn].filter(isChosenColumn), ...(typeColumn ? [typeColumn] : [])];
}

function collect(given: Component, columns: PanelColumns): void {
  const item = unwrapped(given);
  const field = fieldIn(given);
  if (field) {
    // One without a name shows nothing of the record.
    if (field.name) columns.primary[field.name] = field;
  } else if (item instanceof FieldSet) {
    if (isDetail(item)) columns.association[item.name ?? ""] = item;
    else for (const inner of item.getItems()) collect(inner, columns);
  } else if (item instanceof RecordPanelItem) columns.recordPanelItems.push(item);
}

function isDetail(item: FieldSet): item is Detail {
  return Boolean((item as { isAssociation?: boolean }).isAssociation && item.name);
}

@published("Quovane.controls.ColumnsPanel", { also: ["Quovane.ColumnsPanel"], type: "qvcolumnspanel" })
export class ColumnsPanel extends RecordPanel {}

/** A record to read. */
@published("Quovane.controls.ViewPanel", { also: ["Quovane.ViewPanel"], type: "qvviewpanel" })
export class ViewPanel extends RecordPanel {
  override initialize(): void {
    super.initialize();
    this.addCls("x-view-panel");
  }

  /** A number field makes 0 of nothing, so the record says whether there is a number. Fields of editors stay in any case. */
  override setValues(record: BaseModel, fields: Fields): this {
    super.setValues(record, fields);
    for (const [name, field] of Object.entries(fields)) {
      const isRead = field.up((one) => one instanceof RecordPanel) instanceof ViewPanel;
      if (field instanceof NumberField && isRead) setItemHidden(field, isLeftOut(record, name));
    }
    return this;
  }
}

/** A record to change. */
@published("Quovane.controls.EditPanel", { also: ["Quovane.EditPanel"], type: "qveditpanel" })
export class EditPanel extends RecordPanel {
  override initialize(): void {
    super.initialize();
    this.addCls("x-edit-panel");
  }

  /** What stands in the fields, by column; `enabled` leaves out the disabled ones. */
  getValues(columns: Fields, enabled?: boolean): Record<string, unknown> {
    const values: Record<string, unknown> = {};
    for (const [name, field] of Object.entries(columns)) {
      if (enabled && field.disabled) continue;
      values[name] = field.isSelect ? field.getRecord?.() : field.value;
      if (field.displayColumn) values[field.displayColumn] = field.displayValue;
    }
    return values;
  }
}

/** Shows something of the whole record; configuration modules derive theirs. */
@published("Quovane.controls.RecordPanelItem", { also: ["Quovane.RecordPanelItem"], type: "qvrecordpanelitem" })
export class RecordPanelItem extends options(Container, { record: null as BaseModel | null }) {}
