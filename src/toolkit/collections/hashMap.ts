import { Base } from "../classes/base";
import { published } from "../classes/publish";

/** Values under keys that must not be taken yet. */
@published("Quovane.HashMap")
export class HashMap<T = unknown> extends Base {
  private readonly entries = new Map<string, T>();

  add(key: string, value: T): T {
    if (this.entries.has(key)) throw new Error(`This key already exists in the HashMap: ${key}`);
    this.entries.set(key, value);
    return value;
  }

  replace(key: string, value: T): T {
    this.entries.set(key, value);
    return value;
  }

  get(key: string): T | undefined {
    return this.entries.get(key);
  }

  containsKey(key: string): boolean {
    return this.entries.has(key);
  }

  removeAtKey(key: string): boolean {
    return this.entries.delete(key);
  }

  clear(): void {
    this.entries.clear();
  }

  getCount(): number {
    return this.entries.size;
  }

  each(visit: (key: string, value: T) => unknown, scope?: unknown): void {
    for (const [key, value] of [...this.entries]) if (visit.call(scope, key, value) === false) return;
  }
}
