/*
 * Signs in and out over requests and checks which paths answer without a session, what the cookies
 * look like and how each way to sign in depends on the server's switch. The tests share one
 * server, so each starts with a new caller and with the switch back at "Internal". A request to
 * `authorized` serves as the test for a living session.
 */
import { afterAll, beforeEach, expect, test } from "vitest";
import { startServer } from "../servers";
import { Caller } from "../tests/client";
import { smallCompany } from "../tests/smallCompany";

const started = await startServer({ company: smallCompany });
const { server } = started;
let caller: Caller;

beforeEach(() => {
  caller = new Caller(started);
  server.switches.authentication = { type: "Internal" };
});
afterAll(() => started.close());

const probe = "0/Mobile/Services/MobileCodeService.ashx";
/**
 * Without a query this answers a bare 200 to a session and 401 to others.
 */
const authorized = "0/Mobile/Services/MobileDataService.ashx";
const status = async (...args: Parameters<Caller["send"]>) => (await caller.send(...args)).status;

test("whoever isn't signed in learns how to sign in, and nothing else", async () => {
  // Bodies are compared as raw text, so a JSON string keeps its quotes: '"/0"'.
  const open: [string, { method?: string }, string][] = [
    [probe, {}, ""],
    ["0/ServiceModel/MsgUtilService.svc/Ping", {}, "true"],
    ["ServiceModel/AuthService.svc/GetDefaultWorkspacePath", { method: "POST" }, '"/0"'],
    [`${probe}?functionName=getAuthScheme`, {}, '{"type":"Internal"}'],
  ];
  // Soft expectations let the loop go on, and the path in the message tells which case failed.
  for (const [path, sent, expected] of open) {
    const answer = await caller.send(path, sent);
    expect.soft([answer.status, await answer.text()], path).toEqual([200, expected]);
  }
  const answer = await caller.send(authorized);
  expect([answer.status, await answer.text()]).toEqual([401, ""]);
});

test("a sign-in is known by its cookies until it ends", async () => {
  const answer = await caller.signIn();
  expect([answer.status, await answer.json(), answer.headers.get("location")]).toEqual([200, { Code: 0 }, "/0"]);
  // 24 random bytes make 32 characters in base64url. `Sessions.begin` writes no `Path`; it has to
  // be added on the way out.
  expect(answer.headers.getSetCookie()).toEqual([
    expect.stringMatching(/^\w+=[\w-]{32}; HttpOnly; SameSite=Lax; Path=\/$/),
    expect.stringMatching(/^ORVCSRF=[\w-]{32}; SameSite=Lax; Path=\/$/),
  ]);
  // Keeps the first sign-in's cookie. The loop below opens and ends sessions of its own, so this
  // one must still work afterwards.
  const { cookie } = caller;
  expect(await status(authorized)).toBe(200);
  for (const path of ["0/Services/ProfileService.asmx/Logout", "0/rest/MainMenuService/Logout"]) {
    await caller.signIn();
    // An empty token has to do for signing out.
    expect(await status(path, { method: "POST", headers: { orvcsrf: "" } })).toBe(200);
    expect([caller.cookie, await status(authorized)]).toEqual(["", 401]);
  }
  expect(await status(authorized, { headers: { cookie } })).toBe(200);
  // `expire` puts a status in the place of each known session: the old cookie now gets 403, while
  // the caller, whose cookie is gone, gets 401.
  server.sessions.expire(403);
  expect([await status(authorized, { headers: { cookie } }), await status(authorized)]).toEqual([403, 401]);
});

test("a wrong password, an unknown user and an expired password are refused", async () => {
  const signIn = "ServiceModel/AuthService.svc/Login";
  const security = "System.Security.SecurityException";
  // "no JSON" is read as empty credentials, hence an unknown user. Eva's password is right, so
  // that her expiry is what refuses her.
  const cases: [object | string, string][] = [
    [{ UserName: "ann", UserPassword: "wrong" }, security],
    [{ UserName: "nobody" }, security],
    ["no JSON", security],
    [{ UserName: "eva", UserPassword: server.passwords.get("eva") }, "Quovane.Common.PasswordExpiredException"],
  ];
  for (const [body, Type] of cases) {
    const answer = await caller.send(signIn, { body });
    expect.soft(await answer.json()).toEqual({ Code: 1, Exception: { Type, Message: expect.any(String) } });
    // A refusal still has status 200; the `Code` in the body tells it from a success.
    expect.soft([answer.status, caller.cookie]).toEqual([200, ""]);
  }
});

test("certificates and other providers sign in only where the server is set to them", async () => {
  const certificate = () => status("ServiceModel/CertificateAuthService.svc/Login", { body: { TimeZoneOffset: 0 } });
  const form = {
    method: "POST",
    body: "offset=-120",
    headers: { "content-type": "application/x-www-form-urlencoded" },
  };
  // The certificate's route refuses with 403 itself, while the other two decline and end as 404.
  expect([await certificate(), await status(""), await status("ExternalLogin", form)]).toEqual([403, 404, 404]);
  server.switches.authentication = { type: "Certificate" };
  // The order matters: the first request brings the cookie that the second one needs.
  expect([await certificate(), await status(authorized)]).toEqual([200, 200]);
  // The old caller is signed in and would be redirected instead of getting the form.
  caller = new Caller(started);
  server.switches.authentication = { type: "Extended", authUrl: "Login/Other.aspx" };
  expect(await (await caller.send("Login/Other.aspx")).text()).toContain('action="../ExternalLogin"');
  const leadsTo = async (...args: Parameters<Caller["send"]>) => (await caller.send(...args)).headers.get("location");
  expect(await leadsTo("ExternalLogin", form)).toBe("Nui/ViewModule.aspx");
  expect(await status("Nui/ViewModule.aspx")).toBe(200);
  // Where somebody is signed in, there is no page to do so, until the next sign-out.
  expect([await leadsTo(""), await leadsTo("Login/Other.aspx")]).toEqual([
    "Nui/ViewModule.aspx",
    "../Nui/ViewModule.aspx",
  ]);
  await caller.send("0/rest/MainMenuService/Logout", { method: "POST" });
  expect(await leadsTo("")).toBeNull();
});

test("foreign pages and names are refused", async () => {
  // The same path answers 200 without this header, so the origin alone causes the refusal.
  expect(await status(probe, { headers: { origin: "http://elsewhere.example" } })).toBe(403);
});
