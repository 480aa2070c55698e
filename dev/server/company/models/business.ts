/*
 * Describes the business models as data: for each one a name, a caption, its columns and, where
 * needed, options. The column keys are the ones that the generated rows use, so renaming a column
 * here means renaming it in the data as well. References name their target model as text, which
 * lets Account and Contact point to each other whatever their order in the list. Small option
 * objects for defaults, required columns and copying are spread together to make up a column's
 * settings.
 */
import { accountType, activityCategory, activityStatus, dealStage } from "../ids";
import { binary, bool, choice, date, datetime, decimal, model, number, required, text, time, to } from "./describe";

/**
 * A fixed default, given as text even when the column is not: "true" for a yes-or-no column and
 * "1" for a quantity. For a reference it is the identifier of the chosen record.
 */
const always = (value: string) => ({ defaultValue: value, defaultValueType: "Const" as const });
/**
 * Stores the name of a system value and not the value itself, so nothing is worked out when this
 * module loads. It serves the owner and the start of an activity.
 */
const now = (macro: string) => ({ defaultValue: macro, defaultValueType: "SystemValue" as const });
/** What a copy of a record must not share with it. */
const own = { isValueCloneable: false };

/**
 * One object shared by Account, Contact, Activity and Deal, so a change here reaches all four.
 * SalesTarget declares an Owner of its own, which is required and has no default.
 */
const owner = to("Contact", "Owner", now("CurrentUserContact"));
/**
 * Shared by the same four models as the owner.
 */
const notes = text("Notes");

/**
 * Address columns for Account and Contact. Account spreads them and then sets Country again: the
 * later entry wins but keeps its place among the columns, and only Account's copy gains the
 * default from the DefaultCountry setting. A contact's country starts without one.
 */
const place = {
  Country: to("Country", "Country"),
  City: to("City", "City"),
  PostalCode: text("Postcode"),
  Address: text("Address"),
};

/**
 * Models without a Name column say what represents a record, such as Number or Title, while
 * DealProduct and SalesTarget pass undefined because they have no such column. The cascade option
 * marks the references from contact options, attachments and products in a deal to the record they
 * belong to; these references are required too. Status and Stage combine a default with the rule
 * against copying, so that a copy does not take over how far the original has come. The Name and
 * IsFinal columns near the end receive the rows of lookups.
 */
export const business = [
  model(
    "Account",
    "Account",
    {
      Name: text("Name", required),
      Logo: to("SysImage", "Logo", own),
      Type: to("AccountType", "Type", always(accountType.prospect)),
      Industry: to("Industry", "Industry"),
      Parent: to("Account", "Parent company"),
      PrimaryContact: to("Contact", "Primary contact", own),
      Owner: owner,
      Phone: text("Phone"),
      Email: text("Email"),
      Web: text("Website"),
      ...place,
      Country: { ...place.Country, defaultValue: "DefaultCountry", defaultValueType: "Settings" },
      Latitude: decimal("Latitude"),
      Longitude: decimal("Longitude"),
      AnnualRevenue: decimal("Annual revenue, £"),
      Employees: number("Employees"),
      OpensAt: time("Opens at"),
      ClosesAt: time("Closes at"),
      Notes: notes,
    },
    { primaryImageColumnName: "Logo" },
  ),
  model(
    "Contact",
    "Contact",
    {
      Name: text("Full name", required),
      Photo: to("SysImage", "Photo", own),
      Account: to("Account", "Account"),
      JobTitle: text("Job title"),
      Owner: owner,
      MobilePhone: text("Mobile phone", own),
      Phone: text("Business phone"),
      Email: text("Email", own),
      BirthDate: date("Date of birth", own),
      ...place,
      Confirmed: bool("Details confirmed", always("true")),
      Notes: notes,
    },
    { primaryImageColumnName: "Photo" },
  ),
  model(
    "ContactCommunication",
    "Contact option",
    {
      Contact: to("Contact", "Contact", { ...required, cascade: true }),
      CommunicationType: to("CommunicationType", "Type", required),
      Number: text("Number or address", required),
    },
    { display: "Number" },
  ),
  model("ContactFile", "Attachment", {
    Name: text("File name", required),
    Contact: to("Contact", "Contact", { ...required, cascade: true }),
    Data: binary("File"),
  }),
  model(
    "Activity",
    "Activity",
    {
      Title: text("Subject", required),
      StartDate: datetime("Start", { ...required, ...now("CurrentDateTime") }),
      DueDate: datetime("Due", required),
      Category: to("ActivityCategory", "Category", always(activityCategory.meeting)),
      Status: to("ActivityStatus", "Status", { ...always(activityStatus.planned), ...own }),
      Owner: owner,
      Contact: to("Contact", "Contact"),
      Account: to("Account", "Account"),
      Deal: to("Deal", "Deal"),
      Location: text("Location"),
      Notes: notes,
      Result: text("Result", own),
    },
    { display: "Title" },
  ),
  model(
    "Deal",
    "Deal",
    {
      Name: text("Name", required),
      Account: to("Account", "Account"),
      Contact: to("Contact", "Contact"),
      Stage: to("DealStage", "Stage", { ...always(dealStage.qualification), ...own }),
      Amount: decimal("Amount, £", own),
      Probability: number("Probability, %", own),
      CloseDate: date("Closing date", own),
      Owner: owner,
      Notes: notes,
    },
    { useRecordDeactivation: true },
  ),
  model(
    "DealProduct",
    "Product in deal",
    {
      Deal: to("Deal", "Deal", { ...required, cascade: true }),
      Product: to("Product", "Product", required),
      Quantity: number("Quantity", always("1")),
      Price: decimal("Price, £"),
      Amount: decimal("Amount, £"),
    },
    { display: undefined },
  ),
  model(
    "SalesTarget",
    "Sales target",
    {
      Owner: to("Contact", "Who", required),
      Amount: decimal("Amount in a month, £", required),
    },
    { display: undefined },
  ),
  model("Product", "Product", {
    Name: text("Name", required),
    Code: text("Item code", { isUnique: true, ...own }),
    Category: text("Category"),
    Price: decimal("Price, £"),
    Unit: text("Unit"),
    InStock: number("In stock"),
    IsAvailable: bool("Available", always("true")),
    Description: text("Description"),
  }),
  model(
    "Order",
    "Order",
    {
      Number: text("Number", { ...required, ...own }),
      Account: to("Account", "Account"),
      Date: date("Date"),
      Amount: decimal("Amount, £"),
      Replaces: to("Order", "Replaces order"),
      SignedCopy: binary("Signed copy"),
    },
    { display: "Number" },
  ),
  model(
    "Visit",
    "Visit",
    {
      Title: text("Purpose", required),
      Account: to("Account", "Account"),
      StartDate: datetime("Arrival"),
      Latitude: decimal("Latitude"),
      Longitude: decimal("Longitude"),
      Report: text("Report"),
    },
    { display: "Title" },
  ),
  model("ActivityStatus", "Activity status", {
    Name: choice,
    IsFinal: bool("Ends the activity"),
  }),
  model("ActivityCategory", "Activity category", {
    Name: choice,
  }),
  model("AccountType", "Account type", {
    Name: choice,
  }),
  model("Industry", "Industry", {
    Name: choice,
  }),
  model("DealStage", "Deal stage", {
    Name: choice,
    Position: number("Position"),
    Probability: number("Probability, %"),
    IsFinal: bool("Closes the deal"),
  }),
  model("CommunicationType", "Contact option type", {
    Name: choice,
  }),
  model("Country", "Country", {
    Name: choice,
    Code: text("Country code"),
  }),
  model("City", "City", {
    Name: text("Name", required),
    Country: to("Country", "Country", required),
  }),
];
