import { busyMask } from "#controls/masks/busyMask";
import type { LaunchConfig } from "#core/startup/startup";
import { isOfOthers } from "#core/startup/uncaughtErrors";
import { controlUtils } from "#screen/helpers/controlUtils";
import { ApplicationLauncher } from "./launch/applicationLauncher";
import type { BaseLauncher } from "./launch/baseLauncher";
import { core } from "./launch/core";
import { LoginLauncher } from "./launch/loginLauncher";
import { SyncServiceLauncher } from "./launch/syncServiceLauncher";

/** A page that the user sees: its launcher finds the screen free and the keyboard tamed. */
function visible(names: readonly string[], launcher: typeof BaseLauncher): LaunchConfig {
  return {
    controllerNames: names,
    viewNames: names,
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
    launch: () => SyncServiceLauncher.launchApplication(),
    onWindowError: (message, uri, line, _position, error) => {
      const exception = core.getUncaughtException(message, uri, line, error);
      if (isOfOthers(uri, error)) SyncServiceLauncher.handleScriptException(exception);
      else SyncServiceLauncher.handleException(exception);
      return true;
    },
  }),
};

/** Starts an entry page, once all modules are loaded. */
export function startEntryPage(name: keyof typeof pages): void {
  core.launchApplication(pages[name]());
}
