/*
 * Switches fields on or off, or shows and hides them, depending on what other columns of the
 * record hold. The rule classes only carry settings; each run is done by an executor that is
 * created by the name in executorType. A run first judges the conditions by what the record
 * already holds, and reads the records of lookups only if none of these has failed. It then passes
 * the outcome to the dependent fields and reports no result, so such a rule never makes a record
 * invalid.
 */
import type { BaseModel } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { answer } from "#toolkit/answer";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isEmpty } from "#toolkit/objects";
import { BaseRule, type RuleAnswers, RuleExecutorBase } from "./baseRule";
import { isNone, lookupModelAt, plainValue, readLookup } from "./columns";
import { changeField, type FieldChange } from "./page";
import { BusinessRuleEvents, RuleTypes } from "./vocabulary";

/** A column, or one of the record to which a lookup refers, and the value that it has to have; without one any will do. */
export type Condition = string | { name: string; value?: unknown };

/** Fields can be used only while other columns have certain values. */
@published("Quovane.ActivationRule")
export class ActivationRule extends options(BaseRule, {
  ruleType: RuleTypes.Activation as string,
  events: [BusinessRuleEvents.Load, BusinessRuleEvents.ValueChanged],
  conditionalColumns: [] as Condition[],
  dependentColumnNames: [] as string[],
}) {
  override executorType = "Quovane.ActivationRuleExecutor";

  override getRequiredColumns(): string[] {
    const names = this.conditionalColumns.map((item) => (typeof item === "string" ? item : item.name));
    // A column may be both a condition and dependent, or stand in several conditions, so repeated
    // names are dropped.
    return [...new Set([...names, ...this.dependentColumnNames])];
  }
}

/** Fields are shown only while other columns have certain values. Its rule type says so, which configurations give. */
@published("Quovane.VisibilityRule")
export class VisibilityRule extends ActivationRule {}

/** Stands for the value of a lookup's record that has to be read first. */
const unknown = Symbol("not loaded");

/**
 * Gives the value, undefined where the lookup on the path is empty, or the symbol where its record
 * has yet to be read.
 */
function valueAt(record: BaseModel, path: string): unknown {
  if (!modelUtils.isLookupSubColumn(path)) return record.get(path);
  const lookupColumn = modelUtils.getRecordColumnFromLookupPath(path);
  const lookup = record.get(lookupColumn);
  if (isNone(lookup)) return undefined;
  const model = lookupModelAt(record, lookupColumn);
  if (model?.isSimple() && model.Store) {
    return model.getSimpleLookupRecord(plainValue(lookup), model)?.get(modelUtils.getColumnNameFromLookupPath(path));
  }
  const value = record.get(path);
  // Only undefined counts as not loaded: a null is a value that is known to be empty, and fails
  // its condition without a read.
  return value === undefined ? unknown : value;
}

async function readValueAt(record: BaseModel, path: string): Promise<unknown> {
  const column = modelUtils.getColumnNameFromLookupPath(path);
  const read = await readLookup(record, modelUtils.getRecordColumnFromLookupPath(path), [column]);
  return read?.get(column);
}

/**
 * The comparison is strict and uses the identifier of a lookup: an expected 1 isn't met by "1".
 */
function isMet(condition: Condition, given: unknown): boolean {
  const value = plainValue(given);
  if (isNone(value) && value !== "") return false;
  const expected = typeof condition === "string" ? undefined : condition.value;
  return (isEmpty(expected) && expected !== "") || value === expected;
}

@published("Quovane.ActivationRuleExecutor")
export class ActivationRuleExecutor extends RuleExecutorBase {
  override execute(record: BaseModel, rule: ActivationRule, _column: unknown, _data: object, answers: RuleAnswers) {
    const change = (isOn: boolean): [] => {
      const isActivation = rule.ruleType === RuleTypes.Activation;
      // With isOn false, an activation rule gives disabled and readOnly as true; a rule of another
      // type gives hidden as true.
      const fieldChange: FieldChange = isActivation ? { disabled: !isOn, readOnly: !isOn } : { hidden: !isOn };
      for (const column of rule.dependentColumnNames) changeField(record, column, fieldChange);
      return [];
    };
    answer(answers, () => {
      const conditions = rule.conditionalColumns.map((condition) => {
        const path = typeof condition === "string" ? condition : condition.name;
        return { condition, path, value: valueAt(record, path) };
      });
      // All conditions must hold, so one known failure settles the outcome and spares the reads.
      if (conditions.some(({ condition, value }) => value !== unknown && !isMet(condition, value)))
        return change(false);
      const missing = conditions.filter(({ value }) => value === unknown);
      // A rule without conditions also ends here, with its fields on.
      if (missing.length === 0) return change(true);
      const reads = missing.map(async ({ condition, path }) => isMet(condition, await readValueAt(record, path)));
      return Promise.all(reads).then((results) => change(results.every(Boolean)));
    });
  }
}
