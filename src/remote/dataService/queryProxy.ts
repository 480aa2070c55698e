/*
 * Serves reads and counts from one given select query, building a new query from it for each page
 * and each count. These run through executeQuery, whose rows become records by way of
 * createRecordFn, or a single number for a count. The outcome goes to setResult on the same
 * serving object that supplied the operation's limits.
 */
import { Proxies, QueryType } from "#core/vocabulary/enums";
import { SelectQuery } from "#data/dataService/queries";
import type { BaseModel } from "#data/models/baseModel";
import type { DataOperation } from "#data/proxies/dataOperation";
import { proxyUtils } from "#data/proxies/proxyUtils";
import { BaseOnlineProxy } from "#remote/proxies/baseOnlineProxy";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { OperationCallback } from "#toolkit/records/proxy";
import { executeQuery } from "./execution";
import { countIn, type QueryRow, type SelectResult } from "./queryAnswers";

/** Pages through the rows of a query that is given, and has each turned into a record. */
@published("Quovane.Proxy.QueryProxy", { also: ["Quovane.QueryProxy"], type: Proxies.Query })
export class QueryProxy extends options(BaseOnlineProxy, {
  query: null as SelectQuery | null,
  createRecordFn: (() => undefined) as unknown as (row: QueryRow) => BaseModel,
}) {
  override read(operation: DataOperation, callback?: OperationCallback | null, scope?: unknown): void {
    this.serve(operation, callback, scope, (serving) => async () => {
      const { isCancelable, cancellationId } = operation.config;
      // Asked of serving and not of this, because the page's limit and start are read from its
      // served.
      const query = serving.updateQueryByOperation();
      const result = await executeQuery(QueryType.Select, { query, isCancelable, cancellationId });
      serving.processSelectResponse(result as SelectResult);
    });
  }

  override getTotalCount(operation: DataOperation, callback?: OperationCallback | null, scope?: unknown): void {
    this.serve(operation, callback, scope, (serving) => async () => {
      const { rootSchemaName, filters } = serving.query as SelectQuery;
      // Keeps the filters but no limit or start, so the total covers all pages.
      const query = SelectQuery.createCountQuery({ modelName: rootSchemaName as string, filters });
      const { cancellationId } = operation.config;
      serving.processCountResponse((await executeQuery(QueryType.Select, { query, cancellationId })) as SelectResult);
    });
  }

  /** A query of its own for each page: several may be on their way. */
  updateQueryByOperation(): SelectQuery {
    const { limit: rowCount = null, start: rowsOffset = null } = this.served;
    // The page stands behind the copied configuration and so replaces any limits in it. A start of
    // 20 and a limit of 10 give rowsOffset 20 and rowCount 10; where the operation has none, both
    // become null.
    return SelectQuery.create({ ...this.query?.getCurrentConfig(), rowCount, rowsOffset });
  }

  processSelectResponse({ rows }: SelectResult): void {
    const { served } = this;
    const records = rows.map((row) => this.convertDataToRecord(row));
    const isRead = served.action === "read";
    // For a read, the total is worked out from the operation and the number of rows found. For any
    // other action it is that number itself: 7 rows give 7.
    this.setResult(records, isRead ? proxyUtils.calculateTotalRecords(served, records.length) : records.length);
  }

  processCountResponse({ rows }: SelectResult): void {
    // The number stands in the first row, under the alias for counts, and no records come with it.
    this.setResult([], countIn(rows));
  }

  convertDataToRecord(row: QueryRow): BaseModel {
    const record = this.createRecordFn(row);
    // Needs a record from createRecordFn. The default gives none, so a proxy that reads rows has
    // to be given a function of its own.
    record.commit();
    return record;
  }
}
