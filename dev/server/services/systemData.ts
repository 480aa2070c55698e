import { is } from "../store/conditions";
import type { Value } from "../store/model";
import type { Asker, Records } from "../store/query";

/** What the server says of itself; clients decide by its version what they may ask of it. */
export function productInfo(version: string) {
  const [Major = 0, Minor = 0, Build = 0, Revision = 0] = version.split(".").map(Number);
  return {
    ProductName: "Quovane",
    ProductEdition: "Development",
    CustomerId: "1",
    Version: { Major, Minor, Build, Revision },
  };
}

/** Who is signed in, in the words in which clients keep it. Empty formats are those of the culture. */
export function userInfo(records: Records, asker: Asker, culture: string) {
  const [user] = records.select(
    {
      model: "SysAdminUnit",
      columns: {
        ContactId: { path: "Contact" },
        ContactName: { path: "Contact.Name" },
        AccountId: { path: "Contact.Account" },
        AccountName: { path: "Contact.Account.Name" },
      },
      where: is("Id", asker.userId),
    },
    asker,
  );
  return {
    UserId: asker.userId,
    ...user,
    CultureName: culture,
    UtcOffset: -asker.timeZoneOffset / 60,
    DateTimeFormat: "",
    DateFormat: "",
    TimeFormat: "",
    ShortMonthDayFormat: "",
    ShortYearMonthFormat: "",
  };
}

/** The settings by which clients work, and which they get unasked. */
const clientSettings = [
  "MobileApplicationMode",
  "RunMobileSyncInService",
  "SyncAppStructureOnce",
  "MobileDataSyncFrequency",
  "MobileAppCheckUpdatePeriod",
  "MobileTrackLocationFrequency",
  "UseMobileLastKnownLocation",
  "MobileSectionsWithSearchOnly",
  "MobileLogoImage",
  "EnableMobileErrorLog",
  "CollectMobileAppUsageStatistics",
  "CanCollectMobileUsageStatistics",
  "MobileAppUsageStatisticsStorePeriod",
  "MobileAppUsageStatisticsEmail",
  "NotifyMobileUserAboutAppUpdate",
];

/** A user's own value goes before that of a role, which goes before the one for everybody. */
export function settings(records: Records, asker: Asker, more: readonly string[]) {
  const codes = [...new Set([...clientSettings, ...more])].map((value) => ({ value, type: "string" as const }));
  const rows = records.select(
    {
      model: "SysSettingsValue",
      columns: {
        Id: { path: "SysSettings" },
        Code: { path: "SysSettings.Code" },
        unit: { path: "SysAdminUnit" },
        text: { path: "TextValue" },
        number: { path: "IntegerValue" },
        bool: { path: "BooleanValue" },
        guid: { path: "GuidValue" },
      },
      where: { left: { path: "SysSettings.Code" }, in: codes },
    },
    asker,
  );
  const rank = ({ unit }: Record<string, Value>) => (unit === asker.userId ? 2 : unit ? 1 : 0);
  const found = new Map<Value | undefined, Record<string, Value>>();
  for (const row of rows) {
    const known = found.get(row.Code);
    if (!known || rank(row) > rank(known)) found.set(row.Code, row);
  }
  return Array.from(found.values(), ({ Id, Code, text, number, bool, guid }) => ({
    Id,
    Code,
    Value: String(text ?? number ?? bool ?? guid ?? ""),
  }));
}

export function workplaces(records: Records, asker: Asker) {
  const columns = { Id: { path: "Id" }, Name: { path: "Name" }, Code: { path: "Code" } };
  return records.select({ model: "SysMobileWorkplace", columns }, asker);
}
