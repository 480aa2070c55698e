import { CookieName } from "#core/vocabulary/enums";
import type { CookieManager, CookieRequest } from "#device/facades/signInServices";
import { type Answers, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";

const pairs = () => environment.cookies.split("; ").filter(Boolean);

/** In a browser the server shares the page's origin: scripts see those of its cookies that are meant for them. */
class WebKitCookieManager extends Base implements CookieManager {
  get({ name, success, scope }: CookieRequest): void {
    const found = pairs().find((pair) => pair.startsWith(`${name}=`));
    run(success, scope, [found?.slice(`${name}=`.length) ?? ""]);
  }

  getCSRF(config: CookieRequest): void {
    this.get({ ...config, name: CookieName.CSRF });
  }

  /** A cookie goes only when the folder is named for which it was set: one of those in which the page lies. */
  clearAll({ success, scope }: Answers): void {
    const { pathname } = new URL(environment.address);
    const folders = Array.from(pathname.matchAll(/\//g), ({ index }) => pathname.slice(0, index + 1));
    for (const pair of pairs())
      for (const path of folders) environment.cookies = `${pair.split("=")[0]}=; path=${path}; max-age=0`;
    run(success, scope, []);
  }
}

singleton(WebKitCookieManager, "Quovane.WebKitCookieManager");
