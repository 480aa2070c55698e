import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "../../belowScreen";
import { cookie, externalLoginPage, type SignInWindow } from "#device/facades/signInServices";
import { find } from "#toolkit/classes/registry";
import { replaceEnvironment } from "#toolkit/environment";
import { TestClock } from "../../../tests/clock";

const server = "https://server.example/app/";
const authorizedUrl = "/Nui/ViewModule.aspx";

/** What the window shows. */
const shown = { address: "", isClosed: false, close: () => undefined };
const heard: string[] = [];
const hear = (what: string) => () => void heard.push(what);
const clock = new TestClock();
let restore: () => void;

beforeEach(() => {
  heard.length = 0;
  Object.assign(shown, { address: "", isClosed: false });
  externalLoginPage.Manager = find("Quovane.WebKitExternalLoginPageManager") as unknown as never;
  vi.spyOn(cookie, "clearAll").mockImplementation(hear("cookies cleared"));
  restore = replaceEnvironment({
    ...clock.parts,
    openNamedWindow: (_name, address) => {
      heard.push(`opened ${address}`);
      return shown;
    },
    postForm: (address) => heard.push(`posted ${address}`),
  });
});
afterEach(() => {
  expect(clock.pending).toBe(0);
  restore();
  vi.restoreAllMocks();
});

test("only the server's own page for signed-in users tells that somebody has signed in", async () => {
  const handlers: SignInWindow = {
    authorized: hear("authorized"),
    failure: hear("failed"),
    authorizationFailed: hear(""),
  };
  const open = () => externalLoginPage.open({ options: { url: server, authorizedUrl }, ...handlers });
  open();
  for (const address of [
    "about:blank",
    "",
    `${server}login?return=${authorizedUrl}`,
    `https://elsewhere.example/app${authorizedUrl}`,
  ]) {
    shown.address = address;
    await clock.advance(1000);
  }
  expect(heard).toEqual(["cookies cleared", `opened ${server}`]);
  shown.address = `${server}0${authorizedUrl}?a=1`;
  await clock.advance(10);
  open();
  await clock.advance(10);
  Object.assign(shown, { address: "", isClosed: true });
  open();
  expect(heard.filter((what) => /ed$/.test(what))).toEqual([
    "cookies cleared",
    "authorized",
    "cookies cleared",
    "authorized",
    "cookies cleared",
    "failed",
  ]);
});

test("signing out ends when the window has come to rest, or when nobody is signed in there", async () => {
  const options = { isAuthorized: true, logoutUrl: `${server}Logout`, loginUrl: server, authorizedUrl };
  const handlers = { success: hear("started"), unauthorized: hear("signed out") };
  externalLoginPage.logout({ options, ...handlers });
  for (let page = 0; page < 4; page++) {
    shown.address = `${server}${page}`;
    await clock.advance(400);
  }
  expect(heard.splice(0)).toEqual([`posted ${server}Logout`, "started"]);
  await clock.advance(200);
  expect(heard.splice(0)).toEqual(["signed out"]);

  const isNotKnown = { options: { ...options, isAuthorized: false }, ...handlers };
  externalLoginPage.logout(isNotKnown);
  await clock.advance(1990);
  expect(heard.splice(0)).toEqual([`opened ${server}`, "started"]);
  await clock.advance(10);
  expect(heard.splice(0)).toEqual(["signed out"]);
  shown.address = `${server}0${authorizedUrl}`;
  await clock.advance(2000);
  expect(heard.splice(0)).toEqual([]);

  externalLoginPage.logout(isNotKnown);
  await clock.advance(600);
  expect(heard).toEqual([`opened ${server}`, `posted ${server}Logout`, "started", "signed out"]);
});
