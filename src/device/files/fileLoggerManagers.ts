/*
 * Hands log lines to `fileSystemLogger`, or on Android to a plugin, through two singletons with
 * the same methods. The hybrid one overrides just the writing, so both give the path of
 * `fileSystemLogger`.
 */
import { fileSystemLogger } from "#core/log/fileSystemLogger";
import { platform } from "#core/platform/platform";
import type { LogSeverityLevel } from "#core/vocabulary/enums";
import { plugin } from "#device/plugins/bridge";
import { type Answers, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";

interface LogLine {
  severityLevel: LogSeverityLevel;
  message: string;
  fileName: string;
}

/** Writes lines of the log into the application's own file. */
class WebKitFileLoggerManager extends Base {
  /**
   * `fileName` is left out, as the line goes to the one file that `fileSystemLogger` keeps.
   */
  log({ severityLevel, message }: LogLine): void {
    fileSystemLogger.log(severityLevel, message);
  }

  getDefaultFileLogPath({ success, scope }: Answers<[string]>): void {
    run(success, scope, [fileSystemLogger.getFilePath()]);
  }
}

/** Android keeps a log of its own. */
class HybridFileLoggerManager extends WebKitFileLoggerManager {
  override log(line: LogLine): void {
    // If the plugin has no `log`, the line is dropped; it doesn't fall back to the inherited way.
    if (platform.isAndroid) plugin("QVFileLogger").log?.(line.severityLevel, line.message, line.fileName);
    else super.log(line);
  }
}

singleton(WebKitFileLoggerManager, "Quovane.nativeApi.WebKitFileLoggerManager", {
  also: ["Quovane.WebKitFileLoggerManager"],
});
singleton(HybridFileLoggerManager, "Quovane.nativeApi.HybridFileLoggerManager", {
  also: ["Quovane.HybridFileLoggerManager"],
});
