// Records are looked after by colleagues, not by customers.

for (const model of ["Account", "Contact", "Activity", "Deal"]) {
  Quovane.sdk.Model.addBusinessRule(model, {
    name: "OwnedByColleagues",
    ruleType: Quovane.RuleTypes.Filtration,
    triggeredByColumns: ["Owner"],
    filters: new Quovane.Filter({
      ...{ name: "Colleagues", property: "Account" },
      ...{ value: Quovane.ValueMacros.CurrentUserAccount, valueIsMacros: true },
    }),
  });
}
