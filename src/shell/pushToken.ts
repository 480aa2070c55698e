import { busyMask } from "#controls/masks/busyMask";
import { makeButton, messageBox } from "#controls/messages/messageBox";
import { isUrlReachable } from "#core/addresses/connectivity";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { pushToken } from "#remote/push/pushToken";
import { features } from "#structure/features";
import { run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";

type Callback = (() => void) | null | undefined;

/** Has the server send this device no more notifications, before the user's data go. */
class PushNotificationUtils extends Base {
  /** Where that fails, the busy mask goes and the user is asked: `success` goes on all the same. */
  tryEraseToken({ success, ...asked }: { success: () => void; cancelCallback?: Callback; scope?: unknown }): void {
    const goOn = () => run(success, asked.scope, []);
    if (!features.getIsEnabled("UseMobilePushNotifications")) return goOn();
    const ask = () => {
      busyMask.hide();
      this.showEraseTokenWarning({ callback: success, ...asked });
    };
    isUrlReachable({
      url: currentUserInfo.serverUrl ?? "",
      callback: (isReachable) => {
        if (isReachable) pushToken.eraseToken({ success: goOn, failure: ask, cancelled: ask });
        else ask();
      },
    });
  }

  /** However the question goes, but for the button that signs out, it means no. */
  showEraseTokenWarning(config: { callback: () => void; cancelCallback?: Callback; scope?: unknown }): void {
    let chosen: string | null = null;
    const show = () =>
      messageBox.show(
        {
          title: text("Sys.MessageBox.Information"),
          message: text("Sys.PushNotification.EraseTokenWarning"),
          buttons: [
            makeButton("logout", text("Sys.MainPageView.items.logout"), "primary", "70px"),
            makeButton("cancel", text("Sys.CancelButton.Caption"), "secondary", "70px"),
          ],
          fn: (itemId: string) => {
            chosen = itemId;
          },
        },
        () => run(chosen === "logout" ? config.callback : config.cancelCallback, config.scope, []),
      );
    environment.setTimeout(show, 0);
  }
}

export const pushNotificationUtils = singleton(PushNotificationUtils, "Quovane.util.PushNotification", {
  also: ["Quovane.PushNotificationUtils"],
});

/** The same behind a mask, which is there again after a question. */
export function erasePushToken(goOn: () => void, cancelCallback?: () => void): void {
  busyMask.showImmediately();
  const success = () => {
    if (!busyMask.isMasked()) busyMask.showImmediately();
    goOn();
  };
  pushNotificationUtils.tryEraseToken({ success, cancelCallback });
}
