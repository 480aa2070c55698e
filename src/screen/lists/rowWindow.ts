import { environment } from "#toolkit/environment";
import { within } from "#toolkit/numbers";
import { Heights } from "./heights";

/** What a window needs of a row, such as a component. */
export interface WindowRow {
  readonly element: { readonly dom: HTMLElement };
}

export interface WindowOwner<R extends WindowRow> {
  makeRow(): R;
  fillRow(row: R, index: number): void;
}

interface Slot<R> {
  readonly row: R;
  index: number;
  top: number;
  /** As last seen; 0 before the row was ever laid out. */
  height: number;
}

/**
 * Shows those of many rows that are near the part in view. Rows are made once and filled again for other records. It
 * learns their heights from the browser after each layout.
 */
export class RowWindow<R extends WindowRow> {
  private readonly heights = new Heights(64);
  private readonly slots: Slot<R>[] = [];
  private readonly byIndex = new Map<number, Slot<R>>();
  private readonly byElement = new WeakMap<Element, Slot<R>>();
  private readonly sizes = new ResizeObserver((entries) => this.onResize(entries));
  private total = -1;
  private viewTop = 0;
  private viewHeight = 0;
  /** How far the view moved last; below 0 upwards. */
  private pace = 0;
  /** By how much the rows in view have moved since they were last put in their places. */
  private shift = 0;
  private idle: unknown = null;

  /** `host` holds the rows; rows are not windowed where `isWhole` is set, but stand one below the other. */
  constructor(
    private readonly host: HTMLElement,
    private readonly owner: WindowOwner<R>,
    private readonly isWhole: () => boolean,
    /** Told by how much the rows moved that are in view, because rows above them turned out higher or lower. */
    private readonly onShift: (distance: number) => void,
  ) {}

  /** Fills all rows again. As long as there are as many, most are as high as before. */
  reset(count: number): void {
    if (count !== this.count) this.heights.reset(count);
    this.releaseFrom(0);
    this.show();
  }

  /**
   * Fills all rows again, of which some have come, gone or moved. `placeOf` says where a row's record is now, or -1: the row
   * goes there with it. What is in view stays there.
   */
  renew(count: number, placeOf: (row: R) => number): void {
    const staying = this.inOrder().flatMap((slot) => {
      const place = placeOf(slot.row);
      return place < 0 ? [] : { slot, place, shift: place - slot.index };
    });
    const top = this.heights.indexAt(this.viewTop);
    const below = staying.filter(({ slot }) => slot.index >= top);
    // A record that has moved by itself doesn't take the view along.
    const still = below.find(({ shift }, index) => shift === below[index + 1]?.shift) ?? below[0];
    const change = () => {
      this.heights.renew(count, still?.shift ?? 0);
      for (const { slot, place } of staying) if (slot.height > 0) this.heights.set(place, slot.height);
    };
    // At the beginning, what has come before the first row is to be seen.
    if (still && this.viewTop > 0) this.keepPlace(change, still.slot.index, still.place);
    else change();
    this.releaseFrom(0);
    for (const { slot, place } of staying) this.fill(slot, place);
    this.show();
  }

  /** Rows were put in, which now have these places, in ascending order. What is in view stays there. */
  insert(places: readonly number[]): void {
    const first = this.heights.indexAt(this.viewTop);
    // At the beginning, what is put in before the first row is to be seen.
    const isAtTop = this.viewTop <= 0;
    const after = isAtTop ? first : places.reduce((at, place) => (place <= at ? at + 1 : at), first);
    this.keepPlace(() => this.heights.insert(places), first, after);
    this.releaseFrom(places[0]);
    this.show();
  }

  /** Rows were taken out, which had these places, in ascending order. */
  remove(places: readonly number[]): void {
    const first = this.heights.indexAt(this.viewTop);
    const after = first - places.filter((place) => place < first).length;
    this.keepPlace(() => this.heights.remove(places), first, after);
    this.releaseFrom(places[0]);
    this.show();
  }

  /** Rows have another width: what was known of those out of sight is no longer true. */
  forgetHeights(): void {
    this.keepPlace(() => {
      this.heights.reset(this.heights.count);
      for (const { index, height } of this.slots) if (index >= 0 && height > 0) this.heights.set(index, height);
    });
  }

  /** Says what is in view, measured from the top of the first row. */
  moveTo(top: number, height: number): void {
    const step = top - this.viewTop;
    // A jump to another place says nothing of where it goes on.
    if (step !== 0) this.pace = Math.abs(step) < height ? step : 0;
    this.viewTop = top;
    this.viewHeight = height;
    this.show();
  }

  get count(): number {
    return this.heights.count;
  }

  /** How many rows there are from the first one to as far below the view as it is high; none at the beginning. */
  get reach(): number {
    return this.viewTop > 0 ? this.heights.indexAt(this.viewTop + 2 * this.viewHeight) + 1 : 0;
  }

  /** Whether there are more rows below the part in view. */
  get goesOn(): boolean {
    return !this.isWhole() && this.viewTop + this.viewHeight < this.heights.total;
  }

  rowAt(index: number): R | undefined {
    return this.byIndex.get(index)?.row;
  }

  indexOf(row: R): number {
    return this.slots.find((slot) => slot.row === row)?.index ?? -1;
  }

  /** Every row ever made, shown or not. */
  get all(): R[] {
    return this.slots.map(({ row }) => row);
  }

  get rows(): R[] {
    return this.inOrder().map(({ row }) => row);
  }

  topOf(index: number): number {
    return this.heights.topOf(index);
  }

  /** How far below the top of the view each row stands. */
  get places(): Map<R, number> {
    return new Map(this.inOrder().map(({ row, index }) => [row, this.heights.topOf(index) - this.viewTop]));
  }

  /** How far below the top of the view the last row ends. */
  get end(): number {
    return this.heights.total - this.viewTop;
  }

  /** Nothing has moved for a while: there is time to get ready for all that may come next. */
  settle(): void {
    this.pace = 0;
    this.prepareLater();
    this.tidy();
  }

  /**
   * Puts the elements into the order in which they are seen, for those who read or walk through them. The one in which
   * somebody types stays where it is: moved, it would lose the focus.
   */
  private tidy(): void {
    const elements = this.inOrder().map(({ row }) => row.element.dom);
    const still = elements.findIndex((element) => element.contains(document.activeElement));
    for (let at = Math.max(still, 0); at + 1 < elements.length; at++) {
      const [element, next] = [elements[at] as HTMLElement, elements[at + 1] as HTMLElement];
      if (element.nextElementSibling !== next) element.after(next);
    }
    for (let at = still; at > 0; at--) {
      const [element, previous] = [elements[at] as HTMLElement, elements[at - 1] as HTMLElement];
      if (element.previousElementSibling !== previous) element.before(previous);
    }
  }

  destroy(): void {
    this.sizes.disconnect();
    if (this.idle !== null) environment.cancelIdle(this.idle);
  }

  private inOrder(): Slot<R>[] {
    return [...this.byIndex.values()].sort((a, b) => a.index - b.index);
  }

  /** Half a screen beyond each edge is ready before a finger gets there; in quick movement, a whole one ahead. */
  private get reserve(): number {
    return Math.max(this.viewHeight / 2, 200);
  }

  /**
   * The first and the last row up to a distance beyond the edges of the view. What is filled now will be painted when the
   * view has moved on once more, and be all there is until it has done so again: so far the range is ahead of the view.
   */
  private rangeWithin(distance: number): readonly [first: number, last: number] {
    const last = this.heights.count - 1;
    if (this.isWhole()) return [0, last];
    // The list isn't laid out yet.
    if (this.viewHeight === 0) return [0, -1];
    const { viewHeight, heights } = this;
    const top = this.viewTop + within(2 * this.pace, -distance, distance);
    return [heights.indexAt(top - distance), Math.min(heights.indexAt(top + viewHeight + distance), last)];
  }

  /** Fills the rows that may be seen in the next frames at once, and leaves the others to the time between frames. */
  private show(): void {
    let missing = this.missingWithin(this.reserve / 2);
    // No such time came since the last move. One row or five are much the same work for a frame: they come together then.
    if (missing.length > 0 && this.pace && this.idle !== null) missing = this.missingWithin(this.reserve);
    this.keepPlace(() => {
      for (const index of missing) this.fill(this.spareSlot(), index);
    });
    this.place();
    if (this.isWhole()) this.tidy();
    else this.prepareLater();
  }

  private missingWithin(distance: number): number[] {
    const [first, last] = this.rangeWithin(distance);
    const missing: number[] = [];
    for (let index = first; index <= last; index++) if (!this.byIndex.has(index)) missing.push(index);
    return missing;
  }

  private prepareLater(): void {
    if (this.idle === null && this.nextInReserve() >= 0) this.idle = environment.requestIdle(() => this.prepare());
  }

  /** Fills the next row of the reserve and has it laid out, so that the coming frame only paints it. */
  private prepare(): void {
    this.idle = null;
    const index = this.nextInReserve();
    if (index < 0) return;
    const slot = this.spareSlot();
    this.keepPlace(() => this.fill(slot, index));
    this.place();
    slot.row.element.dom.getBoundingClientRect();
    this.prepareLater();
  }

  /** The row nearest to the view that the reserve still lacks, or -1. */
  private nextInReserve(): number {
    const [first, last] = this.rangeWithin(this.reserve);
    let [above, below] = this.rangeWithin(0);
    while (this.byIndex.has(below)) below++;
    if (below <= last) return below;
    while (this.byIndex.has(above)) above--;
    return above >= first ? above : -1;
  }

  /** A row that is neither in view nor in reserve. */
  private spareSlot(): Slot<R> {
    const [first, last] = this.rangeWithin(this.reserve);
    return this.slots.find(({ index }) => index < first || index > last) ?? this.addSlot();
  }

  private addSlot(): Slot<R> {
    const row = this.owner.makeRow();
    const slot: Slot<R> = { row, index: -1, top: Number.NaN, height: 0 };
    this.slots.push(slot);
    this.byElement.set(row.element.dom, slot);
    this.host.append(row.element.dom);
    this.sizes.observe(row.element.dom);
    return slot;
  }

  private fill(slot: Slot<R>, index: number): void {
    if (slot.index < 0) slot.row.element.dom.hidden = false;
    else {
      this.byIndex.delete(slot.index);
      // Whoever types into a row must not find another record under the finger.
      const focused = document.activeElement;
      if (focused && focused !== document.body && slot.row.element.dom.contains(focused))
        (focused as HTMLElement).blur();
    }
    slot.index = index;
    this.byIndex.set(index, slot);
    this.owner.fillRow(slot.row, index);
    // The browser reports nothing of a row that stays as high as it was.
    const known = this.heights.heightOf(index);
    if (slot.height === 0 || slot.height === known) return;
    if (known === undefined) this.heights.set(index, slot.height);
    else {
      this.sizes.unobserve(slot.row.element.dom);
      this.sizes.observe(slot.row.element.dom);
    }
  }

  /** Rows from a place on have to be filled again. */
  private releaseFrom(place = 0): void {
    for (const slot of this.slots) {
      if (slot.index < place) continue;
      this.byIndex.delete(slot.index);
      slot.index = -1;
      slot.row.element.dom.hidden = true;
    }
  }

  /** Rows above those in view may turn out higher or lower: the row at the top of the view stays where it is. */
  private keepPlace(change: () => void, index = this.heights.indexAt(this.viewTop), after = index): void {
    const before = this.heights.topOf(index);
    change();
    const distance = this.isWhole() ? 0 : this.heights.topOf(after) - before;
    this.viewTop += distance;
    this.shift += distance;
  }

  /** Gives every row its place. */
  private place(): void {
    const isWhole = this.isWhole();
    const { shift } = this;
    this.shift = 0;
    // There must be room to scroll to, before and after.
    if (shift < 0) this.onShift(shift);
    for (const slot of this.slots) {
      const top = isWhole || slot.index < 0 ? 0 : this.heights.topOf(slot.index);
      if (top === slot.top) continue;
      slot.top = top;
      slot.row.element.dom.style.transform = isWhole ? "" : `translateY(${top}px)`;
    }
    const total = isWhole ? 0 : this.heights.total;
    if (total !== this.total) {
      this.total = total;
      this.host.style.height = isWhole ? "" : `${total}px`;
    }
    if (shift > 0) this.onShift(shift);
  }

  /** Takes over the heights that rows turned out to have. */
  private onResize(entries: readonly ResizeObserverEntry[]): void {
    this.keepPlace(() => {
      for (const { target, borderBoxSize } of entries) {
        const slot = this.byElement.get(target);
        const height = borderBoxSize[0]?.blockSize ?? 0;
        if (!slot || height === 0) continue;
        slot.height = height;
        if (slot.index >= 0) this.heights.set(slot.index, height);
      }
    });
    this.show();
  }
}
