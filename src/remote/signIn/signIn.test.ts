/*
 * Signs in and out through the real `loginManager` and its providers, with only the edges
 * replaced: `fetch`, the cookies, the device's certificate store and its login window. A test
 * picks a provider with `initialize`, sets what the server or the window answers, and then awaits
 * promises built around the callback-style `login` and `logout`. User data, platform flags and the
 * manager itself are shared by all the tests, so the hooks below set up and undo what would leak
 * from one to the next.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { AuthenticationException } from "#core/failures/exceptions";
import { platform } from "#core/platform/platform";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { serverInfo } from "#core/user/serverInfo";
import { constants } from "#core/vocabulary/constants";
import { ClientCertificateManager } from "#device/facades/clientCertificateManager";
import { cookie, externalLoginPage } from "#device/facades/signInServices";
import { router } from "#device/router/router";
import { promised } from "#toolkit/answer";
import { replaceEnvironment } from "#toolkit/environment";
import { useTexts } from "../../../tests/texts";
import "../requests/serviceResponseParser";
import type { AuthScheme, LoginConfig } from "./baseLoginProvider";
import { CertificateLoginProvider } from "./certificateLoginProvider";
import { loginManager } from "./loginManager";

/**
 * Requests in the order they were sent, so its length also tells a test that a request is under
 * way.
 */
const asked: { path: string; body: unknown }[] = [];
/** What the server answers; a text stands for its body. */
let answer: () => Response | Promise<Response>;
let restore: () => void;
const cleared = vi.fn();

beforeEach(() => {
  useTexts();
  asked.length = 0;
  answer = () => new Response('{"Code":0}', { headers: { location: "/workspace/12" } });
  currentUserInfo.serverUrl = "https://s/";
  Object.assign(currentUserInfo, { login: "ann", password: "secret" });
  vi.spyOn(cookie, "getCSRF").mockImplementation((callback) => callback(""));
  // `loginManager.logout` awaits this callback, so without the call a sign-out would never settle.
  vi.spyOn(cookie, "clearAll").mockImplementation((callback) => {
    cleared();
    callback?.();
  });
  restore = replaceEnvironment({
    fetch: async (address, request) => {
      asked.push({ path: address.replace("https://s/", ""), body: request?.body && JSON.parse(String(request.body)) });
      // Looked up at each request, which lets a test change the answer between two calls.
      return answer();
    },
  });
});
afterEach(() => {
  restore();
  vi.restoreAllMocks();
  // `cleared` is made once for the whole run, so its calls have to be forgotten for the counts to
  // hold.
  vi.clearAllMocks();
  platform.isIOS = false;
  currentUserInfo.clear();
});

/**
 * The promise's callbacks are spread last and win over those in `config`. With `authOnly` the
 * providers with a page sign in at once instead of opening it.
 */
const login = (config: LoginConfig = { authOnly: true }) =>
  promised<void>((answers) => loginManager.login({ ...config, ...answers }));
const logout = () => promised<void>((answers) => loginManager.logout(answers));

test("the server's scheme and the platform decide who signs in", () => {
  // The message comes from the chosen provider and so shows which one was taken, apart from the
  // two with windows, which share theirs and differ in `AuthType`.
  const choose = (scheme: AuthScheme) => {
    loginManager.initialize(scheme);
    return [loginManager.AuthType, loginManager.getAuthFailedMessage()];
  };
  const internal = ["Internal", expect.stringMatching(/login and password/)];
  expect(["Internal", "", undefined, "Other", "Certificate"].map((type) => choose({ type }))).toEqual(
    Array(5).fill(internal),
  );
  expect(choose({ type: "Federated" })).toEqual(["Federated", "Authentication error"]);
  expect(choose({ type: "Extended" })).toEqual(["Extended", "Authentication error"]);
  platform.isIOS = true;
  expect(choose({ type: "Certificate" })).toEqual(["Certificate", expect.stringMatching(/certificate/)]);
});

describe("by name and password", () => {
  beforeEach(() => loginManager.initialize({}));

  test("older servers name the workspace; what waits for no success is left", async () => {
    const back = vi.spyOn(router, "back").mockReturnValue();
    serverInfo.initialize('{"Version":{"Major":7,"Minor":9,"Build":0,"Revision":0}}');
    // Called directly because the `login` helper adds a success callback, and `router.back` is
    // used only where there is none. That leaves no promise to await, hence the polling.
    loginManager.login({ authOnly: true });
    await expect.poll(() => back.mock.calls.length).toBe(1);
    expect(currentUserInfo.workspaceId).toBe("12;");
    const TimeZoneOffset = new Date().getTimezoneOffset();
    expect(asked).toEqual([
      {
        path: "ServiceModel/AuthService.svc/Login",
        body: { UserName: "ann", UserPassword: "secret", TimeZoneOffset },
      },
    ]);
  });

  // The body decides as much as the status: an empty 401 blames the password, while a 401 with a
  // page counts as an answer from somebody else. Even a 200 fails with a page, as `refusalIn`
  // finds no numeric `Code` in it.
  test.each([
    [/password/, "", [401, 500]],
    [/temporary overloading/, "<html>", [502, 503, 504, 429]],
    [/server is not available/, "<html>", [200, 401, 403, 500]],
  ])("why a sign-in failed follows from who has answered: %s", async (message, body, statuses) => {
    for (const status of statuses) {
      answer = () => new Response(body, { status });
      // The status is compared along with the message so that a failure in the loop names the one
      // concerned.
      expect([status, await login().catch((exception) => exception.getMessage())]).toEqual([
        status,
        expect.stringMatching(message),
      ]);
    }
  });

  test("cookies go with every sign-out, but not those of a sign-in that didn't wait for it", async () => {
    answer = () => new Response("", { status: 401 });
    await logout();
    answer = () => new Response("", { status: 500 });
    await expect(logout()).rejects.toBeTruthy();
    expect(cleared).toHaveBeenCalledTimes(2);
    // Each pending request overwrites `end`, so the sign-out's own has to be saved before the
    // sign-in sends its request.
    let end = (_response: Response) => {};
    answer = () => new Promise((resolve) => (end = resolve));
    const late = logout();
    await expect.poll(() => asked.length).toBe(3);
    const endOfSignOut = end;
    const signedIn = login();
    await expect.poll(() => asked.length).toBe(4);
    // The sign-in ends first, and an empty body counts as success. The sign-out then finds the
    // number of sign-ins changed and leaves the cookies, so the count stays at 2.
    end(new Response(""));
    await signedIn;
    endOfSignOut(new Response(""));
    await late;
    expect(cleared).toHaveBeenCalledTimes(2);
  });
});

test("a certificate is given to the device once, and refused by the server in its words", async () => {
  platform.isIOS = true;
  // A static flag that outlives the test; were it true already, `install` wouldn't be called.
  CertificateLoginProvider.certificateInstalled = false;
  Object.assign(currentUserInfo, { clientCertificateFilePath: "a.pfx", clientCertificatePassword: "secret" });
  // The device refuses the certificate, yet the first sign-in succeeds, because the server's
  // answer decides. The failed installation isn't repeated in the two sign-ins after it.
  const install = vi
    .spyOn(ClientCertificateManager, "install")
    .mockImplementation(({ failure }) => failure?.("broken"));
  loginManager.initialize({ type: "Certificate" });
  await login();
  answer = () => new Response("", { status: 403 });
  await expect(login()).rejects.toMatchObject({ response: { status: 403 } });
  const Exception = { Type: "System.Security.SecurityException", Message: "Out of date" };
  answer = () => new Response(JSON.stringify({ Code: 1, Exception }));
  await expect(login()).rejects.toMatchObject({ message: "Out of date" });
  expect(install).toHaveBeenCalledTimes(1);
});

test("pages of the server are shown in a window, where there can be one", async () => {
  const opened: unknown[] = [];
  let outcome: "authorized" | "authorizationFailed" | "failure" = "authorized";
  vi.spyOn(externalLoginPage, "close").mockImplementation(() => opened.push("closed"));
  vi.spyOn(externalLoginPage, "open").mockImplementation((config) => {
    opened.push(config?.options?.url);
    config?.[outcome]?.(outcome === "failure" ? undefined : "no");
  });
  loginManager.initialize({ type: "Extended", authUrl: "sso" });
  // Changed after `initialize` to show when the address is fixed: the first window still opens
  // under the old server, whereas the scheme without `authUrl` opens the new one.
  currentUserInfo.serverUrl = "https://other/";
  await login();
  loginManager.initialize({ type: "Federated" });
  outcome = "authorizationFailed";
  await expect(login()).rejects.toBe("no");
  outcome = "failure";
  await expect(login()).rejects.toMatchObject({ message: "Authentication error" });
  constants.RunInSyncService = true;
  await expect(login()).rejects.toBeInstanceOf(AuthenticationException);
  await expect(logout()).rejects.toBeInstanceOf(AuthenticationException);
  constants.RunInSyncService = false;
  // The third window has no "closed" after it, as a plain failure doesn't close it, and the two
  // refused calls open nothing. `splice` empties the list for the part below.
  expect(opened.splice(0)).toEqual(["https://s/sso", "closed", "https://other/", "closed", "https://other/"]);

  let endSignOut = () => {};
  vi.spyOn(externalLoginPage, "logout").mockImplementation((config) => {
    endSignOut = () => config?.unauthorized?.();
  });
  const signOuts = [logout()];
  // Nothing is awaited before this, so `logout` has to reach the device synchronously; otherwise
  // the empty function would run and the next line would wait for good.
  endSignOut();
  await signOuts[0];
  signOuts.push(logout());
  void login().catch(() => {});
  endSignOut();
  await signOuts[1];
  // Only the first sign-out closes the window. The second ends after a new sign-in has begun and
  // must not close the window of that one.
  expect(opened).toEqual(["closed", "https://other/"]);
});
