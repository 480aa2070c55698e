import { busyMask } from "#controls/masks/busyMask";
import type { Exception } from "#core/failures/exception";
import { core, type LaunchConfig } from "#core/startup/core";
import { controlUtils } from "#screen/helpers/controlUtils";
import { find } from "#toolkit/classes/registry";
import { service } from "#toolkit/classes/service";
import { showStarted } from "./startedPage";

/** Takes over when the page has started; a page whose launcher isn't there shows that it has. */
interface Launcher {
  launchApplication(): void;
}
interface SyncServiceLauncher extends Launcher {
  handleException(exception: Exception): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.LoginLauncher": Launcher;
    "Quovane.ApplicationLauncher": Launcher;
    "Quovane.SyncServiceLauncher": SyncServiceLauncher;
  }
}

const loginLauncher = service("Quovane.LoginLauncher", { launchApplication: showStarted });
const applicationLauncher = service("Quovane.ApplicationLauncher", { launchApplication: showStarted });
const syncServiceLauncher = service("Quovane.SyncServiceLauncher", {
  launchApplication: showStarted,
  handleException: (exception) => core.logWindowError(exception),
});

/** A page that the user sees: its launcher finds the screen free and the keyboard tamed. */
function visible(names: readonly string[], launcherOf: () => Launcher): LaunchConfig {
  return {
    controllerNames: names.filter((name) => find(`Quovane.controller.${name}`)),
    viewNames: names.filter((name) => find(`Quovane.view.${name}`)),
    launch: () => {
      busyMask.hide({ force: true });
      controlUtils.alterDefaultBrowserBehaviour();
      launcherOf().launchApplication();
    },
  };
}

const pages = {
  LoginPage: () => visible(["LoginPage"], loginLauncher),
  MobileMainPage: () => visible(["MainPage", "SettingsPage"], applicationLauncher),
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
