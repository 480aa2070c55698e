import type { BaseModel } from "#data/models/baseModel";
import type { Component } from "#screen/component";
import { Decorator } from "#screen/decorator";
import type { Field } from "#screen/fields/field";
import { controlUtils } from "#screen/helpers/controlUtils";

/** A field as record pages use it. */
export interface RecordField extends Field {
  /** True while the record is written into it: what it reports then is no edit. */
  changingFromRecord?: true;
  /** Its value is a record, which it keeps as such. */
  isSelect?: boolean;
  getRecord?(): unknown;
  /** A column that is shown in the value's place. */
  readonly displayColumn?: string | null;
  displayValue?: unknown;
  /** What the field takes depends on other columns of the record. */
  suitRecord?(record: BaseModel): void;
}

/** What a decorator wraps; any other component stands for itself. */
export function unwrapped(item: Component): Component | null {
  return item instanceof Decorator && !isMarkedField(item) ? item.component : item;
}

function isMarkedField(item: Component | null): item is RecordField {
  return (item as { isField?: unknown } | null)?.isField === true;
}

/** The field that a component is or wraps. */
export function fieldIn(item: Component): RecordField | null {
  const inner = unwrapped(item);
  return isMarkedField(inner) ? inner : null;
}

/** A column set is told before one of its items comes or goes. */
export function tellColumnSet(item: Component, isHidden: boolean): void {
  const set = item.parent as { setItemHidden?(item: Component, isHidden: boolean): void } | null;
  set?.setItemHidden?.(item, isHidden);
}

/** Hides or shows an item of a column set, which goes with its last one and comes with its first. */
export function setItemHidden(item: Component, hidden: boolean): void {
  if (item.hidden === hidden) return;
  tellColumnSet(item, hidden);
  item.setConfig({ hidden });
}

/** The panel of the page that shows the field, also where the field is a detail's line. */
export function mainPanelOf(field: Component): Component | null {
  const { parent } = field;
  const isLine = (parent as { isEmbeddedDetailItem?: boolean } | null)?.isEmbeddedDetailItem;
  const panel = controlUtils.getPanelFromField(field, true);
  return panel ?? (isLine && parent ? controlUtils.getPanelFromField(parent, true) : null);
}
