/*
 * Checks how the client signs in, signs in again when its session has ended, and reports failures,
 * against a real server in this process. Each test gets a new server, device and client that knows
 * a user but isn't signed in. Calls go into the client in batches and come back as plain results,
 * while the server's controls steer its answers and its list of requests shows what was really
 * sent.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { type StartedServer, startServer } from "../dev/server/servers";
import { smallCompany } from "../dev/server/tests/smallCompany";
import { callClient } from "./offlineClient";
import { startOnline } from "./onlineClient";
import { type ScriptContext, testDevice } from "./scriptContext";

let started: StartedServer;
let device: ReturnType<typeof testDevice>;
let client: ScriptContext;

// Everything is new for each test, because the tests change passwords, cookies and the server's
// rules.
beforeEach(async () => {
  started = await startServer({ company: smallCompany });
  device = testDevice();
  client = await startOnline(device, started);
});
// The client is killed first, so that its timers and messages do nothing more while the device and
// the server go away.
afterEach(async () => {
  client.kill();
  device.remove();
  await started.close();
});

type Call = [service: string, operation: string, config?: object];

/** Starts operations that answer through callbacks, all at once; answers what each gave, or how it failed. */
const call = (...calls: Call[]) => callClient(client, callAll, calls) as Promise<unknown[]>;

async function callAll(Quovane: any, calls: Call[]): Promise<unknown[]> {
  const start = ([service, operation, config]: Call) =>
    new Promise((success) => {
      // A failure resolves, too, so one failed call doesn't hide the answers of the others. `all`
      // gathers what the exception carries, for the later search for secrets.
      const failure = (exception: any) =>
        success({
          failure: exception.self.name,
          all: [Quovane.ExceptionFormatter.getFormattedException(exception), exception.response, exception.data],
        });
      // The callbacks come after the settings, so that a setting of the same name can't replace
      // them.
      Quovane[service][operation]({ ...config, success, failure, cancelled: () => success("cancelled") });
    });
  return Promise.all(calls.map(start));
}

/** What the server was asked since the last time, by service or function, with the status of each answer, sorted. */
function asked(): string[] {
  // Reading also clears the list, so each call tells only of the requests since the one before.
  const { requests } = started.server.controls;
  const entries = requests.read().map(({ address, status }) => {
    const [path = "", query] = address.split("?");
    // A path that ends in /Login and was answered with 200 gives "Login 200"; a `functionName` in
    // the query goes before the path.
    return `${new URLSearchParams(query).get("functionName") ?? path.split("/").at(-1)} ${status}`;
  });
  requests.clear();
  // Requests run side by side and may arrive in any order, so they are compared sorted.
  return entries.sort();
}

test("one sign-in serves all whose session has ended; what is still answered isn't sent again", async () => {
  const { controls } = started.server;
  const questions: Call[] = [
    ["MobileCodeService", "getModelMetadata", { name: "Contact", culture: "en-GB" }],
    ["MobileCodeService", "getSystemInfo"],
    ["MobileDataService", "loadSysData", { sysSettingsImportConfig: ["A", "B"] }],
  ];
  const answers = await call(...questions);
  expect(answers).toEqual([
    expect.stringContaining('"Contact"'),
    expect.objectContaining({ UserInfo: expect.objectContaining({ ContactName: "Ann O'Neil" }) }),
    expect.objectContaining({ SysMobileSettings: expect.any(Array) }),
  ]);
  const names = ["getModelMetadata", "getSystemInfo", "loadSysData"];
  // For 401 that makes eight entries: three questions refused, the same three answered with 200,
  // one refused Logout and one Login.
  const renewed = (status: number) => {
    const sent = [status, 200].flatMap((status) => names.map((name) => `${name} ${status}`));
    return [...sent, `Logout ${status}`, "Login 200"].sort();
  };
  expect(asked()).toEqual(renewed(401));

  // The first answer to this question is held until the others have renewed the session. Its
  // refusal then comes late and must lead to a new try, not to a second sign-in.
  controls.rule({ match: { path: "getSystemInfo" }, do: { hold: "slow" } });
  controls.expire({ status: 403 });
  const again = call(...questions);
  await controls.held({ name: "slow" });
  // The three are the Login and the two questions that aren't held.
  await expect.poll(() => controls.log().filter(({ status }) => status === 200).length).toBe(3);
  controls.release({ name: "slow" });
  expect(await again).toEqual(answers);
  expect(asked()).toEqual(renewed(403));

  // A refusal counts for all, too: more tries would lock the account.
  started.server.passwords.set("ann", "another");
  controls.expire({ status: 401 });
  // The client still has the old password. Six questions fail, but they share a single Login.
  expect(await call(...questions, ...questions)).toMatchObject([
    ...Array(6).fill({ failure: "AuthenticationException" }),
  ]);
  expect(asked().filter((entry) => entry.startsWith("Login"))).toHaveLength(1);
});

test("a sign-in that fails tells why, and nothing secret; nobody stays signed in", async () => {
  const { controls, passwords } = started.server;
  const login: Call = ["LoginManager", "login", { authOnly: true }];
  const answerWith = (status: number, body: string) =>
    controls.rule({ match: { path: "/Login" }, do: { status, body } });
  // The cases run in this order on one server, and some leave their mark: it stays unavailable
  // until the next case ends that, and the changed password comes last. Null stands for success.
  const cases: [prepare: () => unknown, failure: string | null][] = [
    [() => {}, null],
    [() => answerWith(200, ""), null],
    [() => answerWith(200, "<html>Welcome to our hotel</html>"), "ServerNotReachableException"],
    [
      () => answerWith(200, '{"Exception":"Quovane.Common.PasswordExpiredException","Code":1}'),
      "PasswordExpiredException",
    ],
    [() => answerWith(401, ""), "AuthenticationException"],
    [() => answerWith(500, ""), "ServerException"],
    [() => controls.rule({ match: { path: "/Login" }, do: { drop: "before" } }), "NoInternetConnectionException"],
    [() => controls.unavailable({ on: true }), "ServiceUnavailable"],
    [() => controls.unavailable({ on: false }), null],
    [() => passwords.set("ann", "another"), "AuthenticationException"],
  ];
  // Taken before the last case changes the password, so this is the one that the client sends.
  const secrets = new Set([passwords.get("ann") as string]);
  const seen: unknown[] = [];
  for (const [prepare, failure] of cases) {
    prepare();
    const [answer] = (await call(login)) as [{ failure: string } | null];
    expect(answer?.failure ?? null).toBe(failure);
    seen.push(answer);
    // Cookies are gathered after each case, as a later sign-in may replace them; the set keeps
    // equal values once.
    for (const value of device.cookies.for(started.address).values()) secrets.add(value);
  }
  controls.rule({ match: { path: "/Logout" }, do: { drop: "after" } });
  seen.push(...(await call(["LoginManager", "logout"])));
  expect(seen.at(-1)).toMatchObject({ failure: "NoInternetConnectionException" });
  // No cookie may be left although the Logout failed. Five secrets are the password and four
  // different cookie values, so the search below has something to find.
  expect([device.cookies.headerFor(started.address), secrets.size]).toEqual(["", 5]);
  const all = JSON.stringify([seen, device.calls]);
  // Comparing the list itself, not its length, makes a failing test show which secrets got out.
  expect([...secrets].filter((secret) => all.includes(secret))).toEqual([]);
});
