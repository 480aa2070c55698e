/*
 * Turns what the server answered into records and hands them to the operation that asked, as its
 * result set or, for several models, as stores kept by model name. A batch is first reduced to the
 * data of its parts, which are matched to queries and associations by position alone, so they must
 * come in the order of the requests. Records are read before anything is set on the operation: a
 * list that can't be read leaves it without a result.
 */
import { ServerNotReachableException } from "#core/failures/exceptions";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import type { DataOperation } from "#data/proxies/dataOperation";
import { proxyUtils } from "#data/proxies/proxyUtils";
import type { QueryConfig } from "#data/queries/queryConfig";
import { classOf } from "#database/sql/models";
import { enter } from "#toolkit/classes/registry";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import type { ResultSet } from "#toolkit/records/operation";
import { Store } from "#toolkit/records/store";
import { type Entity, entityReader } from "./entities";
import { associationsOf } from "./requests";

/** What came of one request of a batch. */
export interface PartAnswer {
  data?: unknown;
  statusCode?: number;
  /** Only of a request that was refused, with its whole answer. */
  message?: string;
  response?: unknown;
}

export interface BatchAnswer {
  __batchResponses: (PartAnswer | { __changeResponses: PartAnswer[] })[];
}

export type EntityAnswer = BatchAnswer | Entity | string;

const resultsOf = (data: unknown): Entity[] | undefined => {
  // Data may be missing or a bare string, and both count as no list; an empty list is still a
  // list.
  const { results } = (data ?? {}) as { results?: unknown };
  return Array.isArray(results) ? results : undefined;
};

/** Turns the answers of entity data into the results of operations. */
export const responseParser = {
  parseResponseToOperationResult(operation: DataOperation, answer: EntityAnswer, isBatch?: boolean): void {
    if (operation.config.multipleModels) this.parseResponseForMultipleModels(operation, answer as BatchAnswer);
    else this.parseResponseForSingleModel(operation, answer, isBatch);
  },

  parseResponseForSingleModel(operation: DataOperation, answer: EntityAnswer, isBatch?: boolean): void {
    const queryConfig = operation.config.queryConfig as QueryConfig;
    // Outside a batch there is one answer and no details, so a query that names associations of
    // the model needs isBatch to be set.
    const [main, ...details] = isBatch ? this.getBatchResponses(answer as BatchAnswer).map(dataOf) : [answer];
    // A list means that records were queried, and the details aren't looked at; a single entity
    // goes on below.
    if (resultsOf(main)) {
      const records = this.parseRecords(main as Entity, queryConfig);
      setResult(operation, { records, total: proxyUtils.calculateTotalRecords(operation, records.length) });
      return;
    }
    const record = this.convertDataToRecord(main as Entity, queryConfig);
    const associations = associationsOf(classOf(queryConfig.modelName).getAssociations(), queryConfig);
    // associationsOf also lists the details in readRequests, so the order agrees: the first
    // association belongs to part 1 of the batch, as part 0 is the record.
    for (const [place, { association, queryConfig }] of associations.entries()) {
      const store = record.getAssociationStore(association.getName());
      store.suspendEvents();
      store.add(this.parseRecords(details[place] as Entity, queryConfig));
      store.resumeEvents(true);
    }
    setResult(operation, { records: [record], total: 1 });
  },

  parseResponseForMultipleModels(operation: DataOperation, answer: BatchAnswer): void {
    const { queryConfigs = [] } = operation.config;
    const stores = KeyedCollection.create() as KeyedCollection<Store>;
    const parts = this.getBatchResponses(answer).map(dataOf);
    for (const [place, queryConfig] of queryConfigs.entries()) {
      const model: BaseModelClass = classOf(queryConfig.modelName);
      const store = Store.create({ model });
      // A part that was refused has no data, so parseRecords throws and none of the stores reach
      // the operation.
      store.add(this.parseRecords(parts[place] as Entity, queryConfig));
      stores.add(model.getName(), store);
    }
    operation.config.multipleModelsResult = stores;
  },

  parseResponseToOperationResultForCount(operation: DataOperation, answer: EntityAnswer, isBatch?: boolean): void {
    // The count comes as text: "17" becomes a total of 17 with no records beside it.
    const text = isBatch ? dataOf(this.getBatchResponses(answer as BatchAnswer)[0]) : answer;
    setResult(operation, { records: [], total: Number.parseInt(String(text), 10) });
  },

  /** The answers to the parts of a batch, or to those of the change set with which it begins. */
  getBatchResponses({ __batchResponses: parts }: BatchAnswer, fromChangeSet?: boolean): PartAnswer[] {
    if (!fromChangeSet) return parts as PartAnswer[];
    // Undefined if the batch is empty or begins with something other than a change set.
    return (parts[0] as { __changeResponses?: PartAnswer[] } | undefined)?.__changeResponses as PartAnswer[];
  },

  /** An answer without a list doesn't say that there are no records. */
  parseRecords(answer: Entity | undefined, queryConfig: QueryConfig): BaseModel[] {
    const entities = resultsOf(answer);
    if (!entities) throw ServerNotReachableException.create();
    return entities.map(entityReader(queryConfig));
  },

  convertDataToRecord: (entity: Entity, queryConfig: QueryConfig): BaseModel => entityReader(queryConfig)(entity),
};

const dataOf = (part: PartAnswer | undefined) => part?.data;

function setResult(operation: DataOperation, resultSet: ResultSet): void {
  // count is the number of records at hand, total what the caller worked out: after a count
  // request they are 0 and, say, 17.
  operation.resultSet = { ...resultSet, count: resultSet.records.length, success: true };
  operation.updateResultSet(resultSet);
}

enter(responseParser, ["Quovane.OData.ResponseParser"]);
