import { run } from "#toolkit/answer";
import { replaceable } from "#toolkit/classes/replaceable";
import { Delay } from "#toolkit/timers";

export interface TimeLimit<Args extends unknown[]> {
  callback: (...args: Args) => void;
  /** Runs when no call has come in time; later ones do nothing. */
  timeoutCallback: () => void;
  /** In milliseconds. */
  delay: number;
  scope?: unknown;
}

export const { wrapTimeoutFn } = replaceable("Quovane.util", {
  /** A callback that has to be called in time. The time runs from now on. */
  wrapTimeoutFn<Args extends unknown[]>(config: TimeLimit<Args>): (...args: Args) => void {
    const { callback, timeoutCallback, delay, scope } = config;
    let isLate = false;
    const limit = new Delay(() => {
      isLate = true;
      run(timeoutCallback, scope, []);
    });
    limit.start(delay);
    return (...args) => {
      limit.cancel();
      if (!isLate) callback.apply(scope, args);
    };
  },
});
