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

  /** Takes a new number of rows, of which nothing is known. */
  reset(count: number): void {
    this.known = new Array(count).fill(undefined);
    this.validTo = 0;
  }

  /** Takes a new number of rows, of which most are those of before, so many places further on. */
  renew(count: number, shift: number): void {
    this.known = Array.from({ length: count }, (_, place) => this.known[place - shift]);
    this.validTo = 0;
  }

  /** Takes in rows that now have these places, in ascending order. */
  insert(places: readonly number[]): void {
    for (const place of places) this.known.splice(place, 0, undefined);
    this.validTo = Math.min(this.validTo, places[0] ?? 0);
  }

  /** Forgets the rows that had these places, in ascending order. */
  remove(places: readonly number[]): void {
    const gone = new Set(places);
    this.known = this.known.filter((_, place) => !gone.has(place));
    this.validTo = Math.min(this.validTo, places[0] ?? 0);
  }

  /** Undefined for a row that was never shown. */
  heightOf(index: number): number | undefined {
    return this.known[index];
  }

  /** Keeps the height that a row turned out to have. */
  set(index: number, height: number): void {
    const before = this.known[index] ?? this.estimate;
    this.known[index] = height;
    if (this.usual === 0) {
      this.usual = height;
      this.validTo = 0;
    } else if (height !== before) this.validTo = Math.min(this.validTo, index);
  }

  /** Where a row begins. */
  topOf(index: number): number {
    if (this.tops.length <= this.count) {
      const tops = new Float64Array(Math.max(this.count + 1, this.tops.length * 2));
      tops.set(this.tops);
      this.tops = tops;
    }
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
