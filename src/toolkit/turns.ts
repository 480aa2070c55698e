import { endSilently } from "./answer";

/** Whose answers they are. */
export interface TurnOwner {
  readonly isDestroyed: boolean;
  /** What the owner serves now, such as an opening of a page. A turn ends when that is something else. */
  getServed?(): unknown;
}

/** What can't be touched while somebody waits. */
export interface Masked {
  setMasked(isMasked: boolean): unknown;
}

/**
 * One kind of question, such as a list's totals: only the newest is still to be answered, and only while its owner serves what
 * it was asked for.
 *
 *     private readonly totals = new Turns(this);
 *
 *     const turn = this.totals.begin(panel);
 *     try {
 *       panel.setConfig({ data: await turn.wait(this.readTotals()) });
 *     } finally {
 *       turn.end();
 *     }
 */
export class Turns {
  private newest: Turn | null = null;

  constructor(private readonly owner: TurnOwner) {}

  /** Asks anew: no turn before this one goes on. What is given is masked until the turn ends, or the next one does. */
  begin(masked?: Masked | null): Turn {
    const { owner } = this;
    const served = owner.getServed?.();
    const turn: Turn = new Turn(
      () => this.newest === turn && !owner.isDestroyed && owner.getServed?.() === served,
      () => {
        this.newest = null;
        masked?.setMasked(false);
      },
    );
    this.newest = turn;
    masked?.setMasked(true);
    return turn;
  }

  /** Nobody wants the answer any more. */
  cancel(): void {
    this.newest?.end();
  }
}

/** A question from its asking to its answer. In a function that has one, each `await` goes through `wait`. */
export class Turn {
  constructor(
    readonly isCurrent: () => boolean,
    private readonly finish: () => void,
  ) {}

  /** Ends the work silently when nobody wants its answer any more. */
  proceed(): void {
    if (!this.isCurrent()) endSilently();
  }

  /** Waits for an answer, or a failure, and proceeds with it. */
  async wait<T>(answer: PromiseLike<T> | T): Promise<T> {
    try {
      return await answer;
    } finally {
      this.proceed();
    }
  }

  /** Makes a callback that isn't run once nobody wants the answer. */
  only<A extends unknown[]>(callback: (...answer: A) => void): (...answer: A) => void {
    return (...answer) => {
      if (this.isCurrent()) callback(...answer);
    };
  }

  /** Gives the mask back, unless a newer turn has it. */
  end(): void {
    if (this.isCurrent()) this.finish();
  }
}
