import { platform } from "#core/platform/platform";
import { type SecretName, secretStoreService } from "#core/services/secretStore";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { SettingsImage, type SettingsSave } from "./settingsImage";

const serverColumns = ["ServerUrl", "WorkspaceId", "ProductInfo", "AuthScheme"] as const;
const applicationColumns = [
  "ApplicationRevision",
  "NewApplicationRevision",
  "LastSysLogDate",
  "IsDevMode",
  "LastCallerIdSyncDate",
  "WorkplaceCode",
  "Login",
  "Password",
  "RestrictBackgroundMobileData",
  "BackgroundSyncMode",
  "LastSyncDate",
  "LastUpdateCheckDate",
  "ClientCertificateFilePath",
  "ClientCertificatePassword",
] as const;
/** What the server knows of the signed-in user. */
export const userColumns = [
  "ContactId",
  "ContactName",
  "AccountId",
  "AccountName",
  "CultureName",
  "UtcOffset",
  "UserId",
  "DateTimeFormat",
  "DateFormat",
  "TimeFormat",
  "ShortMonthDayFormat",
  "ShortYearMonthFormat",
] as const;
const columns = [...serverColumns, ...applicationColumns, ...userColumns] as const;
const secrets: ReadonlySet<string> = new Set<SecretName>(["Password", "ClientCertificatePassword"]);
const openColumns = columns.filter((name) => !secrets.has(name));

type Column = (typeof columns)[number];

const propertyOf = (column: string) => column.charAt(0).toLowerCase() + column.slice(1);

/** What stands for an empty column where null doesn't. */
const emptyValues = new Map<string, unknown>([
  ["ServerUrl", ""],
  ["IsDevMode", false],
]);

/** What the user info needs of a record of the settings row. */
export interface SettingsRecord {
  get(column: string): unknown;
  isModified(column: string): boolean;
}

/**
 * The settings row in memory: the server, the signed-in user with the formats of their profile, and the state of the
 * installation. Each property is a column with its first letter in lower case.
 */
class CurrentUserInfo extends Base {
  /** The server's address as the user entered it. */
  declare serverUrl: string;
  /** The workspace's number, a semicolon and its name. */
  declare workspaceId: string | null;
  declare productInfo: string | null;
  /** JSON of the server's sign-in scheme. */
  declare authScheme: string | null;
  declare applicationRevision: number | null;
  /** A downloaded revision that isn't in use yet. */
  declare newApplicationRevision: number | null;
  declare lastSysLogDate: Date | null;
  declare isDevMode: boolean;
  declare lastCallerIdSyncDate: Date | null;
  declare workplaceCode: string | null;
  declare login: string | null;
  declare restrictBackgroundMobileData: boolean | null;
  declare backgroundSyncMode: number | null;
  /** When the last synchronization ended; none before the first. */
  declare lastSyncDate: Date | null;
  declare lastUpdateCheckDate: Date | null;
  declare clientCertificateFilePath: string | null;
  declare contactId: string | null;
  declare contactName: string | null;
  declare accountId: string | null;
  declare accountName: string | null;
  declare cultureName: string | null;
  declare utcOffset: number | null;
  declare userId: string | null;
  declare dateTimeFormat: string | null;
  declare dateFormat: string | null;
  declare timeFormat: string | null;
  declare shortMonthDayFormat: string | null;
  declare shortYearMonthFormat: string | null;
  private readonly image = new SettingsImage(openColumns);
  private passwords: Partial<Record<SecretName, string | null>> = {};

  static {
    for (const name of openColumns) {
      Object.defineProperty(CurrentUserInfo.prototype, propertyOf(name), {
        get(this: CurrentUserInfo) {
          return this.image.get(name);
        },
        set(this: CurrentUserInfo, value: unknown) {
          this.image.set(name, value);
        },
      });
    }
  }

  override construct(config: Record<string, unknown>): void {
    super.construct(config);
    this.initDefaultValues();
  }

  /** The start of a script context; the protected storage keeps its passwords. */
  initDefaultValues(): void {
    this.passwords = {};
    for (const name of openColumns) this.image.load(name, this.getEmptyValue(name));
    this.image.load("IsDevMode", this.getDefaultIsDevMode());
  }

  get password(): string | null {
    return this.passwords.Password ?? null;
  }

  set password(value: string | null) {
    this.keepSecret("Password", value);
  }

  get clientCertificatePassword(): string | null {
    return this.passwords.ClientCertificatePassword ?? null;
  }

  set clientCertificatePassword(value: string | null) {
    this.keepSecret("ClientCertificatePassword", value);
  }

  private keepSecret(name: SecretName, value: string | null): void {
    this.passwords[name] = value || null;
    secretStoreService().write(name, value || null);
  }

  getDefaultIsDevMode(): boolean {
    return platform.Name === "webkit";
  }

  getPropertyName(column: string): string {
    return propertyOf(column);
  }

  getAllPropertyNames(): string[] {
    return [...columns];
  }

  /** Puts columns back to their defaults; developer mode stays. */
  clearProperties(names: readonly string[]): void {
    const properties = this as unknown as Record<string, unknown>;
    for (const name of names) {
      if (name !== "IsDevMode") properties[this.getPropertyName(name)] = this.getEmptyValue(name);
    }
  }

  private getEmptyValue(column: string): unknown {
    return emptyValues.get(column) ?? null;
  }

  clear(): void {
    this.clearProperties(columns);
  }

  /** Forgets the user and the state of the installation; what is known of the server stays. */
  clearUserData(): void {
    this.clearProperties([...applicationColumns, ...userColumns]);
  }

  /** Takes columns over from a record of the settings row. */
  saveFromRecord(record: SettingsRecord, onlyModified = false, names?: readonly string[] | null): void {
    for (const name of names ?? columns) {
      if (onlyModified && !record.isModified(name)) continue;
      const value = record.get(name);
      if (!secrets.has(name)) this.image.load(name, value ?? this.getEmptyValue(name));
      // The record has its passwords from the protected storage; one without them was saved without them.
      else if (value) this.passwords[name as SecretName] = String(value);
    }
  }

  /** The whole row but the passwords, for a save. */
  getData(): Partial<Record<Column, unknown>> {
    return Object.fromEntries(openColumns.map((name) => [name, this.image.get(name)]));
  }

  /** For who has put another database in the place of the local one: the next save of the whole row writes all of it. */
  loseRow(): void {
    this.image.loseRow();
  }

  /** For who saves the row: says which of the given columns have to be written. */
  beginSave(data: Readonly<Record<string, unknown>>): SettingsSave {
    return this.image.beginSave(data);
  }

  /** The revision of the application structure to load: the downloaded one, or else the one in use. */
  getCurrentRevision(): number | null {
    return this.newApplicationRevision || this.applicationRevision;
  }

  /** Takes the workspace's number from the end of its path; a workspace known by that number keeps its name. */
  setWorkspaceIdByPath(path: string | null | undefined): void {
    if (!path) return;
    const number = /\d*$/.exec(path)?.[0] ?? "";
    if (this.workspaceId?.split(";")[0] !== number) this.workspaceId = `${number};`;
  }
}

export const currentUserInfo = singleton(CurrentUserInfo, "Quovane.core.CurrentUserInfo", {
  also: ["Quovane.CurrentUserInfo"],
});
