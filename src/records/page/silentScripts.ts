import { Patience, type Script, watchMasked } from "#controls/masks/patience";
import { text } from "#core/texts/texts";
import type { BaseModel } from "#data/models/baseModel";
import { findHold } from "#data/models/holds";
import { router } from "#device/router/router";
import type { LoadMask } from "#screen/masks/loadMask";
import { findUnsavedPicture } from "./recordPictures";
import type { Saving, SavingPage } from "./saving";

/** The save ends with the script, and what was typed stays on the page. Answers what ends the watch. */
export function watchSave(page: SavingPage, saving: Saving): () => void {
  /** A page may have steps of its own, which scripts have replaced. */
  const ownSteps: Script = { end: saving.later(() => page.onDataSavingFailed(null)) };
  const find = () => findHold(saving.record) ?? (isWithScripts(saving) ? ownSteps : null);
  const watch = watchMasked(find);
  const end = () => {
    saving.onStateChange = null;
    watch.end();
  };
  saving.onStateChange = () => (saving.isOver || saving.state === "ahead" ? end() : watch.look());
  return end;
}

/** Before the record is sent, the server is only asked to take its picture. */
const isWithScripts = ({ state, record }: Saving) =>
  state === "begun" && !findUnsavedPicture(record)?.picture.isAwaited();

/** With the script the user leaves the page, which hasn't shown its record yet. */
export function watchOpening(record: BaseModel, mask: LoadMask | null | undefined): () => void {
  const watch = new Patience(
    () => findHold(record),
    (script) => {
      const leave = () => {
        script.end();
        router.back();
      };
      mask?.on("cancel", leave);
      mask?.setConfig({ cancelButton: text("Sys.Mask.CancelButton.Label") });
      return () => {
        mask?.un("cancel", leave);
        if (!mask?.isDestroyed) mask?.setConfig({ cancelButton: null });
      };
    },
  );
  return () => watch.end();
}
