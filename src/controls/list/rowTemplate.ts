import { isLocalUrl } from "#core/addresses/serverAddress";
import { logger } from "#core/log/logger";
import { isValidGuid } from "#core/values/guid";
import { images } from "#remote/files/images";
import { type Content, type Part, RowContent } from "#screen/lists/content";
import { icon } from "#screen/look/icons";
import { isEmpty } from "#toolkit/objects";
import { decodeHtml } from "#toolkit/text/html";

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

/** The options that a template reads once, when it is made. */
export interface RowSettings {
  readonly primaryColumn: ColumnEntry | null;
  readonly subtitleColumns: readonly ColumnConfig[] | ColumnEntry | null;
  readonly subtitleSeparator: string;
  readonly secondaryColumn: ColumnEntry | null;
  readonly secondaryColumnLabel: string | null;
  readonly groupColumns: readonly ColumnConfig[] | ColumnEntry | null;
  readonly imageColumn: string | null;
  /** The path of the identifier of the record that holds the image. */
  readonly imagePrimaryColumn: string | null;
  readonly defaultImage: string | null;
  readonly useImageFileSystemCache: boolean;
  readonly useIcons: boolean;
  readonly iconPosition: string;
  /** Shortens a value of several lines. */
  shorten(value: unknown): unknown;
}

/** The functions that make the pieces of a row from its data. */
interface RowPieces {
  getImage(data: RowData): Part | null;
  getDefaultImage(): Part;
  getPrimary(data: RowData): Part | null;
  getSubtitle(data: RowData): Part | null;
  getSecondary(data: RowData): Content;
  getGroup(data: RowData): Part | null;
  getRow(data: RowData): Content;
}

export interface RowTemplate extends RowSettings, RowPieces {}

export const rowPieces: RowPieces & ThisType<RowTemplate> = {
  getImage(data) {
    if (!this.imageColumn) return this.useIcons ? iconOf(data) : null;
    const address = data[this.imageColumn];
    if (this.useImageFileSystemCache) {
      if (!isValidGuid(data[this.imagePrimaryColumn ?? ""] as string)) return this.getDefaultImage();
      return imageOf("x-icon", isLocalUrl(String(address)) ? address : null);
    }
    return isEmpty(address) ? this.getDefaultImage() : imageOf("x-icon", address);
  },

  getDefaultImage() {
    return imageOf(
      this.defaultImage ? "x-icon x-icon-default" : "x-icon x-icon-default x-icon-person",
      this.defaultImage,
    );
  },

  getPrimary(data) {
    const value = this.primaryColumn && entryValue(this.primaryColumn, data);
    return value ? { cls: "x-list-title", html: String(value) } : null;
  },

  getSubtitle(data) {
    const columns = listed(this.subtitleColumns);
    if (columns.length === 0) return null;
    const parts: Part[] = [];
    for (const column of columns) {
      const value = entryValue(column, data);
      if (isEmpty(value)) continue;
      if (parts.length > 0) parts.push({ cls: "qv-list-subtitle-separator", html: this.subtitleSeparator });
      parts.push({ cls: "qv-list-subtitle-column", html: String(value) });
    }
    return { cls: "qv-list-subtitle", parts };
  },

  getSecondary(data) {
    const value = this.secondaryColumn && entryValue(this.secondaryColumn, data);
    if (!value) return [];
    const label = this.secondaryColumnLabel;
    return [
      label ? { cls: "x-secondary-label", html: `${label}:` } : null,
      { cls: "x-secondary-column", html: String(value) },
    ];
  },

  getGroup(data) {
    const columns = listed(this.groupColumns);
    if (columns.length === 0) return null;
    const parts: Part[] = [];
    for (const column of columns) {
      const value = entryValue(column, data);
      if (isEmpty(value)) continue;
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

  /** Lays the pieces out: image, lines and secondary column in the header, the labelled columns below. */
  getRow(data) {
    const image = this.getImage(data);
    const header = [image, this.getPrimary(data), this.getSubtitle(data), ...this.getSecondary(data)];
    const cls = image ? `x-list-item-inner-tpl x-iconed x-iconed-${this.iconPosition}` : "x-list-item-inner-tpl";
    return RowContent.of({ cls, parts: [{ cls: "qv-list-item-header", parts: header }, this.getGroup(data)] });
  },
};

let person = "";

/** The sign of a person, for who has no image. It stands in every row, so that no row has to make it while scrolling. */
function personMarkup(): string {
  if (person) return person;
  const sign = icon("user");
  sign.classList.add("x-person");
  person = sign.outerHTML;
  return person;
}

/** The icon that the row's own values describe. */
function iconOf({ iconCls, iconStyle, iconContent }: RowData): Part {
  return {
    cls: `x-icon ${iconCls ?? ""}`,
    style: decodeHtml(String(iconStyle ?? "")),
    html: String(iconContent ?? ""),
  };
}

function imageOf(cls: string, address: unknown): Part {
  const html = personMarkup();
  if (isEmpty(address)) return { cls, html };
  const url = images.formatUrlForBackgroundImage(decodeHtml(String(address)));
  return { cls, html, style: images.getImageStyleByUrl(url) };
}

function listed(columns: RowSettings["subtitleColumns"]): readonly ColumnConfig[] {
  return isEmpty(columns) ? [] : [columns as ColumnConfig | ColumnConfig[]].flat();
}

function entryValue(column: ColumnConfig, data: RowData): unknown {
  if (typeof column === "string") return data[column];
  if (typeof column === "function") return madeBy(column, data);
  if (column.convertFunction) return madeBy(column.convertFunction, data, column);
  return column.name === undefined ? undefined : data[column.name];
}

/** The functions of which the log knows that they throw. */
const broken = new WeakSet<(data: RowData) => unknown>();

/** A row does without what a script's function can't make of its data. */
function madeBy(convert: (data: RowData) => unknown, data: RowData, scope?: ColumnConfig): unknown {
  try {
    return convert.call(scope, data);
  } catch (error) {
    if (!broken.has(convert)) logger.error(error);
    broken.add(convert);
    return undefined;
  }
}
