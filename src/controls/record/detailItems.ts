/*
 * These are the items in which a detail shows its records: a panel to read, a single line of
 * caption and value, and a panel to edit. The line makes its field with the first record and fills
 * it in `showChosenColumns`; `ChosenRecords` then follows the record and calls that method again
 * when columns behind a lookup change or have been read. The panel to edit only announces a
 * deletion and destroys itself, and what becomes of the record is up to the listeners.
 */
import { findText, text } from "#core/texts/texts";
import { getModelTypedValue } from "#core/values/displayValues";
import { ColumnTypes } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { getRecordColumnConfigByPath } from "#data/utilities/recordUtils";
import { Button } from "#screen/button";
import type { Component } from "#screen/component";
import { Container } from "#screen/container";
import type { Gesture } from "#screen/gestures";
import { type Made, make } from "#screen/make";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isEmpty, isPlainObject } from "#toolkit/objects";
import { ChosenRecords, isChosenColumn } from "./chosenRecords";
import { DraggableActions } from "./draggableActions";
import type { RecordField } from "./fields";
import { EditPanel, ViewPanel } from "./recordPanel";
import { ViewField } from "./viewField";

/** What shows one record of a detail. */
export interface DetailItem extends Component {
  /**
   * The classes of items extend different bases, so this mark is what they have in common.
   */
  readonly isEmbeddedDetailItem: true;
  record: BaseModel | null;
  readonly $options: Component["$options"] & { readonly record?: BaseModel | null };
}

/** A detail's record to read. */
@published("Quovane.controls.ViewEmbeddedDetailItem", {
  also: ["Quovane.ViewEmbeddedDetailItem"],
  type: "qvviewdetailitem",
})
export class ViewEmbeddedDetailItem extends ViewPanel {
  readonly isEmbeddedDetailItem = true;

  override initialize(): void {
    super.initialize();
    this.addCls("x-edetail-item x-view-edetail-item");
  }
}

// biome-ignore lint/suspicious/noExplicitAny: whatever a column holds
type ShownAs = (record: BaseModel) => any;

/** A detail's record in one line: a value under a caption, both taken from the record. */
@published("Quovane.controls.ViewEmbeddedDetailLinkItem", {
  also: ["Quovane.ViewEmbeddedDetailLinkItem"],
  type: "qvviewdetaillinkitem",
})
export class ViewEmbeddedDetailLinkItem extends options(Container, {
  /** A column, several whose values follow one another, or what makes the value of the record. */
  valueColumn: null as string | readonly string[] | ShownAs | null,
  /** What makes the caption of the record, the column that holds it, or the key of its text. */
  label: null as ShownAs | { readonly column: string } | string | null,
  viewFieldConfig: null as Made<ViewField> | null,
  record: null as BaseModel | null,
}) {
  readonly isEmbeddedDetailItem = true;
  /**
   * Made with the first record and filled anew for later ones.
   */
  private viewField: ViewField | null = null;
  /**
   * Calls back `getChosenColumns` and `showChosenColumns`, which therefore have to stay public.
   */
  private readonly chosenRecords = new ChosenRecords(this);

  override initialize(): void {
    super.initialize();
    this.addCls("x-edetail-item x-view-edetail-item");
    // Following nothing parts the item from its record, which would otherwise go on reporting
    // changes to a destroyed item.
    this.own(() => this.chosenRecords.follow(null));
  }

  setRecord(record: BaseModel | null): this {
    // Null changes nothing: the former record stays in view and is still followed.
    if (!record) return this;
    this.keepOption("record", record);
    this.viewField ??= this.add(make<ViewField>({ ...this.viewFieldConfig, record }, ViewField));
    // Needs both the kept record and the field. What is known shows at once; following comes after
    // it and may start a reading that fills in the rest later.
    this.showChosenColumns();
    this.chosenRecords.follow(record);
    return this;
  }

  getChosenColumns(): string[] {
    const caption = isPlainObject(this.label) ? this.label.column : null;
    // Only paths with a dot remain: the values "Contact.Phone" and "City" with the caption
    // "Contact.Name" give "Contact.Phone" and "Contact.Name". Functions drop out as well, so the
    // columns that they read aren't followed.
    return [this.valueColumn, caption].flat().filter(isChosenColumn);
  }

  /**
   * Shows the whole line anew, whichever paths have changed, as value and caption may depend on
   * several columns.
   */
  showChosenColumns(): void {
    const { record } = this;
    if (!record) return;
    const value = this.getValueOf(record);
    // Only a field for lookups can take a record as its value; another one gets the text that
    // stands for it, such as the name of a contact.
    const shown = isRecord(value) && !this.takesRecord() ? value.getPrimaryDisplayColumnValue() : value;
    const label = this.getLabelOf(record);
    this.viewField?.setConfig({ record, value: shown ?? null, label });
    // The caption also names the action there, so the name has to follow each change of it.
    if (this.parent instanceof DraggableActions) this.parent.nameAction(label);
  }

  /** The field is made for the value's own column, which another one may stand in for. */
  private takesRecord(): boolean {
    // The configuration may make a field of another class, which tells by `isSelect` instead of
    // its type whether it takes records.
    const field: RecordField | null = this.viewField;
    return field instanceof ViewField ? field.type === ColumnTypes.lookup : Boolean(field?.isSelect);
  }

  private getValueOf(record: BaseModel): unknown {
    const { valueColumn } = this;
    if (typeof valueColumn === "function") return valueColumn(record);
    // A single column is handed over as it is, not as text, so that a lookup can still arrive as a
    // record.
    if (!Array.isArray(valueColumn)) return record.get(valueColumn as string | null);
    const values = valueColumn.map((column) => textOf(record, column));
    // Empty values leave no stray commas: "Leeds", null and "UK" become "Leeds, UK".
    return values.filter((value) => !isEmpty(value)).join(", ");
  }

  private getLabelOf(record: BaseModel): string | null {
    const { label } = this;
    if (typeof label === "function") return label(record);
    // An empty column gives an empty caption, whereas a key for which no text is found gives null.
    if (isPlainObject(label)) return String(textOf(record, label.column as string) ?? "");
    return findText(String(label)) ?? null;
  }
}

/** A column as the user reads it. */
export function textOf(record: BaseModel, column: string): unknown {
  const value = record.get(column);
  if (isRecord(value)) return value.getPrimaryDisplayColumnValue();
  const type = getRecordColumnConfigByPath(record, column)?.columnType;
  // Empty values come back unformatted, so callers can still tell that they are empty. A column
  // without a known type is returned raw.
  return isEmpty(value) || type === undefined ? value : getModelTypedValue(type, value);
}

/** A detail's record to change or delete. Raises "beforedelete" and "deleted" (record). */
@published("Quovane.controls.EditEmbeddedDetailItem", {
  also: ["Quovane.EditEmbeddedDetailItem"],
  type: "qvembeddeddetailitem",
})
export class EditEmbeddedDetailItem extends options(EditPanel, {
  cls: ["x-edetail-item", "x-edit-edetail-item"] as readonly string[],
  /** One of its fields names the item: it stands as one line with the others. */
  isRelated: false,
}) {
  readonly isEmbeddedDetailItem = true;

  override initialize(): void {
    super.initialize();
    // Read from the configuration, where `useAsLabel` stands; it may hold one item or a list, and
    // `flat` makes a list of both.
    const items = [this.initialConfig.items ?? []].flat() as { useAsLabel?: boolean }[];
    // Has to come before the button, whose text depends on it. A later change of `isRelated` only
    // switches the style class.
    if (items.some((item) => item?.useAsLabel)) this.setConfig({ isRelated: true });
    const caption = text("Sys.EmbeddedDetail.DeleteButton.Caption");
    const button = Button.create({
      cls: "x-edetail-delete-button",
      iconCls: "x-icon-delete",
      text: this.isRelated ? null : caption,
      accessibleName: caption,
    });
    button.on("tap", "onDeleteButtonTap", this);
    // Appended to the element and not added as an item, so `onItemAdd` doesn't see it and its
    // focus doesn't mark the panel. The panel therefore has to destroy it itself, as arranged
    // below.
    this.element.append(button.element);
    this.own(() => button.destroy());
  }

  updateIsRelated(isRelated: boolean): void {
    this.element.toggleCls("x-edit-edetail-item-related", isRelated);
  }

  override onItemAdd(item: Component, index: number): void {
    super.onItemAdd(item, index);
    // The mark belongs to the whole item, whichever of its fields has the focus.
    item.on("focus", () => this.addCls("x-edit-edetail-item-focused"));
    item.on("blur", () => this.removeCls("x-edit-edetail-item-focused"));
  }

  onDeleteButtonTap(_button: Button, event: Gesture): void {
    event.stop();
    // What listeners return isn't looked at, so an answer doesn't hold the deletion back. Both
    // events come before `destroy`, while the item and its record can still be used.
    this.fire("beforedelete", this.record);
    this.fire("deleted", this.record);
    this.destroy();
  }
}
