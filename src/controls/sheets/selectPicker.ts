/*
 * Shows a list of records in a full-screen sheet and passes the list's taps on as the sheet's own
 * event. A plain configuration gets the list's defaults on its way in; the resulting list has its
 * tap events bound to `onListItemTap`, which may hide the sheet before it raises "itemtap". The
 * "hide" event leads to `onHide`, which scrolls the list back to its start and can clear its
 * selection for the next opening.
 */
import { system } from "#core/platform/system";
import type { Component } from "#screen/component";
import type { Item } from "#screen/containers/itemContainer";
import type { Made } from "#screen/make";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { fillUp, isPlainObject } from "#toolkit/objects";
import type { List } from "../list/list";
import { FullScreenPicker } from "./fullScreenPicker";

/** What the picker needs of its list. */
interface ListLike extends Component {
  getSelection(): unknown[];
  deselectAll(): void;
}

const listDefaults = {
  xtype: "qvlist",
  primaryColumn: "Name",
  listPaging: false,
  onItemDisclosure: false,
  height: "100%",
  width: "100%",
  maskConfig: { indicator: false, maskStyle: "white", transparent: false },
  delayedMaskConfig: { timeout: 300, indicator: true },
} satisfies Made<List>;

/** A picker with a list of records. Raises "itemtap" with the list's arguments. */
@published("Quovane.controls.SelectPicker", { also: ["Quovane.SelectPicker"], type: "qvselectpicker" })
export class SelectPicker extends options(FullScreenPicker, {
  component: option<Component | null, Component | Made<List> | null>({}),
  deselectOnHide: true,
  hideOnItemTap: true,
  hidden: true,
}) {
  override initialize(): void {
    super.initialize();
    this.addCls("x-select-picker");
    this.on("hide", "onHide", this);
  }

  override applyComponent(given: Item | null): Component | null {
    // The configuration is copied before it is filled, so the caller's object gains no keys; a
    // ready component or null goes on as it is.
    return super.applyComponent(isPlainObject(given) ? fillUp({ ...given }, listDefaults) : given);
  }

  override updateComponent(list: Component | null, old?: Component | null): void {
    super.updateComponent(list, old);
    // Of a double tap an iPhone's list raises no single one.
    const taps = system.name === "iOS" ? ["itemsingletap", "itemdoubletap"] : ["itemtap"];
    for (const tap of taps) list?.on(tap, "onListItemTap", this);
  }

  private get list(): ListLike | null {
    return this.component as unknown as ListLike | null;
  }

  getSelection(): unknown[] {
    return this.list?.getSelection() ?? [];
  }

  onListItemTap(...args: unknown[]): void {
    // Hiding may clear the selection through `onHide`, so a listener should read the event's
    // arguments rather than `getSelection`.
    if (this.hideOnItemTap) this.hide();
    this.fire("itemtap", ...args);
  }

  /** Here the sheet goes first. */
  override onClearButtonTap(): void {
    if (this.shouldHideOnClear()) this.hide();
    this.fire("clear", this);
  }

  onHide(): void {
    this.list?.scrollable?.scrollTo(0, 0);
    if (this.deselectOnHide) this.list?.deselectAll();
  }
}
