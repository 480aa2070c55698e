import { busyMask } from "#controls/masks/busyMask";
import { text } from "#core/texts/texts";
import type { BaseModel } from "#data/models/baseModel";
import { findHold, hearHolds } from "#data/models/holds";
import { router } from "#device/router/router";
import type { LoadMask } from "#screen/masks/loadMask";
import { Delay } from "#toolkit/timers";
import { findUnsavedPicture } from "./recordPictures";
import type { Saving, SavingPage } from "./saving";

// A script that forgets to answer would keep a page behind its mask for ever.

/** So long a page waits for the same script before the user can end it. */
const patience = 15_000;

interface Script {
  end(): void;
}

/** Offers to end a script once it has been waited for so long, until it answers. */
class Patience {
  private script: Script | null = null;
  private withdraw: (() => void) | null = null;
  private readonly stopHearing = hearHolds(() => this.look());
  private readonly delay = new Delay(() => {
    if (this.script) this.withdraw = this.offer(this.script);
  });

  constructor(
    private readonly find: () => Script | null | undefined,
    /** Answers what takes the offer back. */
    private readonly offer: (script: Script) => () => void,
  ) {
    this.look();
  }

  look(): void {
    this.turnTo(this.find() ?? null);
  }

  private turnTo(script: Script | null): void {
    if (script === this.script) return;
    this.script = script;
    this.delay.cancel();
    this.withdraw?.();
    this.withdraw = null;
    if (script) this.delay.start(patience);
  }

  end(): void {
    this.stopHearing();
    this.turnTo(null);
  }
}

/** The save ends with the script, and what was typed stays on the page. Answers what ends the watch. */
export function watchSave(page: SavingPage, saving: Saving): () => void {
  /** A page may have steps of its own, which scripts have replaced. */
  const ownSteps: Script = { end: saving.later(() => page.onDataSavingFailed(null)) };
  const find = () => findHold(saving.record) ?? (isWithScripts(saving) ? ownSteps : null);
  const watch = new Patience(find, (script) =>
    busyMask.offer(text("Sys.Mask.CancelButton.Label"), () => {
      script.end();
      busyMask.uncover();
    }),
  );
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
