import { service } from "#toolkit/classes/service";

/** What the user is told beside their work. */
export interface NotificationRequest {
  message: string;
  /** Runs when the user taps the message. */
  callback?: (() => void) | null;
  /** Runs when the user closes it. */
  closeCallback?: (() => void) | null;
  scope?: unknown;
}

/** What is shown, until the user taps or closes it, or nobody need hear of it any more. */
export interface Notice {
  readonly isDestroyed: boolean;
  destroy(): void;
}

export interface NotificationService {
  show(request: string | NotificationRequest): void;
  /** What was shown last. */
  readonly latest: Notice | null;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.Notification": NotificationService;
  }
}

export const notificationService = service("Quovane.Notification", { show: () => {}, latest: null });
