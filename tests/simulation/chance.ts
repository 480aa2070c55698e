import { createHash } from "node:crypto";

/** Numbers that look like chance and are the same for each text. Every kind of decision has its own. */
export class Chance {
  private state: number;

  constructor(text: string) {
    this.state = createHash("sha1").update(text).digest().readUInt32LE();
  }

  /** A whole number from 0 up to the one given, which itself never comes. */
  below(limit: number): number {
    this.state = (this.state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(this.state ^ (this.state >>> 15), this.state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) % limit;
  }

  /** Whether something happens that happens once in so many times. */
  once(times: number): boolean {
    return this.below(times) === 0;
  }

  pick<T>(list: readonly T[]): T {
    return list[this.below(list.length)] as T;
  }
}
