// How an activity's dates, place and people belong together.

Quovane.sdk.Model.addBusinessRule("Activity", {
  name: "EndsAfterStart",
  ruleType: Quovane.RuleTypes.Comparison,
  triggeredByColumns: ["StartDate", "DueDate"],
  leftColumn: "DueDate",
  comparisonOperation: Quovane.ComparisonTypes.GreaterOrEqual,
  rightColumn: "StartDate",
});

Quovane.sdk.Model.addBusinessRule("Activity", {
  name: "ResultWhenDone",
  ruleType: Quovane.RuleTypes.Activation,
  triggeredByColumns: ["Status"],
  conditionalColumns: [{ name: "Status.IsFinal", value: true }],
  dependentColumnNames: ["Result"],
});

Quovane.sdk.Model.addBusinessRule("Activity", {
  name: "PlaceOfMeetings",
  ruleType: Quovane.RuleTypes.Visibility,
  triggeredByColumns: ["Category"],
  conditionalColumns: [{ name: "Category", value: "867634a1-4eac-404c-a9bd-34f8a1027824" }],
  dependentColumnNames: ["Location"],
});

Quovane.sdk.Model.addBusinessRule("Activity", {
  name: "PeopleOfAccount",
  ruleType: Quovane.RuleTypes.MutualFiltration,
  triggeredByColumns: ["Account", "Contact", "Deal"],
  connections: [
    { parent: "Account", child: "Contact", connectedBy: "Account" },
    { parent: "Account", child: "Deal", connectedBy: "Account" },
  ],
});

Quovane.sdk.Model.addBusinessRule("Activity", {
  name: "OpenDeals",
  ruleType: Quovane.RuleTypes.Filtration,
  triggeredByColumns: ["Deal"],
  filters: new Quovane.Filter({ name: "OpenDeals", property: "Stage.IsFinal", value: false }),
});

// A new activity begins at the next quarter of an hour and takes half an hour.
Quovane.sdk.Model.setDefaultValuesFunc("Activity", (config) => {
  const quarter = 15 * 60 * 1000;
  const start = Math.ceil(Date.now() / quarter) * quarter;
  config.record.set("StartDate", new Date(start));
  config.record.set("DueDate", new Date(start + 2 * quarter));
  config.success.call(config.scope);
});

// What is done without a word said so gets one, so that colleagues don't ask.
Quovane.sdk.Model.addModelEventHandler("Activity", Quovane.ModelEvents.BeforeUpdate, "Result", function (config) {
  const status = this.get("Status");
  if (status?.get("IsFinal") && !this.get("Result")) this.set("Result", status.get("Name"));
  config.success.call(config.scope);
});
