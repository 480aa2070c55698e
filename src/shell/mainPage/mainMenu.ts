/*
 * Turns groups of menu entries into one grouped, selectable list. Showing entries fills the store
 * and, with it, an index from names to positions, which later selection by name relies on, so
 * entries have to be shown first. Taps and selection by name both end in the same overridden
 * selection, whose event leads the page controller to open a page or run an action.
 */
import { DataList } from "#screen/lists/dataList";
import type { ListRow } from "#screen/lists/listRow";
import { declareOptions, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { RecordModel } from "#toolkit/records/record";
import { Store } from "#toolkit/records/store";
import { encodeText } from "#toolkit/text/html";
import { type MenuItem, nameOf } from "./menuItems";

@published("SlideNavigationPanelItem")
class MenuRecord extends RecordModel {
  declare data: MenuItem & Record<string, unknown>;

  static {
    const order = [{ name: "order", defaultValue: 0 }, "groupOrder"];
    const fields = ["title", "cls", "group", "iconStyle", "markerValue", ...order];
    declareOptions(MenuRecord.prototype, { fields });
  }
}

export type { MenuRecord };

/** The list in the main menu: the sections, and below a line the actions. */
export class MainMenu extends options(DataList, {
  cls: "x-navigation-list",
  grouped: true,
  itemTpl: ({ cls = "", iconStyle = "", title }: MenuItem) => [
    { cls: `x-list-item-icon ${cls}`.trim(), style: iconStyle },
    { cls: "x-list-item-title", html: encodeText(title) },
  ],
}) {
  /** The places of the entries by name. */
  private places = new Map<string, number>();

  /** Shows entries, group by group. */
  showItems(...groups: readonly MenuItem[][]): void {
    // Each entry is copied with the index of its array as its group: two sections and one action
    // get groups 0, 0, 1 and places 0, 1, 2.
    const data = groups.flatMap((items, group) => items.map((item) => ({ ...item, group })));
    // Places count through all groups in the order given; of two entries with the same name, the
    // later one is found.
    this.places = new Map(data.map((item, place) => [nameOf(item), place]));
    this.setConfig({
      store: Store.create({ model: MenuRecord, data, grouper: { property: "group" }, autoDestroy: true }),
    });
  }

  hasItem(name: string): boolean {
    return this.places.has(name);
  }

  selectByName(name: string, keepExisting?: boolean, suppressEvent?: boolean): void {
    this.select(this.places.get(name), keepExisting, suppressEvent);
  }

  /** An entry that is chosen again opens its page again. */
  override select(...[chosen, keepExisting, suppressEvent]: Parameters<DataList["select"]>): void {
    // Deselecting first, silently, makes a repeated choice count as a new one; a caller that wants
    // no event needs no such reset.
    if (!suppressEvent) this.deselect(chosen, true);
    super.select(chosen, keepExisting, suppressEvent);
  }

  override selectByTap(record: MenuRecord): void {
    this.select(record);
  }

  getSelectedItem(): MenuRecord | null {
    return (this.getSelection()[0] as MenuRecord | undefined) ?? null;
  }

  override updateListItem(row: ListRow, index: number): void {
    super.updateListItem(row, index);
    // A line parts the groups; above the first there is none.
    if (index === 0) row.showGroup(null);
    row.setMarkerValue((row.getRecord() as MenuRecord).data.markerValue ?? null);
  }
}
