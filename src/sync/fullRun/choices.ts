import { systemSettings } from "#core/values/systemSettings";
import { applicationUtils } from "#data/application/applicationUtils";
import type { Filter } from "#data/filters/filter";
import { applicationConfig } from "#structure/applicationConfig";
import { root } from "#toolkit/classes/registry";
import { BaseSyncModule } from "../runs/baseSyncModule";
import { RunTypes } from "../runs/syncRun";
import type { FullRun } from "./fullRun";

/** What the full run moves, and how much at once. Its steps ask these statics, which the configuration may replace. */
export class Choices extends BaseSyncModule {
  declare static latestSync: FullRun | null;
  static defaultSyncOptions = { importPageSize: 100, pagesInImportTransaction: 5 };

  static shouldSyncStructure(): boolean {
    if (this.latestSync?.run.runType === RunTypes.Background) return false;
    return applicationUtils.isAppEmpty() || !systemSettings.getBooleanValue("SyncAppStructureOnce");
  }

  /** What the caller says counts, even if it is nothing; then the manifest. */
  static prepareImportSyncOptions() {
    const given = this.latestSync?.syncOptions ?? {};
    const configured = applicationConfig.manifest?.SyncOptions ?? {};
    const usual = this.defaultSyncOptions;
    const first = <T>(...values: T[]) => values.find((value) => value !== undefined);
    return {
      pageSize: first(given.importPageSize, configured.ImportPageSize, usual.importPageSize),
      pagesPerLoad: first(
        given.pagesInImportTransaction,
        configured.PagesInImportTransaction,
        usual.pagesInImportTransaction,
      ),
      useSkipToken: first(given.useSkipToken, configured.UseSkipToken),
      modelDataImportLimit: first(given.modelDataImportLimit, configured.ModelDataImportLimit),
    };
  }

  /** Only of models that are administered by rights can the user lose sight of records. */
  static getModelsToMerge(): string[] {
    const items = applicationConfig.manifest?.SyncOptions?.ModelDataImportConfig ?? [];
    return items.flatMap((item) =>
      typeof item === "object" && item?.IsAdministratedByRights && item.Name ? item.Name : [],
    );
  }

  /** What an application needs that reads everything else from the server when it is shown. */
  static getHybridImportModels(): string[] {
    const lookups = (root.SysLookup ?? []) as string[];
    return [...new Set([...lookups, ...applicationConfig.getRequiredDataModels()])];
  }

  static getRequiredDataFilters(modelNames: readonly string[]): Record<string, Filter> {
    const filters = modelNames.map((name) => [name, applicationConfig.getRequiredDataFilter(name)] as const);
    return Object.fromEntries(filters.filter(([, filter]) => filter)) as Record<string, Filter>;
  }
}
