/*
 * Checks in a real browser how the entry pages start, keep their data, report errors, lead to each
 * other and sign users in. All tests share one phone and one page, so each first calls `start`,
 * which empties the device and the list of errors before it loads a page. Most of the work is then
 * done by scripts evaluated inside that page, which call the program's own services and hand plain
 * values back for comparison.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Phone } from "./phone";

type Script = any;

const variants = ["", "platform=webkit"];
const box = ".x-msgbox";

const phone = new Phone();
let page: Page;
beforeAll(async () => {
  page = await phone.open("gallery.html#empty");
});
afterAll(() => phone.close());

/** Starts an entry page on a new device. */
async function start(file: string, query = ""): Promise<void> {
  // Leaving the old page first means that none of its scripts run while the device is reset, and
  // that it can add no errors after the list is emptied.
  await page.goto("about:blank");
  await phone.control("reset");
  // Empties the array in place and before the page loads, so errors during the start itself are
  // still counted.
  phone.errors.length = 0;
  await page.goto(phone.address(file, query));
  await hasStarted();
}

/** Whatever page a new device begins with, the user is to sign in. */
const hasStarted = () =>
  page.url().includes("SyncServicePage")
    ? page.waitForFunction("globalThis.Quovane?.DBExecutor")
    : page.getByRole("button", { name: "Continue" }).waitFor();

/** Two errors that nobody catches, of a script and of an asynchronous function; answers once both have been told. */
const failTwice = () =>
  page.evaluate(async () => {
    // The keys are the names of the events to wait for: a throw in a plain function raises
    // `error`, a rejected promise nobody handles raises `unhandledrejection`.
    for (const [event, fail] of Object.entries({
      error: () => {
        throw new TypeError("first");
      },
      unhandledrejection: async () => {
        throw new TypeError("second");
      },
    })) {
      // Listens before the failure is set off, and the loop waits for each event, so "first" is
      // always told before "second".
      const told = new Promise((done) => addEventListener(event, done, { once: true }));
      // The timer takes the failure out of this function; called directly, it would reject the
      // evaluation instead of staying uncaught.
      setTimeout(fail);
      await told;
    }
  });

test.each(variants)("with the query '%s' a page finds database, files and keys again after a reload", async (query) => {
  await start("LoginPage.html", query);
  const use = (isFirst: boolean) =>
    page.evaluate(async (isFirst) => {
      const { Quovane, QVHost } = globalThis as Script;
      const execute = (...sqls: string[]) =>
        new Promise<Script>((success, failure) => Quovane.DBExecutor.executeSql({ sqls, success, failure }));
      const key = (action: string, ...args: string[]) =>
        new Promise((success, failure) => QVHost.call(success, failure, "QVKeyStore", action, args));
      // Only the first call writes. The second, after the reload, reads alone, so what it finds
      // must have outlasted the page.
      if (isFirst) {
        await execute("CREATE TABLE [Kept] ([Text] TEXT)", "INSERT INTO [Kept] VALUES ('row')");
        await (await Quovane.File.create({ name: "kept.txt" })).write({ text: "file" });
        await key("write", "Kept", "key");
      }
      const [{ rows }] = await execute("SELECT [Text] FROM [Kept]");
      const text = new Promise((success, failure) => Quovane.File.readToEnd({ name: "kept.txt", success, failure }));
      return [rows.item(0).Text, await text, await key("read", "Kept")];
    }, isFirst);
  expect(await use(true)).toEqual(["row", "file", "key"]);
  // A reload keeps the device as it is, whereas `start` would reset it and lose the three values.
  await page.reload();
  await hasStarted();
  expect(await use(false)).toEqual(["row", "file", "key"]);
  expect(phone.errors).toEqual([]);
});

test("uncaught errors are shown in one box, which starts the page anew", async () => {
  await start("LoginPage.html");
  await failTwice();
  expect(await page.locator(box).count()).toBe(1);
  expect(await page.locator(box).textContent()).toContain("first");
  expect(await page.locator(box).textContent()).not.toContain("second");
  // The wait for the load is set up together with the tap, as a quick reload could otherwise be
  // over before anyone listens.
  await Promise.all([page.waitForEvent("load"), page.getByRole("button", { name: "OK" }).tap()]);
  await hasStarted();
  expect(await page.locator(box).count()).toBe(0);
});

test("the page that synchronizes hands its uncaught errors to its launcher; a browser keeps them", async () => {
  await start("SyncServicePage.html");
  await page.evaluate(() => {
    const { SyncServiceLauncher } = (globalThis as Script).Quovane;
    SyncServiceLauncher.handled = [];
    SyncServiceLauncher.handleException = (exception: Script) =>
      SyncServiceLauncher.handled.push(exception.getMessage());
  });
  await failTwice();
  // Accepts the two messages in any order and beside others; the next check makes sure that
  // neither a box nor the phone's list got them as well.
  await expect
    .poll(() => page.evaluate("Quovane.SyncServiceLauncher.handled"))
    .toEqual(expect.arrayContaining(["Uncaught TypeError: first", "Uncaught TypeError: second"]));
  expect([await page.locator(box).count(), phone.errors]).toEqual([0, []]);

  await start("LoginPage.html", "platform=webkit");
  await failTwice();
  await expect.poll(() => phone.errors).toEqual(["first", "second"]);
  expect(await page.locator(box).count()).toBe(0);
});

test("from page to page the variant stays; a page can start itself anew with a fragment", async () => {
  await start("LoginPage.html", "platform=webkit");
  // Without a revision the main page leads back.
  const seen: string[] = [];
  // Keeps the last part of each address with its query, so the order of the pages and the variant
  // can be compared at once.
  page.on("framenavigated", (frame) => void seen.push(frame.url().split("/").at(-1) ?? ""));
  await page.evaluate("Quovane.core.redirectToMainPage()");
  await expect.poll(() => seen).toEqual(["MobileMainPage.html?platform=webkit", "LoginPage.html?platform=webkit"]);
  await hasStarted();
  // The fragment stands in the address before the page is loaded anew.
  const loaded = page.waitForEvent("load");
  await page.evaluate("Quovane.util.redirectToPage(Quovane.LoginPageUrl, 'start')");
  // Waits for the load and not for the address, which would already match too early.
  await loaded;
  expect(page.url()).toMatch(/LoginPage\.html\?platform=webkit#start$/);
});

test("the look follows the device", async () => {
  await start("MobileMainPage.html");
  const look = (userAgent: string, model: string, hasCutout = false) =>
    page.evaluate(
      async ([userAgent, model, hasCutout]) => {
        const { Quovane } = globalThis as Script;
        const control = (name: string, ...args: unknown[]) =>
          fetch(`controls/${name}`, { method: "POST", body: JSON.stringify(args) });
        await control("device", { model });
        await control("answer", "QVNativeUtils", "getDisplayCutout", { value: { hasCutout }, times: 1 });
        // Must stay configurable, since the next look defines the property again with another
        // value and would throw otherwise.
        Object.defineProperty(navigator, "userAgent", { value: userAgent, configurable: true });
        Quovane.Platform.init();
        await new Promise((resolve) => Quovane.core.ApplicationLauncherFn(resolve));
        const { dom } = Quovane.Viewport.element;
        // The page isn't loaded anew between looks, so classes of the device before would remain
        // and mix with the new ones.
        dom.className = "";
        Quovane.core.initApplicationStyles();
        await Quovane.NativeUtils.getDisplayCutout();
        return [dom.className, document.querySelectorAll(".qv-iphone-home-indicator-area").length];
      },
      [userAgent, model, hasCutout] as const,
    );
  // Both iPhones share this user agent, so only the model tells them apart: "iPhone9,1" gets no
  // indicator area, "iPhone12,1" gets one. It comes last because `look` itself removes no such
  // area.
  const iPhone = "iPhone; CPU iPhone OS 17_2 like Mac OS X";
  expect([
    await look("Android 14; Mobile", "Pixel 8", true),
    await look(iPhone, "iPhone9,1"),
    await look(iPhone, "iPhone12,1"),
  ]).toEqual([
    ["x-android-material-design qv-display-cutout-top-standard", 0],
    ["x-ios-material-design", 0],
    ["qv-iphone-has-home-indicator", 1],
  ]);
});

test.each(variants)("with the query '%s' users sign in and out on the server's own page", async (query) => {
  await start("MobileMainPage.html", query);
  // Turns a service call with callbacks into a promise; `success` and `failure` come after the
  // spread, so a config can't replace them.
  const use = (service: string, operation: string, config = {}) =>
    page.evaluate(
      ([service, operation, config]) =>
        new Promise((success, failure) =>
          (globalThis as Script).Quovane[service][operation]({ ...config, success, failure }),
        ),
      [service, operation, config] as const,
    );
  await page.evaluate(async () => {
    const { Quovane } = globalThis as Script;
    const scheme = { type: "Extended", authUrl: "sso/page" };
    await fetch("server/__dev/auth", { method: "POST", body: JSON.stringify(scheme) });
    // Resolved against the page's address, which drops file name and query: a page at
    // a/MobileMainPage.html gives a/server/.
    Quovane.CurrentUserInfo.serverUrl = new URL("server/", location.href).href;
    Quovane.LoginManager.initialize(scheme);
  });
  if (!query) {
    // The handler is attached at once, so the rejection caused by the back button is turned into
    // "left" and never goes unhandled.
    const left = use("LoginManager", "login").catch(() => "left");
    await page.frameLocator("iframe").getByRole("button", { name: "Sign in" }).waitFor();
    await phone.control("event", "backbutton");
    expect(await left).toBe("left");
  }
  // A synchronization may find that it has to wait for the user.
  await page.evaluate("Quovane.Mask.showImmediately()");
  // Without the query the server's page opens in a frame, with it in a popup, whose event must be
  // awaited before the login starts.
  const opened = query ? page.waitForEvent("popup") : undefined;
  // Not awaited yet, because the login ends only after the click below.
  const signedIn = use("LoginManager", "login");
  const place = (await opened) ?? page.frameLocator("iframe");
  // Playwright clicks only what can receive the click, so a mask lying over the frame would make
  // this time out.
  await place.getByRole("button", { name: "Sign in" }).click();
  await signedIn;
  expect([await use("AuthService", "getIsAuthorized"), await page.locator("iframe").count()]).toEqual([true, 0]);
  await use("LoginManager", "logout");
  expect(await use("AuthService", "getIsAuthorized")).toBe(false);
});

test("where the first synchronization is refused, the user reads so, or signs in on the server's page once more", async () => {
  await start("LoginPage.html");
  await page.evaluate("Quovane.Application.handleAuthenticationFailure({ showMessage: true })");
  await page.locator(box).getByText("Authentication error").waitFor();
  await page.getByRole("button", { name: "Ok", exact: true }).tap();
  const answer = await page.evaluate(() => {
    const { Application, LoginManager } = (globalThis as Script).Quovane;
    LoginManager.initialize({ type: "Federated" });
    LoginManager.login = ({ success }: Script) => success();
    // If neither the login nor its success led back here, the promise would stay open and the test
    // would run into its timeout.
    return new Promise((resolve) => Application.handleAuthenticationFailure({ success: () => resolve("goes on") }));
  });
  expect(answer).toBe("goes on");
});
