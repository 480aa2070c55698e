/*
 * Installs and removes client certificates through a native plugin and tells the path of the
 * installed one. Installing and removing share one method, since both send a path and a password
 * and answer with nothing. Every native call goes through one private method, which turns a
 * failure into an exception before answer sees it.
 */
import { createException } from "#core/failures/create";
import type { Exception } from "#core/failures/exceptions";
import { text } from "#core/texts/texts";
import type { CertificateFile, CertificateManager } from "#device/facades/clientCertificateManager";
import { callPlugin } from "#device/plugins/bridge";
import { type Answers, answer } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { messageOf } from "./pluginCall";

const className = "QVClientCertificatePlugin";

/** The certificates with which the phone presents itself to servers. */
class HybridClientCertificateManager extends Base implements CertificateManager {
  /** What the native side fails with when the certificate doesn't open with the password. */
  AuthenticationErrorCode = 1;

  install(config: CertificateFile): void {
    this.use("registerAuthenticationCertificate", config);
  }

  remove(config: CertificateFile): void {
    this.use("deleteAuthenticationCertificate", config);
  }

  getInstalledCertificatePath(config: Answers<[string]>): void {
    answer(config, async () => [await this.call<string>("getInstalledCertificatePath")]);
  }

  private use(method: string, config: CertificateFile): void {
    answer(config, async () => {
      // The order counts, because the plugin receives the path and the password by position.
      await this.call(method, config.filePath, config.password);
      return [];
    });
  }

  private async call<T>(method: string, ...args: unknown[]): Promise<T> {
    try {
      // Without the await a rejection would pass by the catch and reach the caller as the raw
      // native error.
      return await callPlugin<T>(className, method, ...args);
    } catch (error) {
      throw this.getException(error, method);
    }
  }

  getException(error: unknown, method: string): Exception {
    // The comparison is strict and made with the bare error: 1 gives the text about the wrong
    // password, while an object that holds code 1 gives a plugin exception with the method's name.
    return error === this.AuthenticationErrorCode
      ? createException("Quovane.UnreportableException", { message: text("Sys.Certificate.PasswordIsIncorrect") })
      : createException("Quovane.PluginException", { className, method, message: messageOf(error) });
  }
}

singleton(HybridClientCertificateManager, "Quovane.nativeApi.HybridClientCertificateManager");
