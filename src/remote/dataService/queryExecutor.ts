/*
 * Takes a query object and a set of callbacks, and runs the query through the platform's Manager.
 * Changes without any condition are refused first; then local queries go straight to runQuery,
 * while all others pass through the request manager, which calls runQuery itself. There the query
 * becomes plain data, the Manager's callbacks become a promise, and the raw answer is parsed,
 * timed and handed to the caller. The call's configuration is shared along the way: runQuery
 * writes the number of sendings and the means to abort into it.
 */
import { InvalidParameterException, PluginException } from "#core/failures/exceptions";
import { dataServiceUtils } from "#core/responses/dataServiceUtils";
import { serializer } from "#core/serializing/serializer";
import { performanceCounter } from "#core/usage/performanceCounter";
import { genGuid } from "#core/values/guid";
import { DataSourceType, QueryType, SpecialSymbolTypes } from "#core/vocabulary/enums";
import type { BaseQueryColumn, EntityQueryColumn } from "#data/dataService/columns";
import { FilterGroup, type QueryFilter } from "#data/dataService/filters";
import { type BaseQuery, BatchQuery, DeleteQuery, SelectQuery, UpdateQuery } from "#data/dataService/queries";
import { SysLogManager } from "#database/usage/sysLogManager";
import { BasePlatformClass } from "#device/facades/basePlatformClass";
import type { SendingConfig } from "#remote/requests/requestItem";
import { requestManager } from "#remote/requests/requestManager";
import { answer, promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { classNameOf } from "#toolkit/classes/registry";
import { queryExecutorDataParser, type SelectResult } from "./queryAnswers";

export type Query = BaseQuery | BatchQuery;

export interface QueryCall extends SendingConfig {
  query: Query;
  /** The server unless given. */
  dataSourceType?: DataSourceType | null;
  suppressRequestEvents?: boolean | undefined;
  /** How often the query has been on its way. */
  sendings?: number;
}

/** A query as plain data, and who runs it. */
export interface PlainQuery {
  parameters: Record<string, unknown>;
  dataSourceType?: DataSourceType | null | undefined;
  isCancelable?: boolean | null | undefined;
  success: (answer?: unknown) => void;
  // biome-ignore lint/suspicious/noExplicitAny: the exceptions of all services
  failure: (exception: any) => void;
  /**
   * What success and failure are called on, for callbacks that rely on their own this.
   */
  scope?: unknown;
}

export interface RunningQuery {
  /** Aborts the query, and calls back when it has ended. */
  abortFn(callback?: () => void): void;
}

export type QueryAction = "executeSelect" | "executeInsert" | "executeUpdate" | "executeDelete" | "executeBatch";
/**
 * A manager may support just some of the actions; runQuery throws a PluginException for one it
 * lacks.
 */
export type QueryManager = { [Action in QueryAction]?: (query: PlainQuery) => RunningQuery };

/**
 * A new query type needs an entry here, since execute does nothing for a type it can't find.
 */
const actions = new Map<QueryType, QueryAction>([
  [QueryType.Select, "executeSelect"],
  [QueryType.Insert, "executeInsert"],
  [QueryType.Update, "executeUpdate"],
  [QueryType.Delete, "executeDelete"],
  [QueryType.Batch, "executeBatch"],
]);

/** Runs queries of the data service's kind, at the server or on the local database. */
@published("Quovane.nativeApi.QueryExecutor", { also: ["Quovane.QueryExecutor"] })
export class QueryExecutor extends BasePlatformClass {
  declare static Manager: QueryManager | undefined;

  static override isSupported(): boolean {
    return true;
  }

  static execute(type: QueryType, config: QueryCall): void {
    const action = actions.get(type);
    if (action) this[action](config);
  }

  static executeSelect(config: QueryCall): void {
    this.issue("executeSelect", config);
  }

  static executeInsert(config: QueryCall): void {
    this.issue("executeInsert", config);
  }

  static executeUpdate(config: QueryCall): void {
    this.issue("executeUpdate", config);
  }

  static executeDelete(config: QueryCall): void {
    this.issue("executeDelete", config);
  }

  static executeBatch(config: QueryCall): void {
    this.issue("executeBatch", config);
  }

  /** The server's queries go the way of all its requests. */
  private static issue(action: QueryAction, config: QueryCall): void {
    const { query, dataSourceType, suppressRequestEvents } = config;
    // Stands before the choice between device and server, so it holds for both. The refusal goes
    // out through answer, and the caller gets it like any other failure.
    if (reachesAll(query)) {
      answer(config, () => {
        throw InvalidParameterException.create({ parameter: "filters" });
      });
    } else if (dataSourceType === DataSourceType.SQLite) this.runQuery(action, config);
    else {
      requestManager.issueRequest({
        // Uses the configuration that the request manager hands over, so that the outcome goes to
        // the callbacks in it.
        requestFn: (given) => this.runQuery(action, given),
        requestFnConfig: config,
        responseToStatusCodeFn: dataServiceUtils.getStatusCodeFromException,
        isNativeRequest: true,
        suppressRequestEvents: suppressRequestEvents === true,
      });
    }
  }

  private static runQuery(action: QueryAction, config: QueryCall): void {
    const { query, dataSourceType, isCancelable } = config;
    // Counted on the configuration itself, so the number lasts from one sending to the next:
    // undefined becomes 1, and a second run with the same object makes it 2.
    config.sendings = (config.sendings ?? 0) + 1;
    answer(config, async () => {
      const stopwatch = performanceCounter.start();
      try {
        const given = await promised<unknown>((answers) => {
          // Looked up at each run and not kept, so a Manager that is set later is still found.
          const run = this.Manager?.[action];
          if (!run) throw PluginException.create({ className: "QueryExecutor", method: action });
          const parameters = serializer.getSerializableProperty(query, true) as PlainQuery["parameters"];
          // The native side is asked to abort by this key. One that the serialized query already
          // brings is kept.
          parameters.key ??= genGuid();
          // The method was taken off its Manager and needs it back as this:
          // HybridQueryExecutorManager calls this.run inside. Storing abortFn on the configuration
          // lets its holder abort while the answer is still awaited.
          config.abortFn = run.call(this.Manager, { parameters, dataSourceType, isCancelable, ...answers }).abortFn;
        });
        // Parsing is part of the answer: a select that comes back without rows throws here and
        // ends as a failure, although the Manager reported success.
        const result = parseAnswer(query, given);
        this.logDuration(query, result, performanceCounter.getDuration(stopwatch));
        return [result];
      } finally {
        // Removes the measurement after a failure, too. It has to come last, because the duration
        // is read from the stopwatch above.
        performanceCounter.remove(stopwatch);
      }
    });
  }

  private static logDuration(query: Query, result: unknown, duration: number): void {
    if (SysLogManager.isEnabled()) {
      SysLogManager.write({ message: describe(query, result), duration, component: classNameOf(this) });
    }
  }
}

/** Of a change there may be nothing to tell. */
function parseAnswer(query: Query, given: unknown): unknown {
  // A select's answer is a list with the result as its first item. If null came instead,
  // parseSelect gets undefined and throws.
  if (query instanceof SelectQuery) return queryExecutorDataParser.parseSelect((given as [SelectResult] | null)?.[0]);
  if (query instanceof BatchQuery) return queryExecutorDataParser.parseBatch(query, given as unknown[] | null);
  // Null, false, 0 and an empty text all reach the caller as undefined.
  return given || undefined;
}

/**
 * Whether a change would reach every record. A condition may come to nothing on its way here, as one for a list of
 * identifiers does when the list is empty: then the caller meant no record.
 */
function reachesAll(query: Query): boolean {
  // One change without a condition is enough to refuse the whole batch. A batch without queries
  // passes.
  if (query instanceof BatchQuery) return query.queries?.some(reachesAll) ?? false;
  // Selects and inserts pass without a filter, as they change no existing record.
  return (query instanceof UpdateQuery || query instanceof DeleteQuery) && !isCondition(query.filters);
}

function isCondition(filter: QueryFilter | null): boolean {
  if (!filter?.isEnabled) return false;
  // A group counts only if it is enabled and a condition somewhere inside it counts as well. An
  // enabled group that holds nothing but an empty group is therefore no condition, while a single
  // enabled comparison is one.
  return !(filter instanceof FilterGroup) || Object.values(filter.items).some(isCondition);
}

/** For the usage statistics: nothing of what was asked for by value. */
function describe(query: Query, result: unknown): string {
  if (query instanceof BatchQuery) {
    return `BatchQuery [Schemas: ${query.queries?.map(({ rootSchemaName }) => rootSchemaName).join(",")}]`;
  }
  if (!(query instanceof SelectQuery)) return `${classNameOf(query)} []`;
  const pathOf = (column: BaseQueryColumn | string) =>
    typeof column === "string" ? column : (column as EntityQueryColumn).columnPath;
  const { rootSchemaName, columns, filters } = query;
  // Of the filters only their presence is told, as true or false, because they hold the values
  // asked for.
  const asked = `Schema: ${rootSchemaName}; Columns: ${columns?.map(pathOf).join(",")}; Filters: ${Boolean(filters)}`;
  const count = (result as SelectResult | undefined)?.rows.length;
  return `SelectQuery [${asked}]${SpecialSymbolTypes.Text.newLine} Result: ${count}`;
}
