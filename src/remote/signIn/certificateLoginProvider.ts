/*
 * Adds the certificate steps to a page-based way to sign in. The static login first has the stored
 * certificate installed and then runs the inherited login, while signIn sends the request itself.
 * The page starts authentication when it reports an installed certificate.
 */
import { busyMaskService } from "#core/services/busyMask";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { ClientCertificateManager } from "#device/facades/clientCertificateManager";
import { router } from "#device/router/router";
import { type Answers, run } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { AuthService } from "./authService";
import type { ClearConfig, LoginConfig } from "./baseLoginProvider";
import { CertificateAuthService } from "./certificateAuthService";
import { PageLoginProvider } from "./pageLoginProvider";
import { SignInPage } from "./signInPage";

/** Signs in with the certificate that the device presents. */
@published("Quovane.core.CertificateLoginProvider", { also: ["Quovane.CertificateLoginProvider"] })
export class CertificateLoginProvider extends PageLoginProvider {
  /** Whether this script context has given the device its certificate, or has tried to. */
  static certificateInstalled = false;
  private readonly page = new SignInPage("CertificatePage");

  static override login(config?: LoginConfig): void {
    // The inherited login waits for the callback, since the device needs the certificate before it
    // can present it to the server.
    this.initializeLogin(() => super.login(config));
  }

  static override logout(config: Answers): void {
    // An answer of Unauthorized counts as success there, so logging out without a session doesn't
    // fail.
    AuthService.logout(config);
  }

  /** Gives the device the stored certificate, once, and calls back however that ends. */
  static initializeLogin(callback: () => void): void {
    const { clientCertificateFilePath: filePath, clientCertificatePassword: password } = currentUserInfo;
    const isFirst = !this.certificateInstalled;
    // Set before the outcome is known, so a failed attempt isn't repeated: the next login goes
    // straight to its callback.
    this.certificateInstalled = true;
    if (!isFirst || !filePath || !password) callback();
    else ClientCertificateManager.install({ filePath, password, success: callback, failure: callback });
  }

  static override clearAuthData({ filePath, password, success, scope }: ClearConfig): void {
    // Serves success and failure alike: the caller goes on, with the mask hidden, even if the
    // certificate couldn't be removed.
    const done = () => {
      busyMaskService().hide();
      run(success, scope, []);
    };
    if (filePath && password) ClientCertificateManager.remove({ filePath, password, success: done, failure: done });
    else done();
  }

  static override getAuthFailedMessage(): string {
    return text("Sys.Exception.CertificateAuthenticationException");
  }

  override signIn(config: Answers): void {
    CertificateAuthService.login(config);
  }

  override openPage(): void {
    router.route("certificatePage", this, []);
  }

  openCertificatePage(): void {
    this.page.open({ certificateinstalled: () => this.authenticate() });
  }

  closeCertificatePage(): void {
    this.page.close();
  }
}
