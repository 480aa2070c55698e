import { checkExceptionConfigProperty } from "#core/failures/configs";
import { Exception } from "#core/failures/exception";
import { exceptionFormatter } from "#core/failures/formatter";
import { stackTrace } from "#core/failures/stackTrace";
import { fileLoggerService } from "#core/services/fileLogger";
import type { startup } from "#core/startup/startup";
import { LogDestination, LogSeverityLevel, SpecialSymbolTypes } from "#core/vocabulary/enums";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import { analyticsLogger } from "./analyticsLogger";
import { consoleLogger } from "./consoleLogger";

/**
 * The one way into the log. Entries go to the console, to the log file (errors always, the rest in developer mode) and, when
 * they are errors, to analytics. Logging never fails. Callers leave passwords and other secrets out of what they log.
 */
export class Logger extends Base {
  /** Where entries go whose caller names no destination: a mask of `LogDestination`. */
  Destination: number = LogDestination.Console | LogDestination.File | LogDestination.Analytics;

  log(severity: LogSeverityLevel, message: unknown, destination?: number | null): void {
    const text = asText(message);
    const mask = destination ?? this.Destination;
    const isError = severity === LogSeverityLevel.Error;
    if (mask & LogDestination.Console) attempt(() => consoleLogger.log(severity, text));
    if (mask & LogDestination.Analytics && isError) attempt(() => analyticsLogger.log(severity, text));
    if (mask & LogDestination.File && (isError || isDevMode())) {
      attempt(() => fileLoggerService().log({ severityLevel: severity, message: text }));
    }
  }

  logException(severity: LogSeverityLevel, exception: unknown, destination?: number | null): void {
    if (!(exception instanceof Exception)) {
      this.warn(`Parameter exception must be an instance of Quovane.Exception [exception=${asText(exception)}]`);
      return;
    }
    if (checkExceptionConfigProperty(exception, "shouldLog", false)) return;
    exception.stackTrace ??= stackTrace.getStackTrace();
    const mask = destination ?? this.Destination;
    if (mask & LogDestination.Analytics) attempt(() => analyticsLogger.logException(severity, exception));
    attempt(() => {
      const text = exceptionFormatter.getFormattedException(exception, SpecialSymbolTypes.Text);
      this.log(severity, text, mask & ~LogDestination.Analytics);
    });
  }

  /** Logs an exception or a text. */
  error(data: unknown, destination?: number | null): void {
    if (data instanceof Exception) this.logException(LogSeverityLevel.Error, data, destination);
    else this.log(LogSeverityLevel.Error, data, destination);
  }

  warn(message: unknown, destination?: number | null): void {
    this.log(LogSeverityLevel.Warning, message, destination);
  }

  info(message: unknown, destination?: number | null): void {
    this.log(LogSeverityLevel.Informational, message, destination);
  }
}

export const logger = singleton(Logger, "Quovane.logging.Logger", { also: ["Quovane.Logger"] });

const isDevMode = () => find<typeof startup>("Quovane.core")?.isDevMode() === true;

/** Any value as text, also one that can't turn itself into text. */
function asText(value: unknown): string {
  try {
    return String(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}

/** A destination that fails takes neither the caller nor the other destinations with it. */
function attempt(write: () => void): void {
  try {
    write();
  } catch {
    // there is nobody left to tell
  }
}
