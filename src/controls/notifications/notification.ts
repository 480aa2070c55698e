/*
 * Turns a request into an item and adds it to one shared panel, made on first need and again once
 * destroyed. A string gives an item with a message alone; a plain object also gives it listeners
 * for "tap" and "close". Anything else is dropped before a panel is made.
 */
import type { NotificationRequest } from "#sync/services/notification";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";
import { NotificationItem } from "./notificationItem";
import { NotificationPanel } from "./notificationPanel";

/** Tells the user something beside their work. */
class Notification extends Base {
  panel: NotificationPanel | null = null;
  /** What was shown last. */
  latest: NotificationItem | null = null;

  show(request: string | NotificationRequest): void {
    const item = this.getNotificationItem(request);
    if (!item) return;
    if (!this.panel || this.panel.isDestroyed) this.panel = NotificationPanel.create();
    this.latest = NotificationItem.create(item);
    this.panel.add(this.latest);
  }

  /** What the item for a request is made of; nothing for what is none. */
  getNotificationItem(request: unknown) {
    if (typeof request === "string") return { message: request };
    if (!isPlainObject(request)) return undefined;
    const { message, callback, closeCallback, scope } = request as unknown as NotificationRequest;
    // A missing callback becomes an empty function, so both events have a handler to call; the two
    // share the request's scope.
    const heard = (fn: (() => void) | null | undefined) => ({ fn: fn ?? (() => {}), scope });
    return { message, listeners: { tap: heard(callback), close: heard(closeCallback) } };
  }
}

export const notification = singleton(Notification, "Quovane.Notification");
