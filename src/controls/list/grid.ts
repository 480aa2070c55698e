/*
 * Shows records as a table within a list: a docked header of captions above rows whose cells take
 * the same percentage widths. Initialization turns the column settings into the header and, unless
 * a template was given, into a row template. Row data passes through prepareData, and the default
 * template turns it into encoded text or a column's own markup. Links written into cells carry
 * their target in attributes, which the tap handler reads back and raises as an event.
 */
import { formatByColumnType } from "#core/dates/formats";
import { text } from "#core/texts/texts";
import { ColumnTypes } from "#core/vocabulary/enums";
import { isRecord } from "#data/models/converters";
import type { ModelRecord } from "#data/models/modelRecord";
import { Component } from "#screen/component";
import { RowContent } from "#screen/lists/content";
import { DataList } from "#screen/lists/dataList";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isDate } from "#toolkit/objects";
import { encodeHtml } from "#toolkit/text/html";
import { ListPaging } from "./listPaging";
import type { RowData } from "./rowTemplate";

const unitsInRow = 24;

export interface GridColumn {
  readonly name: string;
  readonly caption?: string;
  /** Its width in 24ths of the table's. */
  readonly cols?: number;
  /** Makes the cell's markup of the value and the row data. */
  readonly convert?: (value: unknown, data: RowData) => unknown;
}

/** A table of records. Raises "recordlinktap" (grid, model name, record's identifier) for the links in its cells. */
@published("Quovane.controls.Grid", { also: ["Quovane.Grid"], type: "qvgrid" })
export class Grid extends options(DataList, {
  baseCls: "qv-grid",
  disableSelection: true,
  columnsConfig: [] as readonly GridColumn[],
  /** Makes the row data of the record's. */
  prepareDataFn: null as ((data: RowData) => RowData) | null,
  enablePaging: true,
}) {
  /** The markup of a link to a record. */
  static generateRecordLink(modelName: string, recordId: unknown, displayValue: unknown): string {
    const target = `modelname="${encodeHtml(modelName)}" recordid="${encodeHtml(recordId)}"`;
    return `<button type="button" class="x-link" ${target}>${encodeHtml(displayValue)}</button>`;
  }

  override initialize(): void {
    this.addCls("x-list");
    // The default template copies the columns at this moment, so columnsConfig has to be set
    // before; a later change doesn't reach a template already made.
    if (!this.itemTpl) this.itemTpl = this.getDefaultItemTpl();
    super.initialize();
    this.insert(0, Component.create({ docked: "top", html: this.generateMainHeaderHtml() }));
    // The class and both attributes written by generateRecordLink are what the handler relies on;
    // links that a convert function builds by hand need the same.
    this.element.on("tap", "onLinkTap", this, { delegate: "x-link" });
    if (!this.enablePaging || !this.scrollable) return;
    const loadMoreText = text("Sys.ListPaging_loadmorerecords.label");
    const paging = this.addPlugin(ListPaging.create({ autoPaging: true, loadMoreText }));
    this.own(() => paging.destroy());
  }

  /** In per cent. */
  getColsWidth(cols?: unknown): number {
    // A width that is missing, not a number or above 24 counts as one unit: 6 gives 25%, while 30
    // gives 1 / 24, about 4.17%.
    const units = typeof cols === "number" && cols <= unitsInRow ? cols : 1;
    return (units / unitsInRow) * 100;
  }

  generateMainHeaderHtml(): string {
    // Only a missing caption falls back to the column's name; an empty one is kept.
    const cells = this.columnsConfig.map(({ name, caption, cols }) => {
      return `<div style="width: ${this.getColsWidth(cols)}%">${encodeHtml(caption ?? name)}</div>`;
    });
    return `<div class="qv-grid-header">${cells.join("")}</div>`;
  }

  private getDefaultItemTpl() {
    const columns = this.columnsConfig.map((column) => ({
      ...column,
      style: `width: ${this.getColsWidth(column.cols)}%`,
    }));
    return (data: RowData) => {
      const cells = columns.map(({ name, convert, style }) => {
        const value = data[name];
        // What convert returns goes in as markup without encoding, so it has to encode plain text
        // itself; null or undefined leaves the cell empty, while 0 is shown.
        const html = convert ? String(convert(value, data) ?? "") : encodeHtml(this.convertDisplayValue(value));
        return { cls: "qv-grid-cell", style, html };
      });
      return RowContent.of({ cls: "x-list-item-inner-tpl", parts: [{ cls: "qv-grid-row", parts: cells }] });
    };
  }

  /** The value as it is read. */
  convertDisplayValue(value: unknown): unknown {
    if (isDate(value)) return formatByColumnType(value, ColumnTypes.datetime);
    if (typeof value === "boolean") return text(value ? "Sys.Boolean.True" : "Sys.Boolean.False");
    return isRecord(value) ? (value as ModelRecord).getPrimaryDisplayColumnValue() : value;
  }

  override prepareData(data: RowData): unknown {
    // The function runs with the grid as its "this"; without one, the same data object is passed
    // on, not a copy.
    return this.prepareDataFn ? this.prepareDataFn.call(this, data) : data;
  }

  onLinkTap(_event: unknown, link: Element): void {
    // Attributes are strings, so listeners get the identifier as text whatever its type was; if
    // either is missing or empty, nothing is raised.
    const [modelName, recordId] = ["modelname", "recordid"].map((name) => link.getAttribute(name));
    if (modelName && recordId) this.fire("recordlinktap", this, modelName, recordId);
  }
}
