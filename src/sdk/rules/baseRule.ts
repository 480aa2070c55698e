import type { BaseModel } from "#data/models/baseModel";
import type { Answers } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { createByName } from "#toolkit/classes/registry";
import { type BusinessRuleEvent, BusinessRuleEvents } from "./vocabulary";

/** How a rule reports, once: false stands for an invalid record, and no result for a valid one. */
export type RuleAnswers = Answers<[result?: boolean]>;

let count = 0;

/** What has to be so in the records of a model. One object serves all of them: what a run needs belongs to its executor. */
@published("Quovane.BaseRule")
export class BaseRule extends options(Base, {
  /** The name of the rule's class. */
  ruleType: null as string | null,
  /** On a change of their values the rule runs. */
  triggeredByColumns: [] as string[],
  /** Tells the user what is wrong. */
  message: null as string | null,
  name: null as string | null,
  position: 0,
  events: [BusinessRuleEvents.ValueChanged] as BusinessRuleEvent[],
}) {
  readonly id = ++count;
  executorType = "Quovane.RuleExecutorBase";
  /** Whether a field is to blame where the rule isn't met: the user has to see it. */
  blamesField = false;
  /** That of the latest run. */
  executor: RuleExecutorBase | null = null;
  record: BaseModel | null = null;

  execute(
    record: BaseModel,
    checkColumnName: string | null | undefined,
    customData: object,
    answers: RuleAnswers,
    event: BusinessRuleEvent,
  ): unknown {
    this.record = record;
    this.executor = createByName<RuleExecutorBase>(this.executorType);
    return this.executor.execute(record, this, checkColumnName, customData, answers, event);
  }

  /** The columns that a record must have for the rule. */
  getRequiredColumns(): string[] {
    return [];
  }

  hasTriggerForColumn(columnName: string): boolean {
    return this.triggeredByColumns.includes(columnName);
  }

  /** Takes back what the latest run did to fields. The rule itself lives on, for the next record. */
  override destroy(): void {
    this.executor?.destroy(this, this.record);
    this.record = null;
  }
}

/** One run of a rule. */
@published("Quovane.RuleExecutorBase")
export class RuleExecutorBase extends Base {
  execute(
    _record: BaseModel,
    _rule: BaseRule,
    _checkColumnName: string | null | undefined,
    _customData: object,
    _answers: RuleAnswers,
    _event: BusinessRuleEvent,
  ): unknown {
    return undefined;
  }

  /** Takes back what stays in the fields of the record, if there still is one. */
  override destroy(_rule?: BaseRule, _record?: BaseModel | null): void {}
}
