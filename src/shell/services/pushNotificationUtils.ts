import type { Answers } from "#toolkit/answer";
import { service } from "#toolkit/classes/service";

export interface PushNotificationUtilsService {
  /**
   * Has the server forget the device. Where that fails, the busy mask goes and the user is asked: `success` runs to go on all
   * the same, `cancelCallback` to stay signed in.
   */
  tryEraseToken(config: Pick<Answers, "success" | "scope"> & { cancelCallback?: () => void }): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.util.PushNotification": PushNotificationUtilsService;
  }
}

export const pushNotificationUtilsService = service("Quovane.util.PushNotification", {
  tryEraseToken: ({ success, scope }) => success?.call(scope),
});
