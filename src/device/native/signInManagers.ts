/*
 * Connects the sign-in facades to three native plugins: the login window, the cookie store and the
 * authentication engine. The window's plugin takes positional callbacks, so each is wrapped to run
 * the caller's function in its scope. Cookies and the engine use promises, with one private method
 * each that maps the outcome to success or failure. Cookie and window failures become plugin
 * exceptions, while the engine's go through the exception parser.
 */
import { exceptionParserService } from "#core/services/exceptionParser";
import type {
  AuthEngineManager,
  CookieManager,
  CookieRequest,
  ExternalLoginPageManager,
  SignInWindow,
  SignOutWindow,
} from "#device/facades/signInServices";
import { callPlugin, plugin } from "#device/plugins/bridge";
import { type Answers, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { pluginException } from "./pluginCall";

const page = "QVExternalLoginPage";

/** The phone's own window with the server's sign-in pages. */
class HybridExternalLoginPageManager extends Base implements ExternalLoginPageManager {
  open({ options, success, authorized, failure, authorizationFailed, scope }: SignInWindow): void {
    // Builds a handler whose name ends up in the operation: "error" with the text "broken" reads
    // as "open (error callback)" failing with "broken".
    const fail = (callback: Answers["failure"], name: string) => (message: string) =>
      run(callback, scope, [pluginException(page, `open (${name} callback)`, message)]);
    // The plugin tells its callbacks apart by position, so their order matters. Where it has no
    // `open`, nothing happens and no callback runs.
    plugin(page).open?.(
      options,
      () => run(success, scope, []),
      () => run(authorized, scope, []),
      fail(failure, "error"),
      fail(authorizationFailed, "onAuthorizationFailed"),
    );
  }

  close({ success, scope }: Answers): void {
    // Null takes the place of a failure callback: a window that fails to close is reported to
    // nobody.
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
    this.ask(config, "get", config.url, config.name);
  }

  getCSRF(config: CookieRequest): void {
    this.ask(config, "getCSRF", config.url);
  }

  clearAll({ success, failure, scope }: Answers): void {
    // Success is wrapped so that whatever value the plugin returns is kept from a caller who
    // expects no arguments.
    this.ask({ success: () => run(success, scope, []), failure, scope }, "clearAll");
  }

  private ask(config: Answers<[string]>, method: string, ...args: unknown[]): void {
    // The failure handler is the second argument of `then`, so an error thrown from the success
    // callback isn't reported as a failed cookie call.
    callPlugin("QVCookie", method, ...args).then(
      (value) => run(config.success, config.scope, [value]),
      (error) => this.handleFailure(config, method, error),
    );
  }

  handleFailure({ failure, scope }: Answers<[string]>, methodName: string, error: unknown): void {
    // The error is written as JSON, so { code: 3 } appears as {"code":3} and a plain text keeps
    // its quotes.
    run(failure, scope, [pluginException("QVCookie", methodName, JSON.stringify(error))]);
  }
}

singleton(HybridCookieManager, "Quovane.nativeApi.HybridCookieManager", { also: ["Quovane.HybridCookieManager"] });

/** Signs in and out on the native side, which has the credentials. */
class HybridAuthEngineManager extends Base implements AuthEngineManager {
  login(config: Answers): void {
    this.use("login", config);
  }

  logout(config: Answers): void {
    this.use("logout", config);
  }

  private use(method: "login" | "logout", config: Answers): void {
    callPlugin("QVAuthEnginePlugin", method).then(
      () => run(config.success, config.scope, []),
      (error) => this.callFailure(config, method, error),
    );
  }

  /**
   * The method's name isn't used: the parsed exception speaks for itself, so "broken" stays
   * "broken".
   */
  callFailure({ failure, scope }: Answers, _methodName: string, error: unknown): void {
    run(failure, scope, [exceptionParserService().getException(error)]);
  }
}

singleton(HybridAuthEngineManager, "Quovane.nativeApi.HybridAuthEngineManager");
