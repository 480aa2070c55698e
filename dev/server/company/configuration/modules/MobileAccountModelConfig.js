// Accounts: the firms that buy, might buy, or help to deliver.

Quovane.sdk.GridPage.setTitle("Account", "AccountSectionTitle");
Quovane.sdk.GridPage.setPrimaryColumn("Account", "Name");
Quovane.sdk.GridPage.setSubtitleColumns("Account", ["Industry", "City"]);
// "Logo.Data" goes through the Logo column to the image's Data column. The record page names the
// same two columns one by one in setImageConfig, with the same "NoLogo" to fall back on, so a new
// logo column has to be entered in both places.
Quovane.sdk.GridPage.setImageColumn("Account", "Logo.Data", "NoLogo");
Quovane.sdk.GridPage.setOrderByColumns("Account", "Name");
Quovane.sdk.GridPage.setSearchColumns("Account", ["Name", "City", "PrimaryContact"]);
Quovane.sdk.GridPage.setSearchPlaceholder("Account", LocalizableStrings["AccountSearchPlaceholder"]);
// The titles are looked up in LocalizableStrings while this runs, so the strings have to be loaded
// before; setTitle takes the bare key instead.
Quovane.sdk.GridPage.setAdditionalFilterModule("Account", {
  name: "Type",
  type: Quovane.FilterModuleTypes.Lookup,
  columnName: "Type",
  modelName: "AccountType",
  title: LocalizableStrings["AccountTypeFilterTitle"],
  pickerTitle: LocalizableStrings["AccountTypeFilterTitle"],
  isExtra: true,
});

// Only the name is searched here, while the section's own list also searches the city and the
// primary contact.
Quovane.sdk.LookupGridPage.setPrimaryColumn("Account", "Name");
Quovane.sdk.LookupGridPage.setSubtitleColumns("Account", ["City"]);
Quovane.sdk.LookupGridPage.setSearchColumn("Account", "Name");

Quovane.sdk.RecordPage.setTitle("Account", "preview", "AccountPageTitle");
Quovane.sdk.RecordPage.setTitle("Account", "update", "AccountPageTitle");
Quovane.sdk.RecordPage.setTitle("Account", "create", "NewAccountPageTitle");
Quovane.sdk.RecordPage.setImageConfig("Account", {
  column: "Logo",
  imageDataColumnName: "Data",
  imageDisplayColumnName: "Name",
  defaultImageId: "NoLogo",
});

Quovane.sdk.RecordPage.addColumnSet("Account", { name: "primaryColumnSet", isPrimary: true }, [
  { name: "Name", useAsLabel: true, placeHolder: "AccountNamePlaceholder" },
  { name: "Type" },
  { name: "Industry" },
  { name: "PrimaryContact" },
  { name: "Phone", viewType: Quovane.ViewTypes.Phone },
  { name: "Email", viewType: Quovane.ViewTypes.Email },
  { name: "Web", viewType: Quovane.ViewTypes.Url },
]);
// The map gets City and Country besides the street. Latitude and Longitude belong to the set
// without being shown.
Quovane.sdk.RecordPage.addColumnSet("Account", { name: "addressColumnSet", position: 1, title: "AddressTitle" }, [
  {
    name: "Address",
    viewType: Quovane.ViewTypes.Map,
    typeConfig: { additionalMapColumns: ["City", "Country"] },
  },
  { name: "PostalCode" },
  { name: "City" },
  { name: "Country" },
  { name: "Latitude", hidden: true },
  { name: "Longitude", hidden: true },
]);
// OpensAt and ClosesAt are held in order by the rule ClosesAfterOpening below.
Quovane.sdk.RecordPage.addColumnSet(
  "Account",
  { name: "businessColumnSet", position: 2, title: "BusinessTitle", collapsible: true },
  [
    { name: "Parent" },
    { name: "Employees" },
    { name: "AnnualRevenue" },
    { name: "OpensAt" },
    { name: "ClosesAt" },
    { name: "Owner" },
    { name: "Notes", isMultiline: true },
  ],
);

// parentColumnName is the column of Contact that points back to the account. Details count from
// 10, which keeps them apart from the column sets at 1 and 2.
Quovane.sdk.Details.add("Account", {
  name: "Contacts",
  position: 10,
  title: "ContactSectionTitle",
  model: "Contact",
  parentColumnName: "Account",
});
Quovane.sdk.Details.add("Account", {
  name: "Deals",
  position: 11,
  title: "DealSectionTitle",
  model: "Deal",
  parentColumnName: "Account",
});
// An activity leaves this detail as soon as its status is a final one.
Quovane.sdk.Details.add("Account", {
  name: "OpenActivities",
  position: 12,
  title: "OpenActivitiesTitle",
  model: "Activity",
  parentColumnName: "Account",
  filters: new Quovane.Filter({ property: "Status.IsFinal", value: false }),
});

Quovane.sdk.Actions.add("Account", {
  name: "Phone",
  actionClassName: "Quovane.ActionPhone",
  position: 1,
  isVisibleInGrid: true,
  model: "Account",
  columns: ["Phone"],
});
// The two column lists belong together by place: Id goes to Account, PrimaryContact to Contact,
// Address to Location. A column added to or moved in one list needs the same in the other.
Quovane.sdk.Actions.add("Account", {
  name: "Meeting",
  actionClassName: "Quovane.ActionMeeting",
  position: 2,
  modelName: "Activity",
  sourceModelColumnNames: ["Id", "PrimaryContact", "Address"],
  destinationModelColumnNames: ["Account", "Contact", "Location"],
  evaluateModelColumnConfig: [],
  defineTitle: "Sys.Action.Meeting.Title",
});
Quovane.sdk.Actions.add("Account", { name: "Copy", actionClassName: "Quovane.ActionCopy", position: 3 });
Quovane.sdk.Actions.add("Account", { name: "Delete", actionClassName: "Quovane.ActionDelete", position: 4 });

// The rule is triggered by either column, with the country as the parent and the city as the
// child.
Quovane.sdk.Model.addBusinessRule("Account", {
  name: "TownInCountry",
  ruleType: Quovane.RuleTypes.MutualFiltration,
  triggeredByColumns: ["Country", "City"],
  connections: [{ parent: "Country", child: "City" }],
});
// Equal times pass: with OpensAt at 9:00, a ClosesAt of 9:00 is accepted and one of 8:30 is not.
Quovane.sdk.Model.addBusinessRule("Account", {
  name: "ClosesAfterOpening",
  ruleType: Quovane.RuleTypes.Comparison,
  triggeredByColumns: ["OpensAt", "ClosesAt"],
  leftColumn: "ClosesAt",
  comparisonOperation: Quovane.ComparisonTypes.GreaterOrEqual,
  rightColumn: "OpensAt",
});
