/*
 * Extends a list with editable fields in its rows and a header with a caption for each editable
 * column. The columns and the store's model are handed to each row, which builds its fields from
 * them and reports changed values; the list passes these on as its own event. Focus events within
 * the rows tell it whether somebody is typing, so that the tap that ends typing isn't taken for a
 * tap on a row.
 */
import type { BaseModelClass } from "#data/models/baseModel";
import type { Gesture } from "#screen/gestures";
import { type Content, RowContent } from "#screen/lists/content";
import type { ItemTemplate } from "#screen/lists/dataList";
import type { ListRow } from "#screen/lists/listRow";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { RecordModel } from "#toolkit/records/record";
import { encodeText } from "#toolkit/text/html";
import { Delay } from "#toolkit/timers";
import { type EditColumn, type EditListItem, editContainerCls } from "./editListItem";
import { List } from "./list";
import type { RowData } from "./rowTemplate";

/** How long a tap counts as the end of typing after the field was left. */
const leavingTime = 300;

/**
 * A list in whose rows numbers and switches can be changed, under a header that names them. Raises "itemvaluechange" (list,
 * row, record, column name, value).
 */
@published("Quovane.controls.EditList", { also: ["Quovane.EditList"], type: "qveditlist" })
export class EditList extends options(List, {
  defaultType: "qveditlistitem",
  isTitleFixed: false,
  editColumns: null as readonly EditColumn[] | null,
}) {
  private isTyping = false;
  /**
   * The typing state outlasts the loss of focus for a moment, because the field may be left before
   * the tap that caused it arrives at onItemTap.
   */
  private readonly typingEnd = new Delay(() => {
    this.isTyping = false;
  });

  override initialize(): void {
    super.initialize();
    this.addCls("x-edit-list");
    // Listens in the capture phase on the element around all rows, so one pair of listeners serves
    // rows created later too. Focus on anything but an input element is ignored.
    const hear = (name: "focusin" | "focusout", handle: () => void) =>
      this.rowsElement.addEventListener(name, ({ target }) => target instanceof HTMLInputElement && handle(), true);
    hear("focusin", () => {
      this.isTyping = true;
      // Going from one field straight to another fires focusout and then focusin; without this,
      // the timer of the first would end the typing state in the second.
      this.typingEnd.cancel();
    });
    hear("focusout", () => this.typingEnd.start(leavingTime));
    this.own(() => this.typingEnd.cancel());
  }

  /** A tap beside the field in which somebody types only ends that. */
  override onItemTap(row: ListRow, index: number, record: RecordModel, event: Gesture): void {
    if (!this.isTyping) super.onItemTap(row, index, record, event);
    // Cleared after any tap, so just one is swallowed and the next reaches the row.
    this.isTyping = false;
  }

  // Header

  override updateTitle(): void {
    // The base class gets the whole header as its title, made of the title itself and the column
    // captions.
    super.updateTitle(this.generateMainHeaderHtml());
  }

  updateEditColumns(columns: readonly EditColumn[] | null): void {
    // Gives the number of columns to the style sheet, as a custom property on the list's element.
    this.element.dom.style.setProperty("--edit-columns", String(columns?.length ?? 0));
    this.updateTitle();
  }

  generateMainHeaderHtml(): string | null {
    const cells = (this.editColumns ?? []).map(({ name, title }) => {
      // A title set on the edit column comes first, then the caption from the model, and an empty
      // cell if there is neither.
      return `<div class="x-list-header-column">${encodeText(title ?? this.getDefaultTitle(name))}</div>`;
    });
    if (typeof this.title === "string") cells.unshift(`<div class="x-list-header-column-title">${this.title}</div>`);
    // With no title and no columns there is null rather than an empty header.
    return cells.length > 0 ? `<div class="x-list-main-header">${cells.join("")}</div>` : null;
  }

  getDefaultTitle(columnName: string): string {
    return this.getModel()?.ColumnConfigs.get(columnName)?.caption ?? "";
  }

  private getModel(): BaseModelClass | null {
    return (this.store?.getModel() as BaseModelClass | null | undefined) ?? null;
  }

  // Rows

  override getDefaultItemTpl(): ItemTemplate {
    const template = super.getDefaultItemTpl() as (data: RowData) => Content | string;
    return (data: RowData) => {
      const content = template(data);
      // A template may return plain HTML or ready parts; HTML is wrapped as a single part, so the
      // place for the fields can be appended in either case. The row finds that place by its
      // class.
      const parts = typeof content === "string" ? [{ cls: "x-list-item-inner-tpl", html: content }] : content;
      return RowContent.of({ cls: "x-list-item-edit-wrap", parts: [...parts, { cls: editContainerCls }] });
    };
  }

  override createRow(): ListRow {
    return super.createRow().on("valuechange", (...change: unknown[]) => {
      // Passes on row, record, column name and value, and drops any further arguments of the
      // event.
      this.fire("itemvaluechange", this, ...change.slice(0, 4));
    });
  }

  override updateListItem(row: ListRow, index: number): void {
    // The row needs its model and columns before the base class fills it, since its fields are
    // created from them and then take their values from the record.
    (row as EditListItem).setConfig({ model: this.getModel(), editColumns: this.editColumns });
    super.updateListItem(row, index);
  }
}
