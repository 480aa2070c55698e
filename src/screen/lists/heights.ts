/** The heights of many rows, of which most were never shown: those count as high as the rows seen so far. */
export class Heights {
  private known: (number | undefined)[] = [];
  private tops = new Float64Array(1);
  /** Rows from here on have no valid top yet. */
  private validTo = 0;
  private usual = 0;

  constructor(private readonly assumed: number) {}

  get count(): number {
    return this.known.length;
  }

  get total(): number {
    return this.topOf(this.count);
  }

  /** Takes a new number of rows; the first `kept` of them are the same as before. */
  reset(count: number, kept = 0): void {
    this.known.length = Math.min(kept, this.known.length);
    this.validTo = Math.min(this.validTo, this.known.length);
    this.known.length = count;
    if (this.tops.length <= count) {
      const tops = new Float64Array(Math.max(count + 1, this.tops.length * 2));
      tops.set(this.tops);
      this.tops = tops;
    }
  }

  isKnown(index: number): boolean {
    return this.known[index] !== undefined;
  }

  /** Keeps the height that a row turned out to have; answers by how much the rows below it move. */
  set(index: number, height: number): number {
    const change = height - (this.known[index] ?? this.estimate);
    this.known[index] = height;
    if (this.usual === 0) {
      this.usual = height;
      this.validTo = 0;
    } else if (change !== 0) this.validTo = Math.min(this.validTo, index);
    return change;
  }

  /** Where a row begins. */
  topOf(index: number): number {
    for (let at = this.validTo; at < index; at++) {
      this.tops[at + 1] = (this.tops[at] ?? 0) + (this.known[at] ?? this.estimate);
    }
    this.validTo = Math.max(this.validTo, index);
    return this.tops[index] ?? 0;
  }

  /** The row at a distance from the first row's top; the first or last one beyond the ends. */
  indexAt(distance: number): number {
    let low = 0;
    let high = this.count - 1;
    this.topOf(this.count);
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if ((this.tops[middle] ?? 0) <= distance) low = middle;
      else high = middle - 1;
    }
    return Math.max(low, 0);
  }

  private get estimate(): number {
    return this.usual || this.assumed;
  }
}
