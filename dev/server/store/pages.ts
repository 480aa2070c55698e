import type { Condition, Query } from "./query";

/** Longer pages are read at once: the engine takes no more values in a statement. */
const longest = 10_000;
/** So many queries are gone through at a time. */
const kept = 8;

type Behind = { left: { path: "Id" }; compare: ">"; right: { value: string } };
const isBehind = (one: Condition): one is Condition & Behind =>
  "compare" in one && one.compare === ">" && "path" in one.left && one.left.path === "Id" && "value" in one.right;

/**
 * Which rows queries find, in their order. Who goes through many rows page by page has them found once: each page then costs
 * no more than its own rows, wherever it lies.
 */
export class Pages {
  private readonly found = new Map<string, readonly string[]>();

  /** After a change others may be found. */
  clear(): void {
    this.found.clear();
  }

  /** The same page, named by its rows; the query itself where that doesn't help. */
  narrow(query: Query, findAll: (query: Query) => { key: string; read: () => string[] } | undefined): Query {
    const { where, behind } = this.divide(query);
    const { skip = 0, take = Number.POSITIVE_INFINITY } = query;
    if (take > longest || (skip === 0 && behind === undefined)) return query;
    const all = findAll({ ...query, where, skip: undefined, take: undefined });
    if (!all) return query;
    const ids = this.found.get(all.key) ?? all.read();
    this.found.delete(all.key);
    this.found.set(all.key, ids);
    for (const key of [...this.found.keys()].slice(0, -kept)) this.found.delete(key);
    const first = behind === undefined ? 0 : ids.findIndex((id) => id > behind);
    const page = first < 0 ? [] : ids.slice(first + skip, first + skip + take);
    const among = page.map((value) => ({ value, type: "guid" }) as const);
    return { ...query, where: { left: { path: "Id" }, in: among }, skip: undefined };
  }

  /** Some pages don't say how many rows lie before them, but which is the last of these. */
  private divide({ where, order = [] }: Query): { where?: Condition | undefined; behind?: string } {
    const isById = order.every(({ by, descending }) => "path" in by && by.path === "Id" && !descending);
    const all = where ? ("all" in where ? where.all : [where]) : [];
    const behind = isById && all.find(isBehind);
    if (!behind) return { where };
    return { where: { all: all.filter((one) => one !== behind) }, behind: behind.right.value.toLowerCase() };
  }
}
