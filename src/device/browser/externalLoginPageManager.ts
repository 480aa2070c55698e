import {
  cookie,
  type ExternalLoginPageManager,
  type SignInWindow,
  type SignOutWindow,
} from "#device/facades/signInServices";
import { type Answers, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { environment, type OpenedWindow } from "#toolkit/environment";
import { Delay } from "#toolkit/timers";

const windowName = "Map";
const glanceEvery = 10;

/** The server's sign-in pages in a browser window of their own, whose address tells how far the user is. */
class WebKitExternalLoginPageManager extends Base implements ExternalLoginPageManager {
  authWindow: OpenedWindow | null = null;
  /** Milliseconds without a new address after which the server has done what it was asked. */
  redirectTimeout = 500;

  open(config: SignInWindow): void {
    const { options, authorized, failure, scope } = config;
    if (!options) return;
    if ("authorizationFailed" in config) cookie.clearAll();
    // What an earlier window still shows would tell of another sign-in.
    this.authWindow?.close();
    const window = environment.openNamedWindow(windowName, options.url);
    this.authWindow = window;
    const look = () => {
      if (isSignedIn(window.address, options)) run(authorized, scope, []);
      else if (window.isClosed) run(failure, scope, []);
      else environment.setTimeout(look, glanceEvery);
    };
    look();
  }

  close({ success, scope }: Answers): void {
    this.authWindow?.close();
    this.authWindow = null;
    run(success, scope, []);
  }

  /** The server signs out whoever is signed in in the window; a user who isn't, or not soon enough, needn't be. */
  logout(config: SignOutWindow): void {
    const { options, success, unauthorized, scope } = config;
    if (options?.isAuthorized) this.doLogout(config);
    else if (options) {
      const limit = new Delay(() => run(unauthorized, scope, []));
      limit.start(4 * this.redirectTimeout);
      const authorized = () => {
        if (!limit.isPending) return;
        limit.cancel();
        this.doLogout(config);
      };
      this.open({ options: { url: options.loginUrl, authorizedUrl: options.authorizedUrl }, authorized });
    }
    run(success, scope, []);
  }

  doLogout({ options, unauthorized, scope }: SignOutWindow): void {
    if (!options) return;
    this.authWindow ??= environment.openNamedWindow(windowName, "");
    const window = this.authWindow;
    environment.postForm(options.logoutUrl, windowName);
    let address: string | undefined;
    let isOver = false;
    const settled = new Delay(() => {
      isOver = true;
      run(unauthorized, scope, []);
    });
    const look = () => {
      if (isOver) return;
      if (address !== window.address) settled.start(this.redirectTimeout);
      address = window.address;
      environment.setTimeout(look, glanceEvery);
    };
    look();
  }
}

/** The address of a page for signed-in users. Other servers' pages have it too, as where to return to. */
function isSignedIn(address: string, { url, authorizedUrl }: { url: string; authorizedUrl: string }): boolean {
  if (!URL.canParse(address) || !URL.canParse(url)) return false;
  const { origin, pathname } = new URL(address);
  return origin === new URL(url).origin && pathname.includes(authorizedUrl);
}

singleton(WebKitExternalLoginPageManager, "Quovane.nativeApi.WebKitExternalLoginPageManager", {
  also: ["Quovane.WebKitExternalLoginPageManager"],
});
