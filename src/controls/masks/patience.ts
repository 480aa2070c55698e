import { text } from "#core/texts/texts";
import { hearHolds } from "#data/models/holds";
import { Delay } from "#toolkit/timers";
import { busyMask } from "./busyMask";

// A script that forgets to answer would keep a page behind its mask for ever.

/** So long the user waits for the same script before they can end it. */
const patience = 15_000;

export interface Script {
  end(): void;
}

/** Offers to end a script once it has been waited for so long, until it answers. */
export class Patience {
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

/** The same where the busy mask covers the application, and goes with the script. */
export const watchMasked = (find: () => Script | null | undefined): Patience =>
  new Patience(find, (script) =>
    busyMask.offer(text("Sys.Mask.CancelButton.Label"), () => {
      script.end();
      busyMask.uncover();
    }),
  );
