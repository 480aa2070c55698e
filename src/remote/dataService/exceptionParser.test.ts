/*
 * Checks which exception, and in chosen cases which message, the parser makes of a native failure.
 * A table of errors runs through one loop with the connection reported as online, and a last check
 * repeats the connection failure offline.
 */
import { expect, test, vi } from "vitest";
import * as exceptions from "#core/failures/exceptions";
import "#remote/requests/serviceResponseParser";
import { Connection } from "#device/facades/connection";
import { useTexts } from "../../../tests/texts";
import { NativeExceptionParser } from "./exceptionParser";

test("a native failure becomes the exception that says what happened", () => {
  useTexts();
  // Fixed to online so that type 5 gives a ConnectException whatever the state of the machine; the
  // end of the test switches it over.
  const online = vi.spyOn(Connection, "isOnline").mockReturnValue(true);
  // Wraps an answer of the server as a native error of type 2, with the body as JSON text.
  const refused = (status: number, body: object) => ({
    errorType: 2,
    data: { statusCode: status, responseText: JSON.stringify(body) },
  });
  const denied = { ResponseStatus: { ErrorCode: "SecurityException", Message: "No rights" } };
  const referred = { ResponseStatus: { Message: "The DELETE statement conflicted with the REFERENCE constraint" } };
  const missing = { ResponseStatus: { ErrorCode: "RequiredColumnException", Message: "Name is required" } };
  // The same denial gives a security exception with 403 but an unauthorized one with 401, since
  // the data service's reasons are looked at for 403 and 500 only. A message is left out where
  // just the kind matters.
  const cases: [error: unknown, kind: unknown, message?: string][] = [
    [refused(403, denied), exceptions.DataServiceSecurityException, "No rights"],
    [{ errorType: 2, data: { status: 500, body: JSON.stringify(denied) } }, exceptions.DataServiceSecurityException],
    [refused(500, referred), exceptions.DataServiceDeleteConstraintException],
    [refused(500, missing), exceptions.ServerException, "Server request returned error\nName is required"],
    [refused(401, denied), exceptions.UnauthorizedServerException],
    [refused(500, {}), exceptions.ServerException],
    [{ errorType: 2, data: { statusCode: 200, responseText: "<html>" } }, exceptions.ServerNotReachableException],
    [{ errorType: 3 }, exceptions.TimeoutException],
    [{ errorType: 4 }, exceptions.AbortRequestException],
    [{ errorType: 5, message: "no route" }, exceptions.ConnectException, "no route"],
    [{ errorType: 5 }, exceptions.ConnectException, "Connection lost. Please try again later"],
    [{ errorType: 6 }, exceptions.UnauthorizedServerException],
    [{ errorType: 7 }, exceptions.AuthenticationException],
    [{ errorType: 9, message: "no file" }, exceptions.FileLoadException, "no file"],
    [{ errorType: 99, message: "strange", stackTrace: "at line 1" }, exceptions.Exception, "strange"],
    ["broken", exceptions.Exception, "broken"],
    [undefined, exceptions.Exception, "Unknown error"],
  ];
  for (const [error, kind, message] of cases) {
    const exception = NativeExceptionParser.getException(error);
    // Comparing constructors demands the exact class; toBeInstanceOf would let a subclass pass for
    // its parent. The error is given as the label, to tell which row failed.
    expect(exception.constructor, JSON.stringify(error)).toBe(kind);
    if (message) expect(exception.getMessage()).toBe(message);
  }
  online.mockReturnValue(false);
  expect(NativeExceptionParser.getException({ errorType: 5 })).toBeInstanceOf(exceptions.NoInternetConnectionException);
});
