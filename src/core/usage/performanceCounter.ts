import { genGuid } from "#core/values/guid";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";

/** A stopwatch: when it was started and stopped, as far as it was. */
export interface Stopwatch {
  startDate?: Date;
  dueDate?: Date;
}

/** Stopwatches under keys. */
class PerformanceCounter extends Base {
  readonly items = new Map<string, Stopwatch>();

  /** Starts a stopwatch, a known one anew, and answers its key, a new one when none is given. */
  start(key?: string | null): string {
    const id = key || genGuid();
    this.items.set(id, { startDate: new Date(environment.now()) });
    return id;
  }

  stop(key: string): void {
    this.getItem(key).dueDate = new Date(environment.now());
  }

  /** The milliseconds from start to stop, or to now, and forgets the stopwatch; 0 for one that never started. */
  getDuration(key: string): number {
    const { startDate, dueDate } = this.items.get(key) ?? {};
    if (!startDate) return 0;
    this.remove(key);
    return (dueDate?.getTime() ?? environment.now()) - startDate.getTime();
  }

  remove(key: string): void {
    this.items.delete(key);
  }

  getItem(key: string): Stopwatch {
    const item = this.items.get(key) ?? {};
    this.items.set(key, item);
    return item;
  }
}

export const performanceCounter = singleton(PerformanceCounter, "Quovane.PerformanceCounter");
