/*
 * Names the moments at which rules run, the kinds of requirement and the classes of rules, as
 * values that other modules compare and store.
 */
import { enumeration, type OneOf } from "#core/vocabulary/enumeration";

/** When rules run. */
export const BusinessRuleEvents = enumeration(["Quovane.BusinessRuleEvents"], {
  Save: "save",
  ValueChanged: "valuechanged",
  Load: "load",
});
/**
 * Derived from the table, so both stay in step. The manager runs a rule only if its `events`
 * include the requested one.
 */
export type BusinessRuleEvent = OneOf<typeof BusinessRuleEvents>;

export const RequirementTypes = enumeration(["Quovane.RequirementTypes"], { Simple: 0, OneOf: 1 });
export type RequirementType = OneOf<typeof RequirementTypes>;

/** The classes of rules. */
export const RuleTypes = enumeration(["Quovane.RuleTypes"], {
  Requirement: "Quovane.RequirementRule",
  Activation: "Quovane.ActivationRule",
  Visibility: "Quovane.VisibilityRule",
  MutualFiltration: "Quovane.MutualFiltrationRule",
  Filtration: "Quovane.FiltrationRule",
  Comparison: "Quovane.ComparisonRule",
  RegExp: "Quovane.RegExpRule",
  Custom: "Quovane.CustomRule",
});
