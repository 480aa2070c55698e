/*
 * Tests the log from its entry point down to the file. The first group registers mocks under the
 * names by which the loggers find their services, and checks which destinations an entry reaches.
 * The second drives the file logger against a file kept in a string, to check order, size limit
 * and failures. Both rely on the fakes being entered in the class registry while the groups are
 * set up, before a test runs.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { createException } from "#core/failures/exceptions";
import { LogDestination, LogSeverityLevel } from "#core/vocabulary/enums";
import type { PromiseAnswers } from "#toolkit/answer";
import type { Base } from "#toolkit/classes/base";
import { abstractFn, define } from "#toolkit/classes/define";
import { enter } from "#toolkit/classes/registry";
import { replaceEnvironment } from "#toolkit/environment";
import "./abstractCalls";
import { fileSystemLogger } from "./fileSystemLogger";
import { logger } from "./logger";

const { Error: Failure, Warning, Informational } = LogSeverityLevel;

describe("where entries go", () => {
  let isDevMode = false;
  const device = vi.fn();
  const file = vi.fn();
  const analytics = vi.fn();
  const warning = vi.spyOn(console, "warn").mockImplementation(() => {});
  // The closure reads the variable at each call, so a case can switch developer mode after this
  // registration.
  enter({ isDevMode: () => isDevMode }, ["Quovane.core"]);
  enter({ log: device }, ["Quovane.NativeUtils"]);
  enter({ log: file }, ["Quovane.nativeApi.FileLogger"]);
  enter({ trackEvent: analytics }, ["Quovane.Analytics"]);
  afterEach(() => {
    isDevMode = false;
    vi.clearAllMocks();
  });

  const timeout = () => createException("Quovane.TimeoutException", { message: "late" });
  test.each([
    { entry: "error", write: () => logger.error("x", null), reached: "device file analytics" },
    { entry: "warning", write: () => logger.warn("x"), reached: "console" },
    { entry: "warning", isDev: true, write: () => logger.warn("x"), reached: "console file" },
    { entry: "information", write: () => logger.log(Informational, "x", LogDestination.File), reached: "" },
    { entry: "information", isDev: true, write: () => logger.info("x"), reached: "file" },
    { entry: "exception", write: () => logger.error(timeout()), reached: "device file analytics" },
    {
      entry: "exception as a warning",
      // Analytics takes exceptions of every severity, but plain texts only as errors. The file is
      // left out because this is a warning outside developer mode.
      write: () => logger.logException(Warning, timeout()),
      reached: "console analytics",
    },
    {
      entry: "exception for analytics alone",
      // After the analytics bit is removed, the mask for the text form is 0, so no other
      // destination is written.
      write: () => logger.logException(Failure, timeout(), LogDestination.Analytics),
      reached: "analytics",
    },
    {
      entry: "exception not to be logged",
      write: () => logger.error(createException("Quovane.ConnectException")),
      reached: "",
    },
    {
      entry: "text as an exception",
      // An object without a prototype makes `String` throw, so this also covers the fallback that
      // describes such a value in the warning.
      write: () => logger.logException(Failure, Object.create(null)),
      reached: "console",
    },
  ])("an $entry, in developer mode: $isDev", ({ isDev = false, write, reached }) => {
    isDevMode = isDev;
    write();
    const destinations = { device, console: warning, file, analytics };
    // A name appears once per call, in the order of `destinations`, so a double entry fails the
    // comparison too.
    const called = Object.entries(destinations).flatMap(([name, mock]) => mock.mock.calls.map(() => name));
    expect(called.join(" ")).toBe(reached);
  });

  test("analytics gets the properties of an exception, data that holds itself included", () => {
    const data: Record<string, unknown> = {};
    // Plain `JSON.stringify` throws on this circle, which sends `json` into its second, careful
    // pass.
    data.self = data;
    const innerException = createException("Quovane.Exception", { message: "cause", stackTrace: ["c", "d"] });
    const exception = createException("Quovane.Exception", { message: "m", data, innerException });
    // Takes away any trace set at creation, so that the logger has to fill one in; the last check
    // sees that it did.
    exception.stackTrace = null;
    logger.logException(Warning, exception);
    expect(analytics.mock.calls[0]?.[0]).toMatchObject({
      eventName: "Error",
      properties: {
        severityLevel: 1,
        type: "Quovane.Exception",
        message: "m",
        additionalInfo: expect.stringContaining("self"),
        innerException: expect.stringContaining("Message: cause"),
        innerStackTrace: "cd",
      },
    });
    expect(exception.stackTrace).not.toBeNull();
  });

  test("a destination that fails takes neither the caller nor the others with it", () => {
    device.mockImplementationOnce(() => {
      throw new TypeError();
    });
    // The device is written before the file, so the file mock is reached only if the error was
    // caught in between.
    logger.error("x");
    expect(file).toHaveBeenCalled();
  });

  test("calling an operation without a body is logged with its class and name", () => {
    const Reader = define("Test.Reader", { load: abstractFn }) as unknown as typeof Base;
    expect((Reader.create() as unknown as { load(): unknown }).load()).toBeUndefined();
    // The class was asked for as "Quovane.NotImplementedException"; the event carries its main
    // name instead.
    expect(analytics.mock.calls[0]?.[0].properties).toMatchObject({
      type: "Quovane.core.exception.NotImplemented",
      message: expect.stringMatching(/^Test.Reader.load: /),
    });
  });
});

describe("the log file", () => {
  // The whole file. Its length serves as the size in bytes, which holds for the one-byte
  // characters used here.
  let content = "";
  let fails = false;
  // Each fake operation waits a turn, so further lines can arrive while one is being written. When
  // failing, it logs before it throws, as the real file operations do.
  const step = async () => {
    await Promise.resolve();
    if (!fails) return;
    fileSystemLogger.log(Failure, "The file failed");
    throw createException("Quovane.FileException");
  };
  const open = async () => {
    await step();
    return {
      fileSystemEntry: { getMetadata: async () => ({ size: content.length }) },
      write: async ({ text, shouldAppend }: { text: string; shouldAppend?: boolean }) => {
        await step();
        // Without `shouldAppend` the text replaces everything, which is what cutting the file back
        // needs.
        content = shouldAppend ? content + text : text;
      },
    };
  };
  const create = vi.fn(({ success, failure }: PromiseAnswers<unknown>) => void open().then(success, failure));
  enter({ create, readToEnd: ({ success }: { success(text: string): void }) => success(content) }, [
    "Quovane.core.File",
  ]);
  enter({ ApplicationLogDirectoryPath: "App/Logs" }, ["Quovane.AppDirectoryStructure"]);

  let restore: () => void;
  beforeEach(() => {
    restore = replaceEnvironment({ now: () => Date.UTC(2024, 0, 2, 3, 4, 5, 6) });
    content = "";
    fails = false;
    create.mockClear();
  });
  afterEach(() => restore());
  // `setImmediate` comes after the pending promise callbacks, and the fakes wait on nothing else,
  // so writing has ended by then.
  const settled = () => new Promise(setImmediate);

  test("lines stand in the order in which they were logged", async () => {
    // "a" starts the writing at once; "b" and "c" wait and are appended together in a second
    // round.
    for (const message of ["a", "b", "c"]) fileSystemLogger.log(Failure, message);
    await settled();
    expect(content).toBe(["a", "b", "c"].map((text) => `2024-01-02T03:04:05.006Z [0] ${text}\n\r`).join(""));
    expect(create).toHaveBeenCalledWith(expect.objectContaining({ name: "App/Logs/log.txt" }));
  });

  // 9 * 1024 * 1024 is 9,437,184: a file of just that size stays whole. One character more and it
  // is cut to half the limit, 4,718,592.
  test.each([
    { size: 9_437_184, kept: 9_437_184 },
    { size: 9_437_185, kept: 4_718_592 },
  ])("of $size characters the newest $kept stay", async ({ size, kept }) => {
    content = `${"x".repeat(size - 3)}new`;
    fileSystemLogger.log(Failure, "a");
    await settled();
    const line = "2024-01-02T03:04:05.006Z [0] a\n\r";
    // The new line is added after the cut and isn't counted in it, so its length is taken off
    // first.
    expect(content.length - line.length).toBe(kept);
    expect(content.endsWith(`new${line}`)).toBe(true);
  });

  test("a failing file doesn't feed the log, and is tried again for the next line", async () => {
    fails = true;
    fileSystemLogger.log(Failure, "lost");
    await settled();
    // One attempt only: the line logged by the failing file was dropped with "lost" instead of
    // starting another write.
    expect(create).toHaveBeenCalledOnce();
    fails = false;
    fileSystemLogger.log(Failure, "kept");
    await settled();
    // Neither earlier line turns up later, and the failure didn't leave the logger stuck in its
    // writing state.
    expect(content).toBe("2024-01-02T03:04:05.006Z [0] kept\n\r");
  });
});
