/*
 * Builds the script-side objects through which the native services are called. Plain actions are
 * declared as data, a number or a style for each, and `methods` turns them into functions that
 * pass their arguments to the host. What a service needs besides comes from `own` and is laid over
 * the generated methods, so an own member would replace a generated one of the same name. The
 * bridge copies the finished `faces` onto the global object and looks them up there by service
 * name.
 */
import { environment } from "#toolkit/environment";
import { callbacks, callHost, type Method, oneWay, promise, type Style } from "./calls";
import { emailComposer, externalLoginPage, fileIntent, mask, softKeyBoard } from "./ownFaces";

/** The actions of each native service. A number stands for a method with so many arguments and two callbacks. */
type Actions = { readonly [action: string]: number | Style };

/**
 * The count decides where the callbacks are looked for: with `executeSelect: 2` the third and
 * fourth arguments are success and failure. Too high a count would send a callback as data, too
 * low a one would take data for a callback.
 */
const actions: { readonly [service: string]: Actions } = {
  QVDBEnginePlugin: {
    // Its caller reads the answer alike, whichever way it comes.
    getDBPath: (service, action) => (callback) => environment.callHost(callback, callback, service, action, []),
    openDatabase: 1,
    closeDatabase: 1,
    executeBatchSelect: 2,
    executeBatchChange: 2,
    executeSelect: 2,
    setLocale: 2,
  },
  QVQueryExecutorPlugin: {
    executeSelect: 2,
    executeInsert: 2,
    executeUpdate: 2,
    executeDelete: 2,
    executeBatch: 2,
    abort: 1,
  },
  QVDataServicePlugin: { querySysSetting: 1 },
  QVAuthEnginePlugin: { login: 0, logout: 0 },
  QVDataRecoveryPlugin: { restoreRecord: promise(3) },
  QVMask: { hide: 1, setMessage: 1, setCancelButton: 2 },
  QVSoftKeyBoard: { show: 0, hide: 0, isShowing: 0, init: 0 },
  QVCookie: { get: 2, getCSRF: 1, clearAll: 0 },
  QVExternalLoginPage: {},
  QVNativeUtils: {
    log: oneWay(2),
    hasNetworkConnection: 0,
    getCertificatePaths: 1,
    getDisplayCutout: promise(0),
    clearFeaturesCache: settled,
    clearApplicationData: settled,
  },
  QVFile: { getLocalPath: 1 },
  QVFileIntent: { open: 1 },
  QVZip: { createZip: 3, unpackZip: 2 },
  QVCopyDB: { checkPredefinedDatabaseExists: 0, copy: 1 },
  QVFileLogger: { log: oneWay(3) },
  QVLocationManager: { getLocation: 2 },
  QVMaps: { buildRoute: 3 },
  QVLocationService: { run: 2, stop: 0 },
  QVTaskScheduler: { add: 3, remove: 1 },
  QVAmplitude: { init: 1, logEventWithParameters: 2 },
  QVAppStore: { checkForUpdate: 0, openAppStore: oneWay(0) },
  QVEmailComposer: {},
  QVSyncService: {
    run: 2,
    stop: 0,
    stopSync: 0,
    setProgressInfo: 1,
    setExceptionData: 1,
    getSyncData: 0,
    runInUIThread: oneWay(0, "runInMainQueue"),
    runInBackground: oneWay(0),
  },
  QVSynchronizationPlugin: {
    import: 1,
    importEntity: promise(1),
    importProfile: promise(1, () => undefined),
    importFiles: promise(1),
    export: 1,
    importFeatures: promise(0),
    syncMetadata: promise(1, Boolean),
    syncApp: 1,
    stop: oneWay(1),
  },
  QVApplicationInfo: {
    getIsActive: 0,
    getVersion: 0,
    getSystemFeatures: 0,
    getApplicationProperties: 0,
    validateUrl: 2,
    checkAppStoreVersion: 0,
    getCarrierCountryCode: 0,
    openAppStore: oneWay(0),
  },
};

/** Clearing a native cache is done when the native side has tried to. */
function settled(service: string, action: string): Method {
  const ignore = () => undefined;
  // The method takes no arguments, so callbacks that `callPlugin` appends are dropped and it
  // follows the promise instead. With `ignore` for both outcomes that promise gives undefined,
  // even after a refusal.
  return () => callHost(service, action).then(ignore, ignore);
}

/** What a face has besides plain actions: handlers that the native side calls, constants, groups of actions. */
const own: { readonly [service: string]: object } = {
  QVMask: mask,
  QVSoftKeyBoard: softKeyBoard,
  QVExternalLoginPage: externalLoginPage,
  QVFileIntent: fileIntent,
  QVEmailComposer: emailComposer,
  QVMaps: {
    ADDRESS_NOT_FOUND_ERR: 1,
    GEOCODER_SERVICE_RESPONSE_ERR: 2,
    YANDEX_MAPS_NOT_INSTALLED_ERR: 3,
    YANDEX_NAVIGATOR_NOT_INSTALLED_ERR: 4,
  },
  QVServicesPlugin: {
    MainMenuService: group("MainMenuService", { logout: 0 }),
    FeatureService: group("FeatureService", { getFeatureState: promise(1) }),
    ApprovalService: group("ApprovalService", { approve: promise(2), reject: promise(3) }),
  },
};

/**
 * These actions share one host service and are told apart by the prefix: `approve` in the group
 * ApprovalService is sent to QVServicesPlugin as `ApprovalService_approve`.
 */
function group(name: string, table: Actions): object {
  return methods("QVServicesPlugin", table, `${name}_`);
}

/**
 * The resulting object keeps the bare action name as its key, while the style receives the
 * prefixed one. A number is first made a style: `unpackZip: 2` becomes `callbacks(2)`, which sends
 * arguments 0 and 1 and answers through 2 and 3.
 */
function methods(service: string, table: Actions, prefix = ""): Record<string, Method> {
  return Object.fromEntries(
    Object.entries(table).map(([name, style]) => [
      name,
      (typeof style === "number" ? callbacks(style) : style)(service, prefix + name),
    ]),
  );
}

/** The script's side of each native service, by the service's name. */
export const faces: { readonly [service: string]: object } = Object.fromEntries(
  [...new Set([...Object.keys(actions), ...Object.keys(own)])].map((service) => [
    service,
    Object.assign(methods(service, actions[service] ?? {}), own[service]),
  ]),
);
