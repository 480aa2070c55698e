import { enumeration, type OneOf } from "#core/vocabulary/enumeration";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import type { PageSettings } from "../pageSettings";
import { PageHistoryItem } from "./pageHistoryItem";

export const PagePositions = enumeration(["Quovane.PagePositions"], { Previous: 0, Current: 1 });

/** The pages on the way to the present one, which is the last. */
class PageHistory extends Base {
  private items: readonly PageHistoryItem[] = [];

  /** Makes an opening that would follow the present page, but doesn't add it. */
  createItem(config: PageSettings): PageHistoryItem {
    return PageHistoryItem.create({ rawConfig: config, parent: config.isStartPage ? null : this.getParentItem() });
  }

  /** The opening to which the next page belongs: the present page if it is a list, else the list of that one. */
  getParentItem(): PageHistoryItem | null {
    const current = this.getItemByPosition(PagePositions.Current);
    return (current?.isPrimary ? current : current?.parent) ?? null;
  }

  add(config: PageSettings): PageHistoryItem {
    const item = this.createItem(config);
    this.items = [...this.items, item];
    return item;
  }

  remove(item: PageHistoryItem): void {
    this.items = this.items.filter((other) => other !== item);
  }

  removeAll(): void {
    this.items = [];
  }

  getAllItems(): PageHistoryItem[] {
    return [...this.items];
  }

  /** All items, when the given one isn't there. */
  getNextItems(item: PageHistoryItem): PageHistoryItem[] {
    return this.items.slice(this.items.indexOf(item) + 1);
  }

  getItemByPosition(position: OneOf<typeof PagePositions>): PageHistoryItem | undefined {
    if (position === PagePositions.Current) return this.items.at(-1);
    return position === PagePositions.Previous ? this.items.at(-2) : undefined;
  }

  getItemByKey(id: string | null | undefined): PageHistoryItem | undefined {
    return this.items.find((item) => item.id === id);
  }

  /** The oldest opening of a page. */
  findItem(pageSchemaName: string): PageHistoryItem | undefined {
    return this.items.find((item) => item.pageSchemaName === pageSchemaName);
  }
}

export const pageHistory = singleton(PageHistory, "Quovane.core.PageHistory", { also: ["Quovane.PageHistory"] });
