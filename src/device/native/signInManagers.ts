import { exceptionParser } from "#core/services/exceptionParser";
import type {
  AuthEngineManager,
  CookieManager,
  CookieRequest,
  ExternalLoginPageManager,
  SignInWindow,
  SignOutWindow,
} from "#device/facades/signInServices";
import { callPlugin, plugin } from "#device/plugins/bridge";
import { type Answers, answer, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { callNamed, pluginException } from "./pluginCall";

const page = "QVExternalLoginPage";

/** The phone's own window with the server's sign-in pages. */
class HybridExternalLoginPageManager extends Base implements ExternalLoginPageManager {
  open({ options, success, authorized, failure, authorizationFailed, scope }: SignInWindow): void {
    const fail = (callback: Answers["failure"], name: string) => (message: string) =>
      run(callback, scope, [pluginException(page, `open (${name} callback)`, message)]);
    plugin(page).open?.(
      options,
      () => run(success, scope, []),
      () => run(authorized, scope, []),
      fail(failure, "error"),
      fail(authorizationFailed, "onAuthorizationFailed"),
    );
  }

  close({ success, scope }: Answers): void {
    plugin(page).close?.(() => run(success, scope, []), null);
  }

  logout({ options, success, unauthorized, scope }: SignOutWindow): void {
    plugin(page).logout?.(
      options,
      () => run(success, scope, []),
      () => run(unauthorized, scope, []),
      null,
    );
  }
}

singleton(HybridExternalLoginPageManager, "Quovane.nativeApi.HybridExternalLoginPageManager", {
  also: ["Quovane.HybridExternalLoginPageManager"],
});

/** The cookies that the phone keeps for all of the application. */
class HybridCookieManager extends Base implements CookieManager {
  get(config: CookieRequest): void {
    answer(config, async () => [await call<string>("get", config.url, config.name)]);
  }

  getCSRF(config: CookieRequest): void {
    answer(config, async () => [await call<string>("getCSRF", config.url)]);
  }

  clearAll(config: Answers): void {
    answer(config, async () => {
      await call("clearAll");
      return [];
    });
  }
}

const call = <T>(method: string, ...args: unknown[]) =>
  callNamed<T>("QVCookie", method, args, (error) => JSON.stringify(error));

singleton(HybridCookieManager, "Quovane.nativeApi.HybridCookieManager", { also: ["Quovane.HybridCookieManager"] });

/** Signs in and out on the native side, which has the credentials. */
class HybridAuthEngineManager extends Base implements AuthEngineManager {
  login(config: Answers): void {
    use("login", config);
  }

  logout(config: Answers): void {
    use("logout", config);
  }
}

function use(action: "login" | "logout", config: Answers): void {
  answer(config, async () => {
    try {
      await callPlugin("QVAuthEnginePlugin", action);
    } catch (error) {
      throw exceptionParser().getException(error);
    }
    return [];
  });
}

singleton(HybridAuthEngineManager, "Quovane.nativeApi.HybridAuthEngineManager");
