import { replaceable } from "#toolkit/classes/replaceable";

export const { each } = replaceable("Quovane", {
  /**
   * Visits the items of a list, or the values of a record, until the visitor answers false. Answers true at the end, and
   * nothing when it was stopped. The visitor runs on the scope, or on the list.
   */
  // biome-ignore lint/suspicious/noExplicitAny: items of any list
  each(list: any, visit: (item: any, key: any, list: any) => unknown, scope?: unknown): true | undefined {
    const keys = Array.isArray(list) ? [...list.keys()] : Object.keys(list ?? {});
    for (const key of keys) if (visit.call(scope ?? list, list[key], key, list) === false) return undefined;
    return true;
  },
});
replaceable("Quovane.util", { each });
