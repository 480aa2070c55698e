import { nativeUtilsService } from "#core/services/nativeUtils";
import { LogSeverityLevel } from "#core/vocabulary/enums";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";

/** Errors go to the device's own log, warnings to the console, information nowhere. */
class ConsoleLogger extends Base {
  log(severity: LogSeverityLevel, message: string): void {
    if (severity === LogSeverityLevel.Error) nativeUtilsService().log({ message, description: "" });
    // biome-ignore lint/suspicious/noConsole: this is the log
    else if (severity === LogSeverityLevel.Warning) console.warn(message);
  }
}

export const consoleLogger = singleton(ConsoleLogger, "Quovane.logging.ConsoleLogger", {
  also: ["Quovane.ConsoleLogger"],
});
