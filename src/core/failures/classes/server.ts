/*
 * Defines the failures of server requests in two groups: those under `ServerException`, which
 * carry a response and describe it for the log, and those directly under `Exception`, such as a
 * timeout, which have no response field. Most classes with a text of their own look it up whenever
 * they are shown, while `ServerException` fixes its general text during construction. Some classes
 * have a second published name, and `exceptionConfigs` may list a class under either one.
 */
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { Exception } from "../exception";
import { exceptionClass } from "../exceptionClass";
import { excerpt, json } from "../json";

// Failures of requests to the server.

const responseMembers = [
  "requestUri",
  "requestId",
  "responseText",
  "status",
  "statusCode",
  "statusText",
  "url",
  "body",
];

export const ServerException = exceptionClass(Exception, "Quovane.ServerException", {
  fields: { response: null as unknown },
  info: ({ response }, inherited) => inherited + describeResponse(response),
});
/** A server exception without any text takes the general one at once. */
ServerException.prototype.construct = function (config) {
  // Has to come first: `getMessage` below reads the message option, which the configuration fills
  // here.
  Exception.prototype.construct.call(this, config);
  // Goes through `getMessage` rather than the bare option, so a derived class with its own text
  // finds one and nothing is stored. Only an exception left without any text keeps the general
  // one, in the language of that moment.
  if (!this.getMessage()) this.message = text("Sys.Exception.ServerException.DefaultMessage");
};
export const UnauthorizedServerException = exceptionClass(ServerException, "Quovane.UnauthorizedServerException");
export const PasswordExpiredException = exceptionClass(ServerException, "Quovane.PasswordExpiredException");
export const FileLoadException = exceptionClass(ServerException, "Quovane.FileLoadException");
export const AuthenticationException = exceptionClass(ServerException, "Quovane.AuthenticationException", {
  message: "Sys.Exception.LoginOrPasswordIsWrong.Message",
});
/**
 * The first name is the one that `classNameOf` reports; scripts can create the class by either.
 */
export const CertificateException = exceptionClass(ServerException, "Quovane.core.exception.Certificate", {
  also: "Quovane.CertificateException",
  message: "Sys.Exception.CertificateException",
});
/**
 * Handlers for `UnauthorizedServerException` catch this too, yet its configuration differs: the
 * base is kept out of the log, while this class has only the report button and the synchronization
 * error log switched off.
 */
export const CertificateAuthenticationException = exceptionClass(
  UnauthorizedServerException,
  "Quovane.core.exception.CertificateAuthentication",
  {
    also: "Quovane.CertificateAuthenticationException",
    message: "Sys.Exception.CertificateAuthenticationException",
  },
);
export const ServiceUnavailableException = exceptionClass(
  ServerException,
  "Quovane.core.exception.ServiceUnavailable",
  {
    also: "Quovane.ServiceUnavailableException",
    // The address is put in each time the text is shown, so it follows
    // `currentUserInfo.serverUrl`. A message given to the exception wins.
    message: (_, own) => own ?? text("Sys.Exception.ServiceUnavailableException", currentUserInfo.serverUrl),
  },
);
export const DataServiceSecurityException = exceptionClass(
  ServerException,
  "Quovane.core.exception.DataServiceSecurityException",
  { also: "Quovane.DataServiceSecurityException" },
);
export const DataServiceDeleteConstraintException = exceptionClass(
  ServerException,
  "Quovane.core.exception.DataServiceDeleteConstraintException",
  {
    also: "Quovane.DataServiceDeleteConstraintException",
    message: "Sys.Exception.DeleteConstraintException.Message",
  },
);
/**
 * Not a `ServerException`, so a handler that tests for that class doesn't catch it. The same holds
 * for the classes below.
 */
export const NoInternetConnectionException = exceptionClass(Exception, "Quovane.core.NoInternetConnectionException", {
  also: "Quovane.NoInternetConnectionException",
  message: "Sys.Exception.NoInternetConnection.Message",
});
export const TimeoutException = exceptionClass(Exception, "Quovane.core.TimeoutException", {
  also: "Quovane.TimeoutException",
  message: "Sys.Exception.Timeout.Message",
});
export const ServerNotReachableException = exceptionClass(Exception, "Quovane.core.ServerNotReachableException", {
  also: "Quovane.ServerNotReachableException",
  message: "Sys.ServerIsNotReachable.Text",
});
export const ConnectException = exceptionClass(Exception, "Quovane.ConnectException", {
  message: "Sys.ConnectionLost",
});
export const AbortRequestException = exceptionClass(Exception, "Quovane.AbortRequestException");

function describeResponse(response: unknown): string {
  if (typeof response !== "object" || response === null) return "";
  // Picks members by name instead of listing the object's own keys, which also reaches getters on
  // a prototype, as a browser's `XMLHttpRequest` has for `status`.
  const members = responseMembers.map((name) => [name, (response as Record<string, unknown>)[name]]);
  // Empty values drop out, including a status of 0: `{ status: 503, responseText: "", url: "/a",
  // x: 1 }` leaves `status` and `url`, as `x` isn't in the list.
  return excerpt(json(Object.fromEntries(members.filter(([, value]) => value)), "\t"));
}
