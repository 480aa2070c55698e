/*
 * Reads a select request into a query for the store, and writes the rows that come back in the
 * form of the answer. readSelect gathers model, columns, order, filter and paging, and keeps the
 * type of each visible column beside the query. writeRows later needs that same Select, since the
 * types decide how values are written and which columns appear.
 */
import type { ColumnType, Value } from "../../store/model";
import type { Models } from "../../store/models";
import type { Query } from "../../store/query";
import { type Reading, readExpression, type Typed } from "./expressions";
import { readFilter } from "./filters";
import { type Given, given, unreadable } from "./json";
import { typeNumbers, writeValue } from "./values";

/** A select as the store takes it, and what its answer has to look like. */
export interface Select {
  readonly query: Query;
  readonly types: Readonly<Record<string, ColumnType>>;
  /** An older form of the request gets empty lookups as identifiers of zeros. */
  readonly hasEmptyIds: boolean;
}

interface SelectedColumn extends Typed {
  readonly name: string;
  readonly isVisible: boolean;
  /**
   * Place in the sort order, counted from 1; 0 or less means that the column doesn't sort.
   */
  readonly position: number;
  readonly isDescending: boolean;
}

export function readSelect(reading: Reading, select: Given): Select {
  const model = readModelName(reading.models, select);
  const columns = readColumns(reading, model, select);
  const visible = columns.filter(({ isVisible }) => isVisible);
  // Taken from all columns, not just the visible ones, so a hidden column can still sort the rows.
  // Positions 2, 0 and 1 give the third column, then the first; equal positions keep the order of
  // the request.
  const order = columns
    .filter(({ position }) => position > 0)
    .sort((one, other) => one.position - other.position)
    .map(({ operand, isDescending }) => ({ by: operand, descending: isDescending }));
  const where = readFilter(reading, model, select.filters);
  // Undefined leaves the key out of the query, while 0 is kept: a rowCount of 0 asks for no rows,
  // not for all.
  const [skip, take] = [readCount(select.rowsOffset), readCount(select.rowCount)];
  return {
    query: {
      model,
      columns: Object.fromEntries(visible.map(({ name, operand }) => [name, operand])),
      ...(where && { where }),
      ...(order.length > 0 && { order }),
      ...(select.isDistinct === true && { distinct: true }),
      ...(skip !== undefined && { skip }),
      ...(take !== undefined && { take }),
    },
    types: Object.fromEntries(visible.map(({ name, type }) => [name, type])),
    hasEmptyIds: "operationType" in select,
  };
}

export function readModelName(models: Models, { rootSchemaName }: Given): string {
  return models.get(String(rootSchemaName)).name;
}

/** The columns that are asked for, by the names under which they are answered. */
function readColumns(reading: Reading, model: string, { columns, allColumns }: Given): SelectedColumn[] {
  const items = Object.entries(given(given(columns ?? {}, "columns").items ?? {}, "columns"));
  // A request that names no columns gets them all, as with allColumns. Files and images are left
  // out of these, and so is a column whose name the request uses itself, so that its own entry
  // decides on expression and order.
  const all = allColumns === true || items.length === 0 ? reading.models.get(model).columns : [];
  return [
    ...all
      .filter(({ name, type }) => type !== "binary" && type !== "image" && !items.some(([known]) => known === name))
      .map((column) => ({ name: reading.models.nameOf(model, column), column }))
      .map(({ name, column }) => ({ name, type: column.type, operand: { path: name }, ...unordered })),
    ...items.map(([name, item]) => {
      // Columns are visible unless told otherwise, and ascend unless the direction is 2.
      const { expression, isVisible, orderPosition, orderDirection } = given(item, "column");
      return {
        name,
        ...readExpression(reading, model, expression, readFilter),
        isVisible: isVisible !== false,
        position: typeof orderPosition === "number" ? orderPosition : 0,
        isDescending: orderDirection === 2,
      };
    }),
  ];
}

const unordered = { isVisible: true, position: 0, isDescending: false };

/** Undefined for "all" and "from the beginning". */
function readCount(value: unknown): number | undefined {
  if (value === null || value === undefined || value === -1) return undefined;
  // Texts such as "10", fractions and negative numbers other than -1 are refused.
  if (typeof value === "number" && Number.isInteger(value) && value >= 0) return value;
  throw unreadable(`${JSON.stringify(value)} is no number of rows`);
}

/**
 * Goes by the types rather than by the rows: a value that a row lacks is written as null would be,
 * and rowConfig describes the columns even if there are no rows. A decimal column, for example,
 * gets the dataValueType 5.
 */
export function writeRows({ types, hasEmptyIds }: Select, rows: readonly Readonly<Record<string, Value>>[]) {
  const columns = Object.entries(types);
  return {
    rows: rows.map((row) =>
      Object.fromEntries(columns.map(([name, type]) => [name, writeValue(row[name] ?? null, type, hasEmptyIds)])),
    ),
    rowConfig: Object.fromEntries(columns.map(([name, type]) => [name, { dataValueType: typeNumbers[type] }])),
  };
}
