/*
 * Narrows what a lookup field offers by adding a filter to it or taking one away. A dependent rule
 * gives a copy of its filter the value of the source column and takes the filter away when that
 * column is empty; any other rule adds its filter unchanged. The dependent filter goes by a name
 * made from the rule, by which later runs and `destroy` find it again.
 */
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { answer } from "#toolkit/answer";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { classNameOf } from "#toolkit/classes/registry";
import { BaseRule, type RuleAnswers, RuleExecutorBase } from "./baseRule";
import { isNone, plainValue } from "./columns";
import { changeField } from "./page";
import { BusinessRuleEvents, RuleTypes } from "./vocabulary";

/** A lookup offers only records that fit the value of another column or, without `filteredColumn`, a fixed filter. */
@published("Quovane.FiltrationRule")
export class FiltrationRule extends options(BaseRule, {
  ruleType: RuleTypes.Filtration,
  events: [BusinessRuleEvents.Load, BusinessRuleEvents.ValueChanged],
  filters: option<Filter | [], Filter>([]),
  filteredColumn: null as string | null,
}) {
  override executorType = "Quovane.FiltrationRuleExecutor";

  getFilteredColumn(): string {
    // Without a `filteredColumn`, the source column is itself the one to be narrowed.
    return (this.readOption("filteredColumn") as string | null) || this.getSourceColumn();
  }

  /** The column whose value filters, or, without a `filteredColumn`, the one that is always filtered in the same way. */
  getSourceColumn(): string {
    return this.triggeredByColumns[0] ?? "";
  }

  isDependent(): boolean {
    return Boolean(this.readOption("filteredColumn"));
  }

  override getRequiredColumns(): string[] {
    return [this.getFilteredColumn()];
  }
}

/**
 * Has to come out the same on each run, or an old filter would stay beside the new one. The id
 * keeps apart two rules with the same source column.
 */
const nameOf = (rule: FiltrationRule) => classNameOf(rule) + rule.getSourceColumn() + rule.id;

@published("Quovane.FiltrationRuleExecutor")
export class FiltrationRuleExecutor extends RuleExecutorBase {
  override execute(record: BaseModel, rule: FiltrationRule, _column: unknown, _data: object, answers: RuleAnswers) {
    answer(answers, () => {
      const { filters } = rule;
      // The option starts as an empty list, so a rule that was given no filter leaves the field
      // alone.
      if (!(filters instanceof Filter)) return [];
      const value = plainValue(record.get(rule.getSourceColumn()));
      if (!rule.isDependent()) {
        changeField(record, rule.getFilteredColumn(), { addFilter: filters });
      } else if (isNone(value)) {
        // Otherwise the field would go on offering only what fits the value that was cleared.
        changeField(record, rule.getFilteredColumn(), { removeFilter: nameOf(rule) });
      } else {
        // The fields of other records keep the filter that they got.
        const addFilter = filters.clone().setConfig({ value, name: nameOf(rule) });
        changeField(record, rule.getFilteredColumn(), { addFilter });
      }
      return [];
    });
  }

  override destroy(rule: FiltrationRule, record: BaseModel | null): void {
    // Works on the field of this record alone, so the same rule can go on elsewhere. A fixed
    // filter goes by its own name, not by this one.
    if (record) changeField(record, rule.getFilteredColumn(), { removeFilter: nameOf(rule) });
  }
}
