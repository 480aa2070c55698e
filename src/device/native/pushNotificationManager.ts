/*
 * Lets the application hear of push tokens and opened notifications on Android and iOS. Both
 * subscriptions go through `follow`, which passes each event through a reader to the success
 * callback and each error to `callFailure`. On iOS the token subscription waits until the
 * permission question has been answered.
 */
import { json } from "#core/failures/json";
import { platform } from "#core/platform/platform";
import type { NotificationData, PushNotificationManager } from "#device/facades/pushNotification";
import { type Answers, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";
import { pluginException } from "./pluginCall";
import { callWebView, followWebView } from "./webView";

/** The phone's client of the push service. */
class HybridPushNotificationManager extends Base implements PushNotificationManager {
  isSupported(): boolean {
    return Boolean(platform.isAndroid || platform.isIOS);
  }

  /** An iPhone asks its user first. The token comes whatever the answer. */
  onTokenRefresh(config: Answers<[string]>): void {
    // On an unsupported platform neither callback runs, so a caller mustn't wait for one.
    if (!this.isSupported()) return;
    const subscribe = () => this.follow("tokenRefresh", config, "onTokenRefresh", (token: string) => token);
    if (!platform.isIOS) return subscribe();
    const ask = (isPermitted?: unknown) => {
      // A failed permission check lands here too: its error isn't `true`, so the user is asked.
      // The request isn't awaited, and its refusal is swallowed.
      if (isPermitted !== true) callWebView("QVPush", "requestPermission").catch(() => {});
      subscribe();
    };
    callWebView("QVPush", "hasPermission").then(ask, ask);
  }

  onNotificationOpen(config: Answers<[NotificationData]>): void {
    if (!this.isSupported()) return;
    this.follow("notificationOpen", config, "onNotificationOpen", (data: NotificationData) => {
      // `Object` turns false or undefined into an object, so reading `alert` can't throw.
      const { alert } = Object(platform.isIOS && data.aps) as { alert?: unknown };
      // The alert's fields are lifted to the top and win over fields of the same name: { id: 1,
      // aps: { alert: { title: "A" } } } gains title "A". A text alert changes nothing.
      return isPlainObject(alert) ? { ...data, ...alert } : data;
    });
  }

  private follow<T>(event: string, config: Answers<[T]>, method: string, read: (value: T) => T): void {
    followWebView<T>(
      "QVPush",
      event,
      (value) => run(config.success, config.scope, [read(value)]),
      (error) => this.callFailure(config, method, error),
    );
  }

  callFailure({ failure, scope }: Pick<Answers, "failure" | "scope">, method: string, error: unknown): void {
    run(failure, scope, [pluginException("Firebase", method, json(error))]);
  }
}

singleton(HybridPushNotificationManager, "Quovane.HybridPushNotificationManager");
