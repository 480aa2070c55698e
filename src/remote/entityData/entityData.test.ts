/*
 * Sends records, batches and file transfers through `EntityData` to a development server that is
 * started once and shared by all tests. Its controls are the common state: a snapshot of the small
 * company is taken after connecting and restored before each test, rules make the server answer
 * otherwise, and its log shows what was really sent. Small helpers turn the callbacks into
 * promises and failures into short texts, so that a test can compare outcome and number of
 * requests. File transfers never reach a device: a replaced manager hands them to a function that
 * a test sets itself.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { FileTransferException } from "#core/failures/exceptions";
import { exceptionFormatter } from "#core/failures/formatter";
import { type DownloadConfig, fileTransfer } from "#device/transfer/fileTransfer";
import { promised } from "#toolkit/answer";
import { classNameOf } from "#toolkit/classes/registry";
import type { LoggedRequest } from "../../../dev/server/controls/log";
import { id, smallCompany } from "../../../dev/server/tests/smallCompany";
import { connectServer } from "../../../tests/businessServer";
import { EntityData, type EntityRequestConfig } from "./entityData";
import type { ChangeError } from "./refusals";
import { requestBuilder } from "./requestBuilder";
import type { EntityRequest } from "./requests";
import type { BatchAnswer } from "./responseParser";
import { fullAddress } from "./urlBuilder";

let server: Awaited<ReturnType<typeof connectServer>>;
const controls = () => server.server.controls;
/** What moves files here. */
let transfer: (config: DownloadConfig) => void;
beforeAll(async () => {
  // The arrow looks up `transfer` at the time of the call, so a test can set it long after this
  // manager is in place.
  fileTransfer.Manager = {
    download: (config) => transfer(config),
    upload: () => {},
    getStatusCodeFromException: ({ response }: any) => response.statusCode,
  };
  server = await connectServer({ company: smallCompany });
  controls().snapshot();
});
// Restoring empties the log too: the long batch below counts on that when it restores halfway and
// then expects two requests, not five.
beforeEach(() => controls().restore());
afterAll(() => server.close());

/**
 * The promise's own callbacks are spread last, so nothing in `more` can replace them and leave the
 * promise open.
 */
const send = <T>(request: EntityRequest, more: Partial<EntityRequestConfig> = {}) =>
  promised<T>((answers) => EntityData.sendRequest({ request, ...more, ...answers }));
const sendBatch = (
  requests: EntityRequest[],
  more: Partial<EntityRequestConfig> & { asChangeRequests?: boolean } = {},
) => {
  const { asChangeRequests = false, ...config } = more;
  const request = requestBuilder.buildRequest({ isBatchRequest: true, requests, asChangeRequests });
  return send<BatchAnswer & { errors?: ChangeError[] }>(request, { isBatchRequest: true, ...config });
};
/** What a request fails with: its class, and the text that the user reads. */
const failure = (exception: any) => `${classNameOf(exception).split(".").at(-1)}: ${exception.message}`;
/**
 * Success gives the text "none", so that one comparison covers both outcomes and a call that
 * wrongly succeeds shows up as a mismatch.
 */
const failureOf = (work: Promise<unknown>) => work.then(() => "none", failure);
const logged = (part: string): LoggedRequest[] =>
  controls()
    .log()
    .filter(({ address }) => address.includes(part));

const contact = (number: number) => `ContactCollection(guid'${id(number)}')`;
const get = (path: string) => requestBuilder.makeGetRequest(path);
const change = (method: string, requestUri: string, data?: object): EntityRequest => ({ method, requestUri, data });

test("a long batch goes in slices and has one answer; the first slice that fails ends it", async () => {
  // A different `$top` in every read gives answers that can be told apart: with four contacts the
  // lengths run 0, 1, 2, 3, 4, 4 and so on, which also proves the order across slices.
  const reads = (count: number) => Array.from({ length: count }, (_, index) => get(`ContactCollection?$top=${index}`));
  const { __batchResponses: answers } = await sendBatch(reads(250));
  const lengths = answers.map((answer) => (answer as { data: { results: unknown[] } }).data.results.length);
  expect(lengths).toEqual(Array.from({ length: 250 }, (_, index) => Math.min(index, 4)));
  // Splitting yields one piece more than there are reads: 100, 100 and 50 reads give 101, 101 and
  // 51.
  expect(logged("$batch").map(({ body }) => body?.split("GET ").length)).toEqual([101, 101, 51]);

  controls().restore();
  // The second of three slices fails, so two requests in the log mean that the third was never
  // sent.
  controls().rule({ match: { path: "$batch", nth: 2 }, do: { status: 500 } });
  expect(await failureOf(sendBatch(reads(250)))).toMatch(/^ServerException/);
  expect(logged("$batch")).toHaveLength(2);
});

test("of a set of changes all are made or none, or as many as can be, and the others told", async () => {
  // One change that can be made, one that empties a required column and one of a record that isn't
  // there; their places 0, 1 and 2 come back as `position`.
  const changes = [
    change("MERGE", contact(1), { Name: "Anna" }),
    change("MERGE", contact(2), { Name: "" }),
    change("DELETE", contact(77)),
  ];
  const asChangeRequests = true;
  const required = "ODataRequiredColumnsEmptyValuesException: Name is required";
  // The elements are awaited in order, so the name is read after the batch has failed and shows
  // that the valid change wasn't kept either.
  expect([await failureOf(sendBatch(changes, { asChangeRequests })), await nameOf(1)]).toEqual([
    required,
    "Ann O'Neil",
  ]);
  const { errors = [] } = await sendBatch(changes, { asChangeRequests, continueIfError: true });
  const told = errors.map(({ position, exception }) => [position, failure(exception)]);
  expect([told, await nameOf(1)]).toEqual([
    [
      [1, required],
      [2, "ODataItemNotFoundException: Record not found"],
    ],
    "Anna",
  ]);
  // With nothing refused the list is still there, but empty, so callers needn't test for it.
  expect(await sendBatch(changes.slice(0, 1), { asChangeRequests, continueIfError: true })).toMatchObject({
    errors: [],
  });

  // What is refused here is a read and no change, so `continueIfError` has nothing to list and the
  // whole batch fails, with the server's reason inside.
  const unreadable = sendBatch([get("NothingCollection")], { continueIfError: true });
  const exception = await unreadable.catch((error) => error);
  expect([failure(exception), failure(exception.innerException)]).toEqual([
    "ODataBatchException: null",
    expect.stringMatching(/^ODataDataServiceException/),
  ]);
  // The exception carries the request, so its formatted text would show the proof of the client if
  // that were ever written into the request itself.
  expect(exceptionFormatter.getFormattedException(exception)).not.toMatch(/ORVCSRF/i);
});

const nameOf = async (number: number) => (await send<{ Name: string }>(get(fullAddress(contact(number))))).Name;

test("who is signed out is signed in again and answered; who lacks a right isn't", async () => {
  const signIns = () => logged("Login").length;
  for (const status of [401, 403] as const) {
    controls().expire({ status });
    // Two requests find the session expired at once, and share one sign-in.
    await Promise.all([nameOf(1), sendBatch([change("MERGE", contact(2), { Age: 5 })], { asChangeRequests: true })]);
  }
  // The log isn't emptied between the rounds: one sign-in for 401 and one for 403 make two.
  expect(signIns()).toBe(2);
  controls().rights({ model: "Contact", read: false });
  expect(await failureOf(nameOf(1))).toMatch(/^ODataSecurityException/);
  const refused = { statusCode: 403, body: JSON.stringify({ error: { code: 5, message: { value: "No" } } }) };
  transfer = ({ failure }) => failure?.(FileTransferException.create({ response: refused }));
  const download = promised((answers) => EntityData.downloadFile({ url: contact(1), name: "a", ...answers }));
  expect(await failureOf(download)).toBe("ODataSecurityException: No");
  // Neither refusal for want of a right has led to another sign-in, though the download was
  // refused with 403 as well.
  expect(signIns()).toBe(2);
});

test("a file comes from the current server, whichever its address names", async () => {
  // Answers with the address it was given, so the test sees what `downloadFile` made of it.
  transfer = ({ url, success }) => success?.(url);
  const download = (url: string) =>
    promised<string | null>((answers) => EntityData.downloadFile({ url, name: "a", ...answers }));
  const elsewhere = "https://old.example.com/0/ServiceModel/EntityDataService.svc/";
  expect(await download(`${elsewhere}${contact(1)}/Photo`)).toBe(fullAddress(`${contact(1)}/Photo`));
  expect(await failureOf(download(""))).toMatch(/^InvalidParameter/);
});

const page = { status: 200, body: "<html>Welcome to our hotel</html>" };

test("where a network answers once in the server's place, reading goes on, and a change isn't repeated", async () => {
  // With that the user is signed in.
  await nameOf(1);
  const update = change("MERGE", fullAddress(contact(1)), {});
  // Both have status 200, one with a page and one without a body: success alone must not pass for
  // the server's word.
  for (const foreign of [page, { status: 200 }]) {
    for (const [ask, outcome, requests] of [
      [() => nameOf(1), /^none$/, 2],
      [() => sendBatch([get(contact(1)), get(contact(2))]), /^none$/, 2],
      [() => sendBatch([update], { asChangeRequests: true }), /^ServerNotReachableException/, 1],
    ] as const) {
      // `restore` runs between tests, not between the passes of this loop, so the log has to be
      // emptied here for the count to hold.
      controls().requests.clear();
      // The rule holds for one request. A read is therefore answered by the real server on its
      // second try, which makes two requests; the change stops after one.
      controls().rule({ match: { path: "EntityData" }, do: foreign });
      expect(await failureOf(ask())).toMatch(outcome);
      expect(logged("EntityData")).toHaveLength(requests);
    }
  }
});

test("what no business server says is no answer, whatever status it has", async () => {
  // With `always` the repeated read meets the same page again, so reads fail here like the change
  // does.
  controls().rule({ match: { path: "EntityData", times: "always" }, do: page });
  const asked = [nameOf(1), send(change("MERGE", fullAddress(contact(1)), {})), sendBatch([get(contact(1))])];
  expect(await Promise.all(asked.map(failureOf))).toEqual(
    asked.map(() => expect.stringMatching(/^ServerNotReachableException/)),
  );
});
