import { platform } from "#core/platform/platform";
import type { Exception } from "./exception";

/** What the phone's engine says: it has one code for all failures. */
const damages = /disk image is malformed|malformed database schema|is not a database/;

/**
 * Whether a failure says that the file of the local database is damaged, as a full or a locked one isn't. The database of a
 * browser is no file.
 */
export function isDatabaseDamaged(error: unknown): boolean {
  if (platform.isWebKit) return false;
  for (let cause = error as Partial<Exception> | null | undefined; cause; cause = cause.innerException) {
    if (damages.test(String(cause.message))) return true;
  }
  return false;
}
