// How an activity's dates, place and people belong together.

{
  /** How long activities take while a page shows them. @type {WeakMap<object, number>} */
  const lengths = new WeakMap();

  // Whoever moves the beginning behind the end, or the end before the beginning, moves the whole activity.
  Quovane.sdk.Model.addBusinessRule("Activity", {
    name: "KeepsItsLength",
    ruleType: Quovane.RuleTypes.Custom,
    triggeredByColumns: ["StartDate", "DueDate"],
    events: [Quovane.BusinessRuleEvents.Load, Quovane.BusinessRuleEvents.ValueChanged],
    executeFn: (record, _rule, columnName, _customData, callbacks) => {
      const [start, due] = [record.get("StartDate"), record.get("DueDate")];
      const length = lengths.get(record);
      if (start && due && due >= start) lengths.set(record, due - start);
      else if (start && due && length !== undefined) {
        if (columnName === "DueDate") record.set("StartDate", new Date(due - length), {});
        else record.set("DueDate", new Date(+start + length), {});
      }
      callbacks.success.call(callbacks.scope);
    },
  });
}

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

// Both dates are sent, whichever was changed: others may have moved the activity meanwhile.
Quovane.sdk.Model.addModelEventHandler("Activity", Quovane.ModelEvents.BeforeUpdate, "Dates", function (config) {
  const dates = ["StartDate", "DueDate"];
  if (dates.some((name) => this.isModified(name)) && dates.every((name) => this.get(name))) {
    for (const name of dates) this.markModified(name);
  }
  config.success.call(config.scope);
});
