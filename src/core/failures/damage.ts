import { platform } from "#core/platform/platform";
import type { Exception } from "./exception";

// What the phone's engine says: it has one code for all failures.
const damages = /disk image is malformed|malformed database schema|is not a database/;
const full = /database or disk is full/;

function says(error: unknown, words: RegExp): boolean {
  for (let cause = error as Partial<Exception> | null | undefined; cause; cause = cause.innerException) {
    if (words.test(String(cause.message))) return true;
  }
  return false;
}

/**
 * Whether a failure says that the file of the local database is damaged, as a full or a locked one isn't. The database of a
 * browser is no file.
 */
export const isDatabaseDamaged = (error: unknown) => !platform.isWebKit && says(error, damages);

/** Whether the device has no room left for the local database. */
export const isDeviceFull = (error: unknown) => says(error, full);
