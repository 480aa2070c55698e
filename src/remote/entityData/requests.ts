/*
 * Builds requests as plain objects of address, method and body, for one record or for a record
 * with its details. changeRequest makes each change, and createRequests and updateRequests put the
 * record's own first and then those of the details that associationsOf finds; readRequests keeps
 * the same order for reads. The addresses are relative to the service endpoint. batchOf wraps such
 * a list, as it stands or as one change set.
 */
import { InvalidParameterException } from "#core/failures/exceptions";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import type { QueryConfig } from "#data/queries/queryConfig";
import { AllRecords } from "#data/stores/paging";
import { recordPageService } from "#database/services/recordPage";
import { classOf } from "#database/sql/models";
import type { HasManyAssociation } from "#toolkit/records/association";
import type { Associations } from "#toolkit/records/associations";
import type { RecordModel } from "#toolkit/records/record";
import { entityAddress, type Reading, readAddress } from "./address";
import { type EntityBody, referTo, writeEntity } from "./body";

/** One request for entity data, alone or as a part of a batch. */
export interface EntityRequest {
  requestUri: string;
  method: string;
  headers?: Record<string, string | boolean> | undefined;
  /** An entity, the requests of a batch, or the path of a file. */
  data?: unknown;
  timeoutMS?: number;
}

/** Changes that are made all together or not at all. */
export interface ChangeSet {
  __changeRequests: EntityRequest[];
}

export interface BatchBody {
  __batchRequests: (EntityRequest | ChangeSet)[];
}

export type Change = "create" | "update" | "destroy";

export const methods = { create: "POST", read: "GET", update: "MERGE", destroy: "DELETE" } as const;

export const get = (requestUri: string): EntityRequest => ({ requestUri, method: methods.read });

/** Without an identifier a change would mean every record. */
export function recordAddress(modelName: string, id: unknown): string {
  // An empty string and 0 are refused like null, since entityAddress without an identifier gives
  // the address of the collection.
  if (!id) throw InvalidParameterException.create({ parameter: `${modelName}.Id` });
  return entityAddress(modelName, id);
}

export function changeRequest(action: Change, record: BaseModel, queryConfig: QueryConfig): EntityRequest {
  const isNew = action === "create";
  const { modelName } = record;
  const requestUri = isNew ? entityAddress(modelName) : recordAddress(modelName, record.getPrimaryColumnValue());
  const request = { requestUri, method: methods[action] };
  // A deletion needs no body, so queryConfig isn't read for it. For the others isNew tells
  // writeEntity whether to write the values that are set or just the changed ones.
  return action === "destroy" ? request : { ...request, data: writeEntity(record, queryConfig, isNew) };
}

/** The associations that a query names and the model has. */
export function associationsOf(
  associations: Associations,
  { associationsConfig }: QueryConfig,
): { association: HasManyAssociation; queryConfig: QueryConfig }[] {
  const found: { association: HasManyAssociation; queryConfig: QueryConfig }[] = [];
  associationsConfig.eachKey((name, queryConfig) => {
    const association = associations.get(String(name));
    // A name that the model doesn't know is passed over in silence. The order is that of the
    // query, and responseParser walks the same list to match the parts of an answer by place.
    if (association && queryConfig) found.push({ association, queryConfig });
  });
  return found;
}

/** A record, and after it the details of each association that the query names. */
export function readRequests({ queryConfig, recordId, ...reading }: Reading): EntityRequest[] {
  const model = classOf(queryConfig.modelName);
  const details = associationsOf(model.getAssociations(), queryConfig).map(({ association, queryConfig }) => {
    const { foreignKey, filters } = association as HasManyAssociation & { filters?: Filter | null };
    const byOwner = Filter.create({ property: foreignKey, value: recordId ?? null });
    // The association's own filter, if there is one, is joined to the one by owner and doesn't
    // replace it.
    const filter = filters ? Filter.group([byOwner, filters]) : byOwner;
    // The page may set how many details to read; without such a setting AllRecords is asked for,
    // which shows as $top=-1 in the address.
    const { pagingConfig } = recordPageService().getColumnSetConfig(model.getName(), association.getName());
    return get(readAddress({ queryConfig, filter, paging: pagingConfig ?? { top: AllRecords } }));
  });
  // The record has to come first: responseParser takes the first part of the answer for it and the
  // rest for the details.
  return [get(readAddress({ queryConfig, recordId, ...reading })), ...details];
}

/** A new record, and its details, which refer to it before it has been made. */
export function createRequests(record: BaseModel, queryConfig: QueryConfig): EntityRequest[] {
  // The details' $1 stands for the part with this Content-ID, which only works while both are in
  // the same change set.
  const parent = { ...changeRequest("create", record, queryConfig), headers: { "Content-ID": "1" } };
  const details = associationsOf(record.associations, queryConfig).flatMap(({ association, queryConfig }) =>
    detailsIn(record, association)
      .getNewRecords()
      .map((detail) => {
        const { data, ...request } = changeRequest("create", detail as BaseModel, queryConfig);
        // The foreign key is put in last and so replaces whatever the detail had there.
        return { ...request, data: { ...(data as EntityBody), [association.foreignKey]: referTo("$1") } };
      }),
  );
  return [parent, ...details];
}

/** What has changed of a record and of its details. */
export function updateRequests(record: BaseModel, queryConfig: QueryConfig): EntityRequest[] {
  const details = associationsOf(record.associations, queryConfig).flatMap(({ association, queryConfig }) => {
    const store = detailsIn(record, association);
    const of = (action: Change, records: readonly RecordModel[]) =>
      records.map((detail) => changeRequest(action, detail as BaseModel, queryConfig));
    return [
      ...of("update", store.getUpdatedRecords()),
      ...of("create", store.getNewRecords()),
      ...of("destroy", store.getRemovedRecords()),
    ];
  });
  // An unchanged record gets no request of its own; if the details haven't changed either, the
  // list is empty.
  return record.dirty ? [changeRequest("update", record, queryConfig), ...details] : details;
}

const detailsIn = (record: BaseModel, association: HasManyAssociation) =>
  record.getAssociationStore(association.getName());

export function batchOf(requests: readonly EntityRequest[], asChangeSet?: boolean | null): BatchBody {
  // An empty list stays an empty batch and doesn't become a change set with nothing in it.
  const isSet = asChangeSet && requests.length > 0;
  return { __batchRequests: isSet ? [{ __changeRequests: [...requests] }] : [...requests] };
}
