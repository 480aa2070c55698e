import { busyMask } from "#controls/masks/busyMask";
import { pushNotificationUtilsService } from "./services/pushNotificationUtils";

/** Has the server send this device no more messages, behind a mask, before the user's data go. */
export function erasePushToken(goOn: () => void, cancelCallback?: () => void): void {
  busyMask.showImmediately();
  pushNotificationUtilsService().tryEraseToken({
    success: () => {
      // A question whether to go on has taken the mask away.
      if (!busyMask.isMasked()) busyMask.showImmediately();
      goOn();
    },
    ...(cancelCallback && { cancelCallback }),
  });
}
