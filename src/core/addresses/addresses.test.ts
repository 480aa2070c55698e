/*
 * Checks how server addresses are built and judged, how addresses are found in a text, and what
 * happens when the user leaves the page. The last group works through `watch`, which replaces the
 * environment and records each way out as a step, so that a test can compare the steps in order.
 * `restore` and `currentUserInfo` are shared by the tests and reset after each one.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import { platform } from "#core/platform/platform";
import { application } from "#core/startup/application";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { replaceEnvironment } from "#toolkit/environment";
import { callByPhone, openUrl, parsePhoneNumber, redirectToPage } from "./leaving";
import { getEmailRegExp, getUrlRegExp } from "./searchPatterns";
import { encodeServiceUrl, evaluateServerUrl, getWorkspaceInfo, isValidWebUrl } from "./serverAddress";

/**
 * Does nothing at first, so that `afterEach` can call it after tests that never replace the
 * environment.
 */
let restore = () => {};
afterEach(() => {
  restore();
  currentUserInfo.clear();
});

// "0;Default" is split at the semicolon, and its number "0" is a non-empty string, so it stays in
// the address; ";Default" has an empty number and adds no part.
test.each([
  ["0;Default", false, "https://s/0/Ping"],
  ["3", false, "https://s/3/Ping"],
  ["3", true, "https://s/Ping"],
  [";Default", false, "https://s/Ping"],
  [null, false, "https://s/Ping"],
])("with the workspace %s a service has its number in its address", (workspaceId, isLeftOut, address) => {
  Object.assign(currentUserInfo, { serverUrl: "https://s/", workspaceId });
  expect(encodeServiceUrl("Ping", isLeftOut)).toBe(address);
});

test("the workspace's third part is ignored", () => {
  currentUserInfo.workspaceId = "1;Sales;more";
  expect(getWorkspaceInfo()).toEqual({ number: "1", name: "Sales" });
});

test.each([
  ["My.Example.COM", "https://my.example.com/"],
  ["HTTP://My.Example.com/Path", "http://my.example.com/Path/"],
  ["http://localhost:80/", "http://localhost:80/"],
  // Not every name that begins so has its scheme already.
  ["httpd.example.com", "https://httpd.example.com/"],
  ["", "https://"],
])("what the user types, %s, becomes %s", (typed, address) => {
  expect(evaluateServerUrl(typed)).toBe(address);
});

// 300 is above 255, and "001" fails because its number is written "1". "1.2.3.4.5" passes, as just
// the first four groups are compared. Latin and Cyrillic letters can't be mixed, and "?" is in
// neither set.
test.each([
  ["https://example.com:8080/a/", true],
  ["https://a/", false],
  ["https://пример.рф/", true],
  ["https://пример.com/", false],
  ["https://example.com/?a=1/", false],
  ["https://192.168.1.300/", false],
  ["https://192.168.001.1/", false],
  ["https://10.0.0.1:81/", true],
  ["https://1.2.3.4.5/", true],
])("%s can be a server's address: %s", (address, isValid) => {
  expect(isValidWebUrl(address)).toBe(isValid);
});

describe("addresses within a text", () => {
  // `matchAll` needs the global flag, which both patterns carry; the whole match is kept and its
  // groups are dropped.
  const find = (pattern: RegExp, text: string) => [...text.matchAll(pattern)].map(([found]) => found);

  test.each([
    ["see http://a.example/x(1)(2), or www.example.com.", ["http://a.example/x(1)(2)", "www.example.com"]],
    ["(example.com/a_(b(c))_d) and my-app:open", ["example.com/a_(b(c))_d", "my-app:open"]],
    ["plain example.com, a/b, x:// and ....", []],
  ])("%s", (text, addresses) => {
    expect(find(getUrlRegExp(), text)).toEqual(addresses);
  });

  test("e-mail addresses", () => {
    const text = "ann.lee@example.co.uk, bob@10.0.0.1:25 and .x@y";
    expect(find(getEmailRegExp(), text)).toEqual(["ann.lee@example.co.uk", "bob@10.0.0.1:25"]);
  });

  // These repeated pieces nearly match, which is where backtracking could grow much faster than
  // the text. The limit covers all sixteen searches together, in texts of up to 250,000 repeated
  // characters.
  test("no text takes long", () => {
    const begun = performance.now();
    for (const part of [".", "a.", "a-", "www.(", "(a)", "a:/(", "!?", "1-"]) {
      find(getUrlRegExp(), `http://${part.repeat(50_000)}`);
      find(getUrlRegExp(), `${part.repeat(50_000)} `);
    }
    expect(performance.now() - begun).toBeLessThan(2000);
  });
});

describe("leaving the page", () => {
  function watch(address: string, userAgent = "Android 14 Mobile", now = Date.now): unknown[] {
    const steps: unknown[] = [];
    restore = replaceEnvironment({
      address,
      now,
      userAgent,
      leaveFor: (to) => steps.push(to),
      openWindow: (to) => steps.push(["window", to]),
      callHost: (_success, _failure, _service, action, args) => steps.push([action, ...args]),
    });
    // Runs after the replacement, so that "platform=webkit" in the given address takes effect.
    platform.init();
    return steps;
  }

  test("the database is closed first, and the query goes along", () => {
    const steps = watch("http://localhost/p/LoginPage.html?platform=webkit&a=1#x");
    // Notes the closing before it calls back, so the order of the steps shows that the page is
    // left afterwards.
    const close = vi.spyOn(application, "close").mockImplementation((callback) => {
      steps.push("closed");
      callback();
    });
    redirectToPage("MobileMainPage.html", "autosync");
    expect(steps).toEqual(["closed", "MobileMainPage.html?platform=webkit&a=1#autosync"]);
    close.mockRestore();
  });

  test("a telephone gets every sign that it can dial; a browser dials nothing", () => {
    const steps = watch("http://localhost/");
    callByPhone("+44 (20) 7946-0958, ext *1#");
    expect(steps).toEqual([["openAddress", "tel:+442079460958,*1%23", true]]);
    // The next `watch` overwrites `restore`, so the first replacement has to be undone here.
    restore();
    const inBrowser = watch("http://localhost/?platform=webkit");
    callByPhone("112");
    expect(inBrowser).toEqual([]);
  });

  // "(0)" goes after a country code, but stays after +39 and where no code precedes it. In "+49 30
  // 12 (0) 34" six digits stand before the bracket, more than the three a code may have, so that
  // zero stays too.
  test.each([
    ["+49 (0)30 1234", "+49301234"],
    ["0044 (0) 20-7946", "0044207946"],
    ["+39 (0)6 698", "+3906698"],
    ["(0)30 1234", "0301234"],
    ["+49 30 12 (0) 34", "+493012034"],
  ])("%s is dialled as %s", (written, dialled) => {
    expect(parsePhoneNumber(written)).toBe(dialled);
  });

  // At time 0 the second "a" is dropped, though "b" came between. At 1000 the first entry is
  // exactly one pause old, which is enough for it to be forgotten.
  test("the same address goes to another application once within a second, another one at once", () => {
    let now = 0;
    const steps = watch("http://localhost/?platform=webkit", undefined, () => now);
    for (const address of ["https://a.example/", "https://b.example/", "https://a.example/"]) openUrl(address, true);
    now = 1000;
    openUrl("https://a.example/", true);
    expect(steps).toEqual(["a", "b", "a"].map((name) => ["window", `https://${name}.example/`]));
  });

  // The URL parser strips the leading space and the line break, so the second address also has the
  // scheme "javascript:".
  test("an address that would run as a script is not opened", () => {
    const steps = watch("http://localhost/?platform=webkit");
    for (const address of ["javascript:alert(1)", " java\nscript:alert(1)", "data:text/html,x"]) openUrl(address);
    openUrl("https://example.com/");
    expect(steps).toEqual(["https://example.com/"]);
  });
});
