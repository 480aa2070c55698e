/*
 * Turns failed answers into exceptions and reads the HTTP status back out of exceptions. An answer
 * is handed to the response parser, which chooses the exception; a server exception keeps its
 * response, and the status is later read from there. The check for a lost connection and the
 * status of a connection failure rest on the same enum value, so the two agree.
 */
import type { Exception } from "#core/failures/exception";
import {
  ConnectException,
  NoInternetConnectionException,
  ServerException,
  UnauthorizedServerException,
} from "#core/failures/exceptions";
import { parseResponse } from "#core/services/responseParser";
import { ResponseStatusCodes } from "#core/vocabulary/enums";
import { enter } from "#toolkit/classes/registry";

/** A request's answer as far as it tells how the request went. */
export interface ServiceResponse {
  status?: unknown;
  statusCode?: unknown;
  body?: unknown;
  responseText?: unknown;
}

/** What the services' failures say. */
export const serviceUtils = {
  getExceptionFromResponse(response: ServiceResponse): Exception {
    return parseResponse(response).getServiceFailureException();
  },

  isNoInternetConnectionResponse(response?: ServiceResponse | null): boolean {
    const lost = ResponseStatusCodes.ConnectionFailure;
    return response?.status === lost || response?.statusCode === lost;
  },

  /** The HTTP status behind a failure: 0 for a lost connection, null where there is none. */
  getStatusCodeFromException(exception: unknown): number | null {
    // Decided by the class alone: the result is Unauthorized whatever status the response holds.
    if (exception instanceof UnauthorizedServerException) return ResponseStatusCodes.Unauthorized;
    if (exception instanceof ServerException) {
      const response = exception.response as ServiceResponse | null;
      // A numeric statusCode wins over status: { statusCode: 404, status: 500 } gives 404, but {
      // statusCode: "404", status: 500 } gives 500. Without a response, or with neither value, the
      // result is null.
      const status = typeof response?.statusCode === "number" ? response.statusCode : response?.status;
      return (status as number | undefined) ?? null;
    }
    const isLost = exception instanceof NoInternetConnectionException || exception instanceof ConnectException;
    return isLost ? ResponseStatusCodes.ConnectionFailure : null;
  },
};

enter(serviceUtils, ["Quovane.util.Service", "Quovane.ServiceUtils"]);
