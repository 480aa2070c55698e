import { expect, test } from "vitest";
import * as exceptions from "#core/failures/exceptions";
import { ServiceResponseParser } from "./serviceResponseParser";

test("the first thing that a failed answer shows decides what it means", () => {
  const expired = "Quovane.Common.PasswordExpiredException";
  const responses: [response: object | null, meaning: unknown][] = [
    [null, exceptions.ServerException],
    [{ timedout: true, status: 401 }, exceptions.TimeoutException],
    [{ statusCode: 408, status: 401 }, exceptions.TimeoutException],
    [{ status: 401, responseText: `{"Exception":"at ${expired}: …"}` }, exceptions.PasswordExpiredException],
    [{ status: 500, body: `{"Exception":{"Type":"${expired}"}}` }, exceptions.PasswordExpiredException],
    [{ statusCode: 401, status: 0 }, exceptions.NoInternetConnectionException],
    [{ status: -1, aborted: true }, exceptions.AbortRequestException],
    [{ status: 503 }, exceptions.ServiceUnavailableException],
    [{ status: 401, responseText: "null" }, exceptions.UnauthorizedServerException],
    [{ status: 404, responseText: "<html>" }, exceptions.ServerException],
  ];
  for (const [response, meaning] of responses) {
    const exception = ServiceResponseParser.create(response as object).getServiceFailureException();
    expect(exception.constructor, JSON.stringify(response)).toBe(meaning);
  }
});
