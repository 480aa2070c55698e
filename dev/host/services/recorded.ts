/*
 * Builds services out of a table of answers. Once, at loading, functions in the table become
 * actions as they are, and all other values are wrapped in actions that return them. The functions
 * look at the calling page's device: its settings, its files, or its `state`, where the
 * certificate's path and the scheduled task are kept between calls.
 */
import { readdirSync } from "node:fs";
import type { Page } from "../device";
import { partAddress } from "../files/addresses";
import { locate } from "../files/paths";
import { openStore, share, showWay, writeEmail } from "./errands";
import { repeats, type Service } from "./service";

/**
 * Stands in the table as an answer of its own: the action exists and returns undefined, whereas a
 * name left out would have no action at all.
 */
const nothing = undefined;
/** The path of the installed certificate is kept under this name. */
const certificate = "QVClientCertificatePlugin";

/** What the scheduled task is to synchronize is kept under this name. */
export const schedule = "QVTaskScheduler";

/**
 * Services that a desktop doesn't have: the call is recorded and answered with a fixed value, which a test may replace. A
 * function gets the page and the arguments.
 */
const answers: Record<string, Record<string, unknown>> = {
  QVMask: { show: nothing, hide: nothing, setMessage: nothing, setCancelButton: nothing },
  QVSoftKeyBoard: { init: repeats, show: nothing, hide: nothing, isShowing: false },
  QVNativeUtils: {
    log: nothing,
    // A function, since the connection can change while the host runs: a plain value would be
    // fixed at loading.
    hasNetworkConnection: (page: Page) => page.device.isConnected,
    getCertificatePaths: certificates,
    getDisplayCutout: { hasCutout: false },
    clearFeaturesCache: nothing,
    clearApplicationData: nothing,
  },
  QVClientCertificatePlugin: {
    // `void` keeps the result of `set` from becoming the action's answer. A second registration
    // replaces the first path.
    registerAuthenticationCertificate: ({ device }: Page, path: string) => void device.state.set(certificate, path),
    deleteAuthenticationCertificate: ({ device }: Page) => void device.state.delete(certificate),
    // Empty text, not undefined, when no certificate was registered or it has been deleted.
    getInstalledCertificatePath: ({ device }: Page) => device.state.get(certificate) ?? "",
  },
  QVFile: { getLocalPath: (_page: Page, address: string) => address },
  QVLocationManager: { getLocation: (page: Page) => page.device.settings.location },
  QVMaps: { buildRoute: showWay },
  QVLocationService: { run: nothing, stop: nothing },
  QVTaskScheduler: {
    // Only what is to run is kept, without its number and interval. There is one place for it, so
    // another `add` replaces the earlier task, and `remove` clears whichever is there.
    add: ({ device }: Page, _task: number, _interval: number, run: object) => void device.state.set(schedule, run),
    remove: ({ device }: Page) => void device.state.delete(schedule),
  },
  QVAmplitude: { init: nothing, logEventWithParameters: nothing },
  QVAppStore: { checkForUpdate: false, openAppStore: openStore },
  QVEmailComposer: { showEmailComposer: writeEmail },
  QVDataRecoveryPlugin: { restoreRecord: nothing },
  QVSynchronizationPlugin: { importProfile: nothing },
  QVCallerId: { updateAddressBook: nothing, isCallerIdEnabled: true },
  QVBackgroundMode: { start: nothing, stop: nothing },

  // Of the web view
  QVDevice: { getInfo: (page: Page) => page.device.settings.device },
  QVConnection: { getType: (page: Page) => page.device.settings.connection },
  QVLocale: { getLocaleName: (page: Page) => ({ value: page.device.settings.locale }) },
  QVStatusBar: { styleDefault: nothing, styleLightContent: nothing, show: nothing, hide: nothing },
  QVShare: { share },
  QVLocalNotification: {
    hasPermission: true,
    registerPermission: true,
    isScheduled: false,
    getAll: [],
    schedule: nothing,
    cancel: nothing,
    cancelAll: nothing,
    click: repeats,
    clear: repeats,
  },
  QVCalendar: {
    hasReadWritePermission: true,
    requestReadWritePermission: nothing,
    createCalendar: "calendar",
    listCalendars: [{ id: "calendar", name: "Calendar" }],
    findEvents: [],
    createEvent: "event",
    modifyEvent: nothing,
    deleteEvent: nothing,
  },
};

/** The certificates that lie in a folder, which comes as a local address. */
function certificates({ device }: Page, folder: string): string[] {
  const { type, path } = partAddress(folder);
  const { file, stats } = locate(device, type, path);
  // Gives bare file names without the folder. A path that is missing or is no folder gives an
  // empty list. The ending counts in any case: "Client.PFX" is listed, "client.pfx.txt" isn't.
  return stats?.isDirectory() ? readdirSync(file).filter((name) => /\.(pfx|p12|cer|crt|pem)$/i.test(name)) : [];
}

/**
 * `repeats` is a symbol, not a function, so it is wrapped and returned like any fixed value. Lists
 * and objects aren't copied: every call returns the same one, and whoever changes it changes later
 * answers too.
 */
export const recorded: Record<string, Service> = Object.fromEntries(
  Object.entries(answers).map(([service, actions]) => [
    service,
    Object.fromEntries(
      Object.entries(actions).map(([action, answer]) => [
        action,
        typeof answer === "function" ? (answer as Service[string]) : () => answer,
      ]),
    ),
  ]),
);
