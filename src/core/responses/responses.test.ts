/*
 * Checks what the two response helpers make of failures and raw answers. They share most of their
 * status logic, so the first test runs the same failures through both and then shows the one kind
 * on which they differ.
 */
import { expect, test } from "vitest";
import * as exceptions from "#core/failures/exceptions";
import { dataServiceUtils } from "./dataServiceUtils";
import { serviceUtils } from "./serviceUtils";

test("each failure tells its status, and denials of the data service none", () => {
  const { ServerException, DataServiceSecurityException } = exceptions;
  // Zero and null differ: 0 stands for a connection that failed, null for a failure that tells no
  // status, such as a timeout or a server exception without a response.
  const failures: [failure: unknown, status: number | null][] = [
    [exceptions.CertificateAuthenticationException.create(), 401],
    [ServerException.create({ response: { statusCode: "503", status: 503 } }), 503],
    [ServerException.create(), null],
    [exceptions.NoInternetConnectionException.create(), 0],
    [exceptions.ConnectException.create(), 0],
    [exceptions.TimeoutException.create(), null],
    [undefined, null],
  ];
  for (const [failure, status] of failures) {
    expect(serviceUtils.getStatusCodeFromException(failure)).toBe(status);
    expect(dataServiceUtils.getStatusCodeFromException(failure)).toBe(status);
  }
  // The response does carry 403, and the general helper reports it; the data service's helper
  // withholds it because of the exception's class.
  const denial = DataServiceSecurityException.create({ response: { statusCode: 403 } });
  expect(serviceUtils.getStatusCodeFromException(denial)).toBe(403);
  expect(dataServiceUtils.getStatusCodeFromException(denial)).toBeNull();
});

test("a refusal is a server exception with the answer, also while nobody tells the kinds apart", () => {
  const response = { status: 404, responseText: "There is nothing" };
  const exception = serviceUtils.getExceptionFromResponse(response);
  expect(exception).toBeInstanceOf(exceptions.ServerException);
  expect(exception).toMatchObject({ response, message: "Server request returned error" });
});

test("answers of the data service", () => {
  const denied = { responseText: '{"ResponseStatus":{"ErrorCode":"SecurityException"}}' };
  expect(dataServiceUtils.isSecurityException(denied)).toBe(true);
  // ORA-02292 is Oracle's error for deleting a row that child rows still refer to.
  expect(dataServiceUtils.isDeleteConstraintException({ responseText: "ORA-02292: child record found" })).toBe(true);
  // No answer, an empty one, a body that isn't JSON, and JSON that decodes to null: none may
  // throw.
  for (const answer of [undefined, {}, { body: "<html>" }, { responseText: "null" }]) {
    expect(dataServiceUtils.getResponseStatus(answer)).toBeUndefined();
    expect(dataServiceUtils.isDeleteConstraintException(answer)).toBe(false);
  }
  // Zero counts under either field name, while a missing status isn't taken for zero. The function
  // is handed to `map` on its own, so it has to work without its object as `this`.
  expect([{ status: 0 }, { statusCode: 0 }, {}, undefined].map(serviceUtils.isNoInternetConnectionResponse)).toEqual([
    true,
    true,
    false,
    false,
  ]);
});
