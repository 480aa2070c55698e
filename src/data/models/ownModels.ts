import { type ColumnType, ColumnTypes, Proxies, ProxyType } from "#core/vocabulary/enums";
import type { ColumnConfig } from "./columns";
import type { ModelDescription } from "./modelFactory";

const { string, number, guid, bool, decimal, datetime, binary } = ColumnTypes;

/** Columns in the order of the table: each with its type or, for a lookup, the name of the model to which it refers. */
type Columns = Record<string, ColumnType | string>;

const stamps = {
  CreatedBy: "Contact",
  CreatedOn: datetime,
  ModifiedBy: "Contact",
  ModifiedOn: datetime,
} satisfies Columns;
const system = { Id: guid, ...stamps } satisfies Columns;

type Entry = Omit<ModelDescription, "name" | "columns"> & { columns: Columns };

const isSystem = true;

const logColumns = {
  ...system,
  ModelName: string,
  RecordId: guid,
  RecordPrimaryDisplayValue: string,
  Action: string,
  ColumnNames: string,
  ActionDateTime: datetime,
  IsSplit: bool,
} satisfies Columns;
const joined = (value: unknown) => (Array.isArray(value) ? value.join(",") : value);

/** The local system tables, in the order in which they are made. */
export const systemTables = {
  SysMobileApplicationSettings: {
    isSystem,
    primaryDisplayColumnName: "Login",
    options: { proxy: Proxies.SQLite },
    columns: {
      ...system,
      Login: string,
      Password: string,
      WorkspaceId: string,
      ServerUrl: string,
      ContactId: guid,
      ContactName: string,
      AccountId: guid,
      AccountName: string,
      CultureName: string,
      ApplicationRevision: number,
      NewApplicationRevision: number,
      BackgroundSyncMode: number,
      LastSyncDate: datetime,
      LastSysLogDate: datetime,
      LastUpdateCheckDate: datetime,
      WorkplaceCode: string,
      ProductInfo: string,
      UtcOffset: decimal,
      UserId: guid,
      IsDevMode: bool,
      AuthScheme: string,
      DateTimeFormat: string,
      DateFormat: string,
      TimeFormat: string,
      ShortMonthDayFormat: string,
      ShortYearMonthFormat: string,
      LastCallerIdSyncDate: datetime,
      RestrictBackgroundMobileData: bool,
      ClientCertificateFilePath: string,
      ClientCertificatePassword: string,
    },
  },
  SysMobileSyncDate: {
    isSystem,
    primaryDisplayColumnName: "ModelName",
    columns: { ...system, ModelName: string, Key: string, LastSyncDate: datetime },
  },
  SysMobileLog: {
    isSystem,
    primaryDisplayColumnName: "RecordPrimaryDisplayValue",
    columns: logColumns,
    fields: Object.keys(logColumns).map((name) => (name === "ColumnNames" ? { name, convert: joined } : name)),
    operations: {
      /** The names of the changed columns; none stands for all. */
      getLogColumnNames(): string[] {
        const names = this.get("ColumnNames");
        return names ? names.split(",") : [];
      },
    },
  },
  SysMobileSyncErrorLog: {
    isSystem,
    columns: {
      Id: guid,
      SysMobileLog: "SysMobileLog",
      Title: string,
      Text: string,
      AdditionalData: string,
      ...stamps,
    },
    fields: [...Object.keys(system), "SysMobileLog", "Title", "Text", "AdditionalData"],
  },
  SysMobileLookup: { isSystem, primaryDisplayColumnName: "Name", columns: { Id: guid, Name: string, ...stamps } },
  SysMobileSettings: {
    isSystem,
    primaryDisplayColumnName: "Code",
    columns: { ...system, Code: string, Value: string },
  },
  SysAdminUnit: {
    primaryDisplayColumnName: "Name",
    options: { defaultProxyType: ProxyType.Online },
    columns: {
      ...system,
      Name: string,
      Contact: "Contact",
      Account: "Account",
      SysAdminUnitTypeValue: number,
      Active: bool,
    },
  },
  Feature: { primaryDisplayColumnName: "Name", columns: { ...system, Name: string, Code: string } },
  AdminUnitFeatureState: {
    primaryDisplayColumnName: "Name",
    columns: { ...system, Feature: "Feature", FeatureState: number, SysAdminUnit: "SysAdminUnit" },
  },
  SysMobileFeature: {
    isSystem,
    primaryColumnName: "Code",
    primaryDisplayColumnName: "Code",
    columns: { ...system, Code: string, Value: number },
  },
  SysMobileProfile: {
    isSystem,
    primaryDisplayColumnName: "Key",
    columns: { Id: guid, Key: string, Value: string, ...stamps },
  },
  SysMobileFileCache: { isSystem, columns: { Id: guid, Path: string, ...stamps } },
  SysLog: {
    isSystem,
    primaryDisplayColumnName: "Message",
    columns: { Id: guid, Message: string, Component: string, Duration: number, ...stamps },
  },
  SysMobileWorkplace: {
    isSystem,
    primaryDisplayColumnName: "Name",
    columns: { Id: guid, Name: string, Code: string, ...stamps },
  },
  SysMobileServer: { isSystem, primaryDisplayColumnName: "Url", columns: { Id: guid, Url: string, ...stamps } },
  SysMobileWebAppSetting: {
    isSystem,
    also: "Quovane.model.SysMobileWebAppSetting",
    primaryDisplayColumnName: "Name",
    columns: { Id: guid, Name: string, Value: string },
  },
  SysMobileRecents: {
    isSystem,
    also: "Quovane.model.SysMobileRecents",
    primaryDisplayColumnName: "ModelName",
    columns: { ...system, ModelName: string, RecordId: guid, IsValid: bool },
  },
  SysMobileData: {
    isSystem,
    also: "Quovane.SysMobileData",
    primaryDisplayColumnName: "Key",
    columns: { Id: guid, Key: string, Value: string },
  },
  SysMobileProfileData: {
    isSystem,
    primaryColumnName: "Key",
    primaryDisplayColumnName: "Key",
    columns: { ...system, Key: string, Value: string },
  },
} satisfies Record<string, Entry>;

/** Models without a local table of their own making: of the server, stand-ins until it describes them, lists in memory. */
export const otherModels = {
  SysSettings: {
    primaryDisplayColumnName: "Name",
    options: { proxy: Proxies.OData },
    columns: { Id: guid, Code: string },
  },
  SysSettingsValue: {
    options: { proxy: Proxies.OData },
    columns: {
      Id: guid,
      SysSettings: "SysSettings",
      BooleanValue: bool,
      GuidValue: guid,
      SysAdminUnit: "SysAdminUnit",
    },
  },
  MobileData: {
    primaryDisplayColumnName: "Key",
    statics: { DemoDatabaseKey: "MobileDatabase" },
    columns: { ...system, Key: string, Data: binary },
  },
  DuplicatesHistory: {
    idProperty: "OldRecordId",
    columns: { ...system, OldRecordId: string, NewRecordId: string, SchemaTableName: string },
  },
  PushNotificationToken: {
    primaryDisplayColumnName: "Token",
    columns: { ...system, Token: string, SysAdminUnit: "SysAdminUnit", Service: "PushNotificationService" },
  },
  PushNotificationService: {
    primaryDisplayColumnName: "Name",
    columns: { ...system, Name: string, Settings: string, ClassName: string, Enabled: bool },
  },
  Contact: { primaryDisplayColumnName: "Name", columns: { ...system, Name: string } },
  Account: { primaryDisplayColumnName: "Name", columns: { ...system, Name: string } },
  SysBackgroundSyncModeModel: {
    isSystem,
    primaryDisplayColumnName: "Name",
    columns: { Id: number, Name: string, ...stamps },
  },
  SysDemoSite: {
    isSystem,
    primaryDisplayColumnName: "Url",
    columns: { Id: string, Url: string, UserName: string, Password: string },
  },
  /** A certificate among the application's files, to be chosen for signing in. */
  "Quovane.model.CertificatePageFile": { primaryDisplayColumnName: "Path", columns: { Id: string, Path: string } },
  "Quovane.model.FoldersModel": {
    also: "Quovane.FoldersModel",
    primaryDisplayColumnName: "Name",
    statics: { Parent: null },
    columns: {},
    fields: ["Id", "FolderType", "Name", "HasChildren", "Group", "Folder", "Parent"],
  },
  "Quovane.model.SimpleModel": { primaryDisplayColumnName: "Id", columns: {}, fields: ["Id", "Data"] },
} satisfies Record<string, Entry>;

export function describe(name: string, { columns, ...entry }: Entry): ModelDescription {
  const toConfig = (type: ColumnType | string): ColumnConfig =>
    typeof type === "string" ? { columnType: ColumnTypes.lookup, modelName: type } : { columnType: type };
  return {
    ...entry,
    name,
    columns: Object.entries(columns).map(([column, type]) => ({ name: column, ...toConfig(type) })),
  };
}
