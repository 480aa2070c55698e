import type { BaseModel } from "#data/models/baseModel";
import { Component } from "#screen/component";
import type { ItemContainer } from "#screen/containers/itemContainer";
import { environment } from "#toolkit/environment";

/** So many items are made with the page, which seldom shows more of a detail at first. */
export const firstItems = 2;

/** So many others are made at a time. */
const portion = 20;

/** Stands among the items for some that are still to be made, and takes the room that they will probably need. */
class Place extends Component {
  readonly records: BaseModel[] = [];

  /** Goes with the last record. */
  fitRecords(): void {
    if (this.records.length === 0) this.destroy();
    else this.element.dom.style.height = `calc(${this.records.length} * var(--item-height))`;
  }
}

/** The detail to which the items belong. */
interface Owner extends ItemContainer {
  createDetailItem(record: BaseModel): Component;
  applyDetailItem(record: BaseModel, item: Component, isNew: boolean): unknown;
  /** How high an item is; 0 while none can be measured. */
  measureItem(): number;
}

/** The records of a detail that wait for their items, which are made when they come near the view or somebody asks for them. */
export class AwaitedItems {
  /** By the identifiers of the records. */
  private places = new Map<string, Place>();
  private formerPlaces = new Map<string, Place>();
  private lastPlace: Place | null = null;
  private sight: IntersectionObserver | null = null;
  private measuredWidth = 0;
  private frame: unknown = null;

  constructor(private readonly owner: Owner) {}

  has(record: BaseModel): boolean {
    return this.places.has(String(record.getId()));
  }

  /** Begins to gather the records anew; between this and `endUpdate`, `had` tells which ones have waited before. */
  beginUpdate(): void {
    this.formerPlaces = this.places;
    this.places = new Map();
    for (const place of this.formerPlaces.values()) place.records.length = 0;
  }

  had(record: BaseModel): boolean {
    return this.formerPlaces.has(String(record.getId()));
  }

  /** A record that has waited before stays where it was, others come last. */
  add(record: BaseModel): void {
    const id = String(record.getId());
    const former = this.formerPlaces.get(id);
    const place = former && !former.isDestroyed ? former : this.findLastPlace();
    place.records.push(record);
    this.places.set(id, place);
  }

  endUpdate(): void {
    for (const place of new Set([...this.formerPlaces.values(), ...this.places.values()])) place.fitRecords();
    this.formerPlaces.clear();
    if (this.places.size > 0) this.frame ??= environment.requestFrame(() => this.makeSeen());
  }

  private findLastPlace(): Place {
    const last = this.lastPlace;
    const isLast = last && !last.isDestroyed && !last.element.dom.nextSibling;
    if (isLast && last.records.length < portion) return last;
    const place = this.owner.add(Place.create());
    this.lastPlace = place;
    this.watch(place);
    return place;
  }

  // Making them

  /** Makes the item of a record, and those beside it. */
  makeItemOf(record: BaseModel): void {
    const place = this.places.get(String(record.getId()));
    if (place) this.makeItems(place);
  }

  makeAll(): void {
    for (const place of new Set(this.places.values())) this.makeItems(place);
  }

  private makeItems(place: Place, count = place.records.length): void {
    // Whoever hears of an item may ask for all.
    if (place.isDestroyed) return;
    const { owner } = this;
    const records = place.records.splice(0, count);
    for (const record of records) this.places.delete(String(record.getId()));
    const items = records.map((record) => owner.createDetailItem(record));
    owner.insert(owner.indexOf(place), items);
    place.fitRecords();
    for (const [index, item] of items.entries()) {
      if (!item.isDestroyed) owner.applyDetailItem(records[index] as BaseModel, item, true);
    }
  }

  // Coming near the view

  /** What the user would see at once is there in the first picture, in which the rest has its room. */
  private makeSeen(): void {
    this.frame = null;
    const { dom } = this.owner.element;
    const view = findView(this.owner)?.getBoundingClientRect();
    // What is below the view needn't be laid out yet.
    if (!view || dom.getBoundingClientRect().top >= view.bottom) return;
    this.fitPlaces();
    for (const place of new Set(this.places.values())) {
      const { top, bottom } = place.element.dom.getBoundingClientRect();
      const seen = (place.records.length * (view.bottom - top)) / (bottom - top);
      if (bottom > view.top && seen > 0) this.makeItems(place, Math.ceil(seen));
    }
  }

  private watch(place: Place): void {
    // What comes near is seen only from within what scrolls.
    const root = findView(this.owner);
    this.sight ??= new IntersectionObserver((entries) => this.onSight(entries), { root, rootMargin: "100% 0px" });
    this.sight.observe(place.element.dom);
  }

  private onSight(entries: readonly IntersectionObserverEntry[]): void {
    const seen = new Set(entries.filter(({ isIntersecting }) => isIntersecting).map(({ target }) => target));
    this.fitPlaces();
    for (const place of new Set(this.places.values())) if (seen.has(place.element.dom)) this.makeItems(place);
  }

  /** Items will probably be as high as the first one, as long as the detail is as wide. */
  private fitPlaces(): void {
    const { offsetWidth: width, style } = this.owner.element.dom;
    const height = width === this.measuredWidth ? 0 : this.owner.measureItem();
    if (height === 0) return;
    this.measuredWidth = width;
    style.setProperty("--item-height", `${height}px`);
  }

  release(): void {
    this.sight?.disconnect();
    environment.cancelFrame(this.frame);
  }
}

/** What scrolls the detail. */
function findView(owner: Owner): Element | null {
  return owner.element.dom.closest(".x-scroll-container");
}
