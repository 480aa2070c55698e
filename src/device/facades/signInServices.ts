import { logger } from "#core/log/logger";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { type Answers, run } from "#toolkit/answer";
import { published, singleton } from "#toolkit/classes/publish";
import { objectFacade, staticFacade } from "./facade";

export interface SignInWindow extends Answers {
  /** The address to open, and the part of an address that tells that the user is signed in. */
  options?: { url: string; authorizedUrl: string; backButton?: boolean };
  authorized?: () => void;
  authorizationFailed?: (exception: unknown) => void;
}

export interface SignOutWindow extends Answers {
  options?: { isAuthorized: boolean; logoutUrl: string; loginUrl: string; authorizedUrl: string };
  unauthorized?: () => void;
}

export interface ExternalLoginPageManager {
  open(config: SignInWindow): void;
  close(config: Answers): void;
  logout(config: SignOutWindow): void;
}

/** The window with the server's own sign-in pages. */
class ExternalLoginPage extends objectFacade<ExternalLoginPageManager>({ calls: ["open", "close", "logout"] }) {
  override open(config?: SignInWindow | null): void {
    super.open(config ?? {});
  }

  override close(config?: Answers | null): void {
    super.close(config ?? {});
  }

  override logout(config?: SignOutWindow | null): void {
    super.logout(config ?? {});
  }
}

export const externalLoginPage = singleton(ExternalLoginPage, "Quovane.nativeApi.ExternalLoginPage", {
  also: ["Quovane.ExternalLoginPage"],
});

export interface CookieRequest extends Answers<[string]> {
  /** The server that set it. */
  url?: string;
  name?: string;
}

interface CookieReader {
  get(config: CookieRequest): void;
}

export interface CookieManager extends CookieReader {
  /** The cookie against forged requests. */
  getCSRF(config: CookieRequest): void;
  clearAll(config: Answers): void;
}

/** The cookies of the device. What fails here is logged and stops nobody. */
class Cookie extends objectFacade<CookieReader>({ calls: ["get"] }) {
  declare Manager: CookieManager | null | undefined;

  override get(given?: CookieRequest | null): void {
    const config = given ?? {};
    const failure = (exception: unknown) => {
      logger.error(exception);
      run(config.failure, config.scope, [exception]);
    };
    super.get({ ...config, failure });
  }

  /** The value that shows the server that a request comes from its own client; none when it can't be read. */
  getCSRF(callback: (value?: string) => void, scope?: unknown): void {
    const answers = inAnyCase(callback, scope);
    if (this.Manager) this.Manager.getCSRF({ url: currentUserInfo.serverUrl, ...answers });
    else answers.success();
  }

  clearAll(callback?: () => void, scope?: unknown): void {
    const answers = inAnyCase(callback, scope);
    if (this.Manager) this.Manager.clearAll(answers);
    else answers.success();
  }
}

/** Calls back without a value after a failure too. */
function inAnyCase(callback: ((value?: string) => void) | undefined, scope: unknown) {
  return {
    success: (...value: unknown[]) => run(callback, scope, value),
    failure: (exception: unknown) => {
      logger.error(exception);
      run(callback, scope, []);
    },
  };
}

export const cookie = singleton(Cookie, "Quovane.nativeApi.Cookie", { also: ["Quovane.Cookie"] });

export interface AuthEngineManager {
  login(config: Answers): void;
  logout(config: Answers): void;
}

/** Signs in and out where the device itself holds the credentials. */
@published("Quovane.nativeApi.AuthEngine", { also: ["Quovane.AuthEngine"] })
export class AuthEngine extends staticFacade<AuthEngineManager>({ calls: ["login", "logout"] }) {}
