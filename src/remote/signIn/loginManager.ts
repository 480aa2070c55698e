import { isWebKitLoginAutomated } from "#core/platform/device";
import { platform } from "#core/platform/platform";
import { AuthenticationType } from "#core/vocabulary/enums";
import { cookie } from "#device/facades/signInServices";
import { type Answers, answer, promised, run } from "#toolkit/answer";
import { singleton } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";
import { AutotestLoginProvider } from "./autotestLoginProvider";
import type { AuthScheme, BaseLoginProvider, ClearConfig, LoginConfig } from "./baseLoginProvider";
import { CertificateLoginProvider } from "./certificateLoginProvider";
import { ExtendedLoginProvider, FederatedLoginProvider } from "./externalLoginProviders";
import { InternalLoginProvider } from "./internalLoginProvider";
import { sessionClock } from "./sessionClock";
import { timeZoneOffset } from "./signInCalls";

/** Signs in and out in the way that the server wants. Raises "signedin" once a sign-in has succeeded. */
class LoginManager extends Evented {
  /** The way; none before `initialize`. */
  Provider: typeof BaseLoginProvider | null = null;
  /** What it comes to on this device. */
  AuthType: AuthenticationType | null = null;
  private signIns = 0;

  initialize(scheme: AuthScheme): void {
    const [type, Provider] = choose(scheme);
    this.Provider = Provider;
    Provider.initialize(scheme);
    this.AuthType = type;
  }

  private get provider(): typeof BaseLoginProvider {
    if (!this.Provider) this.initialize({});
    return this.Provider as unknown as typeof BaseLoginProvider;
  }

  login(config: LoginConfig): void {
    this.signIns++;
    // The phone tells the server of its clock by itself.
    if (this.shouldUseNative()) sessionClock.note(timeZoneOffset());
    const success = (...result: unknown[]) => {
      run(config.success, config.scope, result);
      this.fire("signedin", this);
    };
    // Without that, the sign-in page is left.
    this.provider.login(config.success ? { ...config, success } : config);
  }

  /** Leaves no cookies behind, whether the server could be told or not. */
  logout(config: Answers): void {
    const { signIns } = this;
    answer(config, async () => {
      try {
        await promised<void>((answers) => this.provider.logout(answers));
      } finally {
        // A late answer must not end the sign-in that didn't wait for it.
        if (signIns === this.signIns) await new Promise<void>((done) => cookie.clearAll(done));
      }
      return [];
    });
  }

  clearAuthData(config: ClearConfig): void {
    this.provider.clearAuthData(config);
  }

  getAuthFailedMessage(): string {
    return this.provider.getAuthFailedMessage();
  }

  /** Whether the user signs in on pages of the server's, in a window of their own. */
  hasWindow(): boolean {
    return this.AuthType === AuthenticationType.Federated || this.AuthType === AuthenticationType.Extended;
  }

  shouldUseNative(): boolean {
    return this.provider.shouldUseNative();
  }
}

function choose({ type }: AuthScheme): [AuthenticationType, typeof BaseLoginProvider] {
  const { Extended, Federated, Certificate, WebKitAutomated, Internal } = AuthenticationType;
  if (type === Extended) return [Extended, ExtendedLoginProvider];
  if (type === Federated) return [Federated, FederatedLoginProvider];
  // Other systems' web views can't present a certificate.
  if (type === Certificate)
    return platform.isIOS ? [type, CertificateLoginProvider] : [Internal, InternalLoginProvider];
  return isWebKitLoginAutomated() ? [WebKitAutomated, AutotestLoginProvider] : [Internal, InternalLoginProvider];
}

export const loginManager = singleton(LoginManager, "Quovane.core.LoginManager", { also: ["Quovane.LoginManager"] });
