import type { Exception } from "#core/failures/exception";
import type { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import type { BaseRule } from "./baseRule";

/** What a rule changes of the field that shows a column; the rest stays as it is. */
export interface FieldChange {
  disabled?: boolean;
  readOnly?: boolean;
  hidden?: boolean;
  /** Narrows what a lookup offers, in place of the filter of the same name. */
  addFilter?: Filter;
  /** The name of a filter that a lookup shall have no longer. */
  removeFilter?: string;
  isValid?: { value: boolean; message?: string };
  label?: string;
  required?: boolean;
}

/** What a page does for the rules of the records that it shows. It listens to the records and to the rules' manager. */
export interface RulesPage {
  /** For "columnpropertychanged" of a record: brings the change to the column's field, if it has one. */
  recordColumnPropertyChange(record: BaseModel, column: string, change: FieldChange): void;
  /** For "beforeruleexecute" of the manager: false leaves the rule out. */
  onBeforeBusinessRuleExecute?(record: BaseModel, rule: BaseRule): boolean;
  /** For "ruleexecuted": false is the result of a rule that found something invalid. */
  onBusinessRuleExecuted?(record: BaseModel, rule: BaseRule, result: unknown): void;
  /** For "columnvaluechanged": a rule has given a column another value. */
  onRecordColumnChange?(record: BaseModel, column: string, oldValue: unknown, newValue: unknown): void;
  /** For "failure". */
  onBusinessRuleExecutionFailed?(record: BaseModel, rule: BaseRule, exception: Exception): void;
}

/** Rules reach fields only through the record that they show. */
export function changeField(record: BaseModel, column: string, change: FieldChange): void {
  record.changeProperty(column, change);
}
