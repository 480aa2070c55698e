import type { Exception } from "#core/failures/exception";
import { busyMaskService } from "#core/services/busyMask";
import { messageBoxService } from "#core/services/messageBox";
import { startup } from "#core/startup/startup";
import { BaseLauncher } from "./baseLauncher";

/** Tells why the application can't start. Then the user signs in anew. */
export function tellFailedStart(exception: Exception): void {
  BaseLauncher.hideSplashscreen();
  busyMaskService().hide({ force: true });
  messageBoxService().showException(exception, null, null, () => startup.redirectToLoginPage());
}
