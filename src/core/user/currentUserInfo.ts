import { platform } from "#core/platform/platform";
import { type SecretName, secretStore } from "#core/services/secretStore";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";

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
const userColumns = [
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

type Column = (typeof columns)[number];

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
  serverUrl = "";
  /** The workspace's number, a semicolon and its name. */
  workspaceId: string | null = null;
  productInfo: string | null = null;
  /** JSON of the server's sign-in scheme. */
  authScheme: string | null = null;
  applicationRevision: number | null = null;
  /** A downloaded revision that isn't in use yet. */
  newApplicationRevision: number | null = null;
  lastSysLogDate: Date | null = null;
  isDevMode = false;
  lastCallerIdSyncDate: Date | null = null;
  workplaceCode: string | null = null;
  login: string | null = null;
  restrictBackgroundMobileData: boolean | null = null;
  backgroundSyncMode: number | null = null;
  /** When the last synchronization ended; none before the first. */
  lastSyncDate: Date | null = null;
  lastUpdateCheckDate: Date | null = null;
  clientCertificateFilePath: string | null = null;
  contactId: string | null = null;
  contactName: string | null = null;
  accountId: string | null = null;
  accountName: string | null = null;
  cultureName: string | null = null;
  utcOffset: number | null = null;
  userId: string | null = null;
  dateTimeFormat: string | null = null;
  dateFormat: string | null = null;
  timeFormat: string | null = null;
  shortMonthDayFormat: string | null = null;
  shortYearMonthFormat: string | null = null;
  private passwords: Partial<Record<SecretName, string | null>> = {};

  override construct(config: Record<string, unknown>): void {
    super.construct(config);
    this.initDefaultValues();
  }

  /** The start of a script context; the protected storage keeps its passwords. */
  initDefaultValues(): void {
    this.passwords = {};
    this.clearProperties(columns.filter((name) => !secrets.has(name)));
    this.isDevMode = this.getDefaultIsDevMode();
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
    secretStore().write(name, value || null);
  }

  getDefaultIsDevMode(): boolean {
    return platform.Name === "webkit";
  }

  getPropertyName(column: string): string {
    return column.charAt(0).toLowerCase() + column.slice(1);
  }

  getAllPropertyNames(): string[] {
    return [...columns];
  }

  /** Puts columns back to their defaults; developer mode stays. */
  clearProperties(names: readonly string[]): void {
    for (const name of names) if (name !== "IsDevMode") this.write(name, null);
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
      if (!secrets.has(name)) this.write(name, value);
      // The record has its passwords from the protected storage; one without them was saved without them.
      else if (value) this.passwords[name as SecretName] = String(value);
    }
  }

  private write(column: string, value: unknown): void {
    const properties = this as unknown as Record<string, unknown>;
    properties[this.getPropertyName(column)] = value ?? emptyValues.get(column) ?? null;
  }

  /** What a save of the settings row writes: every column but the passwords. */
  getData(): Partial<Record<Column, unknown>> {
    const properties = this as unknown as Record<string, unknown>;
    const open = columns.filter((name) => !secrets.has(name));
    return Object.fromEntries(open.map((name) => [name, properties[this.getPropertyName(name)]]));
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
