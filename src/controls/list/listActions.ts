import { Button } from "#screen/button";
import { Container } from "#screen/container";
import type { Gesture } from "#screen/gestures";
import type { ListRow } from "#screen/lists/listRow";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { RecordModel } from "#toolkit/records/record";
import type { List } from "./list";

export interface ListAction {
  readonly name: string;
  readonly title?: string;
  /** Whether the title stands on the button. */
  readonly isDisplayTitle?: boolean;
  readonly iconCls?: string;
  readonly icon?: string;
}

/** Buttons that unfold in one row of a list. Raises "buttontap" (action name, record). */
@published("Quovane.controls.ListActions", { also: ["Quovane.ListActions"] })
export class ListActions extends options(Container, {
  cls: "x-list-actions-panel" as string | readonly string[] | null,
  layout: { type: "hbox" },
  scrollDock: "bottom" as "top" | "bottom" | null,
  /** Marks the row. */
  expandedCls: "x-expanded",
  /** Further actions add their buttons to those there are. */
  actions: null as readonly ListAction[] | null,
}) {
  private record: RecordModel | null = null;
  private row: ListRow | null = null;

  updateActions(actions: readonly ListAction[] | null): void {
    for (const action of actions ?? []) this.add(this.createActionButton(action));
  }

  createActionButton({ name, title = "", isDisplayTitle, iconCls, icon }: ListAction): Button {
    return Button.create({
      name,
      cls: "x-action-button",
      iconCls: iconCls ?? null,
      icon: icon ?? null,
      text: isDisplayTitle ? title : null,
      accessibleName: title || name,
      handler: (_button: Button, event: Gesture) => {
        event.stop();
        this.fire("buttontap", name, this.record);
      },
    });
  }

  /** Unfolds in the row of a record, or folds where it is unfolded. */
  toggle(record: RecordModel, row: ListRow, _index?: number, event?: Gesture): void {
    if (record === this.record && row === this.row && !this.hidden) {
      this.setIsOpen(false);
      return;
    }
    if (!this.row) this.showAt(row, event);
    else if (row !== this.row) this.moveTo(row, event);
    this.record = record;
    this.row = row;
    this.setIsOpen(true);
  }

  showAt(row: ListRow, _event?: Gesture): void {
    row.element.append(this.element);
    (row.getList() as List).on("beforeitemupdate", "onRowUpdate", this);
  }

  moveTo(row: ListRow, event?: Gesture): void {
    this.leaveRow();
    this.showAt(row, event);
  }

  setIsOpen(isOpen: boolean): void {
    if (this.row) this.fitDisclosureElement(this.row, isOpen);
    this.setConfig({ hidden: !isOpen });
    this.row?.element.toggleCls(this.expandedCls, isOpen);
  }

  /** While the row is higher, its button stays as high as the record. */
  fitDisclosureElement(row: ListRow, isOpen: boolean): void {
    const button = row.element.down("x-list-disclosure");
    button?.setHeight(isOpen ? button.getHeight() : "100%");
  }

  /** Rows are filled with one record after the other: what was unfolded for one isn't meant for the next. */
  onRowUpdate({ store }: List, row: ListRow, index: number): void {
    if (row === this.row && store?.getAt(index) !== this.record) this.leaveRow();
  }

  private leaveRow(): void {
    const { row } = this;
    this.row = this.record = null;
    this.element.detach();
    if (!row || row.isDestroyed) return;
    this.fitDisclosureElement(row, false);
    row.removeCls(this.expandedCls);
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    this.leaveRow();
    super.destroy();
  }
}
