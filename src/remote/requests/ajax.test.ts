/*
 * Sends Ajax calls to a real HTTP server on this machine, where the path decides whether the
 * answer is whole, empty, refused, cut off or missing. The server notes what reaches it in
 * `received`, and a spy on the log fills `rows`; both are emptied before each test, when the
 * cookie is replaced as well. `start` turns the success and failure callbacks into one promise. A
 * cancelled call runs neither of them, so its promise stays open and must not be awaited.
 */
import { createServer } from "node:http";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { SysLogManager } from "#database/usage/sysLogManager";
import { cookie } from "#device/facades/signInServices";
import { define } from "#toolkit/classes/define";
import { classNameOf } from "#toolkit/classes/registry";
import { listen } from "../../../dev/server/listen";
import { settled } from "../../../tests/clock";
import { Ajax, type AjaxConfig } from "./ajax";
import type { HttpResponse } from "./httpRequest";
import { requestManager } from "./requestManager";

/** Answers with the headers that it got, at "/none" with nothing, at "/refused" with 404, at others not wholly. */
const server = createServer((request, response) => {
  received.push(`${request.method} ${request.url}`);
  // The request is noted but left open, so only a timeout or an abort can end it.
  if (request.url === "/slow") return;
  if (request.url === "/none") response.writeHead(204).end();
  else if (request.url === "/refused") response.writeHead(404).end("There is nothing");
  else if (request.url === "/cut") {
    // Promises 1000 bytes, sends 11 and breaks the connection 20 ms later. The caller has the
    // status 200 by then, but reading the body fails, so the response reports 0.
    response.writeHead(200, { "content-length": 1000 });
    response.write("only a part", () => setTimeout(() => response.destroy(), 20));
  } else response.writeHead(200, { location: "/0" }).end(JSON.stringify(request.headers));
});
let address: string;
const received: string[] = [];
const rows: string[] = [];

beforeAll(async () => {
  address = await listen(server);
});
afterAll(() => {
  // close() takes no new connections but leaves busy ones open, so those are cut first.
  server.closeAllConnections();
  server.close();
});
beforeEach(() => {
  // Emptied in place, because the server's handler and the log spy write to these same arrays.
  received.length = rows.length = 0;
  vi.spyOn(cookie, "getCSRF").mockImplementation((callback) => callback("token"));
  vi.spyOn(SysLogManager, "write").mockImplementation(({ message, scope }) => {
    rows.push(`${classNameOf(scope as object)} ${message}`.replaceAll(address, ""));
  });
});
afterEach(() => vi.restoreAllMocks());

type Outcome = HttpResponse & { outcome: "success" | "failure" };

/** As whoever sends requests for others gets it. */
const { request } = Ajax;

/** Starts a call; answers it and what comes of it. */
function start(path: string, config: Partial<AjaxConfig> = {}) {
  // The promise runs its function at once, so this is set before `start` returns.
  let ajax!: Ajax;
  const answer = new Promise<Outcome>((resolve) => {
    const success = (response: HttpResponse) => resolve({ ...response, outcome: "success" });
    const failure = (response: HttpResponse) => resolve({ ...response, outcome: "failure" });
    ajax = request({ url: address + path, success, failure, ...config });
  });
  return { ajax, answer };
}

test("the server learns who asks and how; what the caller says counts more", async () => {
  const heardFor = async (config: Partial<AjaxConfig>) => {
    const { responseText, headers } = await start("/", config).answer;
    expect(headers.location).toBe("/0");
    const heard = JSON.parse(responseText) as Record<string, string>;
    return ["accept", "content-type", "authorization", "x-quovane-mobile", "useutc", "orvcsrf"].map(
      (name) => heard[name],
    );
  };
  const json = "application/json";
  // Null counts as not given: the method becomes GET, which asks for no CSRF cookie, and the
  // default headers apply.
  for (const nothing of [{}, { method: null, headers: null, jsonData: null }]) {
    expect(await heardFor(nothing)).toEqual([json, json, "Cookie", "true", "true", undefined]);
  }
  // Names of headers match whatever their case, so this type wins over the default "Content-Type".
  // False is a value of its own and travels as the text "false".
  const headers = { "content-type": "text/plain", "X-Quovane-Mobile": false };
  // With this empty manifest the default headers no longer include "useutc".
  define("Quovane.ApplicationConfig", { singleton: true, manifest: {} });
  expect(await heardFor({ method: "POST", headers, jsonData: { a: 1 } })).toEqual([
    json,
    "text/plain",
    "Cookie",
    "false",
    undefined,
    "token",
  ]);
  // The defaults go into a new Headers object, so the caller can use its own again.
  expect(headers).toEqual({ "content-type": "text/plain", "X-Quovane-Mobile": false });
});

test("whatever becomes of a request, its caller gets one response", async () => {
  // Asking for bytes changes only successful answers: the 204 gives a buffer of length 0, the 404
  // still gives its text.
  const bytes = { responseType: "arraybuffer" } as const;
  const aborted = start("/slow");
  aborted.ajax.abort();
  const outcomes = [
    await start("/none", bytes).answer,
    await start("/refused", bytes).answer,
    await start("/cut").answer,
    await start("/slow", { timeout: 50 }).answer,
    await aborted.answer,
  ];
  expect(outcomes.map((o) => [o.outcome, o.status, o.responseText, o.responseBytes?.byteLength])).toEqual([
    ["success", 204, "", 0],
    ["failure", 404, "There is nothing", undefined],
    ["failure", 0, "", undefined],
    ["failure", 0, "", undefined],
    ["failure", -1, "", undefined],
  ]);
  // A broken connection and a timeout both have status 0; only these flags tell them apart.
  expect(outcomes.map(({ timedout, aborted }) => [timedout, aborted]).slice(2)).toEqual([
    [false, false],
    [true, false],
    [false, true],
  ]);
  // The calls left out end with the text of an error, and the aborted one overlaps the others, so
  // their rows are not compared here.
  expect(rows.filter((row) => !row.includes("/slow") && !row.includes("/cut"))).toEqual([
    "Quovane.Ajax /none",
    "Quovane.Ajax /none",
    "Quovane.Ajax /refused",
    "Quovane.Ajax /refused: 404: Not Found",
  ]);
});

test("a call that is aborted while it waits for its cookie is never sent", async () => {
  let answerCookie = () => {};
  // Holds the callback back, so that the POST stays between its start and its sending until the
  // test answers.
  vi.spyOn(cookie, "getCSRF").mockImplementation((callback) => {
    answerCookie = () => callback("token");
  });
  const { ajax, answer } = start("/", { method: "POST" });
  const done = vi.fn();
  // No request exists yet, so `done` runs at once and the call only remembers that it was aborted.
  // When the cookie comes, send() sees that and ends with a failure instead of sending.
  ajax.requestConfig.abortFn?.(done);
  expect(done).toHaveBeenCalledOnce();
  answerCookie();
  expect(await answer).toMatchObject({ outcome: "failure", aborted: true });
  expect(received).toEqual([]);
});

test("a newer call under the same key aborts the older one, which hears that it was cancelled and nothing else", async () => {
  define("Quovane.Features", { singleton: true, isInitialized: () => true, getIsEnabled: () => true });
  const heard: string[] = [];
  const config = { cancellationId: "search" };
  void start("/slow", { ...config, cancelled: () => heard.push("cancelled") }).answer.then(() => heard.push("older"));
  // The older call must have reached the server, so that the newer one has a request under way to
  // abort.
  await expect.poll(() => received).toEqual(["GET /slow"]);
  const newer = start("/", config);
  expect(await newer.answer).toMatchObject({ outcome: "success" });
  const done = vi.fn();
  // The newer call has its answer already, so there is nothing to abort and `done` is called
  // directly.
  newer.ajax.abort(done);
  // Gives late callbacks time to show: a second "cancelled", or "older" if success or failure ran
  // as well.
  await settled();
  expect([heard, done.mock.calls.length]).toEqual([["cancelled"], 1]);
  // Status -1 lies outside the accepted range, so the row carries the status and the reason for
  // the abort.
  expect(rows).toContain("Quovane.Ajax /slow: -1: aborted");
});

test("a queued call under a key isn't cancelled by itself, but by a newer request", async () => {
  define("Quovane.Features", { singleton: true, isInitialized: () => true, getIsEnabled: () => true });
  const heard: string[] = [];
  // A queued call gives no cancellation key of its own, so it is the queue that must end the older
  // one. The sender is passed as a bare function, without its class.
  const issue = (path: string) =>
    requestManager.issueRequest({
      requestFn: request,
      requestFnConfig: {
        url: address + path,
        cancellationId: "search",
        success: () => heard.push(`${path} answered`),
        failure: () => heard.push(`${path} failed`),
        cancelled: () => heard.push(`${path} cancelled`),
      },
    });
  issue("/slow");
  await expect.poll(() => received).toEqual(["GET /slow"]);
  issue("/none");
  // The order counts: the older caller hears of the cancellation before the newer one gets its
  // answer, and "/slow failed" must not appear.
  await expect.poll(() => heard).toEqual(["/slow cancelled", "/none answered"]);
  expect(rows).toContain("Quovane.Ajax /slow: -1: aborted");
});
