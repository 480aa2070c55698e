import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import type { Operation } from "#toolkit/records/operation";

class ProxyUtils extends Base {
  /** The total of a paged read: after a full page one more than the pages so far hold, so that paging goes on. */
  calculateTotalRecords(operation: Operation, recordsCount: number): number {
    const { page, limit = 0 } = operation;
    if (!page) return recordsCount;
    return recordsCount === limit ? page * limit + 1 : (page - 1) * limit + recordsCount;
  }
}

export const proxyUtils = singleton(ProxyUtils, "Quovane.Proxy.ProxyUtils");
