import { redirectToPage, reloadPage } from "#core/addresses/leaving";
import { entryPages } from "#core/addresses/servicePaths";
import { openSettingsPage } from "#core/application/pageOpening";
import { Exception } from "#core/failures/exception";
import { logger } from "#core/log/logger";
import { platform } from "#core/platform/platform";
import { applicationUtilsService } from "#core/services/applicationUtils";
import { busyMaskService } from "#core/services/busyMask";
import { messageBoxService } from "#core/services/messageBox";
import { platformInitializerService } from "#core/services/platformInitializer";
import { routerService } from "#core/services/router";
import { settingsManagerService } from "#core/services/settingsManager";
import { viewportService } from "#core/services/viewport";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { systemSettings } from "#core/values/systemSettings";
import { constants } from "#core/vocabulary/constants";
import { LogSeverityLevel } from "#core/vocabulary/enums";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { createByName, root } from "#toolkit/classes/registry";
import { environment } from "#toolkit/environment";
import { applyDeviceStyles } from "./deviceStyles";
import { findWayOut } from "./plainStart";
import { coreRoutes } from "./routes";
import "./sharedMembers";
import {
  catchUncaughtErrors,
  hasOutlivedRestart,
  isNews,
  isOfOthers,
  isPageTouched,
  noteRestart,
  uncaughtException,
  type WindowErrorHandler,
} from "./uncaughtErrors";

/** What an entry page starts with. */
export interface LaunchConfig {
  /** Begins the page's own work, when the screen stands. */
  launch: () => void;
  controllerNames?: readonly string[] | null;
  viewNames?: readonly string[] | null;
  onWindowError?: WindowErrorHandler | null;
}

/** What the platform provides for texts. */
export interface GlobalizationService {
  initialize(config: object): void;
  loadUserCultureResources(config: object): void;
}

/** Starts every entry page and leads from one to another. */
class Core extends Base {
  /** The name of the variant that runs: "hybrid" or "webkit". */
  Platform = platform.Name ?? "hybrid";
  /** Takes a function and calls it once the device is ready. */
  ApplicationLauncherFn: (start: () => void) => void = (start) => start();
  GlobalizationManager: GlobalizationService | null = null;

  launchApplication({ launch, controllerNames, viewNames, onWindowError }: LaunchConfig): void {
    this.subscribeWindowOnError(onWindowError);
    platformInitializerService().initialize(this.Platform);
    this.initRoutes();
    this.ApplicationLauncherFn(() =>
      this.startScreen(controllerNames ?? [], viewNames ?? [], () => {
        if (!constants.RunInSyncService) this.initApplicationStyles();
        launch();
      }),
    );
  }

  startScreen(controllers: readonly string[], views: readonly string[], launch: () => void): void {
    createByName("Quovane.app.Application", {
      name: "Quovane",
      controllers,
      views,
      launch,
    });
  }

  subscribeWindowOnError(handler?: WindowErrorHandler | null): void {
    catchUncaughtErrors(handler ?? ((...args) => this.onWindowError(...args)));
  }

  onWindowError(message: string, uri: string, line: number, _position: number, errorObject?: unknown): boolean {
    const exception = this.getUncaughtException(message, uri, line, errorObject);
    this.logWindowError(exception);
    const isOthers = isOfOthers(uri, errorObject);
    // It would come with each start, and nobody has asked for anything yet. Developers want to know.
    if (isOthers && !isPageTouched() && !this.isDevMode()) return true;
    const cause = exception.getMessage();
    // A start anew changes nothing about a slip in somebody's script, or a failure for which nobody was prepared.
    const isLasting = isOthers || errorObject instanceof Exception || hasOutlivedRestart(cause);
    const isTold = isLasting && !isNews(cause, uri, line);
    const isQuiet =
      systemSettings.getBooleanValue("EnableMobileErrorLog") && applicationUtilsService().isAppSynchronized();
    if (!isTold && (this.isDevMode() || !isQuiet)) this.showUncaughtException(exception, isLasting);
    // Whoever has started what fails here would wait for it for ever.
    else if (isOthers) busyMaskService().hide({ force: true });
    return true;
  }

  getUncaughtException(message: string, uri: string, line: number, errorObject?: unknown): Exception {
    return uncaughtException(message, uri, line, errorObject);
  }

  logWindowError(exception: Exception): void {
    logger.logException(LogSeverityLevel.Error, exception);
  }

  /**
   * Shows one box at a time. After an uncaught error nothing is certain: its button starts the page anew, unless the error is
   * one that lasts.
   */
  showUncaughtException(exception: Exception, isLasting = false): void {
    busyMaskService().uncover();
    environment.callHost(null, null, "QVApplication", "hideSplashScreen", []);
    if (root.IsShowingError) return;
    root.IsShowingError = true;
    const close = () => {
      root.IsShowingError = false;
    };
    const handler = () => {
      close();
      noteRestart(exception.getMessage());
      reloadPage();
    };
    const [ok, hideCallback] = isLasting ? [null, close] : [{ handler }, null];
    messageBoxService().showException(exception, null, ok, hideCallback, undefined, findWayOut(close));
  }

  initRoutes(): void {
    for (const [name, route] of Object.entries(coreRoutes)) routerService().add(name, route);
  }

  initApplicationStyles(): void {
    applyDeviceStyles();
  }

  isDevMode(): boolean {
    return currentUserInfo.isDevMode;
  }

  /** Sets one property, or several in the order of their names, and saves the settings row without waiting for it. */
  updateCurrentUserInfo(names: string | readonly string[], values: unknown): void {
    const properties = currentUserInfo as unknown as Record<string, unknown>;
    if (typeof names === "string") properties[names] = values;
    else for (const [index, name] of names.entries()) properties[name] = (values as unknown[])[index];
    settingsManagerService().save({ data: currentUserInfo.getData(), failure: () => {} });
  }

  loadMainPage(): void {
    viewportService().setActiveItem({ xclass: "Quovane.view.MainPage" });
  }

  openSettingsPage(isError: boolean): void {
    const isEmpty = applicationUtilsService().isAppEmpty();
    viewportService().setActiveItem({ xclass: "Quovane.view.SettingsPage", isError, isEmpty });
  }

  redirectToLoginPage(): void {
    redirectToPage(entryPages.LoginPageUrl);
  }

  redirectToMainPage(): void {
    redirectToPage(entryPages.MobileMainPageUrl);
  }

  redirectToSettingsPage(): void {
    openSettingsPage();
  }
}

/** `Quovane.core`, as far as it needs no room above; `shell/launch/core` has the whole. */
export const startup = singleton(Core, "Quovane.core");
