import { platform } from "#core/platform/platform";
import { featuresService } from "#core/services/features";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { AuthEngine } from "#device/facades/signInServices";
import { router } from "#device/router/router";
import type { Answers } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { AuthService } from "./authService";
import { PageLoginProvider } from "./pageLoginProvider";
import { SignInPage } from "./signInPage";

/** Signs in with a name and a password. */
@published("Quovane.core.InternalLoginProvider", { also: ["Quovane.InternalLoginProvider"] })
export class InternalLoginProvider extends PageLoginProvider {
  private readonly page = new SignInPage("CredentialsPage");

  static override logout(config: Answers): void {
    if (this.shouldUseNative()) AuthEngine.logout(config);
    else AuthService.logout(config);
  }

  static override getAuthFailedMessage(): string {
    return text("Sys.InternalLogin.AuthenticationFailed");
  }

  static override shouldUseNative(): boolean {
    return !platform.isWebKit && featuresService().getIsEnabled("UseMobileNativeInternalLoginProvider");
  }

  override signIn(config: Answers): void {
    const { login: name, password } = currentUserInfo;
    if (InternalLoginProvider.shouldUseNative()) AuthEngine.login(config);
    else AuthService.login({ ...config, name, password });
  }

  override openPage(): void {
    router.route("credentialsPage", this, []);
  }

  openCredentialsPage(): void {
    this.page.open({ login: () => this.authenticate() });
  }

  closeCredentialsPage(): void {
    this.page.close();
  }
}
