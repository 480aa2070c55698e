import { applicationConfigService, type NamedModel } from "#core/services/applicationConfig";
import {
  type ControllerConfig,
  type MainPageService,
  type PageConfig,
  screenApplicationService,
} from "#core/services/screenApplication";
import { PagePosition, type PageType, PageTypes, type ViewMode } from "#core/vocabulary/pages";
import { replaceable } from "#toolkit/classes/replaceable";

/** What the configuration says of a list of records that belong to another one; its other settings go to the list. */
export interface DetailConfig {
  name?: string;
  model?: NamedModel;
  /** Gets the parent's value when the list opens. */
  parentFilter?: { clone(): object } | null;
}

export interface DetailRequest {
  /** Else the detail of that model, which the configuration has for the module or for the parent record's model. */
  detailConfig?: DetailConfig | null;
  detailModelName?: string | null;
  parentRecord: { readonly modelName: string };
  moduleName?: string | null;
}

export const { getMainController, addController, removeController, getCurrentViewMode } = replaceable("Quovane.util", {
  /** None on entry pages without the main page. */
  getMainController(): MainPageService | undefined {
    return screenApplicationService().current?.getController("MainPage") as MainPageService | undefined;
  },

  /** Makes a controller, unless the application has it; answers the one that it has then. */
  addController(className: string, config?: ControllerConfig | null): object | undefined {
    const application = screenApplicationService().current;
    application?.addController(className, config);
    return application?.getController(className);
  },

  removeController(className: string): void {
    screenApplicationService().current?.removeController(className);
  },

  getCurrentViewMode(): ViewMode {
    return mainPage().getViewMode();
  },
});

function mainPage(): MainPageService {
  const controller = getMainController();
  if (!controller) throw new TypeError("Pages can be opened only where the main page is");
  return controller;
}

/** Pages are opened through these functions, which complete the configuration that they are given. */
export const {
  openPage,
  openModelPage,
  openPreviewPage,
  openEditPage,
  openGridPage,
  openStandardDetail,
  openCachedPage,
  openSettingsPage,
} = replaceable("Quovane.util", {
  openPage(config: PageConfig): void {
    mainPage().openPage(config);
  },

  /** Opens the page that the configuration names for a model. */
  openModelPage(model: NamedModel, config: PageConfig, type: PageType): void {
    const names = applicationConfigService().getModelConfig(model) as Partial<Record<PageType, string | null>>;
    openPage(Object.assign(config, { pageSchemaName: names[type], type }));
  },

  openPreviewPage(model: NamedModel, config: PageConfig): void {
    openModelPage(model, config, PageTypes.Preview);
  },

  openEditPage(model: NamedModel, config: PageConfig): void {
    openModelPage(model, config, PageTypes.Edit);
  },

  openGridPage(model: NamedModel, config: PageConfig): void {
    openModelPage(model, Object.assign(config, { pagePosition: PagePosition.Primary }), PageTypes.Grid);
  },

  /** Opens the list of the records that belong to a record. */
  openStandardDetail({ detailConfig, detailModelName, parentRecord, moduleName }: DetailRequest): void {
    const model = detailModelName || (detailConfig?.model as NamedModel);
    const found = detailConfig ?? findDetail(moduleName || parentRecord.modelName, model);
    // A copy of its own: the same list may be open further back, for another record.
    const parentFilter = found?.parentFilter?.clone();
    openGridPage(model, { detailConfig: { ...found, ...(parentFilter && { parentFilter }), parentRecord } });
  },

  openCachedPage(name: string, config?: PageConfig | null): void {
    openPage(Object.assign(config ?? {}, { pageSchemaName: name }));
  },

  openSettingsPage(): void {
    getMainController()?.selectMenuItem("settings", false, false);
  },
});

function findDetail(module: string, model: NamedModel): DetailConfig | undefined {
  const modelName = typeof model === "string" ? model : model.getName();
  return applicationConfigService().getDetailConfigByModel(module, modelName) as DetailConfig | undefined;
}
