/*
 * Passes the client's queries on to the server's data service and gives back the parsed answers.
 * Single queries, batches and the lookup of a setting all go through `execute`, which posts the
 * body, keeps an abort controller under the query's key while the request runs, and has `read`
 * check the answer's form. Selects are rewritten by `adapt` beforehand. Failures are thrown, as a
 * text or as a record with an `errorType`.
 */
import type { Page } from "../device";
import { errorTypes, post, settingsOf } from "./serverAccess";
import type { Action, Service } from "./service";

type Query = Record<string, unknown> & { key?: string };

/** Queries under way, by their keys. */
const running = ({ device }: Page) => device.shared("QVQueryExecutorPlugin", () => new Map<string, AbortController>());

/**
 * The order counts: a query's numeric type is the index here, with 0 for a select, in `single` as
 * in `executeBatch`.
 */
const methods = ["SelectQuery", "InsertQuery", "UpdateQuery", "DeleteQuery"] as const;
const onServer = 1;

/** What the server says to each kind of query. */
type Answer = { rows?: unknown; success?: unknown; queryResults?: unknown } | null;
const isSelected = (answer: Answer) => Array.isArray(answer?.rows);
/**
 * An empty response, parsed to null, passes as a change; an object passes only with `success:
 * true`, so `{}` is refused.
 */
const isChanged = (answer: Answer) => !answer || answer.success === true;

async function execute<T>(
  page: Page,
  method: string,
  body: unknown,
  isMeant: (answer: Answer) => boolean,
  key: string | undefined,
  source: number,
) {
  if (source !== onServer) throw "The device runs no queries on its own database";
  const ending = new AbortController();
  // Must come before the request is awaited, or `abort` would find nothing under the key. A query
  // without a key can't be aborted.
  if (key) running(page).set(key, ending);
  try {
    const answer = await post(page.device, `DataService/json/SyncReply/${method}`, { body, signal: ending.signal });
    return read(answer, isMeant) as T;
  } finally {
    if (key) running(page).delete(key);
  }
}

/** Whoever stands between phone and server may answer in its place, with success. Of a change there may be nothing to tell. */
function read(responseText: string, isMeant: (answer: Answer) => boolean): unknown {
  try {
    const answer = JSON.parse(responseText || "null");
    if (isMeant(answer)) return answer;
  } catch {
    // below
  }
  // Reached by text that is no JSON and by JSON of another form alike; the text goes along for the
  // client to examine.
  throw { errorType: errorTypes.refused, data: { statusCode: 200, responseText } };
}

/** A query as the data service reads it: the client lists its columns, and names some by their paths alone. */
function adapt(query: Query): Query {
  const { columns, rowsOffset, rowCount } = query;
  // `{ rowsOffset: 0, rowCount: 20 }` is pageable; with a `rowCount` of -1, or without an offset,
  // the flag isn't added.
  const isPageable = typeof rowsOffset === "number" && rowCount !== -1;
  return {
    ...query,
    ...(Array.isArray(columns) && { columns: { items: Object.fromEntries(columns.map(describe)) } }),
    useLocalization: query.useLocalization ?? true,
    ...(isPageable && { isPageable }),
  };
}

type Column = { alias?: string; expression?: { columnPath?: string } };

function describe(column: string | Column): [name: string, column: object] {
  // An empty alias counts as none: `{ expression: { columnPath: "Owner.Name" } }` goes under the
  // key "Owner.Name".
  if (typeof column !== "string") return [column.alias || column.expression?.columnPath || "", column];
  const expression = { expressionType: 0, columnPath: column };
  return [column, { caption: "", orderDirection: 0, orderPosition: -1, isVisible: true, expression }];
}

const single =
  (type: 0 | 1 | 2 | 3): Action =>
  async (page, query: Query, source: number) => {
    const [body, isMeant] = type === 0 ? [adapt(query), isSelected] : [query, isChanged];
    const answer = await execute(page, methods[type], body, isMeant, query.key, source);
    // A select's answer comes in a list of one, as each result of a batch does; a change's answer
    // comes bare.
    return type === 0 ? [answer] : answer;
  };

export const queryExecutor: Service = {
  executeSelect: single(0),
  executeInsert: single(1),
  executeUpdate: single(2),
  executeDelete: single(3),

  async executeBatch(page, { queries, key }: Query & { queries: Query[] }, source: number) {
    const items = queries.map((query) => {
      const type = Number(query.type ?? 0);
      const __type = `Quovane.Nui.ServiceModel.DataContract.${methods[type]}`;
      return { __type, ...(type === 0 ? adapt(query) : query) };
    });
    // Results are matched to queries by position, so one result for two queries is refused.
    const isMeant = (answer: Answer) =>
      Array.isArray(answer?.queryResults) && answer.queryResults.length === queries.length;
    type Results = { queryResults: unknown[] };
    const { queryResults } = await execute<Results>(page, "BatchQuery", { items }, isMeant, key, source);
    return queryResults.map((result) => [result]);
  },

  abort: (page, { key }: { key: string }) => running(page).get(key)?.abort(),
};

type Row = Readonly<Record<string, unknown>>;

const valueColumns = ["TextValue", "IntegerValue", "BooleanValue", "GuidValue"];

/** A setting as the user has it, or a role of theirs, or everybody; nothing where it has no value. */
async function querySysSetting(page: Page, code: string): Promise<{ id: unknown; value: unknown } | undefined> {
  const isSetting = {
    filterType: 1,
    comparisonType: 3,
    isEnabled: true,
    leftExpression: { expressionType: 0, columnPath: "SysSettings.Code" },
    rightExpression: { expressionType: 2, parameter: { dataValueType: 1, value: code } },
  };
  const query = {
    rootSchemaName: "SysSettingsValue",
    columns: ["SysSettings", "SysAdminUnit", ...valueColumns],
    filters: { filterType: 6, logicalOperation: 0, isEnabled: true, items: { isSetting } },
  };
  const { rows } = await execute<{ rows: Row[] }>(page, "SelectQuery", adapt(query), isSelected, undefined, onServer);
  const { UserId } = settingsOf(page.device);
  // For the user "u1", units null, "r1" and "u1" rank 0, 1 and 2, so the user's own value comes
  // first. Between two roles the server's order stands, as the sort is stable.
  const rank = ({ SysAdminUnit }: Row) => (SysAdminUnit === UserId ? 2 : SysAdminUnit ? 1 : 0);
  const [row] = rows.sort((one, other) => rank(other) - rank(one));
  if (!row) return undefined;
  // Only null and empty text are passed over: 0 and false are values.
  const value = valueColumns.map((name) => row[name]).find((value) => value !== null && value !== "");
  return { id: row.SysSettings, value };
}

export const dataService: Service = { querySysSetting };
