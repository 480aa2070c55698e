import { logger } from "#core/log/logger";
import type { SecretName } from "#core/services/secretStore";
import { callHost } from "#device/plugins/bridge";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";

export const secretNames: readonly SecretName[] = ["Password", "ClientCertificatePassword"];

/** The installation's two passwords, each under a protected key of the device and nowhere else. */
class SecretStore extends Base {
  /** Whose password was set or removed in this script context: what an old row still holds of it is outdated. */
  private readonly renewed = new Set<SecretName>();

  /** None for a key that is empty or can't be read. */
  async read(name: SecretName): Promise<string | null> {
    try {
      return (await callHost<string | null>("QVKeyStore", "read", [name])) || null;
    } catch {
      logger.error(`The device's protected key "${name}" can't be read`);
      return null;
    }
  }

  /** Keeps a password, or erases its key when there is none. */
  async write(name: SecretName, value: string | null | undefined): Promise<void> {
    this.renewed.add(name);
    await this.keep(name, value);
  }

  /** Takes over what a row holds, unless it is outdated. Answers whether the row can forget it. */
  async takeOver(name: SecretName, value: string): Promise<boolean> {
    return this.renewed.has(name) || this.keep(name, value);
  }

  private async keep(name: SecretName, value: string | null | undefined): Promise<boolean> {
    try {
      if (value) await callHost("QVKeyStore", "write", [name, value]);
      else await callHost("QVKeyStore", "erase", [name]);
      return true;
    } catch {
      // What the device answers may hold what it was given: it stays out of the log.
      logger.error(`The device's protected key "${name}" can't be written`);
      return false;
    }
  }

  async clear(): Promise<void> {
    await Promise.all(secretNames.map((name) => this.write(name, null)));
  }
}

export const secretStore = singleton(SecretStore, "Quovane.core.SecretStore");
