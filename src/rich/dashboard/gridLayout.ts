import { logger } from "#core/log/logger";
import { genGuid } from "#core/values/guid";
import { Component } from "#screen/component";
import { type Made, make } from "#screen/make";
import { node } from "#screen/nodes";
import type { Scrollable, Scroller } from "#screen/scroller";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { encodeHtml } from "#toolkit/text/html";

/** A component and the cells that it covers. */
export interface LayoutItem {
  /** The component, or what it is made of. */
  readonly item?: Component | Made<Component>;
  readonly row: number;
  readonly column: number;
  readonly rowSpan?: number;
  readonly colSpan?: number;
  /** The height of one row, for this item alone. */
  readonly rowHeight?: number;
  readonly cls?: string;
}

/** A layout item in columns of the grid. */
interface Anchored extends LayoutItem {
  readonly itemId: string;
  readonly rowSpan: number;
  readonly colSpan: number;
}

/** Rows and columns; the ends are no part of it. */
interface Region {
  readonly top: number;
  readonly bottom: number;
  readonly left: number;
  readonly right: number;
}

/** A part of a row, of which markup is made. */
interface GridColumn {
  readonly attributes: Record<string, string | number>;
  readonly style: Record<string, string>;
  readonly content: string;
}

type Children = KeyedCollection<Component>;

/** Lays out a dashboard: components on a grid whose columns are shares of the width. */
@published("Quovane.controls.GridLayout", { also: ["Quovane.GridLayout"], type: "qvgridlayout" })
export class GridLayout extends options(Component, {
  baseCls: "x-grid-layout",
  maxColumnsCount: 24,
  /** In so many columns the items are given. */
  equalColumnsCount: 24,
  /** A whole number with its unit; 0 leaves the heights to the content. */
  rowHeight: "0px",
  useBodyElement: null as boolean | null,
  items: option<Children, readonly LayoutItem[] | null>([]),
}) {
  columnsMultiplier = 1;
  maxRowsCount = 0;
  private innerElement!: HTMLElement;
  private readonly children: Children = KeyedCollection.create();
  /** The items by row and column of their upper left cell. */
  private readonly anchors = new Map<number, Map<number, Anchored>>();

  protected override createElement(): HTMLElement {
    this.innerElement = node("div", "x-grid-layout-inner");
    return node("div", "", this.innerElement);
  }

  protected override get contentElement(): HTMLElement {
    return this.innerElement;
  }

  updateUseBodyElement(isUsed: boolean | null): void {
    const { innerElement: inner } = this;
    const holder = inner.parentElement as HTMLElement;
    if (isUsed && !holder.matches(".x-body")) {
      const body = node("div", "x-body");
      inner.replaceWith(body);
      body.append(inner);
    } else if (!isUsed && holder.matches(".x-body")) holder.replaceWith(inner);
  }

  // Scrolling

  /** What scrolls goes on doing so. */
  override applyScrollable(given: Scrollable, old?: Scroller | null): Scroller | null {
    return given ? super.applyScrollable(given, old) : (old ?? null);
  }

  /** Made when somebody first asks for it. */
  getScrollable(): Scroller {
    if (!this.readOption("scrollable")) this.keepOption("scrollable", true);
    return this.readOption("scrollable") as Scroller;
  }

  // Children

  applyItems(given: readonly LayoutItem[] | null): Children {
    this.removeAll();
    this.anchors.clear();
    this.columnsMultiplier = this.maxColumnsCount / this.equalColumnsCount;
    for (const config of this.separateItemsFromLayout(given ?? [])) {
      const child = this.createItem(config);
      this.children.add(child.itemId as string, child);
    }
    this.maxRowsCount = this.getRowsCount();
    this.render();
    return this.children;
  }

  /** Notes where the items lie; answers what their components are made of. */
  separateItemsFromLayout(layout: readonly LayoutItem[]): (Component | Made<Component>)[] {
    const known = new Set<string>();
    return layout.flatMap((place) => {
      const { item } = place;
      if (!item) return [];
      if (![place.row, place.column].every((at) => Number.isInteger(at) && at >= 0)) {
        logger.error(`An item of a grid has no whole row and column: ${JSON.stringify([place.row, place.column])}`);
        return [];
      }
      const itemId = item.itemId && !known.has(item.itemId) ? item.itemId : genGuid();
      known.add(itemId);
      const anchored = { ...place, ...this.scaleColumns(place), rowSpan: place.rowSpan || 1, itemId };
      const row = this.anchors.get(anchored.row) ?? new Map<number, Anchored>();
      this.anchors.set(anchored.row, row.set(anchored.column, anchored));
      return [item instanceof Component ? item.setConfig({ itemId }) : { ...item, itemId }];
    });
  }

  /** Where the columns given don't divide the grid's, neighbours still meet. */
  private scaleColumns({ column, colSpan }: LayoutItem): { column: number; colSpan: number } {
    const scale = (at: number) => Math.round(at * this.columnsMultiplier);
    return { column: scale(column), colSpan: Math.max(1, scale(column + (colSpan || 1)) - scale(column)) };
  }

  createItem(config: Component | Made<Component>): Component {
    return make<Component>(config, "component");
  }

  getRowsCount(): number {
    return Math.max(-1, ...this.anchors.keys()) + 1;
  }

  /** Takes a child out. One that isn't destroyed stands in its cell until the grid is laid out anew. */
  remove(item: Component, shouldDestroy = false): void {
    this.children.remove(item);
    item.setParent(null);
    if (shouldDestroy) item.destroy();
  }

  removeAll(): void {
    for (const child of this.children.getRange()) this.remove(child, true);
  }

  // Cells

  getItemCellId(itemId: string): string {
    return `${this.id ?? this.instanceId}${itemId}`;
  }

  render(): void {
    this.renderGrid();
    this.renderItems();
  }

  renderGrid(): void {
    const { maxRowsCount: bottom, maxColumnsCount: right } = this;
    this.innerElement.innerHTML = this.generateRow({ top: 0, bottom, left: 0, right }).join("");
  }

  renderItems(): void {
    this.children.each((child) => {
      this.renderItem(child);
    });
  }

  renderItem(child: Component): void {
    child.setParent(this);
    const id = this.getItemCellId(child.itemId as string);
    this.innerElement.querySelector(`#${CSS.escape(id)}`)?.append(child.element.dom);
  }

  /** The bands of a region, one below the other; without content where only their number matters. */
  generateRow({ top, bottom, left, right }: Region, isCounted = false): string[] {
    const bands: string[] = [];
    for (let row = top; row < bottom; ) {
      const first = this.findInRow(row, left, right);
      const height = first ? this.calculateRowHeight({ top: row, bottom: row + first.rowSpan, left, right }) : 1;
      const band = { top: row, bottom: row + height, left, right };
      const content = first && !isCounted ? this.generateColumn(band).map(writeColumn).join("") : "";
      bands.push(`<div class="x-grid-layout-row">${content}</div>`);
      row += height;
    }
    return bands;
  }

  private findInRow(row: number, left: number, right: number): Anchored | undefined {
    const anchored = this.anchors.get(row);
    for (let column = left; anchored && column < right; column++) {
      const found = anchored.get(column);
      if (found) return found;
    }
    return undefined;
  }

  /** As many rows as hold all of every item that begins in them. */
  calculateRowHeight({ top, bottom, left, right }: Region): number {
    for (let row = top; row < bottom; row++) {
      for (const { column, rowSpan } of this.anchors.get(row)?.values() ?? []) {
        if (column >= left && column < right) bottom = Math.max(bottom, row + rowSpan);
      }
    }
    return bottom - top;
  }

  /** The columns of a band from left to right: further bands, the cell of an item, or nothing. */
  generateColumn(region: Region): GridColumn[] {
    const { top, bottom, left, right } = region;
    const { count, unit } = this.readRowHeight();
    const columns: GridColumn[] = [];
    for (let column = left; column < right; ) {
      const item = this.findInColumn(column, top, bottom);
      const width = item ? this.getColumnWidth({ top, bottom, left: column, right: column + item.colSpan }) : 1;
      const part = { top, bottom, left: column, right: column + width };
      const isCell = item && this.generateRow(part, true).length === 1;
      const isWhole = isCell && width === right - left;
      const rowSpan = item?.rowSpan ?? 1;
      const height = (isCell ? item.rowHeight : null) ?? count;
      columns.push({
        attributes: {
          class: `x-grid-layout-column${isCell && item.cls ? ` ${item.cls}` : ""}`,
          "data-colspan": isWhole ? this.maxColumnsCount : width,
          "data-rowspan": rowSpan,
          ...(isCell && {
            id: this.getItemCellId(item.itemId),
            "data-column": item.column,
            "data-row": item.row,
          }),
        },
        style: height > 0 && (isCell || !item) ? { height: `${rowSpan * height}${unit}` } : {},
        content: item && !isCell ? this.generateRow(part).join("") : "",
      });
      column += width;
    }
    this.postProcessColumns(columns);
    return columns;
  }

  private readRowHeight(): { count: number; unit: string } {
    const [, count = 0, unit = ""] = /^(\d+)([a-z]+|%)$/i.exec(this.rowHeight) ?? [];
    return { count: Number(count), unit };
  }

  private findInColumn(column: number, top: number, bottom: number): Anchored | undefined {
    for (let row = top; row < bottom; row++) {
      const found = this.anchors.get(row)?.get(column);
      if (found) return found;
    }
    return undefined;
  }

  /** As many columns as hold all of every item that begins in them. */
  getColumnWidth({ top, bottom, left, right }: Region): number {
    for (let row = top; row < bottom; row++) {
      const before = right;
      for (let column = left; column < right; column++) {
        const colSpan = this.anchors.get(row)?.get(column)?.colSpan ?? 0;
        right = Math.max(right, column + colSpan);
      }
      // There may be more to the right in the rows above, too.
      if (right > before) row = top - 1;
    }
    return right - left;
  }

  /** Turns the columns' numbers into shares of the width. */
  postProcessColumns(columns: readonly GridColumn[]): void {
    const sum = columns.reduce((total, { attributes }) => total + Number(attributes["data-colspan"]), 0);
    for (const column of columns) this.setColumnDefaultStyle(column, sum);
  }

  setColumnDefaultStyle({ attributes, style }: GridColumn, sum: number): void {
    style["width"] = `${(Number(attributes["data-colspan"]) * 100) / sum}%`;
  }

  override destroy(): void {
    this.removeAll();
    super.destroy();
  }
}

function writeColumn({ attributes, style, content }: GridColumn): string {
  const styleText = Object.entries(style).map(([name, value]) => `${name}: ${value}`);
  const written = Object.entries({ ...attributes, style: styleText.join("; ") });
  return `<div ${written.map(([name, value]) => `${name}="${encodeHtml(value)}"`).join(" ")}>${content}</div>`;
}
