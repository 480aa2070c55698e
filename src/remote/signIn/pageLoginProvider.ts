import { busyMaskService } from "#core/services/busyMask";
import { router } from "#device/router/router";
import { type Answers, answer, promised } from "#toolkit/answer";
import { further } from "#toolkit/classes/base";
import { BaseLoginProvider, type LoginConfig } from "./baseLoginProvider";

/** Signs in with what is stored, or with what the user enters on a page of ours. Each sign-in is an object of its own. */
export abstract class PageLoginProvider extends BaseLoginProvider {
  static override login(config?: LoginConfig): void {
    this.createInstance(config).login();
  }

  static createInstance(config: LoginConfig = {}): PageLoginProvider {
    return (this as unknown as typeof BaseLoginProvider).create(further(config)) as PageLoginProvider;
  }

  login(): void {
    if ((this.initialConfig as LoginConfig).authOnly) this.authenticate();
    else this.openPage();
  }

  /** Signs in; a caller who waits for no success had the page opened, which is left then. */
  authenticate(): void {
    const config: LoginConfig = this.initialConfig;
    answer({ ...config, success: config.success ?? (() => router.back()) }, async () => {
      const mask = config.authOnly ? null : busyMaskService();
      // A second tap while the server thinks about the first is none.
      mask?.show();
      try {
        await promised<void>((answers) => this.signIn(answers));
      } finally {
        mask?.hide();
      }
      return [];
    });
  }

  abstract signIn(config: Answers): void;

  abstract openPage(): void;
}
