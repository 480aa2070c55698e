/*
 * Starts, stops and describes synchronization runs through one native plugin. Commands go through
 * `tell`, which reports bare success, and the state is read through `ask` and checked before it's
 * handed over. Both reach the plugin by way of `ask`, so a failure carries just the native
 * message. The two thread switches skip this path and act on iOS alone.
 */
import { Exception } from "#core/failures/exception";
import { platform } from "#core/platform/platform";
import { decode } from "#core/texts/json";
import type { SyncProgress, SyncRecord, SyncRun, SyncServiceManager } from "#device/facades/syncService";
import { callPlugin, plugin } from "#device/plugins/bridge";
import { type Answers, answer } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";
import { messageOf } from "./pluginCall";

const name = "QVSyncService";

/** The phone's service that synchronizes in a page of its own and keeps what both pages share. */
class HybridSyncServiceManager extends Base implements SyncServiceManager {
  run(config: SyncRun): void {
    // The caption falls back to an empty text when undefined, and the plugin receives
    // `syncOptions` under the key `config`.
    const { progressInfo, hideNotifications, notificationCaption = "", syncSteps, syncOptions, isCancelable } = config;
    const options = { hideNotifications, notificationCaption, syncSteps, config: syncOptions, isCancelable };
    tell(config, "run", progressInfo, options);
  }

  /**
   * Null and a missing config both become an empty record, so the caller needn't listen.
   */
  stop(config?: Answers | null): void {
    tell(config ?? {}, "stop");
  }

  stopSync(config?: Answers | null): void {
    tell(config ?? {}, "stopSync");
  }

  setProgressInfo(config: { progressInfo: SyncProgress } & Answers): void {
    tell(config, "setProgressInfo", config.progressInfo);
  }

  setExceptionData(config: { data: unknown } & Answers): void {
    tell(config, "setExceptionData", config.data);
  }

  /** Some systems answer the record as JSON. One that can't be read says nothing of a run: that is a failure. */
  getSyncData(config: Answers<[SyncRecord]>): void {
    answer(config, async () => {
      const given = await ask("getSyncData");
      const record = typeof given === "string" ? decode(given, true) : given;
      // Catches a missing value as well as text that decodes to something else:
      // '{"isStarted":true}' passes, undefined fails.
      if (!isPlainObject(record)) throw Exception.create({ message: `${name} has no readable state` });
      return [record as unknown as SyncRecord];
    });
  }

  runInUIThread(): void {
    // A plugin without this method is passed over silently.
    if (platform.isIOS) plugin(name).runInUIThread?.();
  }

  runInBackground(): void {
    if (platform.isIOS) plugin(name).runInBackground?.();
  }
}

async function ask(action: string, ...args: unknown[]): Promise<unknown> {
  try {
    return await callPlugin(name, action, ...args);
  } catch (error) {
    throw Exception.create({ message: messageOf(error) });
  }
}

function tell(config: Answers, action: string, ...args: unknown[]): void {
  answer(config, async () => {
    // The plugin's value is dropped, so success runs without arguments.
    await ask(action, ...args);
    return [];
  });
}

singleton(HybridSyncServiceManager, "Quovane.HybridSyncServiceManager");
