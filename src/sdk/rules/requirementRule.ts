/*
 * Asks that at least one of the triggering columns is filled. `isMet` gives a single verdict for
 * the whole group, and the executor puts it on each of the fields and answers with it. So filling
 * one column also lifts the marks of the others.
 */
import { isEmptyByColumnType } from "#core/dates/calendar";
import { text } from "#core/texts/texts";
import type { BaseModel } from "#data/models/baseModel";
import { answer } from "#toolkit/answer";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { BaseRule, type RuleAnswers, RuleExecutorBase } from "./baseRule";
import { columnAt, isNone } from "./columns";
import { changeField } from "./page";
import { BusinessRuleEvents, type RequirementType, RequirementTypes, RuleTypes } from "./vocabulary";

/** One of the columns has to be filled. */
@published("Quovane.RequirementRule")
export class RequirementRule extends options(BaseRule, {
  ruleType: RuleTypes.Requirement,
  events: [BusinessRuleEvents.Save, BusinessRuleEvents.ValueChanged],
  /** Only chooses the message that stands in for a missing one. */
  requireType: RequirementTypes.Simple as RequirementType,
}) {
  override executorType = "Quovane.RequirementRuleExecutor";
  override blamesField = true;

  override getRequiredColumns(): string[] {
    return this.triggeredByColumns;
  }

  isMet(record: BaseModel): boolean {
    const { triggeredByColumns: columns } = this;
    // `some` is false for an empty list, so without the first check a rule that names no columns
    // could never be met.
    return columns.length === 0 || columns.some((column) => isFilled(record, column));
  }
}

function isFilled(record: BaseModel, column: string): boolean {
  const value = record.get(column);
  const type = columnAt(record, column)?.columnType;
  // Being filled depends on the type, too: a number 0 counts as filled, while the first day of
  // 1900 in a date column counts as empty. For a column that the record doesn't know, only
  // `isNone` decides.
  return !isNone(value) && (type === undefined || !isEmptyByColumnType(value, type));
}

@published("Quovane.RequirementRuleExecutor")
export class RequirementRuleExecutor extends RuleExecutorBase {
  override execute(record: BaseModel, rule: RequirementRule, _column: unknown, _data: object, answers: RuleAnswers) {
    answer(answers, () => {
      const { triggeredByColumns: columns, requireType } = rule;
      const isOneOf = requireType === RequirementTypes.OneOf;
      // Without a message of its own, the rule takes the text "Sys.RequirementRuleOneOf.message"
      // for OneOf and "Sys.RequirementRule.message" for other types.
      const message = rule.message || text(`Sys.RequirementRule${isOneOf ? "OneOf" : ""}.message`);
      const value = rule.isMet(record);
      for (const column of columns) changeField(record, column, { isValid: { value, message } });
      return [value];
    });
  }
}
