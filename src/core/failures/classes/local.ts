/*
 * Builds exception classes by handing `exceptionClass` a base, a published name and rules that run
 * only when an exception is asked for its text. `getMessage` goes through a class's `message`
 * rule. `getAdditionalInfo` first gathers what the base class tells and passes it to the `info`
 * rule as `inherited`, and that rule decides where the inherited text goes, if it appears at all.
 */
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { enumeration, nameOf, type OneOf } from "#core/vocabulary/enumeration";
import { Exception } from "../exception";
import { exceptionClass } from "../exceptionClass";
import { json } from "../json";

// Failures of files, folders and the local database.

export const FileTransferExceptionCodes = enumeration(["Quovane.FileTransferExceptionCodes"], {
  FileNotFound: 1,
  InvalidUrlError: 2,
  ConnectionError: 3,
  AbortError: 4,
});
export type FileTransferExceptionCode = OneOf<typeof FileTransferExceptionCodes>;

export const FileSystemException = exceptionClass(Exception, "Quovane.FileSystemException", {
  fields: { code: null as number | null },
  info: ({ code }, inherited) => inherited + text("Sys.Exception.FileSystem.ExceptionFormat", `${code}`),
});

/**
 * Keyed by the member names of the enumeration, so a code leads to its text in two steps: 2 gives
 * `InvalidUrlError`, which gives `Sys.Exception.FileTransfer.InvalidUrl`. A new code needs an
 * entry here too.
 */
const transferTexts = {
  FileNotFound: "Sys.Exception.FileTransfer.FileNotFound",
  InvalidUrlError: "Sys.Exception.FileTransfer.InvalidUrl",
  ConnectionError: "Sys.Exception.FileTransfer.Connection",
  AbortError: "Sys.Exception.FileTransfer.Abort",
} as const;
export const FileTransferException = exceptionClass(Exception, "Quovane.FileTransferException", {
  fields: { code: null as FileTransferExceptionCode | null, response: null as unknown, rawError: null as unknown },
  message: ({ code }, own) => {
    const name = nameOf(FileTransferExceptionCodes, code);
    // An empty message arrives here as null, so it also gives way to the text for the code. A code
    // outside the enumeration, such as 7, has no name and leaves the message null.
    return own ?? (name ? text(transferTexts[name]) : null);
  },
  info: ({ code, response, rawError }, inherited) =>
    inherited +
    text("Sys.Exception.FileTransfer.ExceptionFormat", `${code}`) +
    (response ? `\n${json(response)}` : "") +
    (rawError ? `\nrawError: ${json(rawError)}` : ""),
});

export const FileIntentException = exceptionClass(Exception, "Quovane.FileIntentException", {
  fields: { errorInfo: null as string | null },
  info: ({ errorInfo }, inherited) => `${inherited}${errorInfo}`,
});
export const FileException = exceptionClass(Exception, "Quovane.FileException", {
  fields: { name: null as string | null },
  info: ({ name }, inherited) => text("Sys.Exception.FileExceptionFormat", `${name}`) + inherited,
});
export const DirectoryException = exceptionClass(Exception, "Quovane.DirectoryException", {
  fields: { name: null as string | null },
  info: ({ name }, inherited) => inherited + text("Sys.Exception.DirectoryExceptionFormat", `${name}`),
});
export const DirectoryNotFoundException = exceptionClass(DirectoryException, "Quovane.DirectoryNotFoundException");
export const UnsupportedFileSourceException = exceptionClass(Exception, "Quovane.UnsupportedFileSourceException", {
  message: "Sys.Exception.FileSystem.UnsupportedFileSource",
});
/**
 * The `message` field gives the inherited option a default, so `getMessage` returns this fixed
 * sentence without looking up a text.
 */
export const RevisionFileException = exceptionClass(Exception, "Quovane.RevisionFileException", {
  fields: { message: "Revision is broken" as string, files: null as readonly string[] | null },
  info: ({ files }, inherited) => {
    // Read when the information is asked for, not when the exception is made, so later changes to
    // the user information show up here.
    const { applicationRevision, newApplicationRevision } = currentUserInfo;
    const revisions = `Current revision: ${applicationRevision}. New revision: ${newApplicationRevision}`;
    return inherited + revisions + (files ? `\nBroken files: ${json(files)}` : "");
  },
});
export const SqlException = exceptionClass(Exception, "Quovane.SqlException", {
  fields: { sqlText: null as string | null },
  // Leaves out `inherited`, which is an empty string as long as the base is `Exception` itself.
  info: ({ sqlText }) => `SQL statement (${sqlText})`,
});
export const SqlProxyException = exceptionClass(Exception, "Quovane.SqlProxyException");
export const SQLiteDBConnectionException = exceptionClass(Exception, "Quovane.SQLiteDBConnectionException");
export const ItemNotFoundException = exceptionClass(Exception, "Quovane.ItemNotFoundException");
