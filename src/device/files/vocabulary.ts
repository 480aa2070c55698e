/*
 * Names the two kinds of file system and the numeric codes of file errors, so that other code can
 * compare against a name instead of a bare string or number.
 */
import { enumeration, type OneOf } from "#core/vocabulary/enumeration";

export const FileSystemTypes = enumeration(["Quovane.FileSystemTypes"], {
  Temporary: "temporary",
  Persistent: "persistent",
});
export type FileSystemType = OneOf<typeof FileSystemTypes>;

/** The errors of a file system by name, with their codes. */
export const FileErrorCode = enumeration(["Quovane.FileErrorCode"], {
  NotFoundError: 1,
  SecurityError: 2,
  AbortError: 3,
  NotReadableError: 4,
  EncodingError: 5,
  NoModificationAllowedError: 6,
  InvalidStateError: 7,
  SyntaxError: 8,
  InvalidModificationError: 9,
  QuotaExceededError: 10,
  TypeMismatchError: 11,
  PathExistsError: 12,
});
