import type { RecordField } from "#controls/record/fields";
import type { RecordPanel } from "#controls/record/recordPanel";
import { ViewField } from "#controls/record/viewField";
import type { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { controlUtils } from "#screen/helpers/controlUtils";
import type { FieldChange } from "#sdk/rules/page";
import { isEmpty } from "#toolkit/objects";
import type { FieldMarks } from "./fieldMarks";

/** What only some fields have. */
interface Able {
  addFilter?(filter: Filter): void;
  removeFilter?(name: string): void;
}

/** The record of a detail to which a field belongs; none for the fields of the page's own record. */
export function detailRecordOf(field: RecordField): BaseModel | null {
  const panel = controlUtils.getPanelFromField(field) as (RecordPanel & { isEmbeddedDetailItem?: boolean }) | null;
  return panel?.isEmbeddedDetailItem ? panel.record : null;
}

/** Changes a field as a rule wants it. What is only read can be hidden and, if it has something to say, shown. */
export function changeShownField(
  field: RecordField & Able,
  change: FieldChange,
  mark: (isValid: Parameters<FieldMarks["mark"]>[1]) => void,
): void {
  const { addFilter, removeFilter, isValid, hidden, ...others } = change;
  if (field instanceof ViewField) {
    const isVain = hidden === false && isEmpty(field.displayValue);
    if (typeof hidden === "boolean" && !isVain) field.getVisibilityComponent().setConfig({ hidden });
    return;
  }
  if (typeof hidden === "boolean") field.setConfig({ hidden });
  field.setConfig(others);
  if (removeFilter) field.removeFilter?.(removeFilter);
  if (addFilter) field.addFilter?.(addFilter);
  if (isValid) mark(isValid);
}
