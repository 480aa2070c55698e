import type { BaseModel } from "#data/models/baseModel";
import { service } from "#toolkit/classes/service";

export interface InsertBuilderService {
  /** The statement that keeps a record in the local database unless it is there; none for a model without a table. */
  buildCachingSql(record: BaseModel, allColumns?: boolean): string | null;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.Sql.InsertBuilder": InsertBuilderService;
  }
}

export const insertBuilderService = service("Quovane.Sql.InsertBuilder", { buildCachingSql: () => null });
