import { notification } from "#controls/notifications/notification";
import type { Component } from "#screen/component";

/** Tells in notices what the rules say of values that are only read: those have no place for a message. */
export class RefusalNotices {
  /** The messages of the present run, and whether a field shows them. */
  private readonly messages = new Map<string, boolean>();
  private readonly notices = new Map<string, Component>();

  begin(): void {
    this.messages.clear();
  }

  note(message: string, isShown: boolean): void {
    this.messages.set(message, isShown || this.messages.get(message) === true);
  }

  tell(): void {
    for (const [message, isShown] of this.messages) {
      if (isShown || this.notices.get(message)?.isDestroyed === false) continue;
      notification.show(message);
      const notice = notification.panel?.getItems().at(-1);
      if (notice) this.notices.set(message, notice);
    }
  }

  /** Nothing is wrong any more, or nobody can mend it here. */
  takeBack(): void {
    for (const notice of this.notices.values()) notice.destroy();
    this.notices.clear();
  }
}
