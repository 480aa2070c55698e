/** Mixes a text into 32 bits, differently for each salt. */
function mix(text: string, salt: number): number {
  let hash = Math.imul(salt, 0x9e3779b1) ^ text.length;
  for (let index = 0; index < text.length; index++) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 0x85ebca6b);
    hash ^= hash >>> 13;
  }
  hash = Math.imul(hash ^ (hash >>> 16), 0xc2b2ae35);
  return (hash ^ (hash >>> 15)) >>> 0;
}

const hex = (value: number) => value.toString(16).padStart(8, "0");

/** The identifier of the record that this text names: always the same. */
export function idOf(text: string): string {
  const [a, b, c, d] = [hex(mix(text, 1)), hex(mix(text, 2)), hex(mix(text, 3)), hex(mix(text, 4))];
  return `${a}-${b.slice(0, 4)}-4${b.slice(5)}-${"89ab"[mix(text, 5) % 4]}${c.slice(1, 4)}-${c.slice(4)}${d}`;
}

/** Chance that a seed decides. Every part of the company has its own, so that one can change without the others. */
export class Chance {
  private state: number;

  constructor(seed: number, part: string) {
    this.state = mix(part, seed);
  }

  /** From 0 to below 1. */
  next(): number {
    this.state = (this.state + 0x6d2b79f5) | 0;
    let value = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state);
    value = (value + Math.imul(value ^ (value >>> 7), 61 | value)) ^ value;
    return ((value ^ (value >>> 14)) >>> 0) / 2 ** 32;
  }

  /** A whole number, both bounds included. */
  between(from: number, to: number): number {
    return from + Math.floor(this.next() * (to - from + 1));
  }

  is(probability: number): boolean {
    return this.next() < probability;
  }

  pick<T>(list: readonly T[]): T {
    return list[Math.floor(this.next() * list.length)] as T;
  }

  /** One of the names, each as often as its weight says. */
  weighted<Name extends string>(weights: Readonly<Record<Name, number>>): Name {
    const names = Object.keys(weights) as Name[];
    let rest = this.next() * names.reduce((sum, name) => sum + weights[name], 0);
    return names.find((name) => {
      rest -= weights[name];
      return rest < 0;
    }) as Name;
  }

  shuffled<T>(list: readonly T[]): T[] {
    const result = [...list];
    for (let index = result.length - 1; index > 0; index--) {
      const other = this.between(0, index);
      [result[index], result[other]] = [result[other] as T, result[index] as T];
    }
    return result;
  }

  /** The pattern with a digit for each "#". */
  digits(pattern: string): string {
    return pattern.replace(/#/g, () => String(this.between(0, 9)));
  }
}
