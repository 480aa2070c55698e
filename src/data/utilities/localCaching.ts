/*
 * Builds insert statements for records, and for the records in their lookups when asked, and runs
 * them in one call to the SQL executor. `getCachingSqls` walks the records; the other methods
 * choose where it starts or execute its result. A caller that passes the same `ignoredRecordIds`
 * again gets no second statement for an identifier in it.
 */
import type { Exception } from "#core/failures/exception";
import { sqlExecutorService } from "#core/services/database";
import type { BaseModel } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { insertBuilderService } from "#data/services/insertBuilder";
import { promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";

export interface CacheConfig {
  records: readonly BaseModel[];
  shouldCacheLookups?: boolean;
  /** Extended by the records that get a statement. */
  ignoredRecordIds?: unknown[] | null;
  cacheAllColumns?: boolean;
}

export type CacheResult = { success: true } | { success: false; exception: Exception };

/** Keeps records in the local database, where they aren't yet. */
export class LocalCaching extends Base {
  /** A statement for each record and, when asked for, for the records in its lookups: at most one for an identifier. */
  getCachingSqls(
    records: readonly BaseModel[],
    shouldCacheLookups = false,
    ignoredRecordIds?: unknown[] | null,
    cacheAllColumns = false,
  ): string[] {
    const ignored = new Set(ignoredRecordIds);
    const sqls: string[] = [];
    // Reversed, as `pop` takes from the end: for A with the lookup C, followed by B, the order is
    // A, C, B.
    const waiting = [...records].reverse();
    for (let record = waiting.pop(); record; record = waiting.pop()) {
      const id = record.getPrimaryColumnValue();
      if (ignored.has(id)) continue;
      // Marked before its lookups are added, so records that refer to each other don't keep the
      // loop going.
      ignored.add(id);
      // Noted before the builder is asked, so also when no statement comes of it.
      ignoredRecordIds?.push(id);
      const sql = insertBuilderService().buildCachingSql(record, cacheAllColumns);
      if (sql) sqls.push(sql);
      if (shouldCacheLookups || cacheAllColumns) waiting.push(...lookupsOf(record).reverse());
    }
    return sqls;
  }

  getLookupCachingSqls(record: BaseModel, ...how: [boolean?, (unknown[] | null)?, boolean?]): string[] {
    return this.getCachingSqls(lookupsOf(record), ...how);
  }

  addToCache({ records, shouldCacheLookups, ignoredRecordIds, cacheAllColumns }: CacheConfig): Promise<CacheResult> {
    const sqls = this.getCachingSqls(records, shouldCacheLookups, ignoredRecordIds, cacheAllColumns);
    return promised(({ success: resolve, cancelled }) => {
      const success = () => resolve({ success: true });
      // Failures resolve too: callers must look at `success`, as nothing is thrown for them.
      const failure = (exception: Exception) => resolve({ success: false, exception });
      if (sqls.length === 0) success();
      else sqlExecutorService().executeSql({ sqls, isCancelable: false, success, failure, cancelled });
    });
  }
}

/**
 * Only lookups that hold a record count; other values are passed over.
 */
function lookupsOf(record: BaseModel): BaseModel[] {
  return Object.values(record.data).filter(isRecord) as unknown as BaseModel[];
}
