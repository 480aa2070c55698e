import { alternateNamesOf, classNameOf, enter } from "#toolkit/classes/registry";
import { replaceable } from "#toolkit/classes/replaceable";
import type { Exception } from "./exception";

export interface ExceptionConfig {
  /** The error box offers to send a report. */
  showReportButton: boolean;
  /** The log takes it. */
  shouldLog: boolean;
  /** The synchronization error log takes a record that failed this way. */
  addToSyncErrorLog: boolean;
}

const off = (...flags: (keyof ExceptionConfig)[]): Partial<ExceptionConfig> =>
  Object.fromEntries(flags.map((flag) => [flag, false]));
const quiet = () => off("showReportButton", "shouldLog", "addToSyncErrorLog");
const expected = () => off("showReportButton", "shouldLog");
const unreported = () => off("showReportButton");
const unreportedInSync = () => off("showReportButton", "addToSyncErrorLog");

/**
 * What is switched off for exceptions of exactly these classes, by one of the class's names or by the type that the native
 * synchronization reports.
 */
export const exceptionConfigs: Readonly<Record<string, Partial<ExceptionConfig>>> = {
  "Quovane.UnauthorizedServerException": quiet(),
  "Quovane.AuthenticationException": unreportedInSync(),
  "Quovane.core.NoInternetConnectionException": quiet(),
  "Quovane.core.TimeoutException": unreported(),
  "Quovane.Geolocation.LocationCouldNotBeDeterminedException": unreported(),
  "Quovane.Geolocation.LocationPermissionDeniedException": unreported(),
  "Quovane.PasswordExpiredException": unreportedInSync(),
  "Quovane.ODataDeleteConstraintException": unreported(),
  "Quovane.ODataItemNotFoundException": unreported(),
  "Quovane.ODataSecurityException": expected(),
  "Quovane.core.exception.DataServiceSecurityException": expected(),
  "com.lumera.core.service.ServiceSecurityException": expected(),
  "Quovane.ODataRequiredColumnsEmptyValuesException": unreported(),
  "Quovane.ItemNotFoundException": unreported(),
  "Quovane.core.ServerNotReachableException": quiet(),
  "Quovane.AbortRequestException": quiet(),
  "Quovane.core.exception.CertificateAuthentication": unreportedInSync(),
  "Quovane.core.exception.Certificate": unreportedInSync(),
  "Quovane.core.UnreportableException": unreported(),
  "Quovane.ServiceUnavailableException": unreportedInSync(),
  "Quovane.DataServiceDeleteConstraintException": unreported(),
  "Quovane.ConnectException": quiet(),
};
enter(exceptionConfigs, ["Quovane.ExceptionConfigs", "Quovane.core.enums.ExceptionConfig"]);

export const { checkExceptionConfigProperty } = replaceable("Quovane.util", {
  /** Whether the configuration of an exception, of a class or of a name holds this very value. */
  checkExceptionConfigProperty(
    exception: Exception | (abstract new (...args: never[]) => unknown) | string,
    name: keyof ExceptionConfig,
    value: boolean,
  ): boolean {
    const key = keysOf(exception).find((key) => Object.hasOwn(exceptionConfigs, key));
    return key !== undefined && exceptionConfigs[key]?.[name] === value;
  },
});

function keysOf(exception: object | string): readonly string[] {
  if (typeof exception === "string") return [exception];
  const name = classNameOf(exception);
  return typeof exception === "function" ? [name] : [name, ...alternateNamesOf(exception)];
}
