/*
 * Carries the stored settings of a list page over to `gridPage`, for the model that they name. The
 * base class sets `metadata` and `modelName` before it calls `processMetadata`. The first line of
 * the row is handled first, and what it leaves in `secondaryColumn` decides whether subtitles and
 * groups are looked at.
 */
import { modelUtils } from "#data/models/modelUtils";
import { gridPage } from "#sdk/gridPage";
import type { RowColumn } from "#structure/pageSettings";
import { published } from "#toolkit/classes/publish";
import { BaseMetadataApplier, type Metadata } from "./baseMetadataApplier";

interface RowItem {
  row: number;
  columnName: string;
}

interface GridMetadata extends Metadata {
  /** The columns of the first line: the primary one in row 0, the secondary one in row 1. */
  items?: RowItem[];
  subtitleItems?: RowItem[];
  groupItems?: RowItem[];
}

/** Rows show either a secondary column, or subtitles and a group of labelled ones. */
@published("Quovane.sdk.GridPageMetadataApplier")
export class GridPageMetadataApplier extends BaseMetadataApplier<GridMetadata> {
  primaryColumn: RowItem | null = null;
  secondaryColumn: RowItem | null = null;

  override processMetadata(): void {
    this.applyItemsMetadata();
    if (this.isSecondaryColumnConfigured()) return;
    this.applySubtitleItemsMetadata();
    this.applyGroupItemsMetadata();
  }

  applyItemsMetadata(): void {
    // The last item of a row wins, and rows from 2 on are passed over: Name 0, Title 0, Age 1,
    // Owner 2 give Title and Age.
    for (const item of this.metadata.items ?? []) {
      if (item.row === 0) this.primaryColumn = item;
      if (item.row === 1) this.secondaryColumn = item;
    }
    if (this.primaryColumn) gridPage.setPrimaryColumn(this.modelName, this.primaryColumn.columnName);
    if (this.secondaryColumn) gridPage.setSecondaryColumn(this.modelName, this.secondaryColumn.columnName);
  }

  isSecondaryColumnConfigured(): boolean {
    return this.secondaryColumn !== null;
  }

  applySubtitleItemsMetadata(): void {
    // Rows count for their order alone: Phone in 1 and Email in 0 give Email, Phone.
    const columns = this.sort(this.metadata.subtitleItems ?? []).map(({ columnName }) => columnName);
    if (columns.length > 0) gridPage.setSubtitleColumns(this.modelName, columns);
  }

  applyGroupItemsMetadata(): void {
    const columns: RowColumn[] = [];
    for (const { columnName } of this.sort(this.metadata.groupItems ?? [])) this.addGroupColumn(columns, columnName);
    if (columns.length > 0) gridPage.setGroupColumns(this.modelName, columns);
  }

  addGroupColumn(groupColumns: RowColumn[], columnName: string): void {
    const model = modelUtils.getClass(this.modelName);
    // A model without a class yields no caption; the column is still added, with an undefined
    // label.
    const { column } = model ? modelUtils.getColumnConfig(model, columnName) : {};
    groupColumns.push({ name: columnName, label: column?.caption ?? undefined });
  }

  sort(items: readonly RowItem[]): RowItem[] {
    // Sorts a copy, so the metadata keeps its order.
    return [...items].sort((a, b) => a.row - b.row);
  }
}
