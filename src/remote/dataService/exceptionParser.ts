/*
 * Maps whatever a native service fails with to one of the application's exceptions. The server's
 * own answer is examined first, since a refusal by the data service says more than the native
 * error type; without such a refusal the type decides. Both ways end in an exception that is
 * returned, not thrown, so the caller chooses what to do with it.
 */
import {
  AbortRequestException,
  AuthenticationException,
  ConnectException,
  DataServiceDeleteConstraintException,
  DataServiceSecurityException,
  Exception,
  FileLoadException,
  NoInternetConnectionException,
  ServerNotReachableException,
  TimeoutException,
  UnauthorizedServerException,
} from "#core/failures/exceptions";
import { dataServiceUtils } from "#core/responses/dataServiceUtils";
import { type ServiceResponse, serviceUtils } from "#core/responses/serviceUtils";
import { ResponseStatusCodes } from "#core/vocabulary/enums";
import { Connection } from "#device/facades/connection";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";

/** What a native service fails with; some give a text alone, or nothing. */
interface NativeError {
  /**
   * Compared with the static numbers of the parser; one that has no case there, or none at all,
   * gives a plain Exception.
   */
  errorType?: number;
  message?: string;
  stackTrace?: string;
  /** The server's answer, where it gave one. */
  data?: ServiceResponse | null;
}

/**
 * Only answers with these statuses are searched for the data service's reasons. A 401 passes by
 * and is judged by the error type.
 */
const refusals: readonly unknown[] = [ResponseStatusCodes.Forbidden, ResponseStatusCodes.InternalServerError];

/** Finds out what the failure of a native service means. */
@published("Quovane.nativeApi.ExceptionParser", { also: ["Quovane.NativeExceptionParser"] })
export class NativeExceptionParser extends Base {
  static UnknownError = 0;
  static ServerRequestFailedError = 2;
  static TimeoutError = 3;
  static AbortRequestError = 4;
  static ConnectError = 5;
  static UnauthorizedError = 6;
  static AuthenticationError = 7;
  static FileLoadError = 9;

  static getException(error: unknown): Exception {
    if (typeof error === "object" && error !== null) {
      // Null from refusalOf means no known refusal, not success, and hands the error on to its
      // type.
      return refusalOf((error as NativeError).data) ?? this.getExceptionByType(error as NativeError);
    }
    // A text such as "broken" becomes the message as it is, while undefined and other falsy values
    // give "Unknown error".
    return Exception.create({ message: error ? String(error) : "Unknown error" });
  }

  static getExceptionByType(error: NativeError): Exception {
    const { errorType, message = null, stackTrace, data } = error;
    switch (errorType) {
      case this.ServerRequestFailedError:
        // No failure of the server's, and no answer: somebody else has spoken in its place.
        if ((data?.statusCode ?? data?.status) === ResponseStatusCodes.OK) return ServerNotReachableException.create();
        // Without an answer an empty response is passed, so the function has an object to read
        // from.
        return serviceUtils.getExceptionFromResponse(data ?? {});
      case this.TimeoutError:
        return TimeoutException.create({ data: error });
      case this.AbortRequestError:
        return AbortRequestException.create();
      case this.ConnectError:
        // The connection is asked when the failure is parsed, not when the request was made, so
        // the result depends on the state at that moment.
        return Connection.isOnline() ? ConnectException.create({ message }) : NoInternetConnectionException.create();
      case this.UnauthorizedError:
        return UnauthorizedServerException.create();
      case this.AuthenticationError:
        return AuthenticationException.create();
      case this.FileLoadError:
        return FileLoadException.create({ message });
      default:
        // The stack trace arrives as one text and is passed as a list of one; without it the
        // property is left out.
        return Exception.create({ message, ...(stackTrace && { stackTrace: [stackTrace] }) });
    }
  }
}

/** What the data service itself refuses, with its reasons: whoever asked is signed in all the same. */
function refusalOf(response: NativeError["data"]): Exception | null {
  if (typeof response !== "object" || !response) return null;
  // Native answers name the status in either of two fields, and statusCode goes first.
  if (!refusals.includes(response.statusCode ?? response.status)) return null;
  if (dataServiceUtils.isSecurityException(response)) {
    const message = dataServiceUtils.getResponseStatus(response)?.Message ?? null;
    return DataServiceSecurityException.create({ message, response });
  }
  // The text may likewise be in body or responseText, and an empty body gives way to the other.
  // The check for a delete constraint gets just this text.
  const responseText = response.body || response.responseText;
  return dataServiceUtils.isDeleteConstraintException({ responseText })
    ? DataServiceDeleteConstraintException.create({ response })
    : null;
}
