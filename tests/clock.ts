import { type Environment, replaceEnvironment } from "#toolkit/environment";

/** A clock that stands still until a test moves it. Timers run in order of their time, then of their making. */
export class TestClock {
  time = Date.UTC(2026, 0, 15, 9, 30);
  private timers: { at: number; order: number; work: () => void }[] = [];
  private count = 0;

  /** Puts the client on this clock; answers a function that takes it off again. */
  install(): () => void {
    return replaceEnvironment(this.parts);
  }

  /** What of the environment the clock provides. */
  readonly parts: Partial<Environment> = {
    now: () => this.time,
    setTimeout: (work, milliseconds) => this.add(work, milliseconds),
    clearTimeout: (timer) => this.remove(timer),
    requestFrame: (work) => this.add(() => work(this.time), 16),
    cancelFrame: (timer) => this.remove(timer),
    requestIdle: (work) => this.add(work, 0),
    cancelIdle: (timer) => this.remove(timer),
  };

  /** How many timers still wait: none should when their owners are gone. */
  get pending(): number {
    return this.timers.length;
  }

  private add(work: () => void, milliseconds: number) {
    const timer = { at: this.time + Math.max(0, milliseconds), order: ++this.count, work };
    this.timers.push(timer);
    return timer;
  }

  private remove(timer: unknown): void {
    this.timers = this.timers.filter((other) => other !== timer);
  }

  /** Moves the clock on, running what falls due on the way and letting promises settle in between. */
  async advance(milliseconds: number): Promise<void> {
    const end = this.time + milliseconds;
    await settled();
    while (await this.runNext(end));
    this.time = end;
  }

  /** Moves the clock on to the next timer and runs that; answers false when none falls due until then. */
  async runNext(end: number): Promise<boolean> {
    const [next] = this.timers.sort((a, b) => a.at - b.at || a.order - b.order);
    if (!next || next.at > end) return false;
    this.remove(next);
    this.time = Math.max(this.time, next.at);
    next.work();
    await settled();
    return true;
  }
}

/** Waits until promises that need no timer have settled. */
export function settled(): Promise<void> {
  return new Promise((resolve) => setImmediate(resolve));
}
