import { reloadPage } from "#core/addresses/leaving";
import type { Exception } from "#core/failures/exception";
import { messageBoxService } from "#core/services/messageBox";
import { viewportService } from "#core/services/viewport";
import { finishWipe } from "#data/application/wipe";
import { router } from "#device/router/router";
import { answer } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { BaseLauncher, type Next } from "./baseLauncher";
import { core } from "./core";

/** Starts the page on which the user signs in. */
@published("Quovane.app.LoginLauncher", { also: ["Quovane.LoginLauncher"] })
export class LoginLauncher extends BaseLauncher {
  static override launchApplication(): void {
    this.runSteps([
      "subscribeApplicationEvents",
      "initializePlugins",
      "loadDefaultResources",
      "initializeAppStructure",
      "finishWipe",
      "loadSettings",
      "loadSysSettings",
      "loadUserCultureResources",
      "initializeRoutes",
      "initializeFeatures",
      "initializeWebAppSettings",
      "openPage",
      "hideSplashscreen",
    ]);
  }

  /** The first synchronization has ended with that, and nobody else says so. */
  static override onRevisionReverted(): void {
    messageBoxService().showException(this.explainReversion());
  }

  static openLoginPage(): void {
    viewportService().setActiveItem({ xclass: "Quovane.view.LoginPage" });
  }

  static openPage(next: Next): void {
    router.route("loginPage", this, []);
    next();
  }

  static finishWipe(next: Next): void {
    answer(this.orGoOn(next), async () => {
      await finishWipe();
      return [];
    });
  }

  /** Without them the user signs in as on a new installation. */
  static loadSettings(next: Next): void {
    core.updateSettings(this.orGoOn(next));
  }

  static override initializeRoutes(next: Next): void {
    router.add("demoLogin", { handlers: { load: "openDemoLoginPage", unload: "closeDemoLoginPage" } });
    router.add("loginPage", { handlers: { load: "openLoginPage" } });
    super.initializeRoutes(next);
  }

  /** The splash screen would hide what the box says. Without the page there is nothing to do but to try again. */
  static override handleException(exception: Exception): void {
    this.hideSplashscreen();
    messageBoxService().showException(exception, null, null, () => reloadPage());
  }
}
