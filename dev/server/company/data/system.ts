/*
 * Supplies the small choice tables as a constant, and builds the rows for users, roles, settings
 * and feature switches on request. Both use pairs of model name and rows, which makeRows spreads
 * into its result. Rows are tied together by idOf with a prefixed text: a value finds its setting
 * through "Setting" and the code, and a state finds its feature through "Feature" and the code.
 * Changing such a prefix in one place cuts the link.
 */
import type { Row } from "../../store/model";
import {
  accountType,
  activityCategory,
  activityStatus,
  allEmployees,
  communicationType,
  dealStage,
  pushNotificationService,
  user,
} from "../ids";
import { users } from "../users";
import { industries } from "./accounts";
import { idOf } from "./chance";
import { countries } from "./countries";
import type { Days } from "./days";
import { stages } from "./deals";
import { colleagues, office } from "./office";

/**
 * One model's name with its rows, in the same shape as the entries that makeRows returns.
 */
type Rows = readonly [model: string, rows: readonly Row[]];

/**
 * Pairs identifiers and names purely by position, so the keys in the identifier object must stand
 * in the order of the comma-separated names. The second key of activityStatus, inProgress, thus
 * gets "In progress". A missing name would become undefined, which the cast hides from the type
 * checker. The lookups below rely on the same order: an index above 2 marks Done and Cancelled, or
 * Won and Lost, as final, and a deal stage takes its probability from the entry of stages at the
 * same position.
 */
const named = (ids: Record<string, string>, names: string): Row[] =>
  Object.values(ids).map((Id, index) => ({ Id, Name: names.split(",")[index] as string }));

/** The small tables from which people choose. */
export const lookups: readonly Rows[] = [
  [
    "ActivityStatus",
    named(activityStatus, "Planned,In progress,Waiting,Done,Cancelled").map((row, index) => ({
      ...row,
      IsFinal: index > 2,
    })),
  ],
  ["ActivityCategory", named(activityCategory, "Meeting,Call,Task,Email")],
  ["AccountType", named(accountType, "Customer,Prospect,Partner,Supplier")],
  ["Industry", industries.map((Name) => ({ Id: idOf(`Industry ${Name}`), Name }))],
  [
    "DealStage",
    named(dealStage, "Qualification,Proposal,Negotiation,Won,Lost").map((row, Position) => ({
      ...row,
      Position,
      Probability: Object.values(stages)[Position] as number,
      IsFinal: Position > 2,
    })),
  ],
  [
    "CommunicationType",
    named(communicationType, "Home phone,Business phone,Mobile phone,Second phone,Main phone,Other phone,Email,Web"),
  ],
  ["Country", countries.map(({ code, name }) => ({ Id: idOf(`Country ${code}`), Name: name, Code: code }))],
  [
    "City",
    countries.flatMap(({ code, cities }) =>
      cities.map(([Name]) => ({ Id: idOf(`City ${Name}`), Name, Country: idOf(`Country ${code}`) })),
    ),
  ],
];

/** Kinds of `SysAdminUnit`: whole organisation, department, team, user. */
const everybody = { Id: allEmployees, Name: "All employees", SysAdminUnitTypeValue: 0, Active: true };
/**
 * Ann, Eva and Anna belong to this role. Its Id also carries a feature state of its own below,
 * which therefore does not reach Ben or Ivo.
 */
const sales = { Id: idOf("Sales"), Name: "Sales", SysAdminUnitTypeValue: 1, Active: true };
/**
 * Has type 3, a team, where Sales has type 1; the users added in makeSystem have type 4.
 */
const germany = { Id: idOf("Sales in Germany"), Name: "Vertrieb", SysAdminUnitTypeValue: 3, Active: true };

/**
 * Keyed by user identifier. Each pair of user and role becomes one row of SysUserInRole, nine in
 * total, with an Id made from both identifiers. A role listed here must also be among the
 * SysAdminUnit rows, or the membership points to nothing.
 */
const roles: Record<string, readonly Row[]> = {
  [user.ann]: [everybody, sales],
  [user.ben]: [everybody, germany],
  [user.eva]: [everybody, sales],
  [user.ivo]: [everybody],
  [user.anna]: [everybody, sales],
};

/**
 * An identifier is wrapped in an object so that it can be told from ordinary text, which is a
 * string as well.
 */
type Setting = string | number | boolean | { readonly guid: string };

/**
 * Each key serves as both code and name of a setting. DefaultCountry must use the same idOf text
 * as the Country lookup, and the Account model refers to this setting by its key for the default
 * of its Country column.
 */
const settings = (logo: string): Record<string, Setting> => ({
  MobileApplicationMode: { guid: "180ffa44-10f5-42e7-8762-76c1c095283b" },
  RunMobileSyncInService: false,
  SyncAppStructureOnce: false,
  MobileDataSyncFrequency: 30,
  MobileAppCheckUpdatePeriod: 24,
  MobileTrackLocationFrequency: 0,
  UseMobileLastKnownLocation: false,
  MobileSectionsWithSearchOnly: "",
  MobileLogoImage: logo,
  EnableMobileErrorLog: false,
  CollectMobileAppUsageStatistics: false,
  CanCollectMobileUsageStatistics: true,
  MobileAppUsageStatisticsStorePeriod: 14,
  MobileAppUsageStatisticsEmail: `support@${office.domain}`,
  NotifyMobileUserAboutAppUpdate: false,
  DefaultCountry: { guid: idOf("Country GB") },
});

/**
 * Chooses the one column that holds a value by its type: 30 becomes an IntegerValue and false a
 * BooleanValue. Since the type is tested and not the truth of the value, 0 and false are stored
 * too. Numbers go to the integer column, so a setting should be a whole number.
 */
const filled = (value: Setting): Record<string, string | number | boolean> =>
  typeof value === "object"
    ? { GuidValue: value.guid }
    : typeof value === "string"
      ? { TextValue: value }
      : typeof value === "number"
        ? { IntegerValue: value }
        : { BooleanValue: value };

/**
 * Each code becomes one Feature row. A code given to state below must be listed here, or its state
 * refers to a feature without a row. Most codes have no state at all.
 */
const features =
  "MobileDisableSyncRelogin,UseDataServiceImport,UseMobileAsyncAppStructureLoading,UseMobileCallerId,UseMobileDataService,UseMobileDataServiceChangeOperations,UseMobileDynamicLink,UseMobileEmbeddedDetailLimit,UseMobileFileSystemResilienceMode,UseMobileFolders,UseMobileHybridMode,UseMobileImageFileSystemCache,UseMobileInternalCamera,UseMobileMainMenuServiceLogout,UseMobileNativeExport,UseMobileNativeFullSynchronization,UseMobileNativeImport,UseMobileNativeInternalLoginProvider,UseMobileNativeRequestExceptionResolving,UseMobileNativeSyncMetadata,UseMobileNativeSynchronization,UseMobileOfflineAutoExport,UseMobilePageCache,UseMobilePushNotifications,UseMobileQueryCancellation,UseMobileQuickFilters,UseMobileRecents,UseMobileSearchOnlyInSections,UseMobileSummaries,ShowDealForecast,ShowVisits".split(
    ",",
  );

/** Users and their roles, settings and switches. */
export function makeSystem(days: Days, logo: string): readonly Rows[] {
  const on = (day: number) => ({ CreatedOn: days.at(day, 9).toISOString(), ModifiedOn: days.at(day, 9).toISOString() });
  // The Id includes unit and day, so one feature can have several states.
  // UseMobileOfflineAutoExport shows why the day counts: for Ann the state of Sales, 20 days old
  // with 0, goes before that of everybody, 80 days old with 1. Ben is not in Sales and gets 1.
  const state = (code: string, unit: string, FeatureState: number, day: number): Row => ({
    Id: idOf(`State ${code} ${unit} ${day}`),
    Feature: idOf(`Feature ${code}`),
    SysAdminUnit: unit,
    FeatureState,
    ...on(day),
  });
  // Read twice, once for the settings and once for their values, so each setting has exactly one
  // value row.
  const codes = Object.entries(settings(logo));
  // Users are matched to contacts by name. The user anna shares Ann's contact, and a user whose
  // name is not found here gets null as Contact.
  const people: Readonly<Record<string, { readonly id: string }>> = { ...colleagues, anna: colleagues.ann };
  // Roles and users share the table SysAdminUnit, which lets a feature state point to either
  // through the same column.
  return [
    [
      "SysAdminUnit",
      [
        everybody,
        sales,
        germany,
        ...users.map(({ id, name }) => ({
          Id: id,
          Name: name,
          Contact: people[name]?.id ?? null,
          Account: office.id,
          SysAdminUnitTypeValue: 4,
          Active: true,
        })),
      ],
    ],
    [
      "SysUserInRole",
      Object.entries(roles).flatMap(([SysUser, units]) =>
        units.map(({ Id: SysRole }) => ({ Id: idOf(`${SysUser} in ${SysRole}`), SysUser, SysRole })),
      ),
    ],
    [
      "SysMobileWorkplace",
      [
        { Id: idOf("Workplace sales"), Name: "Sales", Code: "Sales" },
        { Id: idOf("Workplace field"), Name: "Field service", Code: "FieldService" },
      ],
    ],
    ["SysSettings", codes.map(([Code]) => ({ Id: idOf(`Setting ${Code}`), Code, Name: Code }))],
    [
      "SysSettingsValue",
      codes.map(([code, value]) => ({
        Id: idOf(`Value ${code}`),
        SysSettings: idOf(`Setting ${code}`),
        ...filled(value),
      })),
    ],
    ["Feature", features.map((Code) => ({ Id: idOf(`Feature ${Code}`), Code, Name: Code }))],
    [
      "AdminUnitFeatureState",
      [
        state("ShowDealForecast", everybody.Id, 1, -60),
        state("ShowVisits", everybody.Id, 0, -60),
        state("UseMobilePushNotifications", everybody.Id, 1, -60),
        state("UseMobileDynamicLink", everybody.Id, 1, -60),
        // A user's own state goes before that of a role, and the newer of two roles' before the older.
        state("UseMobileQuickFilters", user.ann, 1, -90),
        state("UseMobileQuickFilters", user.anna, 1, -90),
        state("UseMobileQuickFilters", everybody.Id, 0, -30),
        state("UseMobileOfflineAutoExport", sales.Id, 0, -20),
        state("UseMobileOfflineAutoExport", everybody.Id, 1, -80),
        state("UseMobileSummaries", user.ben, 1, -50),
        state("UseMobileCallerId", everybody.Id, 0, -50),
      ],
    ],
    [
      "PushNotificationService",
      [{ Id: pushNotificationService, Name: "Push messages", ClassName: "PushService", Enabled: true }],
    ],
  ];
}
