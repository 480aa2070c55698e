import { createExceptionByError, Exception, SqlProxyException } from "#core/failures/exceptions";
import { text } from "#core/texts/texts";
import { isMissingRecord } from "./changeLog";

export function toException(error: unknown): Exception {
  return error instanceof Exception ? error : createExceptionByError(error as Error);
}

/** What the caller of the proxy gets; a refusal of the proxy itself tells its own reason. */
export function toProxyException(exception: Exception): Exception {
  if (exception instanceof SqlProxyException) return exception;
  const message = isMissingRecord(exception)
    ? text("Sys.Exception.RecordNotFoundException")
    : text("Sys.Exception.SqlProxyException.GeneralMessage");
  return SqlProxyException.create({ message, innerException: exception });
}
