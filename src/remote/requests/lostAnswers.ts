import { ResponseStatusCodes } from "#core/vocabulary/enums";

const { ConnectionFailure, Timeout } = ResponseStatusCodes;
const lost: readonly unknown[] = [ConnectionFailure, -1, Timeout, 502, 504];

/** After such a status the server may have done what it was asked, though it didn't say so. */
export const isAnswerLost = (status: unknown): boolean => lost.includes(status);
