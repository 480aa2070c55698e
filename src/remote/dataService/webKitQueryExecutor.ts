/*
 * Sends select queries to the data service over HTTP and passes the outcome to the `success` or
 * `failure` that the query brings along. Single selects and batches are both rewritten by `adapt`
 * and then share `post`, to which they give the service method, the body and a function that
 * shapes the answer. The caller gets an `abortFn` at once and the outcome later, except for a
 * single select on SQLite, which is answered with no rows on the spot.
 */
import { type Exception, ServerNotReachableException } from "#core/failures/exceptions";
import { serviceUtils } from "#core/responses/serviceUtils";
import { DataSourceType, OrderDirection, QueryExpressionType, WebRequestTimeouts } from "#core/vocabulary/enums";
import { AllRecords } from "#data/stores/paging";
import { Ajax } from "#remote/requests/ajax";
import type { HttpResponse } from "#remote/requests/httpRequest";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { isEmpty } from "#toolkit/objects";
import type { PlainQuery, RunningQuery } from "./queryExecutor";
import { type DataServiceMethod, DataServiceMethods, serviceRequest } from "./serviceRequest";

type Plain = Readonly<Record<string, unknown>>;
type PlainColumn = string | { alias?: string | null; expression?: { columnPath?: string } | null };

/** Asks the server's data service right from a browser: it can read there, not write. */
class WebKitQueryExecutorManager extends Base {
  executeSelect(query: PlainQuery): RunningQuery {
    if (query.dataSourceType === DataSourceType.SQLite) {
      // biome-ignore lint/suspicious/noConsole: for whoever tries the application in a browser
      console.log("There is no SQLite implementation of QueryExecutor for WebKit");
      // `success` runs before this method returns, so the caller doesn't hold its `RunningQuery`
      // yet. Nothing is left to abort afterwards, and `abortFn` just calls back.
      query.success.call(query.scope, [{ rows: [] }]);
      return { abortFn: (callback) => callback?.() };
    }
    return this.post(DataServiceMethods.Select, adapt(query.parameters), query, (answer) => [answer]);
  }

  executeBatch(query: PlainQuery): RunningQuery {
    const __type = "Quovane.Nui.ServiceModel.DataContract.SelectQuery";
    // `__type` comes first in the object, so a query that has a `__type` of its own keeps it.
    const items = (query.parameters.queries as Plain[]).map((each) => ({ __type, ...adapt(each) }));
    // Each result gets a list of its own: two selects give [[a], [b]], where a single select gives
    // [a].
    return this.post(DataServiceMethods.Batch, { items }, query, (answer) =>
      (answer as { queryResults: unknown[] }).queryResults.map((result) => [result]),
    );
  }

  private post(
    method: DataServiceMethod,
    body: object,
    { success, failure, scope, isCancelable }: PlainQuery,
    read: (answer: unknown) => unknown,
  ): RunningQuery {
    const fail = (exception: Exception) => failure.call(scope, exception);
    const call = Ajax.request({
      ...serviceRequest(method, body),
      isCancelable,
      timeout: WebRequestTimeouts.Ajax,
      success: ({ responseText }) => {
        let answer: unknown;
        try {
          // `read` belongs inside the `try`: a batch answer without a list of `queryResults` is
          // then reported as a failure, like text that is no JSON.
          answer = read(JSON.parse(responseText));
        } catch {
          fail(ServerNotReachableException.create());
          return;
        }
        // Stays outside the `try`, or an error thrown by the caller's own callback would make
        // `failure` follow `success`.
        success.call(scope, answer);
      },
      failure: (response: HttpResponse & { statusCode?: unknown }) => {
        const { statusCode = response.status } = response;
        fail(serviceUtils.getExceptionFromResponse({ ...response, statusCode }));
      },
    });
    return { abortFn: (callback) => call.abort(callback) };
  }
}

/** A select as the service reads it: its columns by name, all of them described. */
function adapt(query: Plain): Plain {
  // Columns that aren't a list stay as given. In a list, a later column replaces an earlier one of
  // the same name. An offset of 0 is a number too, so the first page also counts as pageable.
  const { columns, useLocalization, rowsOffset, rowCount } = query;
  return {
    ...query,
    ...(Array.isArray(columns) && { columns: { items: Object.fromEntries(columns.map(describe)) } }),
    useLocalization: isEmpty(useLocalization) ? true : useLocalization,
    ...(typeof rowsOffset === "number" && rowCount !== AllRecords && { isPageable: true }),
  };
}

/**
 * The text "Name" becomes a visible, unordered column with the path "Name". A column that is an
 * object passes unchanged, named by its alias or, where that is missing or empty, by its path.
 */
function describe(column: PlainColumn): [name: string, column: object] {
  if (typeof column !== "string") return [column.alias || column.expression?.columnPath || "", column];
  const order = { orderDirection: OrderDirection.None, orderPosition: -1 };
  const expression = { expressionType: QueryExpressionType.SchemaColumn, columnPath: column };
  return [column, { caption: "", ...order, isVisible: true, expression }];
}

export const webKitQueryExecutorManager = singleton(
  WebKitQueryExecutorManager,
  "Quovane.nativeApi.WebKitQueryExecutorManager",
);
