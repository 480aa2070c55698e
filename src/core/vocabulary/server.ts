/*
 * Collects what the client must know to talk to the server and read its replies: status codes,
 * response types, time limits, ways to sign in, a cookie's name and the kinds of database error.
 * The tables stand alone except for the last two, which are joined by their member names.
 */
import { enumeration, named, type OneOf } from "./enumeration";

/** 0 stands for a request that reached no server. */
export const ResponseStatusCodes = enumeration(
  ["Quovane.core.enums.ResponseStatusCode", "Quovane.ResponseStatusCodes"],
  {
    ConnectionFailure: 0,
    NoContent: 204,
    Unauthorized: 401,
    ServiceUnavailable: 503,
    Forbidden: 403,
    OK: 200,
    Timeout: 408,
    InternalServerError: 500,
  },
);

export const AjaxResponseTypes = enumeration(["Quovane.core.enums.AjaxResponseType", "Quovane.AjaxResponseTypes"], {
  String: "text",
  ArrayBuffer: "arraybuffer",
  Json: "json",
});
export type AjaxResponseType = OneOf<typeof AjaxResponseTypes>;

/** Milliseconds. */
export const WebRequestTimeouts = enumeration(["Quovane.core.enums.WebRequestTimeout", "Quovane.WebRequestTimeouts"], {
  OData: 120_000,
  Ajax: 120_000,
  File: 300_000,
});

export const AuthenticationType = enumeration(
  ["Quovane.core.enums.AuthenticationType", "Quovane.AuthenticationType"],
  named("Internal", "WebKitAutomated", "Federated", "Certificate", "Extended"),
);
export type AuthenticationType = OneOf<typeof AuthenticationType>;

export const CookieName = enumeration(["Quovane.core.enums.CookieName", "Quovane.CookieName"], { CSRF: "ORVCSRF" });

/**
 * The four names are also the keys of DBSystemErrorMessageRegExpRule, so a kind added here needs
 * an expression there. ForeignKey and ChildForeignKey share the code 23503 and are told apart by
 * the words after it: "insert or update" against "update or delete".
 */
export const DBSystemError = enumeration(
  ["Quovane.core.enums.DBSystemError", "Quovane.DBSystemError"],
  named("PrimaryKey", "ForeignKey", "ChildForeignKey", "UniqueIndex"),
);
export type DBSystemError = OneOf<typeof DBSystemError>;

/** Expressions that recognise each kind of error in the messages of the server's database engines. */
export const DBSystemErrorMessageRegExpRule = enumeration(
  ["Quovane.core.enums.DBSystemErrorMessageRegExpRule", "Quovane.DBSystemErrorMessageRegExpRule"],
  {
    PrimaryKey: "PRIMARY KEY|ClusteredPrimaryKeyIndex|ORA-00001|23505",
    ForeignKey: "FOREIGN KEY|ORA-02291|23503: insert or update",
    ChildForeignKey: "The DELETE statement conflicted with the REFERENCE constraint|ORA-02292|23503: update or delete",
    UniqueIndex: "with unique index",
  },
);
