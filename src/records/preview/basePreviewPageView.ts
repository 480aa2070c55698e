import type { ToolButton } from "#controls/bars/titleBar";
import { ImageField } from "#controls/fields/imageField";
import { ColumnSet } from "#controls/record/columnSet";
import type { DraggableActions } from "#controls/record/draggableActions";
import { fieldIn, type RecordField } from "#controls/record/fields";
import { isKeptHidden } from "#controls/record/hiddenColumns";
import type { RecordPanel } from "#controls/record/recordPanel";
import { text } from "#core/texts/texts";
import { type PageType, PageTypes } from "#core/vocabulary/pages";
import type { BaseModel } from "#data/models/baseModel";
import type { Button } from "#screen/button";
import type { Component } from "#screen/component";
import type { Made } from "#screen/make";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isEmpty, isPlainObject } from "#toolkit/objects";
import { BaseRecordPageView } from "../page/baseRecordPageView";

/** A page on which a record is read, and changed right there. */
@published("Quovane.view.BasePreviewPage")
export class BasePreviewPageView extends options(BaseRecordPageView, {
  pageType: PageTypes.Preview as PageType | null,
  /** Leads to the page that changes the record as a whole, where the user may change it. */
  editButton: option<ToolButton | null, ToolButton | boolean | null>(true),
  /** What was swiped aside last. */
  currentDraggableCmp: null as DraggableActions | null,
}) {
  private shownEditButton: Button | null = null;

  override initialize(): void {
    super.initialize();
    this.addCls("x-preview-page");
  }

  override getDefaultPanelConfig(): Made<RecordPanel> {
    return { xtype: "qvviewpanel" };
  }

  /** Whoever has opened the wrong record needn't wait until it is read: the way back lies above the mask. */
  override setMasked(masked: Parameters<BaseRecordPageView["setMasked"]>[0]): this {
    this.element.toggleCls("x-can-be-left", Boolean(masked));
    return super.setMasked(masked);
  }

  // Edit button

  applyEditButton(given: ToolButton | boolean | null): ToolButton | null {
    if (!given) return null;
    const defaults = { markerValue: "edit", disabled: true, text: text("Sys.EditButton.Caption") };
    return { ...defaults, ...(isPlainObject(given) ? given : {}) } as ToolButton;
  }

  showEditButton(isShown: boolean): Button | null {
    const { shownEditButton: present, editButton, navigationPanel } = this;
    if (isShown && !present && editButton) {
      this.shownEditButton = navigationPanel?.addButton({ ...editButton }, 1) ?? null;
    } else if (!isShown && present) {
      navigationPanel?.removeButton(present);
      this.shownEditButton = null;
    }
    return this.shownEditButton;
  }

  // What there is to be seen

  /** Shows what holds something of the record. Details do that by themselves. */
  setDefaultComponentState(record: BaseModel): void {
    for (const item of this.panel?.getItems() ?? []) {
      item.setConfig({ hidden: this.shouldHidePanelItem(record, item) });
    }
  }

  shouldHidePanelItem(record: BaseModel, item: Component): boolean {
    if (item instanceof ColumnSet && !(item as { isAssociation?: boolean }).isAssociation) {
      return this.isColumnSetEmpty(record, item);
    }
    return item.initialConfig.detailConfig ? false : item.hidden;
  }

  /** What the rules found wrong with the record before isn't wrong with this one. */
  isColumnSetEmpty(record: BaseModel, columnSet: ColumnSet): boolean {
    const items = columnSet.getItems();
    const fields = items.map((item) => fieldIn(item)).filter((field) => field !== null);
    const isPicture = (item: Component) => item instanceof ImageField;
    for (const field of fields) if (!isPicture(field) && !field.getIsValid()) field.setIsValid(true);
    const isSeen = ({ name }: RecordField) => !isEmpty(record.get(name)) && !isKeptHidden(record, name);
    return !fields.some((field) => isPicture(field) || isSeen(field));
  }
}
