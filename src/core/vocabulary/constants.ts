import { wordLength } from "#core/values/bitMask";
import { GUID_EMPTY } from "#core/values/guid";
import { enter, root } from "#toolkit/classes/registry";
import { byColumnType } from "./data";
import { QueryExpressionType } from "./queries";
import { BackgroundSyncModes } from "./runtime";
import { SyncSteps } from "./synchronization";

const page = globalThis as { RunInSyncService?: unknown; WinJS?: unknown };

/**
 * The application's constants, as scripts find and may replace them under `Quovane.core.constants`: read them at the
 * moment of use.
 */
export const constants = {
  /** Tables of system models that clearing the local data keeps. */
  PersistentModels: ["SysMobileServer"],
  SysSettingsRecordId: "f4ea9657-d5f9-459c-8c06-61b824e79d31",
  DefaultWorkspaceId: "0",
  DefaultWorkspaceName: "Default",
  AndroidApplicationName: "com.pellium.dizove70",
  /** Never on Windows, whose host brings a script library of its own. */
  DefaultBackgroundSyncMode: page.WinJS ? BackgroundSyncModes.Never : BackgroundSyncModes.WiFi,
  ApplicationModeSettingCode: "MobileApplicationMode",
  MaxZIndex: "1000",
  DirectorySeparator: "/",
  /** The longest name of a file, extension included. */
  FileNameSymbolsLimit: 50,
  /** True in the page that synchronizes in the background. */
  RunInSyncService: Boolean(page.RunInSyncService),
  SupportedExtendedFiltersTypes: [
    ...byColumnType({
      ...{ string: true, number: true, lookup: true, date: true, datetime: true, bool: true, decimal: true },
      ...{ guid: null, image: null, binary: null, time: null },
    }).keys(),
  ],
  /** Bits in one word of a bit mask. */
  MaxNumberExponent: wordLength,
  SyncTaskParameters: { syncSteps: [SyncSteps.ExportData, SyncSteps.ImportData] } as {
    syncSteps: number[];
    notificationCaption?: string;
  },
  DefaultCardViewGeneratorClassName: "Quovane.CardViewGenerator",
  FoldersDataClassName: "Quovane.core.AbstractFoldersData",
  SummariesDataClassName: "Quovane.core.AbstractSummariesData",
};

/** Models that are loaded at every start. */
export const ApplicationRequiredModels: readonly string[] = ["Contact", "Account", "SysImage", "SysAdminUnit"];

enter(constants, ["Quovane.core.constants"]);

/** Publishes constants under `Quovane.core.constants` and directly under the root: one value with two names. */
export function publishConstants(table: Record<string, unknown>): void {
  const home: Record<string, unknown> = constants;
  for (const [name, value] of Object.entries(table)) {
    home[name] = value;
    Object.defineProperty(root, name, {
      get: () => home[name],
      set: (changed) => {
        home[name] = changed;
      },
      enumerable: true,
      configurable: true,
    });
  }
}

publishConstants(constants);
root.GUID_EMPTY = GUID_EMPTY;
root.ApplicationRequiredModels = ApplicationRequiredModels;
root.ExpressionType = QueryExpressionType.Function;
