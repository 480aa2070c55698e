// Contacts: the people whom the sales office talks to.

Quovane.sdk.GridPage.setTitle("Contact", "ContactSectionTitle");
Quovane.sdk.GridPage.setPrimaryColumn("Contact", "Name");
Quovane.sdk.GridPage.setSubtitleColumns("Contact", ["JobTitle", "Account"]);
// The record page reads the same image through setImageConfig, column by column; both places name
// "NoPhoto" for contacts without one.
Quovane.sdk.GridPage.setImageColumn("Contact", "Photo.Data", "NoPhoto");
Quovane.sdk.GridPage.setOrderByColumns("Contact", { column: "Name", orderType: Quovane.OrderTypes.ASC });
Quovane.sdk.GridPage.setSearchColumns("Contact", ["Name", "Account", "Email"]);
// The filter offers records of Account itself, so its choices are firms and not a short list of
// kinds.
Quovane.sdk.GridPage.setAdditionalFilterModule("Contact", {
  name: "Account",
  type: Quovane.FilterModuleTypes.Lookup,
  columnName: "Account",
  modelName: "Account",
  title: LocalizableStrings["AccountFilterTitle"],
  pickerTitle: LocalizableStrings["AccountFilterTitle"],
  isExtra: true,
});

Quovane.sdk.LookupGridPage.setPrimaryColumn("Contact", "Name");
Quovane.sdk.LookupGridPage.setSubtitleColumns("Contact", ["Account"]);
Quovane.sdk.LookupGridPage.setSearchColumn("Contact", "Name");

Quovane.sdk.RecordPage.setTitle("Contact", "preview", "ContactPageTitle");
Quovane.sdk.RecordPage.setTitle("Contact", "update", "ContactPageTitle");
Quovane.sdk.RecordPage.setTitle("Contact", "create", "NewContactPageTitle");
Quovane.sdk.RecordPage.setImageConfig("Contact", {
  column: "Photo",
  imageDataColumnName: "Data",
  imageDisplayColumnName: "Name",
  defaultImageId: "NoPhoto",
});

Quovane.sdk.RecordPage.addColumnSet("Contact", { name: "primaryColumnSet", isPrimary: true }, [
  { name: "Name", useAsLabel: true, placeHolder: "ContactNamePlaceholder" },
  { name: "JobTitle" },
  { name: "Account" },
  { name: "MobilePhone", viewType: Quovane.ViewTypes.Phone },
  { name: "Phone", viewType: Quovane.ViewTypes.Phone },
  { name: "Email", viewType: Quovane.ViewTypes.Email },
]);

// Each row is a ContactCommunication whose Contact column holds the Id of this contact. How a
// Number is shown depends on the CommunicationType of its own row, so the type has to stay among
// the columns. The action AddNumber finds this detail by its name.
Quovane.sdk.RecordPage.addEmbeddedDetail(
  "Contact",
  {
    name: "Communications",
    position: 1,
    title: "ContactOptionsTitle",
    modelName: "ContactCommunication",
    primaryKey: "Id",
    foreignKey: "Contact",
    orderByColumns: ["CommunicationType", "Number"],
    displaySeparator: false,
    isInPlaceEditingMode: true,
    previewConfig: { valueColumn: "Number", label: { column: "CommunicationType" } },
  },
  [
    { name: "CommunicationType", useAsLabel: true, label: { emptyText: "ContactOptionPlaceholder" } },
    {
      name: "Number",
      hideLabel: true,
      placeHolder: "ContactNumberPlaceholder",
      viewType: { typeColumn: "CommunicationType" },
    },
  ],
);

// Position 2 leaves the place before it to the embedded detail, which stands at 1.
Quovane.sdk.RecordPage.addColumnSet(
  "Contact",
  { name: "addressColumnSet", position: 2, title: "AddressTitle", collapsible: true, isCollapsed: true },
  [
    {
      name: "Address",
      viewType: Quovane.ViewTypes.Map,
      typeConfig: { additionalMapColumns: ["City", "Country"] },
    },
    { name: "PostalCode" },
    { name: "City" },
    { name: "Country" },
  ],
);

// The choice of an Owner is limited to colleagues by the rule OwnedByColleagues.
Quovane.sdk.RecordPage.addColumnSet("Contact", { name: "moreColumnSet", position: 3, title: "MoreTitle" }, [
  { name: "BirthDate" },
  { name: "Owner" },
  { name: "Confirmed" },
  { name: "Notes", isMultiline: true },
]);

// Contact in the activity is matched with Id in the contact. The source and destination columns
// pair up by place.
Quovane.sdk.Details.add("Contact", {
  name: "Activities",
  position: 10,
  title: "ActivitySectionTitle",
  model: "Activity",
  parentColumnName: "Contact",
  masterColumnName: "Id",
  // What is planned with somebody belongs to their account, too.
  sourceModelColumnNames: ["Account"],
  destinationModelColumnNames: ["Account"],
});
// A deal added here takes over the contact's account, as an activity does.
Quovane.sdk.Details.add("Contact", {
  name: "Deals",
  position: 11,
  title: "DealSectionTitle",
  model: "Deal",
  parentColumnName: "Contact",
  sourceModelColumnNames: ["Account"],
  destinationModelColumnNames: ["Account"],
  showForVisibleModule: true,
});
// The name "Files" is also what setChangeModes goes by below, so the two have to stay the same.
Quovane.sdk.Details.add("Contact", {
  name: "Files",
  position: 12,
  title: "FilesTitle",
  model: "ContactFile",
  parentColumnName: "Contact",
});
// Files come from the office: on the way they are read.
Quovane.sdk.Details.setChangeModes("Contact", "Files", []);

// Data holds the file, and its Name is what the user reads.
Quovane.sdk.RecordPage.addColumnSet("ContactFile", { name: "primaryColumnSet", isPrimary: true }, [
  { name: "Data", displayColumn: "Name" },
  { name: "Contact" },
  { name: "CreatedOn" },
]);
Quovane.sdk.GridPage.setTitle("ContactFile", "FilesTitle");
Quovane.sdk.GridPage.setPrimaryColumn("ContactFile", "Name");
Quovane.sdk.GridPage.setSubtitleColumns("ContactFile", ["CreatedOn"]);
// The newest file stands first.
Quovane.sdk.GridPage.setOrderByColumns("ContactFile", { column: "CreatedOn", orderType: Quovane.OrderTypes.DESC });

// Both numbers are offered to the action, the mobile one before the other.
Quovane.sdk.Actions.add("Contact", {
  name: "Phone",
  actionClassName: "Quovane.ActionPhone",
  position: 1,
  isVisibleInGrid: true,
  isRecordAction: true,
  columns: ["MobilePhone", "Phone"],
});
Quovane.sdk.Actions.add("Contact", {
  name: "Email",
  actionClassName: "Quovane.ActionEmail",
  position: 2,
  isVisibleInGrid: true,
  isRecordAction: true,
  columns: ["Email"],
});
// The lists pair up by place: Id goes to Contact, Account to Account, and Account.Address to
// Location. So the meeting is placed at the firm's address and not at the contact's own. The owner
// isn't copied from the contact: the macro stands for the user who plans the meeting.
Quovane.sdk.Actions.add("Contact", {
  name: "Meeting",
  actionClassName: "Quovane.ActionMeeting",
  position: 3,
  isVisibleInGrid: true,
  modelName: "Activity",
  sourceModelColumnNames: ["Id", "Account", "Account.Address"],
  destinationModelColumnNames: ["Contact", "Account", "Location"],
  evaluateModelColumnConfig: [
    { column: "Owner", value: { isMacros: true, value: Quovane.ValueMacros.CurrentUserContact } },
  ],
  defineTitle: "Sys.Action.Meeting.Title",
});
// The contact list itself knows what to do when this is chosen.
Quovane.sdk.Actions.add("Contact", {
  name: "ShowAccount",
  title: "ShowAccountTitle",
  icon: { ImageId: "AccountSection" },
  position: 4,
  useMask: false,
  isVisibleInGrid: true,
  isVisibleInPreview: false,
});
// detailName has to match the name of the embedded detail above. Position 4 is also that of
// ShowAccount, which is kept out of the preview.
Quovane.sdk.Actions.add("Contact", {
  name: "AddNumber",
  type: "addEmbeddedDetailRecord",
  title: "AddNumberTitle",
  iconCls: Quovane.ActionIcons.Communication,
  position: 4,
  detailName: "Communications",
});
Quovane.sdk.Actions.add("Contact", { name: "Copy", actionClassName: "Quovane.ActionCopy", position: 5 });
Quovane.sdk.Actions.add("Contact", { name: "Delete", actionClassName: "Quovane.ActionDelete", position: 6 });
