import { json } from "#core/failures/json";
import { logger } from "#core/log/logger";
import { application } from "#core/startup/application";
import { pushTokenService } from "#device/services/pushToken";
import type { Answers } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { Connection } from "./connection";
import { type BasePushNotificationReceiver, makeReceiver, summon } from "./receivers";

/** What the server has put into a notification, and how it came here. */
export interface NotificationData {
  /** Who is to get it; else the default receiver. */
  receiver?: unknown;
  /** Whether the user has opened it. */
  tap?: unknown;
  [further: string]: unknown;
}

/** Either `success` runs again and again. */
export interface PushNotificationManager {
  onTokenRefresh(config: Answers<[token: string]>): void;
  onNotificationOpen(config: Answers<[data: NotificationData]>): void;
}

const defaultName = "default";

/** Notifications of the server: who gets those that the user opens, and how the server reaches this device. */
class PushNotification extends Base {
  Manager: PushNotificationManager | null | undefined = null;
  /** The last token that came in this script context. */
  lastToken: string | null = null;
  /** By names that notifications give: they come from outside. */
  receivers: Record<string, BasePushNotificationReceiver> = Object.create(null);
  defaultReceiverClassName: string | null = null;

  initialize(): void {
    this.initializeDefaultReceiver();
    this.subscribeOnTokenRefresh();
    this.subscribeOnNotificationOpen();
  }

  /** Counts from the next `initialize` on. */
  setDefaultReceiver(className: string | null): void {
    this.defaultReceiverClassName = className;
  }

  initializeDefaultReceiver(): void {
    const receiver = makeReceiver<BasePushNotificationReceiver>(this.defaultReceiverClassName);
    if (receiver) this.addReceiver(defaultName, receiver);
  }

  /** Without a connection no token can be had, nor told to the server. */
  subscribeOnTokenRefresh(): void {
    Connection.isConnected((isConnected) => {
      if (isConnected) this.onTokenRefresh();
      else application.on("online", "onTokenRefresh", this, { single: true });
    });
  }

  onTokenRefresh(): void {
    this.Manager?.onTokenRefresh({
      success: (token) => {
        this.lastToken = token;
        pushTokenService().saveToken(token);
      },
      failure: (exception) => logger.warn(json(exception)),
    });
  }

  subscribeOnNotificationOpen(): void {
    this.Manager?.onNotificationOpen({
      success: (data) => this.onNotificationOpen(data),
      failure: (exception) => logger.error(exception),
    });
  }

  /** One that was only shown reaches nobody. */
  onNotificationOpen(data: NotificationData): void {
    const receiver = this.getReceiver(data.receiver || defaultName);
    if (receiver && data.tap === true) summon({ kind: "notification", data }, (given) => receiver.onTap(given));
  }

  /** The first receiver of a name stays. */
  addReceiver(name: string, receiver: BasePushNotificationReceiver): void {
    if (this.getReceiver(name)) {
      logger.warn(`Push notification receiver with name '${name}' is already exists`);
    } else this.receivers[name] = receiver;
  }

  removeReceiver(name: string): void {
    delete this.receivers[name];
  }

  getReceiver(name: unknown): BasePushNotificationReceiver | undefined {
    return typeof name === "string" && Object.hasOwn(this.receivers, name) ? this.receivers[name] : undefined;
  }

  getToken(): string | null {
    return this.lastToken;
  }
}

export const pushNotification = singleton(PushNotification, "Quovane.nativeApi.PushNotification", {
  also: ["Quovane.PushNotification"],
});
