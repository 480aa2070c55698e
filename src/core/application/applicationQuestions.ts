import { getWorkspaceInfo } from "#core/addresses/serverAddress";
import { applicationConfigService } from "#core/services/applicationConfig";
import { featuresService } from "#core/services/features";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { settingOf, systemSettings } from "#core/values/systemSettings";
import { ApplicationRequiredModels, constants } from "#core/vocabulary/constants";
import { ApplicationMode, hasMember, SystemColumnName } from "#core/vocabulary/enums";
import { Base } from "#toolkit/classes/base";
import { isEmpty } from "#toolkit/objects";
import { featureUtils } from "./featureUtils";

const usageStatistics = "CollectMobileAppUsageStatistics";
/** The same code with a Cyrillic first letter, as some servers have it. */
const usageStatisticsCyrillic = usageStatistics.replace("C", "\u0421");

interface Model {
  PrimaryDisplayColumnName: string | null;
  getName(): string;
}

/** What the application's settings and configuration say of it as a whole. */
export class ApplicationQuestions extends Base {
  /** False while no settings are loaded, too. */
  isOnlineMode(): boolean {
    return settingOf(constants.ApplicationModeSettingCode) === ApplicationMode.Online;
  }

  isHybridMode(): boolean {
    return featureUtils.isHybridMode();
  }

  /** Whether no structure has been downloaded yet; the first revision is 0. */
  isAppEmpty(): boolean {
    return isEmpty(currentUserInfo.applicationRevision);
  }

  isAppSynchronized(): boolean {
    return Boolean(currentUserInfo.lastSyncDate);
  }

  isCollectingUsageStatisticsEnabled(): boolean {
    return systemSettings.getBooleanValue(usageStatistics) || systemSettings.getBooleanValue(usageStatisticsCyrillic);
  }

  useOptimisticEditing(): boolean {
    return Boolean(applicationConfigService().manifest?.UseOptimisticEditing);
  }

  useUTC(): boolean {
    const { manifest } = applicationConfigService();
    return manifest ? Boolean(manifest.UseUTC) : true;
  }

  getRequiredModels(): string[] {
    const configured = applicationConfigService().manifest?.ApplicationRequiredModels;
    return [...new Set<string>([...(Array.isArray(configured) ? configured : []), ...ApplicationRequiredModels])];
  }

  getIsSystemColumn(columnName: string): boolean {
    return hasMember(SystemColumnName, columnName);
  }

  /** Whether the import brings the column's values. */
  getIsColumnSynchronized(model: Model | null | undefined, columnName: string | null | undefined): boolean {
    if (!model || !columnName) return false;
    if (this.getIsSystemColumn(columnName) || columnName === model.PrimaryDisplayColumnName) return true;
    const name = model.getName();
    const entries = applicationConfigService().manifest?.SyncOptions?.ModelDataImportConfig ?? [];
    const entry = entries.find((item) => (typeof item === "string" ? item : item?.Name) === name);
    if (!entry) return false;
    const columns = typeof entry === "object" ? entry.SyncColumns : null;
    return columns?.some((column) => (typeof column === "object" ? column.Name : column) === columnName) ?? true;
  }

  /** Whether a section shows data only once the user searches or filters. */
  isSectionWithSearchOnlyOption(modelName: string | null | undefined): boolean {
    if (!modelName) return false;
    const listed = settingOf("MobileSectionsWithSearchOnly");
    if (listed) return String(listed).split(";").includes(modelName);
    const { SearchOnlyData } = applicationConfigService().getModelConfig(modelName) as { SearchOnlyData?: boolean };
    if (SearchOnlyData !== undefined) return SearchOnlyData;
    return (
      applicationConfigService().isModule(modelName) &&
      featuresService().getIsEnabled("UseMobileSearchOnlyInSections") &&
      this.isOnlineMode()
    );
  }

  /** A setting as the type that the server keeps it in. */
  getSysSettingsValueByValueColumn(valueColumnName: string, code: string): unknown {
    if (valueColumnName === "BooleanValue") return systemSettings.getBooleanValue(code);
    return valueColumnName === "IntegerValue" ? systemSettings.getIntegerValue(code) : settingOf(code);
  }

  /** What native services need to know of the server. */
  getDefaultNativeData(): { serverUrl: string; workspaceNumber: string | null } {
    return { serverUrl: currentUserInfo.serverUrl, workspaceNumber: getWorkspaceInfo()?.number ?? null };
  }
}
