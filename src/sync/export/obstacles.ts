import {
  AbortRequestException,
  AuthenticationException,
  ConnectException,
  NoInternetConnectionException,
  PasswordExpiredException,
  ServerNotReachableException,
  TimeoutException,
} from "#core/failures/exceptions";
import { serviceUtils } from "#core/responses/serviceUtils";

const kinds = [
  ...[NoInternetConnectionException, ConnectException, TimeoutException, ServerNotReachableException],
  ...[AbortRequestException, AuthenticationException, PasswordExpiredException],
];
/** Nobody is signed in, or the server can't be asked now. */
const statuses: readonly unknown[] = [0, 401, 502, 503, 504];

/** Whether a failure says nothing of what was sent: everything else would fail like it. */
export function isObstacle(error: unknown): boolean {
  return (
    kinds.some((kind) => error instanceof kind) || statuses.includes(serviceUtils.getStatusCodeFromException(error))
  );
}
