import type { System } from "#core/platform/system";

/** What start-up puts into a facade: the implementation for the phone's native shell and the one for a browser. */
export interface Binding {
  /** The facade, by its published name. */
  readonly facade: string;
  /** Where the implementation goes; `Manager` where nothing is said. */
  readonly field?: string;
  readonly native: string;
  readonly browser: string;
  /** The systems whose shell has the service; on others the browser's implementation serves. */
  readonly systems?: readonly System["name"][];
}

const phones = ["iOS", "Android"] as const;

/** The facades that are told their implementation. */
export const bindings: readonly Binding[] = [
  bind("Quovane.Directory", "FileSystemManager", { field: "FileSystemManager" }),
  bind("Quovane.File", "FileSystemManager", { field: "FileSystemManager" }),
  bind("Quovane.Sql.DBExecutor", "SqlErrorProvider", { field: "ErrorsProvider" }),
  bind("Quovane.core", "GlobalizationManager", { field: "GlobalizationManager" }),
  bind("Quovane.FileTransfer", "FileTransferManager"),
  bind("Quovane.FileIntent", "FileIntentManager"),
  bind("Quovane.Maps", "MapsManager"),
  bind("Quovane.Mask", "MaskManager", { systems: ["Android"] }),
  bind("Quovane.EmailManager", "EmailManager"),
  bind("Quovane.NativeUtils", "NativeUtilsManager"),
  bind("Quovane.BackgroundMode", "BackgroundModeManager"),
  bind("Quovane.Zip", "ZipManager", { systems: phones }),
  bind("Quovane.LocalNotification", "LocalNotificationManager"),
  bind("Quovane.StatusBarManager", "StatusBarManager", { systems: phones }),
  bind("Quovane.SyncService", "SyncServiceManager", { systems: phones }),
  bind("Quovane.ExternalLoginPage", "ExternalLoginPageManager"),
  bind("Quovane.Cookie", "CookieManager"),
  bind("Quovane.FileLogger", "FileLoggerManager"),
  bind("Quovane.PushNotification", "PushNotificationManager"),
  bind("Quovane.TaskScheduler", "TaskSchedulerManager"),
  bind("Quovane.LocationService", "LocationServiceManager"),
  bind("Quovane.LocationManager", "LocationManager"),
  bind("Quovane.CallerId", "CallerIdManager"),
];

/** The router's manager is an object that start-up makes. */
export const routerBinding = bind("Quovane.core.Router", "RouterManager");

function bind(facade: string, name: string, more: Partial<Binding> = {}): Binding {
  return { facade, native: `Quovane.Hybrid${name}`, browser: `Quovane.WebKit${name}`, ...more };
}

/** Of the facades that find their implementation by name, those whose implementations have names of their own. */
export const ownManagerNames: Readonly<Record<string, readonly [native: string, browser: string]>> = {
  "Quovane.nativeApi.ClientCertificateManager": ["HybridClientCertificateManager", "WebKitClientCertificateManager"],
  "Quovane.nativeApi.DatabaseHelper": ["HybridDBEngineManager", "WebKitDatabaseManager"],
  "Quovane.nativeApi.Calendar": ["HybridCalendarManager", "WebKitCalendarManager"],
  "Quovane.nativeApi.AppStore": ["HybridAppStore", "WebKitAppStore"],
  "Quovane.nativeApi.Synchronization": ["HybridSynchronization", "WebKitSynchronization"],
  "Quovane.nativeApi.DataRecovery": ["HybridDataRecovery", "WebKitDataRecovery"],
  "Quovane.nativeApi.SocialSharing": ["HybridSocialSharing", "WebKitSocialSharing"],
  "Quovane.nativeApi.Services": ["HybridServices", "WebKitServices"],
};
