/*
 * Gathers the fixed values that the running application shares with its surroundings: platform,
 * log, keyboard, network, location and date formats. The tables are independent of one another and
 * differ in the kind of value they hold, which may be a number, a text, an identifier or, for
 * SpecialSymbolTypes, a whole object. Some have a type derived from them for use in signatures;
 * the others are used as values alone.
 */
import { enumeration, type OneOf } from "./enumeration";

export const ExecutionPlatforms = enumeration(["Quovane.core.enums.ExecutionPlatform", "Quovane.ExecutionPlatforms"], {
  WebKit: "webkit",
  Hybrid: "hybrid",
});
export type ExecutionPlatform = OneOf<typeof ExecutionPlatforms>;

/**
 * The number falls as the severity rises: Error is 0 and Informational is 2. Whatever is at least
 * a warning therefore satisfies level <= 1, and Error itself fails a truth test.
 */
export const LogSeverityLevel = enumeration(["Quovane.core.enums.LogSeverityLevel", "Quovane.LogSeverityLevel"], {
  Error: 0,
  Warning: 1,
  Informational: 2,
});
export type LogSeverityLevel = OneOf<typeof LogSeverityLevel>;

/** A bit mask. */
export const LogDestination = enumeration(["Quovane.core.enums.LogDestination", "Quovane.LogDestination"], {
  None: 0,
  Console: 1,
  File: 2,
  Analytics: 4,
});

/** What breaks and indents lines in a text for a certain use. The new line is line feed, then carriage return. */
export const SpecialSymbolTypes = enumeration(["Quovane.core.enums.SpecialSymbolType", "Quovane.SpecialSymbolTypes"], {
  Text: { carriageReturn: "\r", lineFeed: "\n", horizontalTab: "\t", newLine: "\n\r" },
  Email: { carriageReturn: "\r", lineFeed: "\n", horizontalTab: "\t", newLine: "\n\r" },
  Html: { carriageReturn: "", lineFeed: "<br>", horizontalTab: "&#9", newLine: "<br>" },
});
/**
 * The fields are plain strings instead of the table's own literals, so one variable can hold the
 * entry for Text, Email or Html in turn.
 */
export type SpecialSymbols = Readonly<Record<"carriageReturn" | "lineFeed" | "horizontalTab" | "newLine", string>>;

export const UnicodeSymbolCode = enumeration(["Quovane.core.enums.UnicodeSymbolCode", "Quovane.UnicodeSymbolCode"], {
  space: 32,
  nonBreakingSpace: 160,
});

/**
 * These are the keyCode numbers of keyboard events, not character codes: the comma key is 188,
 * while the character "," has the code 44.
 */
export const KeyCodes = enumeration(["Quovane.core.enums.KeyCode", "Quovane.KeyCodes"], {
  Backspace: 8,
  Comma: 188,
  Dash: 189,
  Period: 190,
  Enter: 13,
});

export const UrlHashParameters = enumeration(["Quovane.core.enums.UrlHashParameter", "Quovane.UrlHashParameters"], {
  Autosync: "autosync",
});

/**
 * Counting starts at 1, so Never is truthy like the other two and must be recognised by
 * comparison.
 */
export const BackgroundSyncModes = enumeration(
  ["Quovane.core.enums.BackgroundSyncMode", "Quovane.BackgroundSyncModes"],
  { Never: 1, Always: 2, WiFi: 3 },
);
export type BackgroundSyncMode = OneOf<typeof BackgroundSyncModes>;

/** Values of the system setting "MobileApplicationMode". */
export const ApplicationMode = enumeration(["Quovane.core.enums.ApplicationMode", "Quovane.ApplicationMode"], {
  Offline: "180ffa44-10f5-42e7-8762-76c1c095283b",
  Online: "623dc2db-31b8-4d3a-bc9a-8b9e8fb66e82",
});

export const SysAdminUnitType = enumeration(["Quovane.core.enums.SysAdminUnitType", "Quovane.SysAdminUnitType"], {
  Organisation: 0,
  Department: 1,
  Manager: 2,
  Team: 3,
  User: 4,
  SelfServicePortalUser: 5,
});

export const ImageCachingMode = enumeration(["Quovane.core.enums.ImageCachingMode", "Quovane.ImageCachingMode"], {
  Default: 1,
  FileSystem: 2,
});

/**
 * Two values differ from their member names by a space: AppOpen is "App Open" and ExtendedLogging
 * is "Extended Logging". Take the text from the table instead of reusing the member name.
 */
export const AnalyticsManagerEventNames = enumeration(
  ["Quovane.core.enums.AnalyticsManagerEventNames", "Quovane.AnalyticsManagerEventNames"],
  {
    AppOpen: "App Open",
    Open: "Open",
    Tap: "Tap",
    Synchronization: "Synchronization",
    Error: "Error",
    Save: "Save",
    Debug: "Debug",
    SyncStart: "SyncStart",
    SyncFinish: "SyncFinish",
    ExtendedLogging: "Extended Logging",
  },
);

/** Two names share the value 2. */
export const ConnectionTypes = enumeration(["Quovane.core.enums.ConnectionType", "Quovane.ConnectionTypes"], {
  None: 0,
  WiFi: 1,
  Unknown: 2,
  Other: 2,
});
/**
 * Since Unknown and Other are both 2, the type has three distinct values. A 2 cannot be traced
 * back to the member it came from; nameOf answers "Unknown", the first of the two.
 */
export type ConnectionType = OneOf<typeof ConnectionTypes>;

/**
 * These are texts where ConnectionTypes has numbers, so values of the two tables never compare as
 * equal. None is "none", which is truthy, so a missing network needs a comparison.
 */
export const NetworkConnectionType = enumeration(
  ["Quovane.core.enums.NetworkConnectionType", "Quovane.NetworkConnectionType"],
  {
    Unknown: "unknown",
    Ethernet: "ethernet",
    WiFi: "wifi",
    Cell2G: "2g",
    Cell3G: "3g",
    Cell4G: "4g",
    Cell: "cellular",
    None: "none",
  },
);
export type NetworkConnectionType = OneOf<typeof NetworkConnectionType>;

export const NativeSystemFeature = enumeration(
  ["Quovane.nativeApi.enums.SystemFeature", "Quovane.NativeSystemFeature"],
  { Telephony: "telephony" },
);

export const NativeStatusBarStyle = enumeration(
  ["Quovane.nativeApi.enums.StatusBarStyle", "Quovane.NativeStatusBarStyle"],
  { Light: "light", Dark: "dark" },
);

export const NativeTask = enumeration(["Quovane.nativeApi.enums.Task", "Quovane.NativeTask"], { SyncService: 0 });

export const PushNotificationService = enumeration(
  ["Quovane.core.enums.PushNotificationService", "Quovane.PushNotificationService"],
  { Firebase: "24b535de-3424-4294-bebb-c5e4f8e48d75" },
);

export const LocationManagerError = enumeration(
  ["Quovane.core.enums.LocationManagerError", "Quovane.LocationManagerError"],
  { ServicesUnavailable: 1 },
);

/**
 * The texts are the provider names of Android's LocationManager and have to keep this exact
 * spelling.
 */
export const LocationProvider = enumeration(["Quovane.core.enums.LocationProvider", "Quovane.LocationProvider"], {
  GpsProvider: "gps",
  NetworkProvider: "network",
  FusedProvider: "fused",
  PassiveProvider: "passive",
});

/**
 * The letters are those of PHP's date function: m is the month, i the minutes, H the 24-hour and g
 * the 12-hour clock. For 5 March 2024, 14:07:09, ISO8601Long gives "2024-03-05 14:07:09" and
 * ShortTime gives "2:07 PM". The doubled backslash leaves a single one in the pattern, which makes
 * T a literal letter instead of a format code.
 */
export const DateTimePatterns = enumeration(["Quovane.core.enums.DateTimePattern", "Quovane.DateTimePatterns"], {
  ISO8601Long: "Y-m-d H:i:s",
  ISO8601Short: "Y-m-d",
  ShortDate: "m/d/Y",
  LongDate: "l, F d, Y",
  FullDateTime: "l, F d, Y g:i:s A",
  MonthDay: "F d",
  ShortTime: "g:i A",
  LongTime: "g:i:s A",
  SortableDateTime: "Y-m-d\\TH:i:s",
  UniversalSortableDateTime: "Y-m-d H:i:sO",
  YearMonth: "F, Y",
});
