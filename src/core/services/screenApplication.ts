import type { PageType, ViewMode } from "#core/vocabulary/pages";
import { service } from "#toolkit/classes/service";

/** How a page is to be opened; whoever opens it may give more, which the page reads. */
export interface PageConfig {
  /** The name of the page, or the names of its two classes. */
  pageSchemaName?: string | null;
  controllerName?: string;
  viewXClass?: string;
  type?: PageType;
  pagePosition?: number;
  modelName?: string;
  recordId?: unknown;
  isStartPage?: boolean;
  isStartRecord?: boolean;
  direction?: "left" | "right";
  [further: string]: unknown;
}

/** The controller of the page that holds the main menu, and in which all other pages are shown. */
export interface MainPageService {
  openPage(config: PageConfig): void;
  selectMenuItem(name: string, keepExisting: boolean, suppressEvent: boolean): void;
  getViewMode(): ViewMode;
  getView(): { toggleMenu(): void; toggleInDirection(direction: string): void } | undefined;
}

export interface ControllerConfig {
  /** What the controller is made of. */
  options?: object;
  /** Runs when the controller is ready, unless there was one. */
  callback?: (config: ControllerConfig) => void;
  scope?: unknown;
}

/** The controllers of the page that runs. */
export interface ScreenApplication {
  /** By the name of its class, or by a short one such as "MainPage". */
  getController(name: string): object | undefined;
  addController(className: string, config?: ControllerConfig | null): void;
  removeController(className: string): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.app.Application": { readonly current: ScreenApplication | null };
  }
}

export const screenApplicationService = service("Quovane.app.Application", { current: null });
