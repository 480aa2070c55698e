import type { Chance } from "./chance";

/**
 * Files and real connections take their time, and nobody knows how much. So that a story is the same each time, what comes of
 * them goes on in its turn: one after the other, when everything else waits, in an order that only looks like chance.
 */
export class Turns {
  /** Work outside of this process that hasn't ended. */
  private underWay = 0;
  /** How much of it waits for something within this process. */
  private held = 0;
  private readonly waiting: { readonly name: string; readonly goOn: () => void }[] = [];

  constructor(private readonly chance: Chance) {}

  get isEmpty(): boolean {
    return this.underWay === 0;
  }

  /** Whether something outside may come by itself. */
  get isMoving(): boolean {
    return this.underWay > this.held;
  }

  /** Does work whose end comes from outside. */
  async work<T>(name: string, work: () => Promise<T>): Promise<T> {
    this.underWay++;
    try {
      return await work().finally(() => this.wait(name));
    } finally {
      this.underWay--;
    }
  }

  /** Waits for its turn. */
  wait(name: string): Promise<void> {
    return this.hold(() => new Promise((goOn) => this.waiting.push({ name, goOn })));
  }

  /** Does something for which work outside waits. */
  async hold<T>(work: () => Promise<T>): Promise<T> {
    this.held++;
    try {
      return await work();
    } finally {
      this.held--;
    }
  }

  /** Lets one go on, whichever came first; answers false when nobody waits. */
  next(): boolean {
    if (this.waiting.length === 0) return false;
    this.waiting.sort((a, b) => (a.name < b.name ? -1 : Number(a.name > b.name)));
    const [next] = this.waiting.splice(this.chance.below(this.waiting.length), 1);
    next?.goOn();
    return true;
  }
}
