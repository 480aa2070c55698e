/*
 * Publishes the task scheduler and the location service, whose work is done by Android plugins.
 * Each operation turns its config into positional arguments and hands them to `call`, which
 * reports through the config's callbacks. On other systems the operations succeed without reaching
 * a plugin.
 */
import { logger } from "#core/log/logger";
import { platform } from "#core/platform/platform";
import type { TaskConfig, TrackingConfig } from "#device/facades/scheduledServices";
import { callPlugin } from "#device/plugins/bridge";
import { type Answers, answer } from "#toolkit/answer";
import { define } from "#toolkit/classes/define";
import { pluginException } from "./pluginCall";

/** Calls a service that only Android has; elsewhere there is nothing to do. */
function call(service: string, method: string, config: Answers, args: unknown[], isLogged = false): void {
  // The empty callback stands in when the caller gives none, so `answer` has a failure callback in
  // either case.
  answer({ ...config, failure: config.failure ?? (() => {}) }, async () => {
    if (!platform.isAndroid) return [];
    await callPlugin(`QV${service}`, method, ...args).catch((error) => {
      // Only a logged call puts the native error into the message, as {"code":7}; the others name
      // just service and method, without the QV prefix.
      const exception = pluginException(service, method, isLogged ? JSON.stringify(error) : null);
      if (isLogged) logger.error(exception);
      throw exception;
    });
    return [];
  });
}

const isSupported = () => platform.isAndroid;

define("Quovane.HybridTaskSchedulerManager", {
  singleton: true,
  isSupported,
  add: (config: Partial<TaskConfig> = {}) =>
    call("TaskScheduler", "add", config, [config.name, config.interval, config.params]),
  remove: (config: Partial<TaskConfig> = {}) => call("TaskScheduler", "remove", config, [config.name]),
});

define("Quovane.HybridLocationServiceManager", {
  singleton: true,
  isSupported,
  run: (config: Partial<TrackingConfig> = {}) =>
    call("LocationService", "run", config, [config.interval, config.notificationCaption], true),
  stop: (config: Answers = {}) => call("LocationService", "stop", config, []),
});
