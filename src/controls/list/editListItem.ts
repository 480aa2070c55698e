import { byColumnType } from "#core/vocabulary/enums";
import type { BaseModelClass } from "#data/models/baseModel";
import type { Field } from "#screen/fields/field";
import { TextField } from "#screen/fields/textField";
import type { Content } from "#screen/lists/content";
import { ListRow } from "#screen/lists/listRow";
import { make } from "#screen/make";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { RecordModel } from "#toolkit/records/record";

/** A column that can be changed in the rows of a list. */
export interface EditColumn {
  readonly name: string;
  readonly title?: string;
}

/** The place of the fields in a row. */
export const editContainerCls = "x-list-item-edit-container";

const editorTypes = byColumnType({
  ...{ number: "qvintegerfield", decimal: "qvfloatfield", bool: "qvtoggle" },
  ...{ string: null, lookup: null, guid: null, image: null, binary: null, date: null, datetime: null, time: null },
});

/** A row with a field for each column that can be changed in it. Raises "valuechange" (row, record, column name, value). */
@published("Quovane.controls.EditListItem", { also: ["Quovane.EditListItem"], type: "qveditlistitem" })
export class EditListItem extends options(ListRow, {
  model: null as BaseModelClass | null,
  editColumns: null as readonly EditColumn[] | null,
}) {
  /** One for each edit column; none for a column that has no kind of field. */
  private editors: (Field | null)[] = [];
  private isFilling = false;
  private isChanging = false;

  override initialize(): void {
    super.initialize();
    // What is touched in a field is no touch of the row.
    const keep = (event: Event) => {
      if ((event.target as Element).closest(`.${editContainerCls}, .x-field`)) event.stopPropagation();
    };
    for (const gesture of ["touchstart", "tap", "singletap"]) this.element.on(gesture, keep);
    this.own(() => this.removeEditColumns());
  }

  updateEditColumns(columns: readonly EditColumn[] | null): void {
    this.removeEditColumns();
    this.createEditColumns(columns ?? []);
  }

  createEditColumns(columns: readonly EditColumn[]): void {
    this.editors = columns.map(({ name }) => this.createEditComponentByColumnName(name));
  }

  removeEditColumns(): void {
    for (const editor of this.editors.splice(0)) editor?.destroy();
  }

  getEditComponents(): readonly (Field | null)[] {
    return this.editors;
  }

  createEditComponentByColumnName(name: string): Field | null {
    const column = this.model?.ColumnConfigs.get(name);
    const xtype = editorTypes.get(column?.columnType);
    const title = this.editColumns?.find((editColumn) => editColumn.name === name)?.title;
    const accessibleName = title ?? column?.caption ?? name;
    return xtype
      ? this.createFieldComponent({ xtype, name, markerValue: name, accessibleName, clearIcon: false })
      : null;
  }

  createFieldComponent(config: object): Field {
    const editor = make<Field>(config, "field").setParent(this);
    return editor.on("change", () => {
      const isValid = !(editor instanceof TextField) || editor.getIsValidInput();
      if (!this.isFilling && !this.isChanging && isValid) this.changeValue(editor.name ?? "", editor.value);
    });
  }

  changeValue(column: string, value: unknown): void {
    const record = this.getRecord();
    if (!record) return;
    this.isChanging = true;
    record.set(column, value);
    this.isChanging = false;
    this.fire("valuechange", this, record, column, value);
  }

  /** Its own change doesn't fill it again. */
  override showRecord(record: RecordModel, content: Content | string): void {
    const shown = this.getRecord();
    if (this.isChanging && record === shown) return;
    // What was typed belongs to the record that leaves.
    if ((record.getId() ?? record) !== shown?.getId()) this.getFocusedEditor()?.blur();
    this.isFilling = true;
    super.showRecord(record, content);
    this.showEditors(record);
    this.isFilling = false;
  }

  private getFocusedEditor(): TextField | undefined {
    const { activeElement } = document;
    return this.editors.find((editor) => editor instanceof TextField && editor.inputElement === activeElement) as
      | TextField
      | undefined;
  }

  /** The record may have been saved while somebody types into another field: that one keeps its text. */
  private showEditors(record: RecordModel): void {
    const place = this.element.down(editContainerCls)?.dom;
    if (!place) return;
    const focused = this.getFocusedEditor();
    for (const [index, editor] of this.editors.entries()) {
      if (!editor) continue;
      const { dom } = editor.element;
      dom.style.gridColumn = String(index + 1);
      if (dom.parentNode !== place) place.append(dom);
      if (editor !== focused) editor.setConfig({ value: record.get(editor.name ?? "") });
    }
  }
}
