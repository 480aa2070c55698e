/*
 * Holds one column of a record against another and corrects it instead of complaining. The
 * executor takes both names from the rule, makes sure that the columns share a type and that the
 * right one holds something, and lets `isInOrder` decide by the ranks of the two values. Its
 * answer is an empty list on each path, so a corrected value doesn't count as invalid.
 */
import { type ColumnType, ColumnTypes, type ComparisonType, ComparisonTypes } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { answer } from "#toolkit/answer";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isDate } from "#toolkit/objects";
import { BaseRule, type RuleAnswers, RuleExecutorBase } from "./baseRule";
import { columnAt, isNone } from "./columns";
import { RuleTypes } from "./vocabulary";

/** Keeps the left value at or beyond the right one: where it isn't, it takes the right one. */
@published("Quovane.ComparisonRule")
export class ComparisonRule extends options(BaseRule, {
  ruleType: RuleTypes.Comparison,
  leftColumn: null as string | null,
  comparisonOperation: null as ComparisonType | null,
  rightColumn: null as string | null,
}) {
  override executorType = "Quovane.ComparisonRuleExecutor";

  override getRequiredColumns(): string[] {
    return [this.leftColumn, this.rightColumn] as string[];
  }
}

/** Of a moment, what a column of the type shows. */
function shownPart(value: unknown, type: ColumnType): unknown {
  if (!isDate(value)) return value;
  // A copy, because `setHours` and `setSeconds` change a date in place, and the record still uses
  // the one passed in.
  const shown = new Date(value);
  if (type === ColumnTypes.date) shown.setHours(0, 0, 0, 0);
  if (type === ColumnTypes.time) shown.setSeconds(0, 0);
  return shown;
}

/** What is smaller comes first. Of a time only the clock counts, whatever its day. */
function rank(value: unknown, type: ColumnType): number | string {
  // Minutes since midnight: 08:00 gives 480 and 07:00 of a later day 420, so the first is the
  // greater. Seconds don't count.
  if (type === ColumnTypes.time && isDate(value)) return value.getHours() * 60 + value.getMinutes();
  return shownPart(value, type) as number | string;
}

function isInOrder(left: unknown, operation: ComparisonType | null, right: unknown, type: ColumnType): boolean {
  // Comes before the check for lookups, so that an empty left column of any type takes the right
  // value, whatever the operation.
  if (isNone(left)) return false;
  if (type === ColumnTypes.lookup) return true;
  const [first, second] = [rank(left, type), rank(right, type)];
  if (operation === ComparisonTypes.LessOrEqual) return first <= second;
  if (operation === ComparisonTypes.GreaterOrEqual) return first >= second;
  // Other operations, and null, never replace a value that is there.
  return true;
}

@published("Quovane.ComparisonRuleExecutor")
export class ComparisonRuleExecutor extends RuleExecutorBase {
  override execute(record: BaseModel, rule: ComparisonRule, _column: unknown, _data: object, answers: RuleAnswers) {
    answer(answers, () => {
      const [left = "", right = ""] = rule.getRequiredColumns();
      const [type, rightType] = [left, right].map((column) => columnAt(record, column)?.columnType);
      const bound = record.get(right);
      // 0 and an empty text are no bound either: a left 7 that should be at most 0 stays 7.
      if (type === undefined || type !== rightType || !bound) return [];
      if (!isInOrder(record.get(left), rule.comparisonOperation, bound, type)) {
        record.set(left, shownPart(bound, type), {});
      }
      return [];
    });
  }
}
