/*
 * Reads failures of the data service from a raw response or from an exception. The response checks
 * look either at the decoded status in the body or at the plain text; the exception helpers pass
 * on to the parser service and to `serviceUtils`.
 */
import { checkDbSystemError } from "#core/failures/create";
import type { Exception } from "#core/failures/exception";
import { DataServiceSecurityException } from "#core/failures/exceptions";
import { exceptionParserService } from "#core/services/exceptionParser";
import { decode } from "#core/texts/json";
import { enter } from "#toolkit/classes/registry";
import { type ServiceResponse, serviceUtils } from "./serviceUtils";

interface ResponseStatus {
  ErrorCode?: string;
  Message?: string;
}

/** What the data service's failures say. */
export const dataServiceUtils = {
  getResponseStatus(response?: ServiceResponse | null): ResponseStatus | undefined {
    // The body wins over the text. With neither, the string "undefined" is decoded, which has to
    // end in no status rather than an error.
    const body = decode(String(response?.body || response?.responseText), true) as Record<
      string,
      ResponseStatus
    > | null;
    // The status is accepted under either spelling of its key.
    return body?.responseStatus || body?.ResponseStatus;
  },

  isSecurityException(response?: ServiceResponse | null): boolean {
    return dataServiceUtils.getResponseStatus(response)?.ErrorCode === "SecurityException";
  },

  isDeleteConstraintException(response?: ServiceResponse | null): boolean {
    // Without the first check a missing text would be searched as the string "undefined".
    return Boolean(response?.responseText) && checkDbSystemError("ChildForeignKey", String(response?.responseText));
  },

  getExceptionFromError: (error: unknown): Exception | undefined => exceptionParserService().getException(error),

  /** A denial of the data service has no status: it is no expired sign-in, and the caller gets it as it is. */
  getStatusCodeFromException(exception: unknown): number | null {
    return exception instanceof DataServiceSecurityException
      ? null
      : serviceUtils.getStatusCodeFromException(exception);
  },
};

enter(dataServiceUtils, ["Quovane.util.DataServiceUtils", "Quovane.DataServiceUtils"]);
