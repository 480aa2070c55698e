/*
 * Answers questions about the application and its device through the QVApplicationInfo plugin.
 * Most methods go through one helper that pairs a native action with the text for its failure. Two
 * differ: the properties take the message from the error itself, and the check of an address sorts
 * failures into certificate trouble and an unreachable server.
 */
import { CertificateException, ServerNotReachableException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { platform } from "#core/platform/platform";
import { system } from "#core/platform/system";
import { type TextKey, text } from "#core/texts/texts";
import { LogDestination, NativeSystemFeature } from "#core/vocabulary/enums";
import type { ApplicationInfoManager } from "#device/facades/applicationInfo";
import { callPlugin } from "#device/plugins/bridge";
import { type Answers, answer } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { callNamed, messageOf } from "./pluginCall";

const name = "QVApplicationInfo";
/** The server's certificate was made out to another name. */
const wrongCertificate = 2;

@published("Quovane.nativeApi.HybridApplicationInfoManager")
export class HybridApplicationInfoManager extends Base {
  static getIsActive(config: Answers<[boolean]>): void {
    ask(config, "getIsActive", "Sys.Exception.HybridApplicationInfo.ActiveError");
  }

  static getVersion(config: Answers<[string]>): void {
    ask(config, "getVersion", "Sys.Exception.HybridApplicationInfo.VersionError");
  }

  static getSystemFeatures(config: Answers<[Record<string, boolean>]>): void {
    // On iOS the plugin isn't asked: the answer holds the telephony feature alone, which is true
    // on a phone.
    if (platform.isIOS) answer(config, () => [{ [NativeSystemFeature.Telephony]: system.isPhone }]);
    else ask(config, "getSystemFeatures", "Sys.Exception.HybridApplicationInfo.SystemFeaturesError");
  }

  static getApplicationProperties(config: Answers<[Record<string, unknown>]>): void {
    // Hands over messageOf where the other questions give a fixed text, so the message is taken
    // from the native error.
    answer(config, async () => [
      await callNamed<Record<string, unknown>>(name, "getApplicationProperties", [], messageOf),
    ]);
  }

  static getCarrierCountryCode(config: Answers<[string]>): void {
    ask(config, "getCarrierCountryCode", "Sys.Exception.HybridApplicationInfo.CarrierCountryCodeError");
  }

  static validateUrl(config: { url: string; timeout?: number } & Answers<[string]>): void {
    answer(config, async () => {
      try {
        return [await callPlugin<string>(name, "validateUrl", config.url, config.timeout)];
      } catch (error) {
        // The optional chaining covers a failure without an error object. An error with code 2
        // becomes a CertificateException; null, or an error with another code, becomes a
        // ServerNotReachableException.
        const isWrong = (error as { code?: unknown } | null)?.code === wrongCertificate;
        const exception = isWrong
          ? CertificateException.create({ data: error })
          : ServerNotReachableException.create({ data: error });
        // The exception is logged to the file before it is thrown on, and the native error travels
        // in its data.
        logger.error(exception, LogDestination.File);
        throw exception;
      }
    });
  }
}

/**
 * The text is given as a function, so the key is looked up when the message is wanted and not on
 * each question.
 */
function ask<T>(config: Answers<[T]>, action: string, message: TextKey): void {
  answer(config, async () => [await callNamed<T>(name, action, [], () => text(message))]);
}
// Checked by the compiler alone: it stops the build when the static methods no longer fit the
// facade's type, and does nothing at run time.
HybridApplicationInfoManager satisfies ApplicationInfoManager;
