/*
 * Checks the text of each triggering column against one pattern, marks each field by its own
 * result and answers whether all of them passed. `textOf` turns a value into what the user sees,
 * so a pattern is written for the shown text and not for the stored value.
 */
import { formatByColumnType, isMomentType } from "#core/dates/formats";
import { text } from "#core/texts/texts";
import type { ColumnType } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { answer } from "#toolkit/answer";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { BaseRule, type RuleAnswers, RuleExecutorBase } from "./baseRule";
import { columnAt, isNone } from "./columns";
import { changeField } from "./page";
import { BusinessRuleEvents, RuleTypes } from "./vocabulary";

/** What is filled in has to match a pattern. */
@published("Quovane.RegExpRule")
export class RegExpRule extends options(BaseRule, {
  ruleType: RuleTypes.RegExp,
  events: [BusinessRuleEvents.Save, BusinessRuleEvents.ValueChanged],
  regExp: /^$/,
}) {
  override executorType = "Quovane.RegExpRuleExecutor";
  override blamesField = true;

  override getRequiredColumns(): string[] {
    return this.triggeredByColumns;
  }
}

/** Dates as the user reads them, lookups by their names. */
function textOf(record: BaseModel, column: string): string {
  const value = record.get(column);
  // A lookup to a city named Bonn is matched as "Bonn", not by its id. A record without a name
  // gives an empty text.
  if (isRecord(value)) return String(value.getPrimaryDisplayColumnValue() ?? "");
  const type = columnAt(record, column)?.columnType;
  // Numbers and booleans become plain text: 12 and true both match /^(12|true)$/.
  return String(isMomentType(type) ? formatByColumnType(value, type as ColumnType) : value);
}

@published("Quovane.RegExpRuleExecutor")
export class RegExpRuleExecutor extends RuleExecutorBase {
  override execute(record: BaseModel, rule: RegExpRule, _column: unknown, _data: object, answers: RuleAnswers) {
    answer(answers, () => {
      const message = rule.message || text("Sys.RegExpRule.message");
      let isValid = true;
      for (const column of rule.triggeredByColumns) {
        // Nothing filled in is valid here, even if the pattern wouldn't match an empty text. The
        // field is still told so, which lifts a mark from an earlier run.
        if (isNone(record.get(column))) {
          changeField(record, column, { isValid: { value: true } });
          continue;
        }
        // Unlike `test`, a search doesn't begin where a pattern with the flag "g" has found something before.
        const value = textOf(record, column).search(rule.regExp) >= 0;
        changeField(record, column, { isValid: { value, message } });
        // The loop goes on after a failure, because each field needs its own mark; one false is
        // enough to keep the answer false.
        isValid &&= value;
      }
      return [isValid];
    });
  }
}
