import { busyMask } from "#controls/masks/busyMask";
import { text } from "#core/texts/texts";
import { findHold, hearHolds } from "#data/models/holds";
import { Delay } from "#toolkit/timers";
import { findUnsavedPicture } from "./recordPictures";
import type { Saving, SavingPage } from "./saving";

/** So long a script may hold up a save before the user can end it. */
const patience = 15_000;

/**
 * A script that forgets to answer would keep a page behind its mask for ever. After a while the mask offers to end the script,
 * and with it the save: what was typed stays on the page. Answers what ends the watch.
 */
export function watchSave(page: SavingPage, saving: Saving): () => void {
  /** A page may have steps of its own, which scripts have replaced. */
  const ownSteps = { end: saving.later(() => page.onDataSavingFailed(null)) };
  let holder: { end(): void } | null = null;
  let withdraw = () => {};
  const offer = new Delay(() => {
    withdraw = busyMask.offer(text("Sys.Mask.CancelButton.Label"), () => {
      holder?.end();
      busyMask.uncover();
    });
  });
  const turnTo = (next: typeof holder) => {
    if (next === holder) return;
    holder = next;
    offer.cancel();
    withdraw();
    withdraw = () => {};
    if (next) offer.start(patience);
  };
  const look = () => turnTo(findHold(saving.record) ?? (isWithScripts(saving) ? ownSteps : null));
  const stopHearing = hearHolds(look);
  saving.onStateChange = () => (saving.isOver || saving.state === "ahead" ? end() : look());
  const end = () => {
    saving.onStateChange = null;
    stopHearing();
    turnTo(null);
  };
  look();
  return end;
}

/** Before the record is sent, the server is only asked to take its picture. */
const isWithScripts = ({ state, record }: Saving) =>
  state === "begun" && !findUnsavedPicture(record)?.picture.isAwaited();
