import type { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { AliasManager } from "./aliasManager";
import { sqlValues } from "./literals";
import { encodeName } from "./names";
import { WhereBuilder } from "./whereBuilder";
import { writtenColumns } from "./writtenColumns";

export interface UpdateConfig {
  model: BaseModelClass;
  queryConfig: QueryConfig;
  record: BaseModel;
  filter?: Filter | null;
  /** Writes what the record reports as changed, in place of the query's columns. */
  includeOnlyModifiedColumns?: boolean;
}

/** The query of those records of a model that a local copy of another record leaves as they are. */
export type ExceptSql = (modelName: string) => string;

/** Writes the statement that changes columns of the rows that a filter selects. */
@published("Quovane.Sql.UpdateBuilder")
export class UpdateBuilder extends Base {
  model!: BaseModelClass;
  queryConfig!: QueryConfig;
  record!: BaseModel;
  filter: Filter | null = null;
  includeOnlyModifiedColumns = false;
  aliasManager!: AliasManager;
  sql = "";

  override construct(): void {}

  static build(config: UpdateConfig): string {
    return this.create().build(config);
  }

  addColumnExpressions(): void {
    const columns = this.includeOnlyModifiedColumns ? Object.keys(this.record.modified) : this.queryConfig.columns;
    this.sql += writtenColumns(this.model, columns)
      .columns.map(({ column, name, type }) => `${name} = ${sqlValues.convert(this.record.get(column), type)}`)
      .join(", ");
  }

  addWhereExpression(): void {
    const { filter, model, aliasManager } = this;
    const condition = WhereBuilder.build({ filter, model, aliasManager });
    if (condition) this.sql += ` ${condition}`;
  }

  build(config: UpdateConfig): string {
    this.model = config.model;
    this.queryConfig = config.queryConfig;
    this.record = config.record;
    this.filter = config.filter ?? null;
    this.includeOnlyModifiedColumns = config.includeOnlyModifiedColumns === true;
    this.aliasManager = AliasManager.of(this.model);
    this.sql = `UPDATE ${this.aliasManager.getPrimaryModelAlias().expr} SET `;
    this.addColumnExpressions();
    this.addWhereExpression();
    return this.sql;
  }

  /** Refreshes the local copy of a lookup record with what the record at hand knows; none when it knows nothing. */
  static buildCachingSql(record: BaseModel, exceptSql?: ExceptSql): string | null {
    const model = record.self;
    const { PrimaryColumnName: key, PrimaryDisplayColumnName: display, PrimaryImageColumnName: image } = model;
    const id = record.getPrimaryColumnValue();
    if (record.isVirtual || model.IsVirtual || !id) return null;
    const columns = [...new Set([display, image, ...Object.keys(record.modified)])].filter((name): name is string =>
      Boolean(name && name !== key && model.hasColumn(name) && record.get(name)),
    );
    if (columns.length === 0) return null;
    const queryConfig = QueryConfig.create({
      modelName: model.getName(),
      columns,
      isLogged: false,
      updateSysColumns: false,
    });
    const sql = this.build({ model, queryConfig, record, filter: model.createPrimaryColumnFilter(id) });
    return exceptSql ? `${sql} AND ${encodeName(key ?? "Id")} NOT IN (${exceptSql(model.getName())})` : sql;
  }
}
