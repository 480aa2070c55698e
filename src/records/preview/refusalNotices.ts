import { notification } from "#controls/notifications/notification";
import { fieldIn } from "#controls/record/fields";
import { ViewField } from "#controls/record/viewField";
import type { Component } from "#screen/component";

/** Tells in notices what the rules say of values that are only read: those have no place for a message. */
export class RefusalNotices {
  /** The messages of the present run, and whether a field shows them. */
  private readonly messages = new Map<string, boolean>();
  private readonly notices = new Map<string, Component>();

  begin(): void {
    this.messages.clear();
  }

  /** Notes what is said of a column, and what shows that. */
  note(message: string, shown: Component | undefined): void {
    const isShown = shown !== undefined && !(fieldIn(shown) instanceof ViewField);
    this.messages.set(message, isShown || this.messages.get(message) === true);
  }

  tell(): void {
    for (const [message, isShown] of this.messages) {
      if (isShown || this.notices.get(message)?.isDestroyed === false) continue;
      notification.show(message);
      if (notification.latest) this.notices.set(message, notification.latest);
    }
  }

  /** Nothing is wrong any more, or nobody can mend it here. */
  takeBack(): void {
    for (const notice of this.notices.values()) notice.destroy();
    this.notices.clear();
  }
}
