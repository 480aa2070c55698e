/*
 * Gathers facts about the device, the application and the settings row, and hands them to a
 * callback as lines of text or as one record. Plain functions collect what can be read at once;
 * the settings row is then awaited, so the callback runs after the call has returned. All sources
 * fill one object, whose insertion order is the order of the report's lines. A failed load keeps
 * what was gathered and adds the formatted exception to it.
 */
import { featureUtils } from "#core/application/featureUtils";
import type { Exception } from "#core/failures/exception";
import { exceptionFormatter } from "#core/failures/formatter";
import { device } from "#core/platform/device";
import { deviceInfo } from "#core/platform/deviceInfo";
import { applicationInfoService } from "#core/services/applicationInfo";
import { applicationUtilsService } from "#core/services/applicationUtils";
import { backgroundSyncService } from "#core/services/backgroundSync";
import { featuresService } from "#core/services/features";
import { settingsManagerService } from "#core/services/settingsManager";
import { startup } from "#core/startup/startup";
import { stringUtils } from "#core/texts/stringUtils";
import { settingOf, systemSettings } from "#core/values/systemSettings";
import { BackgroundSyncModes, nameOf, SpecialSymbolTypes } from "#core/vocabulary/enums";
import { isSilence, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { formatText } from "#toolkit/text/format";
import type { SettingsRecord } from "./currentUserInfo";
import { serverInfo } from "./serverInfo";

type Data = Record<string, unknown>;

/**
 * Each name is called as a method of `featureUtils` in `describeMore`, so an entry here has to
 * exist there.
 */
const nativeFeatures = [
  "useNativeSynchronization",
  "useNativeImport",
  "useNativeExport",
  "useNativeLogout",
  "useNativeMetadataSync",
  "useNativeFullSynchronization",
  "useDataService",
] as const;
/**
 * The order matters: `describeUser` cuts off the first and the last name because it forms those
 * two values itself. A further column belongs between them.
 */
const columns = ["ServerUrl", "ContactId", "CultureName", "ApplicationRevision", "WorkplaceCode", "ProductInfo"];

export interface TechDataConfig {
  /**
   * Adds the native features, developer mode and the current time.
   */
  addExtraData?: boolean;
  /** Asks for a record, as events carry it, in place of the lines of a report. */
  returnAsObject?: boolean;
  callback?: (data: string | Data) => void;
  scope?: unknown;
}

/** Device, platform, modes and versions, for error reports and usage events. */
class SystemInfo extends Base {
  /**
   * The promise carries no result: the callback alone receives it. The first part is built before
   * the load, so it is there when the load fails.
   */
  async getTechData(config: TechDataConfig): Promise<void> {
    const data = { ...describeDevice(), ...describeApplication(), ...(config.addExtraData ? describeMore() : {}) };
    let ending = "";
    try {
      const record = await promised<SettingsRecord | null>((answers) => settingsManagerService().load(answers));
      if (record) Object.assign(data, config.returnAsObject ? this.describeUser(record) : readColumns(record, columns));
    } catch (exception) {
      // A silence is passed on to the caller, and the callback isn't run.
      if (isSilence(exception)) throw exception;
      ending = exceptionFormatter.getFormattedException(exception as Exception, SpecialSymbolTypes.Text);
      if (config.returnAsObject) Object.assign(data, { innerException: ending });
    }
    // A column that the row lacks is undefined and reads "null" here.
    const lines = Object.entries(data).map(([name, value]) => `${name}: ${value ?? null}\n`);
    // Every line ends with a break, so the one added here leaves an empty line before the
    // exception; without an exception nothing is appended.
    const text = lines.join("") + (ending && `\n${ending}`);
    run(config.callback, config.scope, [config.returnAsObject ? data : text]);
  }

  /** What events tell of the settings row and of the server's product. */
  private describeUser(record: SettingsRecord): Data {
    const { ProductName, ProductEdition, CustomerId, Version } = serverInfo;
    const address = record.get("ServerUrl");
    return {
      ServerUrl: typeof address === "string" ? address.toLowerCase() : "",
      ...readColumns(record, columns.slice(1, -1)),
      ProductInfo: [ProductName, ProductEdition].filter(Boolean).join(" ").toLowerCase(),
      CustomerID: CustomerId ?? "",
      ProductMajorVersion: this.getMajorVersion(Version?.value ?? ""),
      ProductVersion: Version?.value ?? "",
    };
  }

  /** The first two numbers of a version. */
  getMajorVersion(version: string): string {
    return version.split(".", 2).join(".");
  }
}

function readColumns(record: SettingsRecord, names: readonly string[]): Data {
  return Object.fromEntries(names.map((name) => [name, record.get(name)]));
}

function describeDevice(): Data {
  const info = deviceInfo();
  // Without a window both sizes are 0, and the resolution reads "0x0".
  const { outerWidth = 0, outerHeight = 0 } = globalThis as { outerWidth?: number; outerHeight?: number };
  return {
    ...(info
      ? { "Model Name": device.ModelName, Platform: info.system, "Platform Version": info.version }
      : { Platform: "Browser" }),
    Resolution: formatText("{0}x{1}", outerWidth, outerHeight),
  };
}

function describeApplication(): Data {
  const data: Data = {};
  // Has to come before the online mode, which is left out for a hybrid application. While features
  // aren't initialized the entry is missing, and the online mode is asked for if its setting
  // exists.
  if (featuresService().isInitialized()) data.IsHybridMode = featureUtils.isHybridMode();
  if (!data.IsHybridMode && settingOf("MobileApplicationMode") !== undefined) {
    data.IsOnlineMode = applicationUtilsService().isOnlineMode();
  }
  const inService = "RunMobileSyncInService";
  if (settingOf(inService) !== undefined) data.SyncInService = systemSettings.getBooleanValue(inService);
  const info = applicationInfoService();
  if (info.arePropertiesInitialized()) data.RootAppDirectory = info.getProperty("RootAppDirectory");
  const version = info.getVersion()?.value;
  if (version) {
    data.ApplicationVersion = version;
    // `systemInfo` is declared at the end of the module; it can be used here because this runs
    // only on a call, after loading.
    data.ApplicationMajorVersion = systemInfo.getMajorVersion(version);
  }
  data.BackgroundSyncMode = nameOf(BackgroundSyncModes, backgroundSyncService().getMode()) ?? null;
  return data;
}

function describeMore(): Data {
  const data: Data = {};
  if (featuresService().isInitialized()) {
    for (const name of nativeFeatures) data[stringUtils.capitalize(name)] = featureUtils[name]();
  }
  data.IsDevMode = startup.isDevMode();
  data.CurrentDateTime = new Date(environment.now()).toISOString();
  return data;
}

export const systemInfo = singleton(SystemInfo, "Quovane.core.SystemInfo", { also: ["Quovane.SystemInfo"] });
