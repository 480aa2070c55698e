/*
 * Signs in with a name and a password, either by request or through the device's own engine. What
 * comes from the page is held in a field, apart from the stored settings, until keep writes it
 * there and clears the field. That field also decides which way signIn takes, so the order of
 * steps in keep matters.
 */
import { platform } from "#core/platform/platform";
import { featuresService } from "#core/services/features";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { AuthEngine } from "#device/facades/signInServices";
import { router } from "#device/router/router";
import { type Answers, promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { AuthService, type Credentials } from "./authService";
import { PageLoginProvider } from "./pageLoginProvider";
import { SignInPage } from "./signInPage";

/** Signs in with a name and a password. */
@published("Quovane.core.InternalLoginProvider", { also: ["Quovane.InternalLoginProvider"] })
export class InternalLoginProvider extends PageLoginProvider {
  private readonly page = new SignInPage("CredentialsPage");
  private typed: Credentials | null = null;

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

  /** What the user types counts only when the server has accepted it; the device itself signs in with what is stored. */
  override signIn(config: Answers): void {
    const { login: name, password } = currentUserInfo;
    // Typed credentials go by request even where the native engine is in use, because the engine
    // signs in with stored ones, which these are not yet.
    if (this.typed) AuthService.login({ ...config, ...this.typed });
    else if (InternalLoginProvider.shouldUseNative()) AuthEngine.login(config);
    else AuthService.login({ ...config, name, password });
  }

  override getTypedName(): string | null {
    // The fallback depends on whether anything was typed, not on the name: typed credentials whose
    // name is null give null, not the stored login.
    return (this.typed ?? { name: currentUserInfo.login }).name;
  }

  override async keep(): Promise<void> {
    if (!this.typed) return;
    const { name, password } = this.typed;
    Object.assign(currentUserInfo, { login: name, password });
    const data = currentUserInfo.getData();
    await promised((answers) => mobileSettingsManager.save({ data, ...answers }));
    // Cleared only after saving has succeeded, and before the native sign-in below: with the field
    // still set, signIn would send a request instead of using the engine.
    this.typed = null;
    if (InternalLoginProvider.shouldUseNative()) await promised<void>((answers) => this.signIn(answers));
  }

  override openPage(): void {
    router.route("credentialsPage", this, []);
  }

  openCredentialsPage(): void {
    this.page.open({
      // If "ann" was sent and the field reads "bob" when the page reports again during that
      // sign-in, "ann" stays, and keep stores "ann".
      login: (_page, typed) => {
        // What the server accepts is what was typed when it was asked.
        if (!this.isUnderWay) this.typed = typed as Credentials;
        this.authenticate();
      },
    });
  }

  closeCredentialsPage(): void {
    this.page.close();
  }
}
