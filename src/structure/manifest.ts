import type { Manifest as SharedManifest } from "#core/services/applicationConfig";

/** A section of the main menu. */
export interface ModuleEntry {
  Group?: string;
  Model?: string;
  Position?: number;
  /** In the packages the key of a text, in the finished configuration the text. */
  Title?: string;
  Hidden?: boolean;
  IconV2?: { ImageId?: string };
  isStartPage?: boolean;
  IsFlutterPage?: boolean;
}

/** How the records of a model are imported. */
export interface ImportItem {
  Name?: string;
  Position?: number;
  Ignore?: boolean;
  SyncColumns?: (string | { Name: string; ImportBinaryData?: boolean; UseRecordIdAsFileName?: boolean })[];
  /** A condition in the data service's form. */
  QueryFilter?: unknown;
  /** An older form of it: our own filter's, or the text of a function, line by line. */
  SyncFilter?: unknown;
  RequiredDataFilter?: unknown;
  HistoricalColumns?: string[];
  SyncByParentObjectWithRights?: string;
  IsAdministratedByRights?: boolean;
  ExpandLookups?: boolean | string[];
}

export interface ModelEntry {
  /** The names of the model's pages; null: it has none. */
  Grid?: string | null;
  Preview?: string | null;
  Edit?: string | null;
  RequiredModels?: string[];
  ModelExtensions?: string[];
  PagesExtensions?: string[];
  RequireLookupColumnsModels?: boolean;
  CacheConfig?: CacheConfig;
  SearchOnlyData?: boolean;
  Autoclear?: boolean;
  [key: string]: unknown;
}

export interface CacheConfig {
  Disable?: boolean;
  AssociatedModels?: (string | { Name: string; ParentColumnName?: string; MasterColumnName?: string })[];
}

/** What a package of the server configures; merged, what the application is made of. */
export interface Manifest extends Omit<SharedManifest, "SyncOptions"> {
  Models?: Record<string, ModelEntry>;
  ModuleGroups?: Record<string, { Position?: number }>;
  Modules?: Record<string, ModuleEntry>;
  SyncOptions?: {
    UseBatchExport?: boolean;
    SysLookupsImportConfig?: string[];
    ModelDataImportConfig?: (string | ImportItem)[];
    ModelDataExportConfig?: (string | { Name?: string; IgnoreSplitLogActions?: boolean })[];
    SysSettingsImportConfig?: string[];
    ImportPageSize?: number;
    PagesInImportTransaction?: number;
    UseSkipToken?: boolean;
    ModelDataImportLimit?: number;
  };
  CustomSchemas?: string[];
  SyncExtensions?: string[];
  Settings?: Record<string, unknown>;
  OfflineModels?: string[];
  DisableHybridMode?: boolean;
  TabletViewMode?: string;
  DefaultModuleImageIdV2?: string;
  PreferredFilterFuncType?: string;
  PreferedFilterFuncType?: string;
  /** What this package takes out of those before it, in the shape of a package. */
  Remove?: unknown;
  /** Parts of the package that count only while the feature switch of their name is on. */
  Features?: Record<string, unknown>;
}
