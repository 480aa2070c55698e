import { reloadPage } from "#core/addresses/leaving";
import { isInputTyped } from "#core/application/typedInput";
import { busyMaskService } from "#core/services/busyMask";
import { askUser, type WayOut } from "#core/services/messageBox";
import { text } from "#core/texts/texts";
import { environment } from "#toolkit/environment";
import { Delay } from "#toolkit/timers";

const storageKey = "plainStart";
/** So long a start may take before the user is offered another one. */
const patience = 30_000;

/**
 * The scripts with which the configuration adds to the application may keep the user from synchronizing, and so from getting
 * better ones. Then the main page can start once without them.
 */
let hasAdditions = false;

/** They begin to run. */
export function noteAdditions(): void {
  hasAdditions = true;
  lateness.start(patience);
}

/** The user can use the application, or answer a question, unless a mask lies over it that was to go by then. */
export function noteUsable(): void {
  if (!busyMaskService().isMasked()) lateness.cancel();
}

const lateness = new Delay(() => {
  environment.callHost(null, null, "QVApplication", "hideSplashScreen", []);
  busyMaskService().offer(text("Sys.MobileSettingsPage.Save.Label"), startPlain);
});

function startPlain(): void {
  environment.sessionStorage?.setItem(storageKey, "true");
  reloadPage();
}

/** Whether this start is such one; the next isn't. */
export function takePlainStart(): boolean {
  const isPlain = environment.sessionStorage?.getItem(storageKey) === "true";
  if (isPlain) environment.sessionStorage?.setItem(storageKey, "");
  return isPlain;
}

/** For the box of an error, which is closed first. Where there is nothing to leave out, there is none. */
export function findWayOut(close: () => void): WayOut | null {
  const work = () => {
    close();
    leave();
  };
  return hasAdditions ? { text: text("Sys.MobileSettingsPage.Save.Label"), work } : null;
}

function leave(): void {
  if (!mayLoseInput()) startPlain();
  else
    askUser(
      { message: text("Sys.MessageBox.Confirmation.DiscardChanges"), isLoss: true },
      (isAgreed) => isAgreed && startPlain(),
    );
}

/** Pages that can't say what they hold may hold something. */
function mayLoseInput(): boolean {
  try {
    return isInputTyped();
  } catch {
    return true;
  }
}
