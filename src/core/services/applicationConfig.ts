import { service } from "#toolkit/classes/service";

/** What of the merged configuration is read below the room that holds it. */
export interface Manifest {
  ApplicationRequiredModels?: unknown;
  UseOptimisticEditing?: unknown;
  UseUTC?: unknown;
  /** The icon of modules without one of their own. */
  DefaultModuleImageIdV2?: string;
  /** How searches compare: "Quovane.FilterFunctions.StartsWith". */
  PreferredFilterFuncType?: string;
  /** The same, as older servers spell it. */
  PreferedFilterFuncType?: string;
  SyncOptions?: {
    SysLookupsImportConfig?: string[];
    ModelDataImportConfig?: (
      | string
      | { Name?: string; SyncColumns?: (string | { Name: string })[]; SyncByParentObjectWithRights?: string }
    )[];
    UseBatchExport?: unknown;
  };
}

/** A model, given by its name or its class. */
export type NamedModel = string | { getName(): string };

export interface ApplicationConfigService {
  /** None before the first configuration is loaded. */
  readonly manifest: Manifest | null | undefined;
  isHybridModeDisabled(): boolean | null;
  isModule(modelName: string): boolean;
  getModuleConfig(moduleName: string): { IconV2?: { ImageId?: string } } | null | undefined;
  /** The configuration of a model; never none. */
  getModelConfig(model: NamedModel): object;
  getModelAssociationsConfigs(modelName: string): Record<string, unknown>;
  /** What a model's list of related records of that other model is configured with. */
  getDetailConfigByModel(model: NamedModel, detailModelName: string): object | undefined;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.ApplicationConfig": ApplicationConfigService;
  }
}

export const applicationConfigService = service("Quovane.ApplicationConfig", {
  manifest: null,
  isHybridModeDisabled: () => null,
  isModule: () => false,
  getModuleConfig: () => null,
  getModelConfig: () => ({}),
  getModelAssociationsConfigs: () => ({}),
  getDetailConfigByModel: () => undefined,
});
