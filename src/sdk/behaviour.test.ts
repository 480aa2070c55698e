import { beforeEach, expect, test } from "vitest";
import { ModelEvents } from "#core/vocabulary/enums";
import { applicationConfig } from "#structure/applicationConfig";
import type { BusinessRule } from "#structure/pageSettings";
import { define } from "#toolkit/classes/define";
import { behaviour } from "./behaviour";

// The configuration is shared by the tests, and all of them use "Contact", so rules left by one
// would upset the counts and columns of the next.
beforeEach(() => applicationConfig.clear());

define("Quovane.test.Rule", {
  options: { name: null, position: 0, triggeredByColumns: [] },
  getRequiredColumns(this: BusinessRule) {
    return this.getTriggeredByColumns();
  },
});
// Behaviour looks up this very name to tell which rules make columns required, so rules of this
// class also fill requiredModelColumns.
define("Quovane.RequirementRule", { extend: "Quovane.test.Rule" });

/**
 * An empty name is left out altogether, so the rule is added without a key.
 */
const rule = (name: string, triggeredByColumns: string[], ruleType = "Quovane.test.Rule", position = 0) => ({
  ruleType,
  triggeredByColumns,
  position,
  ...(name && { name }),
});
const columns = () => {
  const { businessRulesModelColumns, requiredModelColumns } = applicationConfig.getModelConfig("Contact");
  return [businessRulesModelColumns, requiredModelColumns];
};

test("rules run in order, and records are read with the columns that they need", () => {
  behaviour.addBusinessRule("Contact", rule("Reachable", ["Phone", "Email"], "Quovane.RequirementRule", 2));
  behaviour.addBusinessRule("Contact", rule("", ["Email", "City"]));
  behaviour.addBusinessRule("Contact", rule("", ["Country", ""], undefined, 1));
  // Creating the rule throws before anything is stored, so "Owner" is missing from the columns
  // below.
  expect(() => behaviour.addBusinessRule("Contact", rule("Odd", ["Owner"], "Quovane.test.Missing"))).toThrow("Missing");
  expect(behaviour.getBusinessRules("Contact").map((each) => each.getTriggeredByColumns()[0])).toEqual([
    "Email",
    "Country",
    "Phone",
  ]);
  // Columns keep the order in which rules were added, not that of their positions; the second
  // "Email" and the empty name are dropped.
  expect(columns()).toEqual([
    ["Phone", "Email", "City", "Country"],
    ["Phone", "Email"],
  ]);

  const removed = behaviour.removeBusinessRule("Contact", "Reachable");
  expect([removed?.getPosition(), behaviour.removeBusinessRule("Contact", "Reachable")]).toEqual([2, undefined]);
  // "Email" stays because the rule with "City" still needs it, but that one isn't a requirement,
  // so the required list is emptied.
  expect(columns()).toEqual([["Email", "City", "Country"], []]);
  behaviour.removeBusinessRule("Contact", (each) => each.getPosition() === 1);
  expect(columns()).toEqual([["Email", "City"], []]);
});

test("a required column gets one rule, unless a rule asks for it already", () => {
  behaviour.addBusinessRule("Contact", rule("Reachable", ["Phone", "Email"], "Quovane.RequirementRule"));
  behaviour.addBusinessRule("Contact", rule("Town", ["City"]));
  // "Email" is covered by "Reachable". "Town" doesn't make "City" required, so the first "City"
  // adds a rule and the second finds it: 2 + 1 = 3.
  for (const name of ["Email", "City", "City"]) behaviour.addRequirementBusinessRuleForColumn("Contact", name);
  expect(behaviour.getBusinessRules("Contact")).toHaveLength(3);
  expect(columns()[1]).toEqual(["Phone", "Email", "City"]);
});

test("a handler without a name of its own is the model's global one", () => {
  const handlers = () => applicationConfig.getModelConfig("Contact").getModelEventHandlers(ModelEvents.BeforeInsert);
  const [first, second] = [() => {}, () => {}];
  behaviour.setModelEventHandler("Contact", ModelEvents.BeforeInsert, first);
  behaviour.addModelEventHandler("Contact", ModelEvents.BeforeInsert, "own", second);
  expect(handlers()).toEqual({ global: first, own: second });
  behaviour.removeModelEventHandler("Contact", ModelEvents.BeforeInsert);
  expect(handlers()).toEqual({ own: second });
});
