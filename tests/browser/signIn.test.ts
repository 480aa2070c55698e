/*
 * Signs a user in and out on the sign-in page that the server itself offers, which comes in a
 * frame or, with the webkit query, in a window of its own. The test first gives the server its
 * scheme, then has the client use the same one. The helpers turn the client's callbacks into
 * promises, so that a failure rejects and ends the test.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { Phone } from "./phone";

type Script = any;

/** Binds the page to its phone's server and signs in with that server's scheme; answers whether the server knows the user. */
const signIn = (page: Page, scheme: object) =>
  page.evaluate(async (scheme) => {
    const { Quovane } = globalThis as Script;
    const ask = (service: string, operation: string, config = {}) =>
      new Promise((success, failure) => Quovane[service][operation]({ ...config, success, failure }));
    // The address is taken relative to the page, so each phone reaches its own server. It must be
    // set before the scheme and the login use it.
    Quovane.CurrentUserInfo.serverUrl = new URL("server/", location.href).href;
    Quovane.LoginManager.initialize(scheme);
    await ask("LoginManager", "login", { authOnly: true });
    return ask("AuthService", "getIsAuthorized");
  }, scheme);

const isAuthorized = (page: Page) =>
  page.evaluate(() => {
    const { AuthService } = (globalThis as Script).Quovane;
    return new Promise((success, failure) => AuthService.getIsAuthorized({ success, failure }));
  });

const signOut = (page: Page) =>
  page.evaluate(() => {
    const { LoginManager } = (globalThis as Script).Quovane;
    return new Promise<void>((success, failure) => LoginManager.logout({ success, failure }));
  });

test.each(["", "platform=webkit"])(
  "with the query '%s' users sign in and out on the server's own page",
  async (query) => {
    const phone = new Phone({ query });
    const page = await phone.open();
    await page.getByText("The app has started.").waitFor();
    const scheme = { type: "Extended", authUrl: "sso/page" };
    await page.evaluate(
      (scheme) => fetch("server/__dev/auth", { method: "POST", body: JSON.stringify(scheme) }),
      scheme,
    );
    const opened = query ? page.waitForEvent("popup") : undefined;
    // Not awaited here, since it ends only after the button on the server's page is pressed. The
    // wait for the window has to begin before it.
    const signedIn = signIn(page, scheme);
    const place = (await opened) ?? page.frameLocator("iframe");
    await place.getByRole("button", { name: "Sign in" }).click();
    expect(await signedIn).toBe(true);
    expect(await page.locator("iframe").count()).toBe(0);
    await signOut(page);
    expect(await isAuthorized(page)).toBe(false);
    await phone.close();
  },
);
