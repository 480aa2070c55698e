import { busyMaskService } from "#core/services/busyMask";
import { router } from "#device/router/router";
import { type Answers, answer, promised } from "#toolkit/answer";
import { further } from "#toolkit/classes/base";
import { admit } from "./admission";
import { BaseLoginProvider, type LoginConfig } from "./baseLoginProvider";

/** Signs in with what is stored, or with what the user enters on a page of ours. Each sign-in is an object of its own. */
export abstract class PageLoginProvider extends BaseLoginProvider {
  protected isUnderWay = false;

  /** Whether the user is on the page of such a sign-in. */
  static isPageOpen(): boolean {
    return router.Manager?.history.getCurrentState()?.scope instanceof PageLoginProvider;
  }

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
    // A second tap while the server thinks about the first is none.
    if (this.isUnderWay) return;
    answer({ ...config, success: config.success ?? (() => router.back()) }, async () => {
      const signIn = () => promised<void>((answers) => this.signIn(answers));
      if (config.authOnly) await signIn();
      else await this.admit(signIn);
      return [];
    });
  }

  private async admit(signIn: () => Promise<void>): Promise<void> {
    const mask = busyMaskService();
    mask.show();
    this.isUnderWay = true;
    try {
      const provider = this.self as typeof BaseLoginProvider;
      await admit({ provider, signIn, login: this.getTypedName(), keep: () => this.keep() });
    } finally {
      this.isUnderWay = false;
      mask.hide();
    }
  }

  abstract signIn(config: Answers): void;

  /** The name with which the user wants to sign in, if it takes one. */
  getTypedName(): string | null {
    return null;
  }

  /** Stores what the user has signed in with, where that isn't done before. */
  async keep(): Promise<void> {}

  abstract openPage(): void;
}
