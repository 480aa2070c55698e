/*
 * Checks the exception classes from creation to the text that reaches the log: messages, published
 * names, configuration switches, formatting, call stacks, and the conversion of OData replies and
 * script errors. The English texts and a server address are set once while the module loads, and
 * the tests share them, so a test that changes the texts has to put them back. Exceptions are made
 * by name, by `new` or by `create`, since each way is open to callers.
 */
import { readFileSync } from "node:fs";
import { describe, expect, test, vi } from "vitest";
import { applyTexts, texts } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { SpecialSymbolTypes } from "#core/vocabulary/enums";
import { answer } from "#toolkit/answer";
import { classNameOf, root } from "#toolkit/classes/registry";
import { checkExceptionConfigProperty } from "./configs";
import {
  createException,
  createExceptionByError,
  Exception,
  ServerException,
  SyncException,
  UnauthorizedServerException,
} from "./exceptions";
import { exceptionFormatter } from "./formatter";
import { odataExceptionFactory } from "./odataExceptionFactory";
import { stackTrace } from "./stackTrace";

/**
 * The classes are published on `root` at run time, so their names have no static types here.
 */
const Quovane = root as any;

// Must run before the tables below are built: one of them creates server exceptions while the
// module loads, and their construction already asks for texts.
applyTexts(JSON.parse(readFileSync("resources/texts/en-GB.json", "utf8")));
currentUserInfo.serverUrl = "https://crm.example.com";

// A string has to match the whole message, a pattern only part of it. The rows cover an empty
// message, which counts as none, a code without a text, and a parameter holding `{0}$&`, which
// must come out literally instead of being taken for a placeholder or a replacement pattern.
describe("messages", () => {
  test.each([
    ["Quovane.Exception", {}, null],
    ["Quovane.ServerException", {}, "Server request returned an error"],
    ["Quovane.CertificateException", {}, /^Server connection requires valid SSL/],
    ["Quovane.core.TimeoutException", { message: "" }, /could not be processed within the time allotted$/],
    ["Quovane.TimeoutException", { message: "Own" }, "Own"],
    ["Quovane.ServiceUnavailableException", {}, /^The https:\/\/crm.example.com is currently unable/],
    ["Quovane.FileTransferException", { code: 2 }, "File was not found in the specified path"],
    ["Quovane.FileTransferException", { code: 7 }, null],
    [
      "Quovane.PluginException",
      { method: "run", className: "Location", message: "failed" },
      'Error while calling method "run" of plugin "Location": failed',
    ],
    ["Quovane.NotImplementedException", { className: "A", methodName: "b" }, "A.b: Method is not implemented"],
    ["Quovane.InvalidParameterException", { parameter: "{0}$&" }, 'Invalid parameter "{0}$&"'],
    ["Quovane.RevisionFileException", {}, "Revision is broken"],
    ["Quovane.DataExportException", {}, "An error occurred while synchronizing"],
    [
      "Quovane.DataExportException",
      {
        message: "Own",
        record: {
          self: { modelName: "Contact" },
          getPrimaryColumnValue: () => "1",
          getPrimaryDisplayColumnValue: () => "Ann",
        },
      },
      "ModelName: Contact; Record name: Ann; Record id: 1; Own",
    ],
  ])("%s made with %o", (name, config, message) => {
    const shown = createException(name, config).getMessage();
    if (message instanceof RegExp) expect(shown).toMatch(message);
    else expect(shown).toBe(message);
  });

  // Both exceptions are made in English before the texts change. The timeout looks its text up
  // again and turns into "Zeit"; the server exception stored its text during construction and
  // stays English.
  test("a class's own text follows the language, a text kept when the exception was made doesn't", () => {
    const [timeout, server] = ["Quovane.TimeoutException", "Quovane.ServerException"].map((name) =>
      createException(name),
    );
    // A copy, so that the English texts can be put back at the end, whatever `applyTexts` does to
    // the shared object.
    const english = { ...texts };
    applyTexts({ "Sys.Exception.Timeout.Message": "Zeit", "Sys.Exception.ServerException.DefaultMessage": "Anfrage" });
    expect([timeout?.message, server?.message]).toEqual(["Zeit", "Server request returned an error"]);
    applyTexts(english);
  });
});

test("classes derive from each other, report their full name and take a new's configuration from scripts", () => {
  // Created by its second name, while the expectation below gets the first one from `classNameOf`.
  // `getResponse` is the getter that comes with the `response` field.
  const exception = new Quovane.CertificateAuthenticationException({ message: "No", response: { status: 401 } });
  expect(exception).toBeInstanceOf(UnauthorizedServerException);
  expect(exception).toBeInstanceOf(ServerException);
  expect([classNameOf(exception), exception.getMessage(), exception.getResponse().status]).toEqual([
    "Quovane.core.exception.CertificateAuthentication",
    "No",
    401,
  ]);
});

// True means switched off. A created `ServiceUnavailableException` is found through its second
// name, but the plain string with its first name isn't resolved to the other and finds nothing.
// "constructor" guards the own-property check, as every plain object inherits a member of that
// name.
test.each([
  [createException("Quovane.DataServiceDeleteConstraintException"), [true, false, false]],
  [createException("Quovane.ServiceUnavailableException"), [true, false, true]],
  ["Quovane.core.exception.ServiceUnavailable", [false, false, false]],
  ["com.lumera.core.service.ServiceSecurityException", [true, true, false]],
  [createException("Quovane.ODataBatchException"), [false, false, false]],
  ["constructor", [false, false, false]],
])("what is switched off for a class, case %#", (exception, off) => {
  const flags = ["showReportButton", "shouldLog", "addToSyncErrorLog"] as const;
  // Asks for the value false, so a missing entry or flag, which is undefined, doesn't count as
  // switched off.
  expect(flags.map((flag) => checkExceptionConfigProperty(exception, flag, false))).toEqual(off);
});

describe("the text form", () => {
  test("tells the exception, then what is inside it", () => {
    // An empty stack is still a string and keeps the expected lines independent of the engine. As
    // an `Error`, it is converted when it becomes an inner exception, so it is listed as
    // `Quovane.Exception`.
    const innerException = Object.assign(new TypeError("y"), { stack: "" });
    const inner = SyncException.create({ type: 0, stackTrace: ["a", "b"], innerException });
    const exception = Exception.create({ message: "x", innerException: inner, data: { n: 1 } });
    // The pieces are joined by `\r\n` while the JSON of the data uses `\n`, so the data stays a
    // single element after the split.
    expect(exceptionFormatter.getFormattedException(exception, SpecialSymbolTypes.Text).split("\r\n")).toEqual([
      "Type: Quovane.Exception",
      "Message: x",
      'Data: {\n\t"n": 1\n}',
      "",
      "Type: Quovane.SyncException",
      "Message: An error occurred while synchronizing",
      "AdditionalInfo: Synchronization is running",
      "Stack trace: ",
      "a",
      "b",
      "Type: Quovane.Exception",
      "Message: y",
      "Stack trace: ",
      "",
      "",
    ]);
  });

  // Plain `JSON.stringify` would throw both on the object that holds itself and on the `1n`. The
  // secrets sit at the top level and inside `headers`, so hiding them must reach nested objects.
  test("survives data and exceptions that hold themselves, and shows no secrets", () => {
    const data: Record<string, unknown> = {
      UserPassword: "hidden",
      headers: { ORVCSRF: "hidden" },
      name: "Ann",
      n: 1n,
    };
    data.self = data;
    const exception = createException("Quovane.ODataException", { data, request: data, response: data });
    // The chain of inner exceptions now has no end, so the formatter has to notice an exception it
    // has already told.
    exception.innerException = exception;
    const text = exceptionFormatter.getFormattedException(exception, null);
    // Once each for the data, the request and the response; telling the exception a second time
    // would add more.
    expect(text.match(/"Ann"/g)).toHaveLength(3);
    expect(text).not.toContain("hidden");
  });

  test("long requests are cut, and of a response only what it says is shown", () => {
    const odata = createException("Quovane.ODataException", { request: { body: "x".repeat(6000) } });
    expect(odata.getAdditionalInfo()).toMatch(/^request: .*x\.\.\.$/s);
    // The 6000 letters are cut and end in dots. The text begins with "request:", without the line
    // break that the class puts before it, which accounts for the one character less.
    expect(odata.getAdditionalInfo()).toHaveLength(5000 - 1);
    const server = createException("Quovane.ServerException", {
      response: { status: 503, responseText: "", url: "/a", x: 1 },
    });
    expect(JSON.parse(server.getAdditionalInfo())).toEqual({ status: 503, url: "/a" });
  });

  // The first frame loses the "at" and the path of its file URL, keeping function, script, line
  // and column; the second form passes unchanged.
  test.each([
    ["    at foo (file:///android_asset/www/scripts/main:10:5)", "foo(main:10:5)"],
    ["attach@http://host/a.js:1:2", "attach@http://host/a.js:1:2"],
  ])("the frame %s", (line, frame) => {
    expect(stackTrace.formatStackTraceMessages(line)).toEqual([frame]);
  });

  test("an exception made by name knows who made it", () => {
    // A named function, because the first recorded frame must be the caller: `createException`
    // drops its own frame from the stack.
    function maker() {
      return createException("Quovane.Exception");
    }
    expect(maker().stackTrace?.[0]).toMatch(/^maker\(/);
    // An empty list counts as given, since only null or undefined is replaced by the current
    // stack.
    expect(createException("Quovane.Exception", { stackTrace: [] }).stackTrace).toEqual([]);
  });
});

describe("refusals of the OData endpoint", () => {
  // Builds the reply as JSON text; rows that pass an object instead show that a parsed body is
  // accepted too.
  const body = (code: unknown, value = "Text") => JSON.stringify({ error: { code, message: { value } } });
  test.each([
    [{ body: body("1") }, "ODataItemNotFoundException", "Text"],
    [{ body: body(2, "ORA-02292 x") }, "ODataDeleteConstraintException", "ORA-02292 x"],
    [{ body: body("2", "23503: insert or update") }, "ODataDbOperationException", "23503: insert or update"],
    [{ body: body("3") }, "ODataRequiredColumnsEmptyValuesException", "Text"],
    [
      { body: body("4"), statusCode: "404" },
      "ODataItemNotFoundException",
      "Record not found. It may have been deleted",
    ],
    [{ body: body("4"), statusCode: 500 }, "ODataDataServiceException", "Text"],
    [{ body: { error: { code: "5" } } }, "ODataSecurityException", "Default"],
    [{ body: body("abc") }, "ODataException", "Text"],
    [{ body: { error: { message: "No value" } } }, "ODataException", "Default"],
    [{ body: "<html>" }, "ODataException", "Default"],
    [{ body: "null" }, "ODataException", "Default"],
    [{}, "ODataException", "Default"],
  ])("%o", (response, name, message) => {
    // The code picks the class, and the rest can refine it: code 2 becomes a delete constraint
    // with "ORA-02292" but stays a database operation with "23503: insert or update", and code 4
    // with status 404 means a missing record with its own text. "Default" stands in where the body
    // yields no message value.
    const exception = odataExceptionFactory.create(response, "Default") as any;
    expect([classNameOf(exception), exception.message]).toEqual([`Quovane.${name}`, message]);
    // The same object, not a copy, so the log can describe exactly what arrived.
    expect(exception.rawResponse).toBe(response);
  });
});

// Relies on the converter that `create.ts` registers with `convertFailures` when it is loaded
// through the imports above.
test("an unforeseen script error reaches the caller's failure as an exception", async () => {
  const failure = vi.fn();
  answer({ failure }, async () => {
    throw new TypeError("no such thing");
  });
  // `answer` isn't awaited and reports through the callback, so the test polls until the call
  // arrives.
  await expect.poll(() => failure).toHaveBeenCalled();
  expect(failure.mock.calls[0]?.[0]).toBeInstanceOf(Exception);
  expect(failure.mock.calls[0]?.[0].getMessage()).toBe("no such thing");
  expect(createExceptionByError({ message: "m" }).stackTrace).toEqual([]);
  // A thrown text becomes the message; throwing nothing still gives an exception, with a null
  // message.
  expect([createExceptionByError("text").message, createExceptionByError(undefined).message]).toEqual(["text", null]);
});
