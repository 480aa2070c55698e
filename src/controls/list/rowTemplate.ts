import type { Content, Part } from "#screen/lists/content";

/** Display values of one record by column path; those of a lookup's own columns under "Account.Name". */
export type RowData = Record<string, unknown>;

/** A column's path, or a function of the row data. */
export type ColumnEntry = string | ((data: RowData) => unknown);

/** An entry of the subtitle or of the group block. */
export type ColumnConfig =
  | ColumnEntry
  | {
      readonly name?: string;
      readonly convertFunction?: (data: RowData) => unknown;
      readonly label?: string;
      readonly isMultiline?: boolean;
    };

/** What a row shows, read once when the list is made, and the functions that make its pieces. */
export interface RowTemplate {
  readonly primaryColumn: ColumnEntry | null;
  readonly subtitleColumns: readonly ColumnConfig[] | null;
  readonly subtitleSeparator: string;
  readonly secondaryColumn: ColumnEntry | null;
  readonly secondaryColumnLabel: string | null;
  readonly groupColumns: readonly ColumnConfig[] | null;
  readonly iconPosition: string;
  /** The image or icon of a row; none for rows without one. */
  getImage: ((data: RowData) => Part) | null;
  getPrimary(data: RowData): Part | null;
  getSubtitle(data: RowData): Part | null;
  getSecondary(data: RowData): Content;
  getGroup(data: RowData): Part | null;
  /** Shortens a value of several lines. */
  shorten(value: unknown): unknown;
}

/** The piece functions of a row; each may be replaced in a list's template. */
export const rowPieces = {
  getPrimary(this: RowTemplate, data: RowData): Part | null {
    const value = this.primaryColumn && entryValue(this.primaryColumn, data);
    return value ? { cls: "x-list-title", html: String(value) } : null;
  },

  getSubtitle(this: RowTemplate, data: RowData): Part | null {
    if (!this.subtitleColumns?.length) return null;
    const parts: Part[] = [];
    for (const column of this.subtitleColumns) {
      const value = entryValue(column, data);
      if (isEmptyValue(value)) continue;
      if (parts.length > 0) parts.push({ cls: "qv-list-subtitle-separator", html: this.subtitleSeparator });
      parts.push({ cls: "qv-list-subtitle-column", html: String(value) });
    }
    return { cls: "qv-list-subtitle", parts };
  },

  getSecondary(this: RowTemplate, data: RowData): Content {
    const value = this.secondaryColumn && entryValue(this.secondaryColumn, data);
    if (!value) return [];
    const label = this.secondaryColumnLabel;
    return [
      label ? { cls: "x-secondary-label", html: `${label}:` } : null,
      { cls: "x-secondary-column", html: String(value) },
    ];
  },

  getGroup(this: RowTemplate, data: RowData): Part | null {
    if (!this.groupColumns?.length) return null;
    const parts: Part[] = [];
    for (const column of this.groupColumns) {
      const value = entryValue(column, data);
      if (isEmptyValue(value)) continue;
      const { label = "", isMultiline = false } = typeof column === "object" ? column : {};
      parts.push({
        cls: isMultiline ? "qv-list-column qv-multi-line" : "qv-list-column",
        parts: [
          label ? { tag: "span", cls: "qv-list-column-label", html: label } : null,
          { tag: "span", cls: "qv-list-column-value", html: String(isMultiline ? this.shorten(value) : value) },
        ],
      });
    }
    return { cls: "qv-list-group-columns", parts };
  },
};

/** Lays the pieces of a row out: image, lines and secondary column in the header, the labelled columns below. */
export function layOutRow(template: RowTemplate, data: RowData): Content {
  const image = template.getImage?.(data) ?? null;
  const header: Content = [
    image,
    template.getPrimary(data),
    template.getSubtitle(data),
    ...template.getSecondary(data),
  ];
  const cls = image ? `x-list-item-inner-tpl x-iconed x-iconed-${template.iconPosition}` : "x-list-item-inner-tpl";
  return [{ cls, parts: [{ cls: "qv-list-item-header", parts: header }, template.getGroup(data)] }];
}

function entryValue(column: ColumnConfig, data: RowData): unknown {
  if (typeof column === "string") return data[column];
  if (typeof column === "function") return column(data);
  if (column.convertFunction) return column.convertFunction(data);
  return column.name === undefined ? undefined : data[column.name];
}

/** Missing, null, an empty text or an empty list; 0 and false are values. */
export function isEmptyValue(value: unknown): boolean {
  return value === null || value === undefined || value === "" || (Array.isArray(value) && value.length === 0);
}
