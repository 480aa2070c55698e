/*
 * Drives the one shared `requestManager` through lost connections, refusals, sign-ins and aborts,
 * and checks what callers hear and how often requests are sent. The first part plays seeded random
 * steps against a server and a sign-in whose answers the test gives by hand. The second scripts
 * statuses and sign-in outcomes and compares the exact order of events. The parts reach the
 * manager through the registry, where they enter their own login manager. As the manager outlives
 * each test, requests left in it would show up in the next one.
 */
import { afterAll, afterEach, beforeEach, describe, expect, test } from "vitest";
import * as exceptions from "#core/failures/exceptions";
import { cancellableOperationManager } from "#core/operations/cancellableOperationManager";
import { platform } from "#core/platform/platform";
import { application } from "#core/startup/application";
import { ApplicationMode } from "#core/vocabulary/enums";
import type { Answers } from "#toolkit/answer";
import { enter, root } from "#toolkit/classes/registry";
import { settled, TestClock } from "../../../tests/clock";
import type { RequestConfig, SendingConfig } from "./requestItem";
import { requestManager } from "./requestManager";

const clock = new TestClock();
const restore = clock.install();
afterAll(restore);

let isOn = (_code: string) => false;
// Asks `isOn` anew at each call, so a test switches features by assigning that variable, without
// entering another object.
enter({ isInitialized: () => true, getIsEnabled: (code: string) => isOn(code) }, ["Quovane.Features"]);

interface Settle {
  success(): void;
  failure(exception: unknown): void;
}

interface Sent {
  readonly request: Request;
  /**
   * The caller's own object, but the queue has put its callbacks there by the time of the send.
   * Calling them therefore acts as the server's answer to the queue, not to the caller.
   */
  readonly config: SendingConfig;
  readonly session: number;
  readonly at: number;
}

interface Request {
  sends: number;
  /** What its caller was told. */
  readonly heard: string[];
}

/** A server whose every answer comes when the test wants it. */
class World {
  readonly requests: Request[] = [];
  readonly faults: string[] = [];
  /** What was sent and isn't answered. */
  open: Sent[] = [];
  /** The sign-out or sign-in that waits for its answer. */
  signing: (Settle & { isSignIn: boolean }) | undefined;
  /**
   * Goes up with each successful sign-in. A send keeps the number it went out under, which later
   * shows whether its session still stands.
   */
  private session = 1;
  private isRefused = false;

  constructor() {
    enter(
      {
        AuthType: "Internal",
        logout: (answers: Settle) => {
          // On iOS silence is a reason, too.
          if (!this.isRefused && !platform.isIOS) this.faults.push("signs in without need");
          // `login` makes no such check: the queue stops waiting for a sign-out after
          // `LogoutTimeout` and signs in while that sign-out may still stand here.
          if (this.signing) this.faults.push("signs in twice at once");
          this.signing = { ...answers, isSignIn: false };
        },
        login: (answers: Settle) => {
          this.signing = { ...answers, isSignIn: true };
        },
      },
      ["Quovane.core.LoginManager"],
    );
  }

  /**
   * An older send counts as given up, so sending again is no fault. One sent at 1,000 is recent up
   * to 120,999, and no longer at 121,000.
   */
  private isRecent({ at }: Sent): boolean {
    return clock.time < at + 120_000;
  }

  issue(cancellationId?: string): void {
    const request: Request = { sends: 0, heard: [] };
    this.requests.push(request);
    const hear = (what: string) => () => void request.heard.push(what);
    requestManager.issueRequest({
      requestFn: (config: SendingConfig) => {
        const isDouble = this.open.some((sent) => sent.request === request && this.isRecent(sent));
        if (isDouble) this.faults.push("sends while an answer may come");
        request.sends++;
        // Only noted, never answered here, so the request stays under way until a later step picks
        // it from `open`.
        this.open.push({ request, config, session: this.session, at: clock.time });
      },
      requestFnConfig: {
        cancellationId,
        success: hear("success"),
        failure: hear("failure"),
        cancelled: hear("cancelled"),
      },
      loginFailure: hear("loginFailure"),
    });
  }

  /** Answers a send; what was sent in an earlier session is refused. */
  answer(sent: Sent, status: number): void {
    // Must come before the callbacks: after a lost connection the queue sends again within the
    // `failure` call, and `requestFn` would take the answered send for one still open and record a
    // fault.
    this.open = this.open.filter((other) => other !== sent);
    const isCurrent = sent.session === this.session;
    // Set before `failure` is called, which may begin a sign-out at once, and `logout` looks at
    // this flag. A refusal from an earlier session doesn't count, since it calls for another send
    // and not for another sign-in.
    if (isCurrent && (status === 401 || status === 403)) this.isRefused = true;
    // Even a 200 becomes a 401 when the send belongs to an earlier session. The status goes as the
    // second argument, so these requests need no `responseToStatusCodeFn`.
    if (isCurrent && status === 200) sent.config.success?.();
    else sent.config.failure?.({}, isCurrent ? status : 401);
  }

  async sign(isSuccess: boolean): Promise<void> {
    const { signing } = this;
    // Cleared first, because what the callback sets off may put the next sign-in here.
    this.signing = undefined;
    // A sign-out that succeeds opens no session; only the sign-in after it does, and that also
    // lifts the refusal.
    if (signing?.isSignIn && isSuccess) {
      this.session++;
      this.isRefused = false;
    }
    if (isSuccess) signing?.success();
    else signing?.failure(new Error("refused"));
    await settled();
  }
}

/** The same numbers from 0 to 1 for the same seed. */
function chance(seed: number): () => number {
  let state = seed;
  return () => {
    // `Math.imul` keeps the product to 32 bits and `>>> 0` makes the sum unsigned, so the quotient
    // stays below 1. Seed 1 gives 1,015,568,748 first, or about 0.236, and `play` then begins by
    // issuing a request.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
}

/** Has anything happen in any order, and then all go well; answers what went wrong. */
async function play(seed: number): Promise<unknown[]> {
  const next = chance(seed);
  // Entries that stand twice are drawn twice as often. In a list of four, 0.6 picks index 2.
  const any = <T>(list: readonly T[]) => list[Math.floor(next() * list.length)] as T;
  const world = new World();
  for (let step = 0; step < 60; step++) {
    const kind = next();
    if (kind < 0.3) world.issue(any([undefined, undefined, "a", "b"]));
    else if (kind < 0.7 && world.open.length > 0) world.answer(any(world.open), any([200, 200, 0, 401, 403, 500]));
    else if (kind < 0.8) await world.sign(next() < 0.7);
    else if (kind < 0.85) cancellableOperationManager.cancel("a");
    else await clock.advance(any([1000, 5000, platform.isIOS ? 120_000 : 5000]));
  }
  // From here all goes well, so each request has to end. A waiting sign-out gets no answer in this
  // loop: once nothing is open, the step of 10,000 reaches `LogoutTimeout` and the queue goes on
  // by itself. The limit of 500 turns an endless exchange into a reported fault.
  for (let step = 0; step < 500 && requestManager.hasActiveRequests(); step++) {
    if (world.signing?.isSignIn) await world.sign(true);
    else if (world.open[0]) world.answer(world.open[0], 200);
    else await clock.advance(10_000);
  }
  // A sign-in can outlast the requests it was for, when these were cancelled. Answering a sign-out
  // brings the sign-in after it, hence the loop.
  while (world.signing) await world.sign(true);
  if (requestManager.IsLoginning || clock.pending > 0) world.faults.push("goes on for ever");
  // Six sends are the first one and five retries. A request that heard nothing, or heard twice, is
  // returned whole, so the failed comparison shows its story.
  return [...world.faults, ...world.requests.filter(({ sends, heard }) => heard.length !== 1 || sends > 6)];
}

test.each(["Android", "iOS"])("in any order of answers and losses, callers on %s hear once", async (name) => {
  isOn = (code) => code === "UseMobileQueryCancellation";
  platform.isIOS = name === "iOS";
  for (let seed = 1; seed <= 150; seed++) expect(await play(seed), `seed ${seed}`).toEqual([]);
  platform.isIOS = false;
});

describe("what callers hear", () => {
  const heard: string[] = [];
  const hear = (what: string) => () => void heard.push(what);
  const onLost = hear("connection lost");
  const onRefused = hear("sign-in refused");
  /** What comes of each sign-in: nothing stands for a success. */
  let manager: { AuthType: string; login: unknown; logout: unknown };
  let refusal: exceptions.Exception | undefined;
  /** How many of them a lost connection cuts off before that. */
  let losses = 0;

  beforeEach(() => {
    heard.length = 0;
    refusal = undefined;
    isOn = () => false;
    const logout = ({ success }: Settle) => {
      heard.push("sign-out");
      success();
    };
    const login = ({ success, failure }: Settle) => {
      heard.push("sign-in");
      // The count drops at every sign-in and may go below zero, which changes nothing. With 2, the
      // first two sign-ins lose their connection and the third comes to `refusal` or success.
      if (losses-- > 0) failure(exceptions.NoInternetConnectionException.create());
      else if (refusal) failure(refusal);
      else success();
    };
    manager = { login, logout, AuthType: "Internal" };
    enter(manager, ["Quovane.core.LoginManager"]);
    root.SysSettings = { MobileApplicationMode: ApplicationMode.Online };
    requestManager.on("connectionlost", onLost);
    application.on("authenticationfailed", onRefused);
  });
  afterEach(() => {
    requestManager.un("connectionlost", onLost);
    application.un("authenticationfailed", onRefused);
    root.SysSettings = undefined;
  });

  /** Sends one request, which is answered by these statuses in turn, the last one for ever. */
  async function hearFor(statuses: number[], config: Partial<RequestConfig> = {}): Promise<string> {
    let sends = 0;
    requestManager.issueRequest({
      requestFn: ({ success, failure }: SendingConfig) => {
        // Past the end of the list the last status repeats: for [0, 0, 200] a fifth send would
        // still get index 2.
        const status = statuses[Math.min(sends++, statuses.length - 1)] as number;
        if (status === 200) success?.("answer");
        else failure?.({ status });
      },
      requestFnConfig: {
        success: (answer: string) => heard.push(answer),
        failure: ({ status }: { status: number }) => heard.push(`failure ${status}`),
        cancelled: hear("cancelled"),
      },
      // `failure` above passes no status of its own, so the manager has to get it from the error
      // through this function.
      responseToStatusCodeFn: ({ status }: { status: number }) => status,
      loginFailure: hear("login failure"),
      ...config,
    });
    await settled();
    return [`${sends}`, ...heard.splice(0)].join(", ");
  }

  test("a failure ends a request, mends itself, or is the whole application's matter", async () => {
    const { NoInternetConnectionException, AuthenticationException, TimeoutException } = exceptions;
    expect(await hearFor([500])).toBe("1, failure 500");
    expect(await hearFor([0, 0, 200])).toBe("3, answer");
    expect(await hearFor([403, 200])).toBe("2, sign-out, sign-in, answer");
    // Five failures each bring a new session. The sixth finds `numberOfRetries` at 5, is the last,
    // and ends the request without another sign-in.
    expect(await hearFor([401])).toBe(`6${", sign-out, sign-in".repeat(5)}, failure 401`);
    expect(await hearFor([0])).toBe("6, cancelled, connection lost");
    expect(await hearFor([0], { suppressRequestEvents: true, maxNumberOfRetries: 1 })).toBe("2, failure 0");
    // The oddly spelled option wins through `??` even when it is false, so the application is told
    // after all.
    expect(await hearFor([0], { suppressRequestEvents: true, supressRequestEvents: false })).toContain("lost");
    losses = 2;
    expect(await hearFor([401, 200])).toBe("2, sign-out, sign-in, sign-in, sign-in, answer");
    refusal = NoInternetConnectionException.create();
    const signIns = "sign-in, ".repeat(6);
    // One send but six sign-ins: `signIn` itself repeats after a lost connection, five times
    // beyond the first, before the request is given up.
    expect(await hearFor([401])).toBe(`1, sign-out, ${signIns}cancelled, connection lost`);
    refusal = AuthenticationException.create();
    expect(await hearFor([401])).toBe("1, sign-out, sign-in, cancelled, sign-in refused");
    expect(await hearFor([401], { suppressRequestEvents: true })).toBe("1, sign-out, sign-in, login failure");
    refusal = TimeoutException.create();
    expect(await hearFor([401])).toBe("1, sign-out, sign-in, login failure");
    // A user who doesn't go on as another one knows why there is no answer.
    const login = manager.login;
    Object.assign(manager, { login: ({ cancelled }: Answers) => cancelled?.(), getAuthFailedMessage: () => "nobody" });
    const cancelled = (told: unknown) => void heard.push(`${(told as exceptions.Exception).getMessage()}`);
    expect(await hearFor([401], { requestFnConfig: { cancelled } })).toBe("1, sign-out, nobody");
    manager.login = login;
    // With a copy of the data on the device a lost connection is no matter of the whole application.
    isOn = (code) => code !== "UseMobileNativeRequestExceptionResolving";
    refusal = NoInternetConnectionException.create();
    // No sign-out is heard in the second result, since `signOut` answers null while the data
    // service is on.
    expect([await hearFor([0]), await hearFor([401])]).toEqual(["6, failure 0", `1, ${signIns}login failure`]);
    isOn = () => false;
    root.SysSettings = undefined;
    expect(await hearFor([0])).toBe("6, failure 0");
  });

  test("a refused sign-in speaks for all that was sent before it, and is told once; after a lost connection others try", async () => {
    const sent: SendingConfig[] = [];
    const issue = (name: string) =>
      requestManager.issueRequest({
        requestFn: (config: SendingConfig) => void sent.push(config),
        requestFnConfig: { success: hear(`${name} answered`), cancelled: hear(`${name} ended`) },
        loginFailure: hear(`${name} failed`),
      });
    const refuse = () => {
      // Takes the two oldest sends. The first refusal starts the sign-in and the second only waits
      // for it, while the third request stays under way until the next call.
      for (const { failure } of sent.splice(0, 2)) failure?.({}, 401);
      return settled();
    };
    const hearAll = async () => {
      for (const name of ["a", "b", "c"]) issue(name);
      await refuse();
      await refuse();
      return heard.splice(0).join(", ");
    };
    const signing = "sign-out, sign-in";
    refusal = exceptions.AuthenticationException.create();
    // The refusal counts as an ended sign-in, so c, sent before it, is given up without another
    // try. All three get the same exception, and `toldRefusal` keeps the application from hearing
    // of it again.
    expect(await hearAll()).toBe(`${signing}, a ended, sign-in refused, b ended, c ended`);
    refusal = exceptions.PasswordExpiredException.create();
    expect(await hearAll()).toBe(`${signing}, a failed, b failed, c failed`);
    refusal = exceptions.TimeoutException.create();
    // A timeout says nothing about the user, so only a is given up and b is sent again. The next
    // refusals then start a new sign-in, for which c is given up, and b is left for the steps
    // below.
    expect(await hearAll()).toContain(`${signing}, a failed, ${signing}`);
    refusal = undefined;
    sent.at(-1)?.failure?.({}, 401);
    await settled();
    sent.at(-1)?.success?.();
    expect(heard).toEqual(["sign-out", "sign-in", "b answered"]);
    requestManager.abortRequests();
  });

  test("a new session needs a sign-out only where an old one could be in its way", async () => {
    requestManager.UseNewSession = true;
    // The flag is used up by the first request, so the second goes out without a sign-in.
    expect([await hearFor([200]), await hearFor([200])]).toEqual(["1, sign-out, sign-in, answer", "1, answer"]);
    manager.AuthType = "Federated";
    expect(await hearFor([401, 200])).toBe("2, sign-in, answer");
    manager.AuthType = "Internal";
    isOn = (code) => code === "UseMobileDataService";
    requestManager.UseNewSession = true;
    // With the data service on, the flag is neither heeded nor cleared: the sign-in heard here
    // comes from the 401. That is why the flag is reset by hand afterwards.
    expect(await hearFor([401, 200])).toBe("2, sign-in, answer");
    requestManager.UseNewSession = false;
  });

  test("what the native side sends it has signed in for itself", async () => {
    isOn = (code) => code === "UseMobileNativeRequestExceptionResolving";
    expect(await hearFor([401], { isNativeRequest: true })).toBe("1, login failure");
    expect(await hearFor([0], { isNativeRequest: true })).toBe("1, cancelled, connection lost");
    manager.AuthType = "Certificate";
    // With this kind of sign-in `isAutoLoginNatively` is false, and the queue renews the session
    // as for other requests.
    expect(await hearFor([401, 200], { isNativeRequest: true })).toBe("2, sign-out, sign-in, answer");
  });

  test("requests end with their group, and their objects can be sent again", async () => {
    const configs = ["a", "b"].map((name) => ({
      cancelled: hear(`${name} cancelled`),
      success: hear(`${name} answered`),
    }));
    const [first, second] = configs as [SendingConfig, SendingConfig];
    const issue = (requestFnConfig: SendingConfig, groupId: string) =>
      requestManager.issueRequest({ requestFn: () => {}, requestFnConfig, groupId });
    issue(first, "sync");
    issue(second, "page");
    requestManager.abortRequests("sync");
    // A late answer to an aborted request: the queue no longer holds it, so `conclude` tells
    // nobody.
    first.success?.();
    // The object still carries the queue's callbacks from its first time. The caller's functions
    // are looked up behind them, so "a answered" is heard once and not through the old request.
    issue(first, "page");
    expect([requestManager.hasActiveRequests("sync"), requestManager.hasActiveRequests("page")]).toEqual([false, true]);
    first.success?.();
    requestManager.abortRequests();
    expect(heard).toEqual(["a cancelled", "a answered", "b cancelled"]);
  });
});
