/*
 * Passes synchronization work to a native plugin and turns whatever it reports as an error into an
 * exception. Long runs go through `follow`, where the plugin may call back many times; single
 * requests go through `ask` and answer with a promise. Both send errors through `processFailure`,
 * which logs and throws. The object defined at the end stands in where there is no native side: it
 * throws for the kinds of work, while its profile import and stop do nothing.
 */
import type { Exception } from "#core/failures/exception";
import { PluginException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { callPlugin, plugin } from "#device/plugins/bridge";
import { NativeExceptionParser } from "#remote/dataService/exceptionParser";
import { run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { define } from "#toolkit/classes/define";
import { published } from "#toolkit/classes/publish";

const name = "QVSynchronizationPlugin";

/** Work of which the native side tells again and again, until it ends. */
export interface NativeWork {
  callback: (message: unknown) => void;
  failure: (exception: Exception) => void;
  [given: string]: unknown;
}

/** The phone's own synchronization, which works on the same database and files. */
@published("Quovane.nativeApi.HybridSynchronization")
export class HybridSynchronization extends Base {
  static import(config: NativeWork): void {
    // The two functions are taken out, so that only plain options travel as the plugin's argument:
    // `{ pagesCount: 5 }` leaves as `{ pagesCount: 5, revision: 3 }` at revision 3.
    const { callback, failure, ...given } = config;
    this.follow("import", this.getSyncConfig(given), config);
  }

  static export(config: NativeWork): void {
    this.follow("export", this.getSyncConfig({}), config);
  }

  static syncApp(config: NativeWork): void {
    this.follow("syncApp", { key: config.key }, config);
  }

  private static follow(action: string, given: unknown, { callback, failure }: NativeWork): void {
    // `processFailure` has no other outcome than throwing, so the catch is where the parsed
    // exception is picked up and handed to the listener instead of escaping into the plugin's
    // call.
    const fail = (error: unknown) => {
      try {
        this.processFailure(error);
      } catch (exception) {
        run(failure, null, [exception]);
      }
    };
    plugin(name)[action]?.(given, callback, fail);
  }

  static importEntity(config: object): Promise<unknown> {
    return this.ask("importEntity", this.getSyncConfig(config));
  }

  static importProfile(key: string): Promise<unknown> {
    return this.ask("importProfile", key);
  }

  static importFeatures(): Promise<unknown> {
    return this.ask("importFeatures");
  }

  static syncMetadata(shouldUpdateApplicationStructure: boolean): Promise<unknown> {
    return this.ask("syncMetadata", shouldUpdateApplicationStructure);
  }

  private static async ask(action: string, ...args: unknown[]): Promise<unknown> {
    try {
      // The `await` matters: without it a rejected promise would leave this method before the
      // catch could parse and log the error.
      return await callPlugin(name, action, ...args);
    } catch (error) {
      return this.processFailure(error);
    }
  }

  static stop(key: string): void {
    plugin(name).stop?.(key);
  }

  /** The native side works with the structure that this page runs. */
  static getSyncConfig(config?: object | null): object | undefined {
    // The revision comes last and so wins over one in the config. No config gives no object and no
    // revision, which is why `export` passes an empty one.
    return config ? { ...config, revision: currentUserInfo.getCurrentRevision() } : undefined;
  }

  static processFailure(error: unknown): never {
    const exception = NativeExceptionParser.getException(error);
    logger.error(exception);
    throw exception;
  }
}

/** What a native side alone can do. */
const refusals = ["import", "export", "syncApp", "importEntity", "importFeatures", "syncMetadata"].map((method) => {
  // This throws at the call itself rather than answering with a rejected promise, so callers have
  // to make the call within their `try`.
  const refuse = () => {
    throw PluginException.create({ className: "Synchronization", method, message: "not available on this platform" });
  };
  return [method, refuse];
});

/** In a browser nothing is kept natively, and so nothing of a profile has to be fetched for that. */
define("Quovane.nativeApi.WebKitSynchronization", {
  singleton: true,
  importProfile: async () => undefined,
  stop: () => {},
  ...Object.fromEntries(refusals),
});
