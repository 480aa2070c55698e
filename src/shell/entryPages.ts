import { busyMask } from "#controls/masks/busyMask";
import type { Exception } from "#core/failures/exception";
import { core, type LaunchConfig } from "#core/startup/core";
import { controlUtils } from "#screen/helpers/controlUtils";
import { find } from "#toolkit/classes/registry";
import { service } from "#toolkit/classes/service";
import { ApplicationLauncher } from "./launch/applicationLauncher";
import { LoginLauncher } from "./launch/loginLauncher";
import { showStarted } from "./startedPage";

/** Takes over when the page has started. */
interface Launcher {
  launchApplication(): void;
}
interface SyncServiceLauncher extends Launcher {
  handleException(exception: Exception): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.SyncServiceLauncher": SyncServiceLauncher;
  }
}

const syncServiceLauncher = service("Quovane.SyncServiceLauncher", {
  launchApplication: showStarted,
  handleException: (exception) => core.logWindowError(exception),
});

/** A page that the user sees: its launcher finds the screen free and the keyboard tamed. */
function visible(names: readonly string[], launcher: Launcher): LaunchConfig {
  return {
    controllerNames: names.filter((name) => find(`Quovane.controller.${name}`)),
    viewNames: names.filter((name) => find(`Quovane.view.${name}`)),
    launch: () => {
      busyMask.hide({ force: true });
      controlUtils.alterDefaultBrowserBehaviour();
      launcher.launchApplication();
    },
  };
}

const pages = {
  LoginPage: () => visible(["LoginPage"], LoginLauncher),
  MobileMainPage: () => visible(["MainPage", "SettingsPage"], ApplicationLauncher),
  /** Nobody looks at it: its launcher keeps an uncaught error for the main page to show. */
  SyncServicePage: (): LaunchConfig => ({
    launch: () => syncServiceLauncher().launchApplication(),
    onWindowError: (message, uri, line, _position, error) => {
      syncServiceLauncher().handleException(core.getUncaughtException(message, uri, line, error));
      return true;
    },
  }),
};

/** Starts an entry page, once all modules are loaded. */
export function startEntryPage(name: keyof typeof pages): void {
  core.launchApplication(pages[name]());
}
