import { type Answers, run } from "#toolkit/answer";
import { define } from "#toolkit/classes/define";
import { environment } from "#toolkit/environment";

const names = () => environment.cookies.split("; ").filter(Boolean);

/** In a browser the server shares the page's origin: scripts see those of its cookies that are meant for them. */
define("Quovane.WebKitCookieManager", {
  singleton: true,
  get({ name, success, scope }: { name: string } & Answers<[string]>) {
    const found = names().find((pair) => pair.startsWith(`${name}=`));
    run(success, scope, [found?.slice(name.length + 1) ?? ""]);
  },
  clearAll({ success, scope }: Answers) {
    for (const pair of names()) environment.cookies = `${pair.split("=")[0]}=; path=/; max-age=0`;
    run(success, scope, []);
  },
});
