import { getFilterFuncTypeBySearchValue } from "#core/application/manifestChoices";
import { FilterLogicalOperations } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";

/** Looks for a text in columns, whichever apostrophe it is written with: keyboards put either, and not the same everywhere. */
export function searchIn(columns: readonly string[], text: string): Filter {
  const forms = new Set([text, ...["'", "’"].map((apostrophe) => text.replace(/['’]/g, apostrophe))]);
  const funcType = getFilterFuncTypeBySearchValue(text);
  const filters = columns.flatMap((property) =>
    [...forms].map((value) => Filter.create({ property, funcType, value })),
  );
  return filters.length === 1 ? (filters[0] as Filter) : Filter.group(filters, FilterLogicalOperations.Or);
}
