/*
 * Computes address, method and body for reads, writes, counts, file uploads and batches of entity
 * data, and sends nothing itself. Control enters mostly at buildRequest, which has buildUrl choose
 * the address and then adds a batch body, the written record or no body at all. Batch bodies come
 * from getBatchRequestData, which either builds requests for one record or query, or wraps
 * requests prepared elsewhere. No state is kept between calls, but several methods reach each
 * other through `this`, so they must be called on the object and not detached from it.
 */
import { encodeAddressPart } from "#core/addresses/addresses";
import type { ColumnType } from "#core/vocabulary/enums";
import type { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { primaryColumnOf } from "#data/models/modelUtils";
import type { QueryConfig } from "#data/queries/queryConfig";
import { enter } from "#toolkit/classes/registry";
import { entityAddress, type Paging, readAddress } from "./address";
import { type EntityBody, type Reference, writeEntity, writeMoment, writeReference } from "./body";
import {
  type BatchBody,
  batchOf,
  type Change,
  type ChangeSet,
  changeRequest,
  createRequests,
  type EntityRequest,
  get,
  methods,
  readRequests,
  recordAddress,
  updateRequests,
} from "./requests";
import { fullAddress, urlBuilder } from "./urlBuilder";

/** What one operation asks of entity data. */
export interface RequestConfig extends Paging {
  /**
   * Left out, it counts as a read, except in a batch: there, with no record either, the prepared
   * requests are taken instead.
   */
  action?: Change | "read";
  isBatchRequest?: boolean;
  /** The record to write; of a read its identifier. */
  record?: unknown;
  queryConfig?: QueryConfig | null | undefined;
  /** Those of a read: `Id` names the record to read, others are added to the address. */
  params?: Record<string, unknown>;
  /** Of a read of several models a list, by place. */
  filters?: Filter | readonly (Filter | null | undefined)[] | null;
  multipleModels?: boolean;
  queryConfigs?: readonly QueryConfig[];
  /** Prepared requests, which become a batch; as a change set all of them are done or none. */
  requests?: readonly EntityRequest[];
  asChangeRequests?: boolean;
}

export interface CountRequestConfig {
  modelName: string;
  filters?: Filter | null;
  buildShortPath?: boolean;
  isBatchRequest?: boolean;
}

/** Turns operations on data into the requests that the server's entity data takes. */
export const requestBuilder = {
  ActionMethods: methods,

  // The order of the tests matters: multipleModels wins over isBatchRequest, and both win over the
  // action, which then no longer decides the method, since a batch is posted.
  buildRequest(config: RequestConfig): EntityRequest {
    const { action, record, isBatchRequest, multipleModels, top, skip, skipToken } = config;
    // Paging belongs to lists, so it is dropped as soon as a record or its identifier is given.
    const paging = record ? null : { top, skip, skipToken };
    const requestUri = this.buildUrl(config, paging);
    if (multipleModels) {
      const { queryConfigs = [], filters } = config;
      return { requestUri, method: "POST", data: this.buildRequestForMultipleModels(queryConfigs, filters, paging) };
    }
    if (isBatchRequest) return { requestUri, method: "POST", data: this.getBatchRequestData(config, paging) };
    const method = methods[action ?? "read"];
    // Reads and deletions are told fully by method and address, so they carry no data.
    if (action !== "create" && action !== "update") return { requestUri, method };
    const data = this.convertRecordToData(action, record as BaseModel, config.queryConfig as QueryConfig);
    return { requestUri, method, data };
  },

  buildUrl(config: RequestConfig, paging?: Paging | null): string {
    const { action = "read", record, params, filters, multipleModels, isBatchRequest } = config;
    // A batch has one address whatever it holds; the parts carry their own.
    if (multipleModels || isBatchRequest) return urlBuilder.buildUrl("batch", null, null, null);
    const written = record as BaseModel;
    // A new record is sent to the address of its model, while a change or deletion needs the
    // primary value in the address.
    if (action === "create") return fullAddress(entityAddress(written.modelName));
    if (action !== "read") return fullAddress(recordAddress(written.modelName, written.getPrimaryColumnValue()));
    // The identifier is taken out under the model's own primary column, so that it isn't repeated
    // among the further parameters.
    const { [primaryColumnOf(config.queryConfig?.modelName ?? "")]: id, ...further } = params ?? {};
    const url = urlBuilder.buildUrl(action, id, filters as Filter | null, config.queryConfig, paging);
    return id ? url : addToQuery(url, further);
  },

  buildRequestForMultipleModels(
    queryConfigs: readonly QueryConfig[],
    filters?: RequestConfig["filters"],
    paging?: Paging | null,
  ): BatchBody {
    // Filters match models by place: the second filter goes to the second query. A filter that
    // isn't in a list is applied to none of them.
    const filterAt = (place: number) => (Array.isArray(filters) ? filters[place] : null);
    return batchOf(
      queryConfigs.map((queryConfig, place) => get(readAddress({ queryConfig, filter: filterAt(place), paging }))),
    );
  },

  getBatchRequestData(config: RequestConfig, paging?: Paging | null): BatchBody {
    // An explicit "read" without a record still lands in buildBatchRequest, as a read of a list.
    const isOfRecord = config.record || config.action;
    return isOfRecord
      ? this.buildBatchRequest(config, paging)
      : this.buildBatchRequestData(config.requests ?? [], config.asChangeRequests);
  },

  /** A record with its details: read, or changed all together. */
  buildBatchRequest({ action, record, queryConfig, filters }: RequestConfig, paging?: Paging | null): BatchBody {
    const query = queryConfig as QueryConfig;
    // The cast holds for writes only; for a read the same field is the bare identifier, which is
    // why the last line passes `record` on.
    const written = record as BaseModel;
    if (action === "create") return batchOf(createRequests(written, query), true);
    if (action === "update") return batchOf(updateRequests(written, query), true);
    // A deletion is a single request, yet it goes into a change set as creations and updates do.
    if (action === "destroy") return batchOf([changeRequest(action, written, query)], true);
    return batchOf(readRequests({ queryConfig: query, recordId: record, filter: filters as Filter | null, paging }));
  },

  buildBatchRequestData: batchOf,

  /** The requests of a batch, or those of the change set with which it begins. */
  getBatchRequestsFromData({ __batchRequests: parts }: BatchBody, fromChangeSet?: boolean) {
    // Without the flag, or when the first part is no change set, the parts themselves are
    // returned; an empty batch gives its empty list.
    return (fromChangeSet && (parts[0] as ChangeSet | undefined)?.__changeRequests) || parts;
  },

  buildRequestForCount({ modelName, filters, buildShortPath, isBatchRequest }: CountRequestConfig): EntityRequest {
    const request = get(urlBuilder.buildUrlForCount(modelName, filters, buildShortPath));
    // Wrapped, the count becomes a POST whose only part is the GET, outside any change set.
    return isBatchRequest ? this.buildRequest({ isBatchRequest, requests: [request] }) : request;
  },

  /** The path of the local file stands in the place of the body. */
  buildRequestForFileUpload({ record, column }: { record: BaseModel; column: string }) {
    // No method is set here, so the caller has to supply it.
    const requestUri = urlBuilder.buildUrlForFileUpload(record.modelName, record.getPrimaryColumnValue(), column);
    return { requestUri, data: record.get(column) };
  },

  // The address is not passed through fullAddress, unlike that of a deletion made by buildRequest.
  buildRequestForDelete: ({ modelName, recordId }: { modelName: string; recordId: unknown }): EntityRequest => ({
    requestUri: recordAddress(modelName, recordId),
    method: methods.destroy,
  }),

  buildChangeRequest: changeRequest,

  // Gives one request per record in the order of the records, not yet wrapped in a batch.
  buildChangeRequests: (action: Change, records: readonly BaseModel[], queryConfig: QueryConfig): EntityRequest[] =>
    records.map((record) => changeRequest(action, record, queryConfig)),

  convertRecordToData: (action: Change, record: BaseModel, queryConfig: QueryConfig): EntityBody =>
    writeEntity(record, queryConfig, action === "create"),

  parseDateTimeColumnValue: (type: ColumnType, value: unknown): unknown => writeMoment(type, value),

  buildValueForLookupUpdate: (modelName: string, value: unknown): Reference | null => writeReference(modelName, value),

  makeGetRequest: get,
};

/**
 * Names and values are encoded one by one before joining, so a "&" or "=" inside a value can't
 * split the query. With a=1 and b=2, "x" becomes "x?a=1&b=2" and "x?y=3" becomes "x?y=3&a=1&b=2".
 * Without parameters the address stays as it is; an undefined value is written as the word
 * "undefined".
 */
function addToQuery(url: string, params: Readonly<Record<string, unknown>>): string {
  const pairs = Object.entries(params).map((pair) => pair.map((part) => encodeAddressPart(String(part))).join("="));
  return pairs.length > 0 ? `${url}${url.includes("?") ? "&" : "?"}${pairs.join("&")}` : url;
}

enter(requestBuilder, ["Quovane.OData.RequestBuilder"]);
