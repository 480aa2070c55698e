import { ServerNotReachableException, TimeoutException } from "#core/failures/exceptions";
import { serviceUtils } from "#core/responses/serviceUtils";
import { ResponseStatusCodes } from "#core/vocabulary/enums";
import { environment } from "#toolkit/environment";

const { ConnectionFailure, ServiceUnavailable } = ResponseStatusCodes;
/** What stands before the server answers so in its place, as does a server that has too much to do. */
const unreached: readonly unknown[] = [ConnectionFailure, 429, 502, ServiceUnavailable, 504, 511];

/** For so many milliseconds a server that couldn't be reached is taken to be out of reach still. */
const pause = 60_000;

let failedAt = Number.NEGATIVE_INFINITY;

/** A device may be connected, and the server out of reach all the same. Only requests show that. */
export const serverReach = {
  /** A request has failed with this status or exception; with neither, it was successful. */
  note(status?: unknown, exception?: unknown): void {
    const isMissed = unreached.includes(status) || serverReach.isMissedBy(exception);
    failedAt = isMissed ? environment.now() : Number.NEGATIVE_INFINITY;
  },
  /** Whether a request has failed since the server couldn't be asked, and not by its refusal. */
  isMissedBy: (exception: unknown): boolean =>
    exception instanceof TimeoutException ||
    exception instanceof ServerNotReachableException ||
    unreached.includes(serviceUtils.getStatusCodeFromException(exception)),
  isLost: (): boolean => Math.abs(environment.now() - failedAt) < pause,
};
