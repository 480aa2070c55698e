/*
 * Puts together the addresses of entity data and the texts of single values in them. The pieces
 * come from address, filterText and literals; what is decided here is whether the service endpoint
 * goes in front, which paging holds and whether the address has a key. buildUrl chooses by action
 * and gives full addresses, for reads through buildUrlForSelectQuery and for changes through
 * buildUrlForModel. Nothing is kept between calls.
 */
import { encodeServiceUrl } from "#core/addresses/serverAddress";
import { servicePaths } from "#core/addresses/servicePaths";
import type { ColumnType } from "#core/vocabulary/enums";
import type { Filter } from "#data/filters/filter";
import type { BaseModelClass } from "#data/models/baseModel";
import type { ColumnConfig } from "#data/models/columns";
import type { QueryConfig } from "#data/queries/queryConfig";
import { AllRecords } from "#data/stores/paging";
import { enter } from "#toolkit/classes/registry";
import { isDate } from "#toolkit/objects";
import { countAddress, entityAddress, fileAddress, type Paging, readAddress } from "./address";
import { writeFilter } from "./filterText";
import { writeDate, writeKey, writePlain, writeText } from "./literals";
import { stepsOf } from "./paths";

type None = null | undefined;

/** The address of an entity, or of something below the endpoint, as single requests have it. */
export function fullAddress(address: string): string {
  // Only the endpoint is encoded here, so the address must come with its own parts already
  // encoded.
  return encodeServiceUrl(servicePaths.EntityDataServiceUrl) + address;
}

const placed = (isFull: boolean | None, address: string) => (isFull ? fullAddress(address) : address);

/** Writes the addresses of entity data: whole ones, or such as the parts of a batch have. */
export const urlBuilder = {
  buildUrlForModel(modelName: string, recordId?: unknown, isFull?: boolean | None): string {
    return placed(isFull, entityAddress(modelName, recordId));
  },

  /** Of the details of a record all are read, unless paging says otherwise. */
  buildUrlForSelectQuery(
    isFull: boolean | None,
    recordId: unknown,
    filter: Filter | None,
    queryConfig: QueryConfig,
    isAssociation?: boolean | None,
    paging?: Paging | None,
  ): string {
    // Paging that is given wins, also for details; a query that isn't for details and has none
    // passes null on.
    const page = paging ?? (isAssociation ? { top: AllRecords } : null);
    return placed(isFull, readAddress({ queryConfig, recordId, filter, paging: page }));
  },

  buildUrl(
    action: string,
    recordId: unknown,
    filter: Filter | None,
    queryConfig: QueryConfig | None,
    paging?: Paging | None,
  ): string {
    if (action === "batch") return fullAddress("$batch");
    if (action === "read") {
      return this.buildUrlForSelectQuery(true, recordId, filter, queryConfig as QueryConfig, false, paging);
    }
    // A new entity is posted to the collection, so its identifier is left out even if it's known:
    // ContactCollection for create, ContactCollection(guid'c1') for update.
    return this.buildUrlForModel(queryConfig?.modelName ?? "", action === "create" ? null : recordId, true);
  },

  buildUrlForCount(modelName: string, filter?: Filter | None, isShort?: boolean | None): string {
    // The flag runs the other way here: left out, it gives the full address.
    return placed(!isShort, countAddress(modelName, filter));
  },

  /** Where a file is read: its address may also stand in an image, whose request has no headers of ours. */
  buildUrlForBinaryColumn(modelName: string, recordId: unknown, column: string): string {
    return `${this.buildUrlForFileUpload(modelName, recordId, column)}?ForceUseSession=true&X-Quovane-Mobile=true`;
  },

  buildUrlForFileUpload(modelName: string, recordId: unknown, column: string): string {
    return fullAddress(fileAddress(modelName, recordId, column));
  },

  encodeFilterToUrl(model: BaseModelClass, filter?: Filter | None): string {
    return writeFilter(filter, model);
  },

  getColumnConfigByPath(path: string, model: BaseModelClass): ColumnConfig | undefined {
    // Of a path such as Account.Name the last step counts, which is the column at its end; with no
    // steps the result is undefined.
    return stepsOf(model, path).at(-1)?.column;
  },

  encodeIdParam: (id: unknown): string | undefined => (id ? writeKey(id) : undefined),

  encodeDateParam: (date: Date | None): string | undefined => (date ? writeDate(date) : undefined),

  encodeStringOrNumberParam: (value: unknown): unknown => (typeof value === "string" ? writePlain(value) : value),

  encodeParam(value: unknown, type?: ColumnType): unknown {
    // Dates are tested first and strings next, and the type is passed on for both; a number or
    // null goes through unchanged.
    if (isDate(value)) return writeDate(value, type);
    return typeof value === "string" ? writeText(value, type) : value;
  },

  // The text is decoded before the cut, which takes off the eight characters of the leading word
  // and leaves what follows.
  formatDateTimeOffset: (date: Date): string => decodeURIComponent(writeDate(date)).slice("datetime".length),
};

enter(urlBuilder, ["Quovane.OData.UrlBuilder"]);
