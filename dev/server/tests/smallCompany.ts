/*
 * Describes a whole company as fixed data: its rows, the models they belong to, its users and its
 * configuration. Identifiers tie these together: user 901 is the SysAdminUnit row 901, whose
 * Contact is row 1, and SysUserInRole puts that user into the role 911. The small helpers build
 * the models, and those in ownModels are taken from the system's own definitions instead. A number
 * that changes in one place must change wherever else it is used.
 */
import type { Company } from "../company/company";
import { system } from "../company/models/system";
import type { Column, Model, Row } from "../store/model";

const text = (name: string, more: Partial<Column> = {}): Column => ({ name, type: "string", ...more });
/**
 * A column named like its model needs no second argument: lookup("Account") refers to Account,
 * while lookup("Owner", "Contact") must say so. To pass more, name the model even then.
 */
const lookup = (name: string, model = name, more: Partial<Column> = {}): Column => ({
  name,
  type: "lookup",
  referenceSchemaName: model,
  ...more,
});
/**
 * The first column becomes the one by which a record is displayed, so the order of columns
 * matters: an Activity goes by its Title.
 */
const model = (name: string, columns: Column[], more: Partial<Model> = {}): Model => ({
  name,
  caption: { "en-GB": name },
  primaryDisplayColumnName: columns[0]?.name,
  columns,
  ...more,
});

/** A readable identifier: `id(12)` is "00000000-0000-4000-8000-000000000012". */
export const id = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, "0")}`;

/**
 * This is the contact's identifier; the user of that name has id(901).
 */
export const ann = id(1);
/**
 * Alpha names Ann as its primary contact and Ann names Alpha as her account, so in no order do all
 * rows come after those they refer to.
 */
const alpha = id(101);
const beta = id(102);

/**
 * Several rows are edge cases to keep. Contact 3 refers to account 199, which has no row, and
 * contact 4 has nothing but a name, with characters that need escaping. The call at 22:30 UTC on 1
 * May falls on 2 May two hours to the east. Setting 942 has three values: true for no unit in
 * particular, false for the role 911, to which ann belongs, and true for 912. Users eva and ivo
 * have no contact.
 */
const rows: [string, Row[]][] = [
  ["SysImage", [{ Id: id(301), Name: "ann.png", Data: Uint8Array.from([0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10]) }]],
  [
    "Account",
    [
      { Id: alpha, Name: "Alpha", Amount: "12.50", PrimaryContact: ann },
      { Id: beta, Name: "beta & Söhne", Amount: "7", Owner: id(2) },
    ],
  ],
  [
    "Contact",
    [
      { Id: ann, Name: "Ann O'Neil", Account: alpha, BirthDate: "1968-05-01", Photo: id(301), IsActive: true },
      { Id: id(2), Name: "Ben Smith", Account: beta, Owner: ann, Age: 41, WakesAt: "06:30:00", IsActive: false },
      { Id: id(3), Name: "Юлия Смирнова", Account: id(199), Owner: id(2), Age: 35 },
      { Id: id(4), Name: "100% <b>" },
    ],
  ],
  [
    "Activity",
    [
      { Id: id(201), Title: "Call", Contact: ann, StartDate: "2026-05-01T22:30:00.000Z", Minutes: 10 },
      { Id: id(202), Title: "Visit", Contact: ann, StartDate: "2026-05-04T08:00:00.000Z", Minutes: 50 },
      { Id: id(203), Title: "call back", Contact: id(2), StartDate: "2026-06-01T08:00:00.000Z" },
    ],
  ],
  ["ContactCommunication", [{ Id: id(401), Number: "+44 1", Contact: id(2) }]],
  [
    "SysAdminUnit",
    [
      { Id: id(901), Name: "ann", Contact: ann, SysAdminUnitTypeValue: 4 },
      { Id: id(902), Name: "ben", Contact: id(2), SysAdminUnitTypeValue: 4 },
      { Id: id(911), Name: "Sales", SysAdminUnitTypeValue: 0 },
      { Id: id(912), Name: "Support", SysAdminUnitTypeValue: 0 },
      { Id: id(903), Name: "eva", SysAdminUnitTypeValue: 4 },
      { Id: id(904), Name: "ivo", SysAdminUnitTypeValue: 4 },
    ],
  ],
  ["SysUserInRole", [{ Id: id(921), SysUser: id(901), SysRole: id(911) }]],
  [
    "SysMobileWorkplace",
    [
      { Id: id(931), Name: "Sales", Code: "Sales" },
      { Id: id(932), Name: "Field service", Code: "Field" },
    ],
  ],
  [
    "SysSettings",
    [
      { Id: id(941), Code: "MobileApplicationMode" },
      { Id: id(942), Code: "RunMobileSyncInService" },
      { Id: id(943), Code: "VisitRadius" },
    ],
  ],
  [
    "SysSettingsValue",
    [
      { Id: id(951), SysSettings: id(941), GuidValue: "180ffa44-10f5-42e7-8762-76c1c095283b" },
      { Id: id(952), SysSettings: id(942), BooleanValue: true },
      { Id: id(953), SysSettings: id(942), SysAdminUnit: id(911), BooleanValue: false },
      { Id: id(954), SysSettings: id(942), SysAdminUnit: id(912), BooleanValue: true },
      { Id: id(955), SysSettings: id(943), IntegerValue: 200 },
    ],
  ],
];

/** By these a server tells its clients how to work. */
const ownModels = new Set([
  "SysUserInRole",
  "SysMobileWorkplace",
  "SysSettings",
  "SysSettingsValue",
  "Feature",
  "AdminUnitFeatureState",
  "DuplicatesHistory",
]);

/** A company of a few records, for tests of the server itself. */
export const smallCompany: Company = {
  models: [
    model("SysImage", [text("Name"), { name: "Data", type: "image" }]),
    model("Account", [
      text("Name", { isRequired: true }),
      { name: "Amount", type: "decimal" },
      lookup("PrimaryContact", "Contact"),
      lookup("Owner", "Contact"),
    ]),
    model(
      "Contact",
      [
        text("Name", { isRequired: true }),
        text("Email", { isUnique: true }),
        lookup("Account"),
        lookup("Owner", "Contact"),
        lookup("Photo", "SysImage"),
        { name: "BirthDate", type: "date" },
        { name: "WakesAt", type: "time" },
        { name: "Age", type: "number" },
        { name: "IsActive", type: "bool" },
      ],
      { useRecordDeactivation: true },
    ),
    model("Activity", [
      text("Title", { isRequired: true }),
      lookup("Contact"),
      { name: "StartDate", type: "datetime" },
      { name: "Minutes", type: "number" },
    ]),
    model("ContactCommunication", [text("Number"), lookup("Contact", "Contact", { cascade: true })]),
    model("SysAdminUnit", [text("Name"), lookup("Contact"), { name: "SysAdminUnitTypeValue", type: "number" }]),
    ...system.filter(({ name }) => ownModels.has(name)),
  ],
  makeFile: (text) => Buffer.from(text),
  // Each call gives the same arrays, not copies: a row changed in place stays changed for later
  // callers in the same process.
  rows: () => rows,
  towns: [],
  users: [
    { id: id(901), name: "ann", culture: "en-GB" },
    { id: id(902), name: "ben", culture: "de-DE", refused: { Account: ["delete"] } },
    { id: id(903), name: "eva", culture: "en-GB", hasExpiredPassword: true },
    { id: id(904), name: "ivo", culture: "en-GB", refused: { "*": ["read", "write", "delete"] } },
  ],
  configuration: {
    manifest: [{ Models: { Contact: {} }, Modules: { Contact: { Model: "Contact", Title: "ContactSectionTitle" } } }],
    titles: { ContactSectionTitle: { "en-GB": "Contacts", "de-DE": "Kontakte" } },
    modules: { MobileContactModelConfig: 'Quovane.sdk.GridPage.setPrimaryColumn("Contact", "Name");\n' },
    generatedPages: { MobileContactGridPage: { modelName: "Contact", pageType: "Grid" } },
  },
};
