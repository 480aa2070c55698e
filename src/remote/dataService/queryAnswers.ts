import { isISODate, parseDateValue } from "#core/dates/isoDates";
import { readServiceDate } from "#core/dates/travel";
import { ServerNotReachableException } from "#core/failures/exceptions";
import { isGuid } from "#core/values/guid";
import { DataValueType } from "#core/vocabulary/enums";
import { type BatchQuery, SelectQuery } from "#data/dataService/queries";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";

/** Values by the names of the columns that a query asked for. */
export type QueryRow = Record<string, unknown>;

/** What a select found, and which type the values of each column have. */
export interface SelectResult {
  rows: QueryRow[];
  rowConfig?: Readonly<Record<string, { dataValueType?: DataValueType }>> | null;
}

/** An answer without rows doesn't say that there are none. */
export function rowsOf(result: Partial<SelectResult> | null | undefined): QueryRow[] {
  if (!Array.isArray(result?.rows)) throw ServerNotReachableException.create();
  return result.rows;
}

const dates = new Set<unknown>([DataValueType.Date, DataValueType.Time, DataValueType.DateTime]);
const identifiers = new Set<unknown>([DataValueType.Lookup, DataValueType.Guid]);

/** Gives the values of an answer their types: dates come as texts, and an empty lookup as an empty text. */
class QueryExecutorDataParser extends Base {
  parseSelect<Result extends SelectResult>(result: Result | undefined): Result {
    for (const row of rowsOf(result)) this.parseDataRow(result?.rowConfig, row);
    return result as Result;
  }

  /** Of a batch only its selects have rows. */
  parseBatch({ queries }: BatchQuery, given?: unknown[] | null): unknown[] | undefined {
    const results = given ?? [];
    for (const [place, query] of (queries ?? []).entries()) {
      if (query instanceof SelectQuery) results[place] = this.parseSelect((results[place] as [SelectResult])?.[0]);
    }
    return results.length > 0 ? results : undefined;
  }

  parseDataRow(rowConfig: SelectResult["rowConfig"], row: QueryRow): void {
    for (const name in row) row[name] = this.parseValue(row[name], rowConfig?.[name]?.dataValueType);
  }

  parseValue(value: unknown, dataType?: DataValueType): unknown {
    // A text may tell of a date and be none.
    if (dataType === undefined) return isISODate(value) ? (parseDateValue(value) ?? value) : value;
    if (dates.has(dataType)) return typeof value === "string" ? readServiceDate(value, dataType) : value;
    return identifiers.has(dataType) && !isGuid(value) ? null : value;
  }
}

export const queryExecutorDataParser = singleton(QueryExecutorDataParser, "Quovane.nativeApi.QueryExecutorDataParser", {
  also: ["Quovane.QueryExecutorDataParser"],
});

/** What a query for the number of records found. */
export const countIn = ([row]: readonly QueryRow[]) =>
  Number.parseInt(String(row?.[SelectQuery.DefaultCountAlias]), 10);
