/*
 * Reads the records of a model from the data service with a single request. `read` leads to
 * `doRequest`, which creates a query, adds its columns, sends it and turns each row of the answer
 * into a record. A lookup is asked for by the paths of its key and display columns, and the row is
 * read by the same paths, so both directions go through `pathsOf` and must stay in step. Model and
 * query config come from what is being served.
 */
import { GUID_EMPTY } from "#core/values/guid";
import { EntitySchemaQuery } from "#data/dataService/entitySchemaQuery";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import type { DataOperation } from "#data/proxies/dataOperation";
import type { QueryConfig } from "#data/queries/queryConfig";
import { classOf, columnOf } from "#database/sql/models";
import { columnsOfLookup } from "#remote/entityData/paths";
import { BaseOnlineProxy } from "#remote/proxies/baseOnlineProxy";
import { promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { isEmpty } from "#toolkit/objects";
import type { OperationCallback } from "#toolkit/records/proxy";
import { DataService } from "./dataService";
import { type QueryRow, rowsOf } from "./queryAnswers";

/** Reads all records of a model through the data service, with columns of its own and the names of its lookups. */
@published("Quovane.Proxy.Data", { also: ["Quovane.DataProxy"], type: "esq" })
export class DataServiceDataProxy extends BaseOnlineProxy {
  override read(operation: DataOperation, callback?: OperationCallback | null, scope?: unknown): void {
    this.serve(operation, callback, scope, (serving) => () => serving.doRequest());
  }

  private get queryConfig(): QueryConfig {
    return this.served.config.queryConfig as QueryConfig;
  }

  async doRequest(): Promise<void> {
    const query = this.createEntitySchemaQuery();
    this.addEntitySchemaQueryColumns(query);
    // If the request fails, the rejection leaves this method before any result is set.
    this.processSuccessfulResponse(await this.sendRequest(query));
  }

  createEntitySchemaQuery(): EntitySchemaQuery {
    const { isDistinct, modelName } = this.queryConfig;
    const model = this.served.model as BaseModelClass | null;
    return EntitySchemaQuery.create({ modelName: model?.getName() ?? modelName, isDistinct });
  }

  addEntitySchemaQueryColumns(query: EntitySchemaQuery): void {
    const model = classOf(this.queryConfig.modelName);
    for (const name of this.queryConfig.columns) {
      // "Owner" becomes "Owner.Id" and "Owner.Name", while "Age", which is no lookup, is added as
      // it is.
      for (const path of pathsOf(model, name) ?? [name]) query.addColumn(path);
    }
  }

  sendRequest(query: EntitySchemaQuery): Promise<{ rows: QueryRow[] }> {
    const { isCancelable } = this.served.config;
    return promised((answers) => DataService.sendRequest({ query, isCancelable, ...answers }));
  }

  processSuccessfulResponse(answer: { rows: QueryRow[] }): void {
    const records = rowsOf(answer).map((row) => this.convertDataToRecord(row));
    // Everything is read at once, so the total is the number of records.
    this.setResult(records, records.length);
  }

  convertDataToRecord(row: QueryRow): BaseModel {
    const record = classOf(this.queryConfig.modelName).create() as BaseModel;
    for (const name of this.queryConfig.columns) this.setRecordColumnValue(record, name, row);
    // Comes after all columns are set, so that loaded values don't count as changes.
    record.commit();
    return record;
  }

  setRecordColumnValue(record: BaseModel, name: string, row: QueryRow): void {
    const isLookup = modelUtils.isLookupModelColumn(record.self, name);
    // A row has no entry under the lookup's own name, only under its paths.
    record.set(name, isLookup ? this.convertLookupColumn(record.self, name, row) : row[name]);
  }

  convertLookupColumn(model: BaseModelClass, name: string, row: QueryRow): BaseModel | null {
    const column = columnOf(model, name);
    const { key, display } = columnsOfLookup(column);
    // Relies on the order in `pathsOf`: key first, then display. Without a display column the
    // second path is missing and no name is set.
    const [idPath = "", namePath = ""] = pathsOf(model, name) ?? [];
    const id = row[idPath];
    // A lookup without an identifier becomes null rather than a record with nothing in it.
    if (isEmpty(id) || id === GUID_EMPTY) return null;
    return classOf(column.modelName).create({ [key]: id, ...(display && { [display]: row[namePath] }) }) as BaseModel;
  }
}

/** The columns that stand for a lookup; none for another column. */
function pathsOf(model: BaseModelClass, name: string): string[] | null {
  const column = columnOf(model, name);
  if (!modelUtils.isLookupColumn(column)) return null;
  const { key, display } = columnsOfLookup(column);
  return [key, ...(display ? [display] : [])].map((each) => modelUtils.getSubColumnPath(name, each));
}
