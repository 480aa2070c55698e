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

export interface NotificationService {
  show(request: string | NotificationRequest): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.Notification": NotificationService;
  }
}

export const notificationService = service("Quovane.Notification", { show: () => {} });
