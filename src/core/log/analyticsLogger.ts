/*
 * Sends log entries to analytics as error events. Exceptions are first flattened into plain
 * properties, which then take the same path as simple texts.
 */
import { Exception } from "#core/failures/exception";
import { exceptionFormatter } from "#core/failures/formatter";
import { json } from "#core/failures/json";
import { analyticsService } from "#core/services/analytics";
import { AnalyticsManagerEventNames, type LogSeverityLevel, SpecialSymbolTypes } from "#core/vocabulary/enums";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { classNameOf, find } from "#toolkit/classes/registry";
import { isPlainObject } from "#toolkit/objects";
import type { Logger } from "./logger";

/** Sends errors to the usage analytics. */
class AnalyticsLogger extends Base {
  log(severityLevel: LogSeverityLevel, properties: unknown): void {
    // A plain object is spread into the event, and its own `severityLevel` would win over the
    // argument; anything else becomes `message`.
    analyticsService().trackEvent({
      eventName: AnalyticsManagerEventNames.Error,
      properties: { severityLevel, ...(isPlainObject(properties) ? properties : { message: properties }) },
    });
  }

  logException(severityLevel: LogSeverityLevel, exception: unknown): void {
    if (!(exception instanceof Exception)) {
      // Looked up by name when needed, because the logger's module imports this one and a value
      // import would close a circle.
      find<Logger>("Quovane.logging.Logger")?.warn("Parameter must be an instance of Quovane.Exception");
      return;
    }
    const { innerException, data } = exception;
    // Data is written out only when there is no additional info. The text covers the whole inner
    // chain, but `innerStackTrace` only its first exception.
    this.log(severityLevel, {
      type: classNameOf(exception),
      message: exception.getMessage(),
      additionalInfo: exception.getAdditionalInfo() || (data ? json(data) : ""),
      stackTrace: exception.stackTrace?.join("") ?? false,
      innerException: exceptionFormatter.getFormattedException(innerException, SpecialSymbolTypes.Text),
      innerStackTrace: innerException?.stackTrace?.join("") ?? false,
    });
  }
}

export const analyticsLogger = singleton(AnalyticsLogger, "Quovane.logging.AnalyticsLogger", {
  also: ["Quovane.AnalyticsLogger"],
});
