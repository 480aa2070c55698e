/*
 * Reads a system setting by its code through a native plugin and reports it by callbacks.
 * NativeDataService puts the call into the request manager, and its request function asks
 * whichever Manager is set at that moment. HybridDataServiceManager makes the plugin call and
 * converts native errors into exceptions, which travel back through the promised answers to the
 * outer answer.
 */
import { PluginException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { dataServiceUtils } from "#core/responses/dataServiceUtils";
import { BasePlatformClass } from "#device/facades/basePlatformClass";
import { callPlugin } from "#device/plugins/bridge";
import { NativeExceptionParser } from "#remote/dataService/exceptionParser";
import type { SendingConfig } from "#remote/requests/requestItem";
import { requestManager } from "#remote/requests/requestManager";
import { type Answers, answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";

type SettingQuery = { code: string } & Answers<[setting: unknown]>;

/** Asks the server for settings through the phone's native side. A browser has none, and the caller hears of it. */
@published("Quovane.nativeApi.DataService")
export class NativeDataService extends BasePlatformClass {
  declare static Manager: typeof HybridDataServiceManager | undefined;

  static querySysSettings(config: SettingQuery): void {
    requestManager.issueRequest({
      requestFn: (given: SettingQuery & SendingConfig) =>
        answer(given, async () => {
          const { Manager } = this;
          // Thrown within the answer, so a platform without a Manager takes the same way as a
          // failed call and doesn't throw at the caller of querySysSettings.
          if (!Manager) throw PluginException.create({ className: "DataService", method: "querySysSetting" });
          return [await promised((answers) => Manager.querySysSetting({ code: config.code, ...answers }))];
        }),
      requestFnConfig: config,
      responseToStatusCodeFn: dataServiceUtils.getStatusCodeFromException,
    });
  }
}

@published("Quovane.nativeApi.HybridDataServiceManager")
export class HybridDataServiceManager extends Base {
  static querySysSetting({ code, ...answers }: SettingQuery): void {
    answer(answers, async () => {
      try {
        return [await callPlugin("QVDataServicePlugin", "querySysSetting", code)];
      } catch (error) {
        const exception = NativeExceptionParser.getException(error);
        logger.error(exception);
        // Passed on after logging: without it the function would end normally, as if the call had
        // succeeded.
        throw exception;
      }
    });
  }
}
