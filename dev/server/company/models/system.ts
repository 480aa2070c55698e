import { binary, bool, guid, image, model, number, required, text, to } from "./describe";

/** What the server and its clients need to work: users, pictures, settings, switches, and records of what happened. */
export const system = [
  model("SysImage", "Picture", {
    Name: text("Name"),
    Data: image("Picture"),
  }),
  model("SysAdminUnit", "User or role", {
    Name: text("Name", required),
    Contact: to("Contact", "Contact"),
    Account: to("Account", "Account"),
    SysAdminUnitTypeValue: number("Type", required),
    Active: bool("Active"),
  }),
  model("SysUserInRole", "Role of a user", {
    SysUser: to("SysAdminUnit", undefined, { ...required, cascade: true }),
    SysRole: to("SysAdminUnit", undefined, { ...required, cascade: true }),
  }),
  model("SysMobileWorkplace", "Workplace", {
    Name: text("Name", required),
    Code: text("Code", required),
  }),
  model("SysSettings", "System setting", {
    Code: text("Code", { ...required, isUnique: true }),
    Name: text("Name"),
  }),
  model("SysSettingsValue", "Value of a setting", {
    SysSettings: to("SysSettings", undefined, { ...required, cascade: true }),
    SysAdminUnit: to("SysAdminUnit"),
    TextValue: text(),
    IntegerValue: number(),
    BooleanValue: bool(),
    GuidValue: guid(),
  }),
  model("Feature", "Feature", {
    Name: text("Name"),
    Code: text("Code", { ...required, isUnique: true }),
  }),
  model("AdminUnitFeatureState", "State of a feature", {
    Feature: to("Feature", undefined, { ...required, cascade: true }),
    SysAdminUnit: to("SysAdminUnit", undefined, { ...required, cascade: true }),
    FeatureState: number(),
  }),
  model("PushNotificationService", "Push service", {
    Name: text("Name", required),
    Settings: text(),
    ClassName: text(),
    Enabled: bool(),
  }),
  model(
    "PushNotificationToken",
    "Push token",
    { Token: text(undefined, required), Service: to("PushNotificationService"), SysAdminUnit: to("SysAdminUnit") },
    { display: "Token" },
  ),
  model("DuplicatesHistory", "Merged record", {
    OldRecordId: text(),
    NewRecordId: text(),
    SchemaTableName: text(),
  }),
  model(
    "MobileData",
    "Mobile data",
    { Key: text(), Data: binary() },
    {
      display: "Key",
    },
  ),
  model("Folder", "Folder", {
    Name: text("Name", required),
    ModelName: text(undefined, required),
    FolderType: number(undefined, required),
    Parent: to("Folder", undefined, { cascade: true }),
    Filter: text(),
  }),
];
