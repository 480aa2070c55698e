import { service } from "#toolkit/classes/service";

/** The device's connection to the push service. */
export interface PushNotificationFacade {
  initialize(): void;
  /** By which the push service reaches the device; none before it has told. */
  getToken(): string | null;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.nativeApi.PushNotification": PushNotificationFacade;
  }
}

export const pushNotificationService = service("Quovane.nativeApi.PushNotification", {
  initialize: () => {},
  getToken: () => null,
});
