/** A version of up to four numbers. A missing or unreadable one is 0. */
export class Version {
  readonly major: number;
  readonly minor: number;
  readonly patch: number;
  readonly build: number;
  /** The text with its signs taken away and points for underscores. */
  readonly value: string;

  constructor(text: string) {
    this.value = text.toLowerCase().replace(/_/g, ".").replace(/[-+]/g, "");
    const parts = this.value.split(".").map((part) => Number.parseInt(part, 10) || 0);
    [this.major, this.minor, this.patch, this.build] = [parts[0] ?? 0, parts[1] ?? 0, parts[2] ?? 0, parts[3] ?? 0];
  }

  isLessThan(threshold: string): boolean {
    return this.compare(new Version(threshold)) < 0;
  }

  isGreaterThanOrEqual(threshold: string): boolean {
    return !this.isLessThan(threshold);
  }

  private compare(other: Version): number {
    return this.major - other.major || this.minor - other.minor || this.patch - other.patch || this.build - other.build;
  }

  toString(): string {
    return this.value;
  }
}
