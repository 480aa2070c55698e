import { publishConstants } from "#core/vocabulary/constants";

/** The records of a page. */
export const StorePageSize = 25;
/** The page size that reads all records in one page. */
export const AllRecords = -1;

publishConstants({ StorePageSize, AllRecords });
