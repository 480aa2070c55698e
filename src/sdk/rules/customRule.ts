/*
 * Lets a rule carry its own function: the executor only hands on the arguments that it got, so
 * what is checked or changed, and what is answered, lies with `executeFn`.
 */
import type { BaseModel } from "#data/models/baseModel";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { BaseRule, type RuleAnswers, RuleExecutorBase } from "./baseRule";
import { type BusinessRuleEvent, RuleTypes } from "./vocabulary";

/** Reports through `answers`, once. */
export type RuleFunction = (
  this: RuleExecutorBase,
  record: BaseModel,
  rule: BaseRule,
  checkColumnName: string | null | undefined,
  customData: object,
  answers: RuleAnswers,
  event: BusinessRuleEvent,
) => unknown;

/** Does what its function does. */
@published("Quovane.CustomRule")
export class CustomRule extends options(BaseRule, {
  ruleType: RuleTypes.Custom,
  /** For the function. */
  customParams: [] as unknown,
  executeFn: null as RuleFunction | null,
}) {
  override executorType = "Quovane.CustomRuleExecutor";
  override blamesField = true;

  override getRequiredColumns(): string[] {
    return this.triggeredByColumns;
  }
}

@published("Quovane.CustomRuleExecutor")
export class CustomRuleExecutor extends RuleExecutorBase {
  override execute(...[record, rule, ...further]: Parameters<RuleFunction>): unknown {
    const { executeFn } = rule as CustomRule;
    // The executor becomes `this` of the function, which an arrow function would ignore.
    // `executeFn` has to be set before the rule runs, since it starts as null. `answers` is among
    // the further arguments, and nothing here reports through it in the function's place.
    return (executeFn as RuleFunction).call(this, record, rule, ...further);
  }
}
