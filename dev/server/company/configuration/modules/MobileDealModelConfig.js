// Deals: what customers want to buy, and how far it has come.

Quovane.sdk.GridPage.setTitle("Deal", "DealSectionTitle");
Quovane.sdk.GridPage.setPrimaryColumn("Deal", "Name");
Quovane.sdk.GridPage.setSubtitleColumns("Deal", ["Account", "Stage", "CloseDate"]);
Quovane.sdk.GridPage.setSecondaryColumn("Deal", "Amount", "AmountLabel");
// Open ones first, and of these what has to be decided soonest.
Quovane.sdk.GridPage.setOrderByColumns("Deal", ["Stage.IsFinal", "CloseDate"]);
Quovane.sdk.GridPage.setSearchColumns("Deal", ["Name", "Account"]);
Quovane.sdk.GridPage.setAdditionalFilterModule("Deal", {
  name: "Stage",
  type: Quovane.FilterModuleTypes.Lookup,
  columnName: "Stage",
  modelName: "DealStage",
  title: LocalizableStrings["StageFilterTitle"],
  pickerTitle: LocalizableStrings["StageFilterTitle"],
  isExtra: true,
});

// A deal goes from stage to stage.
Quovane.sdk.LookupGridPage.setOrderByColumns("DealStage", "Position");

Quovane.sdk.LookupGridPage.setPrimaryColumn("Deal", "Name");
Quovane.sdk.LookupGridPage.setSubtitleColumns("Deal", ["Account"]);
Quovane.sdk.LookupGridPage.setSearchColumn("Deal", "Name");

Quovane.sdk.RecordPage.setTitle("Deal", "preview", "DealPageTitle");
Quovane.sdk.RecordPage.setTitle("Deal", "update", "DealPageTitle");
Quovane.sdk.RecordPage.setTitle("Deal", "create", "NewDealPageTitle");
Quovane.sdk.RecordPage.addColumnSet("Deal", { name: "primaryColumnSet", isPrimary: true }, [
  { name: "Name", useAsLabel: true, placeHolder: "DealNamePlaceholder" },
  { name: "Account" },
  { name: "Contact" },
  { name: "Stage" },
  { name: "Amount" },
  { name: "Probability" },
  { name: "CloseDate" },
  { name: "Owner" },
  { name: "Notes", isMultiline: true },
]);
Quovane.sdk.RecordPage.addEmbeddedDetail(
  "Deal",
  {
    name: "Products",
    position: 1,
    title: "ProductSectionTitle",
    modelName: "DealProduct",
    primaryKey: "Id",
    foreignKey: "Deal",
    orderByColumns: ["CreatedOn"],
    pagingConfig: { top: 10 },
  },
  [
    { name: "Product", hideLabel: true, placeHolder: "ProductPlaceholder" },
    // Who types a number doesn't write it beside the one with which it begins.
    { name: "Quantity", customEditConfig: { defaultValue: 1 }, customPreviewConfig: { defaultValue: 1 } },
    { name: "Price" },
    { name: "Amount", readOnly: true },
  ],
);
// Who chooses a product sees what it costs, and the deal takes it from there.
Quovane.sdk.LookupGridPage.setPrimaryColumn("Product", "Name");
Quovane.sdk.LookupGridPage.setSubtitleColumns("Product", ["Category"]);
Quovane.sdk.LookupGridPage.setSecondaryColumn("Product", "Price", "PriceLabel");
Quovane.sdk.LookupGridPage.setSearchColumn("Product", "Name");

// Opened from a product, this list says in which deals it is.
Quovane.sdk.GridPage.setTitle("DealProduct", "ProductDealsTitle");
Quovane.sdk.GridPage.setPrimaryColumn("DealProduct", "Deal");
Quovane.sdk.GridPage.setSubtitleColumns("DealProduct", ["Product"]);
Quovane.sdk.GridPage.setSecondaryColumn("DealProduct", "Quantity");
Quovane.sdk.RecordPage.addColumnSet("DealProduct", { name: "primaryColumnSet", isPrimary: true }, [
  { name: "Product" },
  { name: "Deal" },
  { name: "Quantity", customEditConfig: { defaultValue: 1 }, customPreviewConfig: { defaultValue: 1 } },
  { name: "Price" },
  { name: "Amount", readOnly: true },
]);
Quovane.sdk.Details.add("Deal", {
  name: "Activities",
  position: 10,
  title: "ActivitySectionTitle",
  model: "Activity",
  parentColumnName: "Deal",
  sourceModelColumnNames: ["Account", "Contact"],
  destinationModelColumnNames: ["Account", "Contact"],
});

Quovane.sdk.Actions.add("Deal", {
  name: "Meeting",
  actionClassName: "Quovane.ActionMeeting",
  position: 1,
  modelName: "Activity",
  sourceModelColumnNames: ["Id", "Account", "Contact"],
  destinationModelColumnNames: ["Deal", "Account", "Contact"],
  evaluateModelColumnConfig: [],
  defineTitle: "Sys.Action.Meeting.Title",
});
Quovane.sdk.Actions.add("Deal", { name: "Copy", actionClassName: "Quovane.ActionCopy", position: 2 });

// Deals come to an end, but they stay.
Quovane.sdk.Module.setChangeModes("Deal", [Quovane.ChangeModes.Create, Quovane.ChangeModes.Update]);

Quovane.sdk.Model.addBusinessRule("Deal", {
  name: "ContactOfAccount",
  ruleType: Quovane.RuleTypes.Filtration,
  triggeredByColumns: ["Account"],
  filteredColumn: "Contact",
  filters: new Quovane.Filter({ property: "Account" }),
});
// Who knows better writes another probability after choosing the stage.
Quovane.sdk.Model.addBusinessRule("Deal", {
  name: "ProbabilityOfStage",
  ruleType: Quovane.RuleTypes.Custom,
  triggeredByColumns: ["Stage"],
  executeFn: (record, _rule, columnName, _customData, callbacks) => {
    const probability = record.get("Stage")?.get("Probability");
    const isChosen = columnName === "Stage" || !record.get("Probability");
    if (typeof probability === "number" && isChosen) record.set("Probability", probability, {});
    callbacks.success.call(callbacks.scope);
  },
});
{
  /** What was decided on a page, and when that was expected. @type {Map<string, { decided: Date, expected: Date | null }>} */
  const decisions = new Map();
  /** Deals of which a page knows whether they were open. @type {WeakMap<object, boolean>} */
  const wereOpen = new WeakMap();

  // A deal closes on the day on which it is won or lost. Who has only tapped beside gets the former date back.
  Quovane.sdk.Model.addBusinessRule("Deal", {
    name: "ClosedToday",
    ruleType: Quovane.RuleTypes.Custom,
    triggeredByColumns: ["Stage"],
    events: [Quovane.BusinessRuleEvents.Load, Quovane.BusinessRuleEvents.ValueChanged],
    executeFn: (record, _rule, _columnName, _customData, callbacks) => {
      const isOpen = !record.get("Stage")?.get("IsFinal");
      const [wasOpen, closes] = [wereOpen.get(record), record.get("CloseDate")];
      wereOpen.set(record, isOpen);
      const decision = decisions.get(record.getId());
      if (wasOpen && !isOpen) {
        const decided = new Date(new Date().setHours(0, 0, 0, 0));
        decisions.set(record.getId(), { decided, expected: closes });
        record.set("CloseDate", decided, {});
      } else if (wasOpen === false && isOpen && decision) {
        decisions.delete(record.getId());
        if (+closes === +decision.decided) record.set("CloseDate", decision.expected, {});
      }
      callbacks.success.call(callbacks.scope);
    },
  });
}
// Whoever comes from a product has chosen it already.
Quovane.sdk.Model.addBusinessRule("DealProduct", {
  name: "PriceOfProduct",
  ruleType: Quovane.RuleTypes.Custom,
  triggeredByColumns: ["Product"],
  events: [Quovane.BusinessRuleEvents.Load, Quovane.BusinessRuleEvents.ValueChanged],
  executeFn: (record, _rule, _columnName, _customData, callbacks, event) => {
    const price = record.get("Product")?.get("Price");
    const isChosen = event === Quovane.BusinessRuleEvents.ValueChanged || (record.phantom && !record.get("Price"));
    if (typeof price === "number" && isChosen) record.set("Price", price, {});
    callbacks.success.call(callbacks.scope);
  },
});
Quovane.sdk.Model.addBusinessRule("DealProduct", {
  name: "Amount",
  ruleType: Quovane.RuleTypes.Custom,
  triggeredByColumns: ["Quantity", "Price"],
  executeFn: (record, _rule, _columnName, _customData, callbacks) => {
    const cents = Math.round((record.get("Quantity") || 0) * (record.get("Price") || 0) * 100);
    record.set("Amount", cents / 100, { stopSubsequentInvocationsOfThisRule: true });
    callbacks.success.call(callbacks.scope);
  },
});
// What the user hasn't said of a new deal follows from its stage and its products.
Quovane.sdk.Model.setModelEventHandler("Deal", Quovane.ModelEvents.BeforeInsert, function (config) {
  /** @type {any[]} */
  const products = this.Products?.().getRange() ?? [];
  const sum = products.reduce((total, product) => total + (product.get("Amount") || 0), 0);
  this.set("Amount", this.get("Amount") || sum);
  this.set("Probability", this.get("Probability") || (this.get("Stage")?.get("Probability") ?? null));
  this.set("CloseDate", this.get("CloseDate") || Quovane.util.Date.add(new Date(), "day", 30));
  config.success.call(config.scope);
});

{
  /** Amounts that were worked out for a save, which may have failed. @type {WeakMap<object, { before: number, after: number }>} */
  const amounts = new WeakMap();

  // Later on, what its products cost more or less counts: there may be others that this page hasn't read.
  Quovane.sdk.Model.setModelEventHandler("Deal", Quovane.ModelEvents.BeforeUpdate, function (config) {
    const products = this.Products?.();
    const amount = this.get("Amount") || 0;
    const last = this.isModified("Amount") ? amounts.get(this) : null;
    const isTyped = this.isModified("Amount") && last?.after !== amount;
    if (products && !isTyped) {
      const now = (/** @type {any} */ product) => product.get("Amount") || 0;
      const saved = (/** @type {any} */ product) =>
        product.isModified("Amount") ? product.modified.Amount || 0 : now(product);
      const added = products.getNewRecords().map(now);
      const changed = products.getUpdatedRecords().map((/** @type {any} */ product) => now(product) - saved(product));
      const removed = products.getRemovedRecords().map((/** @type {any} */ product) => -saved(product));
      const before = last?.before ?? amount;
      const cents = [before, ...added, ...changed, ...removed].reduce((sum, part) => sum + Math.round(part * 100), 0);
      const after = cents / 100;
      amounts.set(this, { before, after });
      if (after !== amount) this.set("Amount", after);
    }
    config.success.call(config.scope);
  });
}
