import type { Exception } from "#core/failures/exception";
import {
  AuthenticationException,
  ConnectException,
  FileTransferException,
  NoInternetConnectionException,
  PasswordExpiredException,
  ServerException,
  TimeoutException,
  UnauthorizedServerException,
} from "#core/failures/exceptions";
import { type ServiceResponse, serviceUtils } from "#core/responses/serviceUtils";
import { text } from "#core/texts/texts";
import { enter, namespace } from "#toolkit/classes/registry";
import { replaceable } from "#toolkit/classes/replaceable";

/** These tell the user by themselves what to do. */
const plain = [UnauthorizedServerException, AuthenticationException, PasswordExpiredException, TimeoutException];

export const { getActualException } = replaceable("Quovane.util.Sync", {
  /** What the user is shown of a failed synchronization: its cause, when that is about connection or sign-in. */
  getActualException(exception: Exception): Exception {
    const inner = exception.innerException ?? exception;
    if (inner instanceof NoInternetConnectionException) {
      inner.message = text("Sys.RequestStatusZeroMessage");
      return inner;
    }
    if (inner instanceof ConnectException) {
      inner.message = text("Sys.ConnectionLost");
      return inner;
    }
    if (plain.some((kind) => inner instanceof kind)) return inner;
    if (!(inner instanceof ServerException || inner instanceof FileTransferException)) return exception;
    if (!serviceUtils.isNoInternetConnectionResponse(inner.response as ServiceResponse | null)) return exception;
    return NoInternetConnectionException.create({
      message: text("Sys.RequestStatusZeroMessage"),
      innerException: inner,
    });
  },
});

// Scripts know the table as a class, and by other names, too.
enter(namespace("Quovane.util.Sync"), [
  "Quovane.util.Sync",
  "Quovane.SyncUtils",
  "Quovane.MobileSettingsPageControllerSyncManager",
]);
