import { service } from "#toolkit/classes/service";

/** Tells the server by which token its notifications reach this device. */
export interface PushTokenService {
  saveToken(token: string): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    PushNotificationToken: PushTokenService;
  }
}

export const pushTokenService = service("PushNotificationToken", { saveToken: () => {} });
