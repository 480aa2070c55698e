import type { PageHistoryItem } from "#pages/navigation/pageHistoryItem";
import { pageNavigator } from "#pages/navigation/pageNavigator";
import { Schedule } from "#rich/schedule/schedule";
import type { Component } from "#screen/component";
import { domEventName, type Gesture, isPressedUntouched } from "#screen/gestures";
import { DataList } from "#screen/lists/dataList";
import { oncePainted } from "#screen/painted";

/** What shows a record in a list or schedule may be another element by the time that the user comes back. */
type Place = { readonly element: HTMLElement } | { readonly recordId: unknown };

/** A page as it serves an opening. */
interface Served {
  readonly page: Component & { readonly grid?: unknown };
  readonly opening: PageHistoryItem | undefined;
}

/** Leads those who work with keys or a screen reader to the page that comes, and back to where they were on the one before. */
export class PageFocus {
  private readonly served = new WeakMap<Element, Served>();
  private readonly places = new WeakMap<PageHistoryItem, Place>();
  private stayAway: (() => void) | null = null;
  private tryAgain: (() => void) | null = null;

  /** `card` holds the pages. */
  constructor(card: HTMLElement) {
    card.addEventListener("focusin", ({ target }) => this.note(target as HTMLElement));
    // VoiceOver presses without giving the focus to what it presses.
    const onTap = (event: Event) => {
      const pressed = (event.target as Element).closest<HTMLElement>("button, [tabindex]");
      if (pressed && !(event as Gesture).beginning) this.note(pressed);
    };
    card.addEventListener(domEventName("tap"), onTap, true);
  }

  private note(element: HTMLElement): void {
    // What comes over the page gives the focus back.
    if (element.closest("[role=dialog]")) return;
    let at: Element | null = element;
    while (at && !this.served.has(at)) at = at.parentElement;
    const { page, opening } = (at && this.served.get(at)) ?? {};
    if (!opening) return;
    const [recordId] = itemsOf(page).find(([, item]) => item.contains(element)) ?? [];
    this.places.set(opening, recordId ? { recordId } : { element });
  }

  /** A page is coming into sight. */
  follow(page: Served["page"], isReturn: boolean): void {
    this.destroy();
    const { dom } = page.element;
    const opening = pageNavigator.getPresentItem();
    this.served.set(dom, { page, opening });
    if (!isPressedUntouched()) return;
    const before = document.activeElement;
    const place = isReturn && opening ? this.places.get(opening) : undefined;
    const comeBack = () => place !== undefined && takesFocus(findPlace(page, place));
    this.stayAway = oncePainted(() => {
      const { activeElement } = document;
      // The page may have begun with one of its fields.
      if ((activeElement !== before && dom.contains(activeElement)) || comeBack()) return;
      const title = findTitle(dom);
      takesFocus(title);
      this.tryAgain = () => void (document.activeElement === title && comeBack());
    });
  }

  /** The page has arrived, and shows what it has hidden until then. */
  arrive(): void {
    this.tryAgain?.();
    this.tryAgain = null;
  }

  destroy(): void {
    this.stayAway?.();
    this.tryAgain = null;
  }
}

/** What a page shows of each record, by the records' identifiers. */
function itemsOf(page: Served["page"] | undefined): (readonly [recordId: unknown, item: HTMLElement])[] {
  const grid = page?.grid;
  if (grid instanceof Schedule) return [...grid.items].map(([id, { bodyElement }]) => [id, bodyElement]);
  if (!(grid instanceof DataList)) return [];
  return grid.getViewItems().map((row) => [row.getRecord()?.getId(), row.element.dom]);
}

function findPlace(page: Served["page"], place: Place): HTMLElement | undefined {
  if ("element" in place) return place.element;
  return itemsOf(page).find(([recordId]) => recordId === place.recordId)?.[1];
}

function findTitle(page: HTMLElement): HTMLElement {
  const title = page.querySelector<HTMLElement>(".x-titlebar [role=heading]") ?? page;
  title.tabIndex = -1;
  return title;
}

function takesFocus(element: HTMLElement | undefined): boolean {
  element?.focus({ preventScroll: true });
  return element !== undefined && document.activeElement === element;
}
