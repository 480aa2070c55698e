// What makes a contact usable: some way to reach it, a mail address that can be one, and a town in its country.

Quovane.sdk.Model.addBusinessRule("Contact", {
  name: "Reachable",
  ruleType: Quovane.RuleTypes.Requirement,
  requireType: Quovane.RequirementTypes.OneOf,
  triggeredByColumns: ["MobilePhone", "Phone", "Email"],
});

Quovane.sdk.Model.addBusinessRule("Contact", {
  name: "EmailForm",
  ruleType: Quovane.RuleTypes.RegExp,
  triggeredByColumns: ["Email"],
  regExp: /^[^\s@]+@[^\s@]+\.[^\s@]+$/,
  message: LocalizableStrings["EmailRuleMessage"],
});

Quovane.sdk.Model.addBusinessRule("Contact", {
  name: "TownInCountry",
  ruleType: Quovane.RuleTypes.MutualFiltration,
  triggeredByColumns: ["Country", "City"],
  connections: [{ parent: "Country", child: "City", connectedBy: "Country" }],
});
