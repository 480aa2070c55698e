import type { NamedModel } from "#core/services/applicationConfig";
import type { ModelEvent } from "#core/vocabulary/enums";
import { EventManager } from "#data/models/eventManager";
import type { ModelEventHandler, ModelSettings, ScriptFunction } from "#data/models/modelSettings";
import { applicationConfig } from "#structure/applicationConfig";
import type { BusinessRule } from "#structure/pageSettings";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { createByName, find, isOrDerives } from "#toolkit/classes/registry";

/** A rule's class by name, and its options. */
interface BusinessRuleSettings {
  ruleType: string;
  name?: string;
  /** What a custom rule does. */
  executeFn?: ScriptFunction;
  // biome-ignore lint/suspicious/noExplicitAny: each class has its own
  [option: string]: any;
}

type DefaultValuesFunc = ModelSettings["defaultValuesFunc"];
type DisplayValueFunc = ModelSettings["getAlternativePrimaryDisplayColumnValueFunc"];

const requirement = "Quovane.RequirementRule";
const globalHandler = "global";

function isRequirement(rule: BusinessRule): boolean {
  const cls = find(requirement);
  return cls !== undefined && isOrDerives(rule, cls);
}

function without(columns: readonly string[], removed: BusinessRule, others: readonly BusinessRule[]): string[] {
  const needed = new Set(others.flatMap((rule) => rule.getRequiredColumns()));
  const unneeded = new Set(removed.getRequiredColumns().filter((column) => !needed.has(column)));
  return columns.filter((column) => !unneeded.has(column));
}

/** Says how a model's records behave, wherever they are shown: their rules, default values and event handlers. */
class Behaviour extends Base {
  /** A rule takes the place of one with its name. */
  addBusinessRule(model: NamedModel, businessRuleConfig: BusinessRuleSettings): void {
    const config = applicationConfig.getModelConfig(model);
    const rule = createByName<BusinessRule>(businessRuleConfig.ruleType, businessRuleConfig);
    if (businessRuleConfig.name) config.businessRules.add(businessRuleConfig.name, rule);
    else config.businessRules.add(rule);
    // A rule that leaves a column open must not keep all records from being read.
    const columns = rule.getRequiredColumns().filter(Boolean);
    config.businessRulesModelColumns = [...new Set([...config.businessRulesModelColumns, ...columns])];
    if (isRequirement(rule)) config.requiredModelColumns = [...new Set([...config.requiredModelColumns, ...columns])];
  }

  /** Unless a rule asks for the column already. */
  addRequirementBusinessRuleForColumn(modelName: string, columnName: string): void {
    const isRequired = this.getBusinessRules(modelName).some(
      (rule) => isRequirement(rule) && rule.getTriggeredByColumns().includes(columnName),
    );
    if (!isRequired) this.addBusinessRule(modelName, { ruleType: requirement, triggeredByColumns: [columnName] });
  }

  /** In the order in which they run. */
  getBusinessRules(model: NamedModel): BusinessRule[] {
    const rules = applicationConfig.getModelConfig(model).businessRules.getRange();
    return rules.sort((a, b) => a.getPosition() - b.getPosition());
  }

  /** Takes out the rule of that name, or the first that passes, with the columns that no other rule needs. */
  removeBusinessRule(model: NamedModel, rule: string | ((rule: BusinessRule) => unknown)): BusinessRule | undefined {
    const config = applicationConfig.getModelConfig(model);
    const { businessRules } = config;
    const removed = typeof rule === "string" ? businessRules.get(rule) : businessRules.findBy(rule);
    if (!removed) return undefined;
    businessRules.remove(removed);
    const others = businessRules.getRange();
    config.businessRulesModelColumns = without(config.businessRulesModelColumns, removed, others);
    if (isRequirement(removed)) {
      config.requiredModelColumns = without(config.requiredModelColumns, removed, others.filter(isRequirement));
    }
    return removed;
  }

  setDefaultValuesFunc(model: NamedModel, defaultValuesFunc: DefaultValuesFunc): void {
    applicationConfig.getModelConfig(model).defaultValuesFunc = defaultValuesFunc;
  }

  getDefaultValuesFunc(model: NamedModel): DefaultValuesFunc {
    return applicationConfig.getModelConfig(model).defaultValuesFunc;
  }

  removeDefaultValuesFunc(model: NamedModel): void {
    applicationConfig.getModelConfig(model).defaultValuesFunc = null;
  }

  setModelEventHandler(model: NamedModel, eventName: ModelEvent, handler: ModelEventHandler): void {
    this.addModelEventHandler(model, eventName, globalHandler, handler);
  }

  addModelEventHandler(
    model: NamedModel,
    eventName: ModelEvent,
    handlerName: string,
    handler: ModelEventHandler,
  ): void {
    EventManager.addHandler(model, eventName, handlerName, handler);
  }

  removeModelEventHandler(model: NamedModel, eventName: ModelEvent, handlerName = globalHandler): void {
    EventManager.removeHandler(model, eventName, handlerName);
  }

  /** Writes the records' names in place of their display column. */
  setAlternativePrimaryDisplayColumnValueFunc(model: NamedModel, formatFunction: DisplayValueFunc): void {
    applicationConfig.getModelConfig(model).getAlternativePrimaryDisplayColumnValueFunc = formatFunction;
  }
}

export const behaviour = singleton(Behaviour, "Quovane.sdk.Model");
