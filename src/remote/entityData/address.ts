import { OrderTypes } from "#core/vocabulary/enums";
import type { Filter } from "#data/filters/filter";
import type { BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import type { OrderColumn, QueryConfig } from "#data/queries/queryConfig";
import { classOf } from "#database/sql/models";
import { writeFilter } from "./filterText";
import { writeKey } from "./literals";
import { columnsOfLookup, joinNames, type Step, stepsOf } from "./paths";

// Addresses below the endpoint of entity data, as the parts of a batch have them.

/** Which of the records that fit are read. */
export interface Paging {
  skip?: number | null | undefined;
  /** -1 stands for all. */
  top?: number | null | undefined;
  /** The identifier of the last record that was read: those behind it follow. */
  skipToken?: string | null | undefined;
}

export interface Reading {
  queryConfig: QueryConfig;
  /** The only record to read; filters, order and paging then count for nothing. */
  recordId?: unknown;
  filter?: Filter | null | undefined;
  paging?: Paging | null | undefined;
}

/** All records of a model, or one. */
export function entityAddress(modelName: string, id?: unknown): string {
  return `${modelName}Collection${id ? writeKey(id) : ""}`;
}

export function fileAddress(modelName: string, id: unknown, column: string): string {
  return `${entityAddress(modelName, id)}/${column}`;
}

export function countAddress(modelName: string, filter?: Filter | null): string {
  const condition = writeFilter(filter, classOf(modelName));
  return `${entityAddress(modelName)}/$count${condition && `/?$filter=${condition}`}`;
}

export function readAddress({ queryConfig, recordId, filter, paging }: Reading): string {
  const model = classOf(queryConfig.modelName);
  const { expand, select } = selectionOf(model, queryConfig);
  const options: [name: string, value: string | undefined][] = [
    ["expand", [...expand].join(",")],
    ["select", [...select].join(",")],
  ];
  if (!recordId) {
    options.push(
      ["filter", writeFilter(filter, model)],
      ["orderby", queryConfig.orderByColumns.map((column) => orderOf(model, column)).join(",")],
      ...pageOf(paging ?? {}),
    );
  }
  const query = options.flatMap(([name, value]) => (value ? `$${name}=${value}` : [])).join("&");
  return entityAddress(model.getName(), recordId) + (query && `?${query}`);
}

function pageOf({ skip, top, skipToken }: Paging): [string, string | undefined][] {
  const number = (value: unknown) => (Number.isFinite(value) ? String(value) : undefined);
  const start: [string, string | undefined] = skipToken
    ? ["skiptoken", writeKey(skipToken).slice(1, -1)]
    : ["skip", number(skip)];
  return [start, ["top", number(top)]];
}

/** Lookups are ordered by the names of their records. */
function orderOf(model: BaseModelClass, { column, orderType }: OrderColumn): string {
  const steps = stepsOf(model, column);
  const last = steps.at(-1)?.column;
  const names = [joinNames(steps)];
  if (last && modelUtils.isLookupColumn(last)) {
    const { key, display = key } = columnsOfLookup(last);
    names.push(display);
  }
  return `${names.join("/")} ${orderType.toLowerCase() === OrderTypes.DESC ? OrderTypes.DESC : OrderTypes.ASC}`;
}

/** What is read of each record, and which lookups bring records of their own. Files have addresses of their own. */
function selectionOf(model: BaseModelClass, { columns, expandLookupColumns }: QueryConfig) {
  const select = new Set<string>();
  const expand = new Set<string>();
  const addLookup = ({ name, column }: Step, isExpanded: boolean) => {
    const { key, display } = columnsOfLookup(column);
    if (!isExpanded) {
      select.add(name + key);
      return;
    }
    expand.add(name);
    for (const part of [key, display]) if (part) select.add(`${name}/${part}`);
  };
  for (const path of columns) {
    const steps = stepsOf(model, path);
    if (modelUtils.isBinaryColumnConfig(steps.at(-1)?.column)) steps.pop();
    const [first, ...further] = steps;
    if (!first) continue;
    if (further.length > 0) {
      if (!columns.includes(first.name)) addLookup(first, true);
      expand.add(joinNames(steps.filter(({ column }) => modelUtils.isLookupColumn(column))));
      select.add(joinNames(steps));
    } else if (modelUtils.isLookupColumn(first.column)) addLookup(first, expandLookupColumns);
    else select.add(first.name);
  }
  return { expand, select };
}
