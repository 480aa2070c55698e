import { AbortRequestException, AuthenticationException, PasswordExpiredException } from "#core/failures/exceptions";
import { serviceUtils } from "#core/responses/serviceUtils";
import { ResponseStatusCodes } from "#core/vocabulary/enums";
import { serverReach } from "#data/application/serverReach";

const kinds = [AbortRequestException, AuthenticationException, PasswordExpiredException];

/** Whether a failure says nothing of what was sent: the server can't be asked, or nobody is signed in. */
export function isObstacle(error: unknown): boolean {
  return (
    serverReach.isMissedBy(error) ||
    serviceUtils.getStatusCodeFromException(error) === ResponseStatusCodes.Unauthorized ||
    kinds.some((kind) => error instanceof kind)
  );
}
