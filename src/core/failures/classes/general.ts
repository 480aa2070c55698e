/*
 * Declares the exceptions that the program raises for failed synchronization, plugins, location,
 * scripts and wrong calls. Most are made by exceptionClass from a description: fields with their
 * defaults, a message given as a text key or a function, and an info function that adds to the
 * inherited details. DataExportException is a class of its own, as it puts its message together
 * from a record.
 */
import { text } from "#core/texts/texts";
import { enumeration, type OneOf } from "#core/vocabulary/enumeration";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { formatText } from "#toolkit/text/format";
import { Exception } from "../exception";
import { exceptionClass } from "../exceptionClass";

// Failures of synchronization, of the device and of the program itself.

export const SyncExceptionTypes = enumeration(["Quovane.SyncExceptionTypes"], { Running: 0, ExportConflict: 1 });
export type SyncExceptionType = OneOf<typeof SyncExceptionTypes>;

/**
 * The type stays null unless given; only Running puts a text of its own before the inherited info.
 */
export const SyncException = exceptionClass(Exception, "Quovane.SyncException", {
  fields: { type: null as SyncExceptionType | null },
  message: "Sys.Exception.SyncException",
  info: ({ type }, inherited) =>
    (type === SyncExceptionTypes.Running ? text("Sys.Exception.SyncException.Running") : "") + inherited,
});

/**
 * What a record must offer to be named in a failed export.
 */
interface ExportedRecord {
  readonly self: { readonly modelName?: string };
  getPrimaryColumnValue(): unknown;
  getPrimaryDisplayColumnValue(): unknown;
}

/** A local change that the server didn't take; without a record, an export that ended with such changes. */
@published("Quovane.DataExportException")
export class DataExportException extends options(Exception, { record: null as ExportedRecord | null }) {
  /**
   * Joins what is known of the record with the exception's own message, leaving out whichever is
   * empty. With neither, the general synchronization text is the answer.
   */
  override getMessage(): string | null {
    const own = super.getMessage() || null;
    // A restored exception gives its own message as it stands, without the record in front.
    if (own && this.isRestored) return own;
    return [this.getRecordInfo(), own].filter(Boolean).join(" ") || text("Sys.Exception.SyncException");
  }

  /**
   * Gives an empty text without a record, which getMessage then drops.
   */
  getRecordInfo(): string {
    const { record } = this;
    if (!record) return "";
    return formatText(
      "ModelName: {0}; Record name: {1}; Record id: {2};",
      record.self.modelName,
      record.getPrimaryDisplayColumnValue(),
      record.getPrimaryColumnValue(),
    );
  }
}

export const PluginException = exceptionClass(Exception, "Quovane.core.PluginException", {
  also: "Quovane.PluginException",
  fields: { className: null as string | null, method: null as string | null },
  // The method fills the first place of the text and the class the second. An own message follows
  // after a colon; an empty one adds nothing.
  message: ({ className, method }, own) =>
    text("Sys.PluginException.Execution", method, className) + (own ? `: ${own}` : ""),
});
export const GlobalizationException = exceptionClass(Exception, "Quovane.GlobalizationException", {
  fields: { code: null as unknown, internalMessage: null as string | null },
  // Fields that were never set show up as "null" in this text.
  info: ({ code, internalMessage }, inherited) => `${inherited}Code: ${code}; Internal message: ${internalMessage}`,
});
export const LocationCouldNotBeDeterminedException = exceptionClass(
  Exception,
  "Quovane.Geolocation.LocationCouldNotBeDeterminedException",
  { also: "Quovane.LocationCouldNotBeDeterminedException" },
);
export const LocationPermissionDeniedException = exceptionClass(
  Exception,
  "Quovane.Geolocation.LocationPermissionDeniedException",
  { also: "Quovane.LocationPermissionDeniedException", message: "Sys.Exception.Geolocation.PermissionDenied" },
);

/** An uncaught error of a script. */
export const SourceCodeException = exceptionClass(Exception, "Quovane.SourceCodeException", {
  fields: { uri: null as string | null, line: null as number | null },
  // The break between the two parts is percent-encoded, and nothing here decodes it.
  info: ({ uri, line }, inherited) => `${inherited}Script: ${uri}%0D%0A%09Line: ${line}`,
});
export const NotImplementedException = exceptionClass(Exception, "Quovane.core.exception.NotImplemented", {
  also: "Quovane.NotImplementedException",
  fields: { className: null as string | null, methodName: null as string | null },
  // Only a missing message gives way to the default; an empty one is kept, unlike in
  // PluginException.
  message: ({ className, methodName }, own) =>
    own ?? `${className}.${methodName}: ${text("Sys.Exception.NotImplementedException.DefaultMessage")}`,
  info: ({ methodName }, inherited) => `${inherited}${methodName}`,
});
export const InvalidParameterException = exceptionClass(Exception, "Quovane.core.exception.InvalidParameter", {
  also: "Quovane.InvalidParameterException",
  fields: { parameter: null as string | null },
  // Names the parameter in the standard text unless the exception was given a message.
  message: ({ parameter }, own) => own ?? text("Sys.Exception.InvalidParameterException", parameter),
});
/**
 * Adds no fields or texts to Exception: its class alone tells a cancelled operation from a failed
 * one.
 */
export const OperationCanceledException = exceptionClass(Exception, "Quovane.OperationCanceledException");
/** A failure to be shown without a button that reports it. */
export const UnreportableException = exceptionClass(Exception, "Quovane.core.UnreportableException", {
  also: "Quovane.UnreportableException",
});
