// Activities: what everybody has to do, and when.

Quovane.sdk.GridPage.setTitle("Activity", "ActivitySectionTitle");
Quovane.sdk.GridPage.setPrimaryColumn("Activity", "Title");
// The schedule needs DueDate as well, which isn't named here; the page's controller adds it to the
// query itself.
Quovane.sdk.GridPage.setSubtitleColumns("Activity", ["StartDate", "Status", "Account"]);
// The title decides between activities that begin at the same time. In the detail of a record the
// page's controller replaces this order with the latest first.
Quovane.sdk.GridPage.setOrderByColumns("Activity", [
  { column: "StartDate", orderType: Quovane.OrderTypes.ASC },
  { column: "Title", orderType: Quovane.OrderTypes.ASC },
]);
Quovane.sdk.GridPage.setSearchColumns("Activity", ["Title", "Account"]);
// Today is only where the list begins. The schedule leaves this filter out, since its controller
// builds the dates from the days drawn.
Quovane.sdk.GridPage.setAdditionalFilterModule("Activity", {
  name: "Period",
  type: Quovane.FilterModuleTypes.Period,
  startDateColumnName: "StartDate",
  endDateColumnName: "DueDate",
  defaultPeriod: Quovane.DatePeriods.Today,
});
// Unlike the period, the status can also be chosen where activities are a detail of another
// record.
Quovane.sdk.GridPage.setAdditionalFilterModule("Activity", {
  name: "Status",
  type: Quovane.FilterModuleTypes.Lookup,
  columnName: "Status",
  modelName: "ActivityStatus",
  title: LocalizableStrings["ActivityStatusLabel"],
  pickerTitle: LocalizableStrings["ActivityStatusLabel"],
  isExtra: true,
  isVisibleInDetail: true,
});

// What has to be done stands before what is over.
Quovane.sdk.LookupGridPage.setOrderByColumns("ActivityStatus", ["IsFinal", "Name"]);

// The section is everybody's own diary; what colleagues do stands in the details of contacts and accounts.
Quovane.sdk.Module.addFilter(
  "Activity",
  new Quovane.Filter({
    name: "Own",
    property: "Owner",
    value: Quovane.ValueMacros.CurrentUserContact,
    valueIsMacros: true,
  }),
);

Quovane.sdk.RecordPage.setTitle("Activity", "preview", "ActivityPageTitle");
Quovane.sdk.RecordPage.setTitle("Activity", "update", "ActivityPageTitle");
Quovane.sdk.RecordPage.setTitle("Activity", "create", "NewActivityPageTitle");
// Location is shown for a single category only, by the rule PlaceOfMeetings. A StartDate moved
// behind DueDate takes the latter along, by the rule KeepsItsLength.
Quovane.sdk.RecordPage.addColumnSet("Activity", { name: "primaryColumnSet", isPrimary: true }, [
  { name: "Title", useAsLabel: true, placeHolder: "ActivityTitlePlaceholder" },
  { name: "StartDate" },
  { name: "DueDate" },
  { name: "Category" },
  { name: "Status" },
  { name: "Location", viewType: Quovane.ViewTypes.Map },
]);
// The phone number is read through the Contact column and isn't a column of the activity. Account,
// Contact and Deal narrow each other's choice by the rule PeopleOfAccount.
Quovane.sdk.RecordPage.addColumnSet("Activity", { name: "aboutColumnSet", position: 1, title: "AboutTitle" }, [
  { name: "Account" },
  { name: "Contact" },
  { name: "Contact.MobilePhone", viewType: Quovane.ViewTypes.Phone },
  { name: "Deal" },
  { name: "Owner" },
]);
// Result depends on a final status by the rule ResultWhenDone; Notes doesn't.
Quovane.sdk.RecordPage.addColumnSet("Activity", { name: "resultColumnSet", position: 2, title: "ResultTitle" }, [
  { name: "Result", hideLabel: true, isMultiline: true, placeHolder: "ActivityResultPlaceholder" },
  { name: "Notes", isMultiline: true },
]);

Quovane.sdk.Actions.add("Activity", { name: "Copy", actionClassName: "Quovane.ActionCopy", position: 1 });
Quovane.sdk.Actions.add("Activity", {
  name: "Edit",
  actionClassName: "Quovane.ActionEdit",
  position: 2,
  isVisibleInGrid: true,
  isVisibleInPreview: false,
});
Quovane.sdk.Actions.add("Activity", {
  name: "Delete",
  actionClassName: "Quovane.ActionDelete",
  position: 3,
  isVisibleInGrid: true,
});
