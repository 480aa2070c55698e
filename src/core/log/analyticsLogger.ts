import { Exception } from "#core/failures/exception";
import { exceptionFormatter } from "#core/failures/formatter";
import { json } from "#core/failures/json";
import { AnalyticsManagerEventNames, type LogSeverityLevel, SpecialSymbolTypes } from "#core/vocabulary/enums";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { classNameOf } from "#toolkit/classes/registry";
import { service } from "#toolkit/classes/service";
import { isPlainObject } from "#toolkit/objects";

const analytics = service<{ trackEvent(event: { eventName: string; properties: object }): void }>(
  "Quovane.AnalyticsManager",
  { trackEvent: () => {} },
);

const logger = service<{ warn(message: string): void }>("Quovane.Logger", { warn: () => {} });

/** Sends errors to the usage analytics. */
class AnalyticsLogger extends Base {
  log(severityLevel: LogSeverityLevel, properties: unknown): void {
    analytics().trackEvent({
      eventName: AnalyticsManagerEventNames.Error,
      properties: { severityLevel, ...(isPlainObject(properties) ? properties : { message: properties }) },
    });
  }

  logException(severityLevel: LogSeverityLevel, exception: unknown): void {
    if (!(exception instanceof Exception)) {
      logger().warn("Parameter must be an instance of Quovane.Exception");
      return;
    }
    const { innerException, data } = exception;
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
