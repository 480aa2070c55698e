import type { Exception } from "#core/failures/exception";
import { busyMask } from "#core/services/busyMask";
import { messageBox } from "#core/services/messageBox";
import { core } from "#core/startup/core";
import { BaseLauncher } from "./baseLauncher";

/** Tells why the application can't start. Then the user signs in anew. */
export function tellFailedStart(exception: Exception): void {
  BaseLauncher.hideSplashscreen();
  busyMask().hide({ force: true });
  messageBox().showException(exception, () => core.redirectToLoginPage());
}
