import { ServerNotReachableException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { modelUtils } from "#data/models/modelUtils";
import type { QueryConfig } from "#data/queries/queryConfig";
import { classOf, columnOf } from "#database/sql/models";
import { columnsOfLookup } from "#remote/entityData/paths";
import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isEmpty } from "#toolkit/objects";
import type { QueryRow, SelectResult } from "./queryAnswers";

/** Turns the rows of a select into records. The lookups of a row are spread over columns such as "Account.Owner.Name". */
@published("Quovane.data.DataServiceQueryResponse", { also: ["Quovane.DataServiceQueryResponse"] })
export class DataServiceQueryResponse extends options(Base, {
  queryConfig: null as QueryConfig | null,
  data: null as SelectResult | null,
}) {
  /** Those of the model itself, and the ways to columns of other records. */
  private columns: string[] = [];
  private paths: string[][] = [];

  static createSelectRecords(response: SelectResult, queryConfig: QueryConfig): BaseModel[] {
    return this.create({ data: response, queryConfig }).createRecords();
  }

  /** The lists of records of a batch's answers. */
  static createBatchRecords(
    responses: readonly SelectResult[],
    queryConfigs: readonly (QueryConfig | null | undefined)[],
  ): BaseModel[][] {
    return responses.flatMap((response, place) => {
      const queryConfig = queryConfigs[place];
      return queryConfig ? [this.createSelectRecords(response, queryConfig)] : [];
    });
  }

  override construct(config: object): void {
    super.construct(config as Record<string, unknown>);
    for (const path of this.queryConfig?.columns ?? []) {
      if (modelUtils.isOppositeReferenceColumn(path)) {
        logger.warn(`Can't convert value into record column for opposite reference column: ${path}`);
      } else if (modelUtils.isLookupSubColumn(path)) this.paths.push(modelUtils.getLookupPathColumns(path));
      else this.columns.push(path);
    }
  }

  createRecords(): BaseModel[] {
    return (this.data?.rows ?? []).map((row) => this.convertDataToRecord(row));
  }

  convertDataToRecord(row: QueryRow): BaseModel {
    const model = classOf(this.queryConfig?.modelName);
    const key = model.PrimaryColumnName ?? "Id";
    // None is made for what is no record: it would get an identifier of its own, and be kept.
    if (this.columns.includes(key) && isEmpty(row[key])) throw ServerNotReachableException.create();
    const values: QueryRow = {};
    for (const name of this.columns) values[name] = this.readColumn(name, row, model);
    const record = model.create(values) as BaseModel;
    for (const names of this.paths) this.setLookupSubColumnValue(names, row, model, record);
    record.commit();
    return record;
  }

  /** A lookup that has its record already keeps it. */
  setColumnValue(name: string, row: QueryRow, model: BaseModelClass, record: BaseModel, prefix?: string): void {
    const isThere = modelUtils.isLookupModelColumn(model, name) && !isEmpty(record.get(name));
    if (!isThere) record.set(name, this.readColumn(name, row, model, prefix));
  }

  /** The service answers an empty text for none. Kept as such, a filter for what is empty wouldn't find it on the device. */
  private readColumn(name: string, row: QueryRow, model: BaseModelClass, prefix?: string): unknown {
    if (modelUtils.isLookupColumn(columnOf(model, name))) {
      return this.convertPrimaryColumnValue(name, row, model, prefix);
    }
    const value = row[this.getColumnPath(name, prefix)];
    return value === "" ? null : value;
  }

  /** The record of a lookup, with its name where it has one. */
  convertPrimaryColumnValue(name: string, row: QueryRow, model: BaseModelClass, prefix?: string): BaseModel | null {
    const column = columnOf(model, name);
    const lookupModel = column.modelName ? modelUtils.getClass(column.modelName) : undefined;
    if (!lookupModel) return null;
    const path = this.getColumnPath(name, prefix);
    const { key, display } = columnsOfLookup(column);
    const id = row[this.getColumnPath(key, path)];
    if (isEmpty(id)) return null;
    return lookupModel.create({
      [key]: id,
      ...(display && { [display]: row[this.getColumnPath(display, path)] }),
    }) as BaseModel;
  }

  /** Follows a path, making the records on its way, and sets the column in the last of them. */
  setLookupSubColumnValue(
    [name = "", ...rest]: readonly string[],
    row: QueryRow,
    model: BaseModelClass,
    record: BaseModel,
    prefix?: string,
  ): void {
    if (rest.length === 0) {
      this.setColumnValue(name, row, model, record, prefix);
      return;
    }
    let next = record.get(name);
    if (!isRecord(next)) {
      next = this.convertPrimaryColumnValue(name, row, model, prefix);
      if (!next) return;
      record.set(name, next);
    }
    const { modelName } = columnOf(model, name);
    this.setLookupSubColumnValue(rest, row, classOf(modelName), next as BaseModel, this.getColumnPath(name, prefix));
  }

  getColumnPath(name: string, prefix?: string): string {
    return prefix ? modelUtils.getSubColumnPath(prefix, name) : name;
  }
}
