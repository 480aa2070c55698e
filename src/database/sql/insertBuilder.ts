import { QueryConflictResolutionStrategies, SystemColumnName } from "#core/vocabulary/enums";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { QueryConfig } from "#data/queries/queryConfig";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { isEmpty } from "#toolkit/objects";
import { sqlValues } from "./literals";
import { columnOf } from "./models";
import { encodeColumnName, encodeName } from "./names";
import { type ExceptSql, UpdateBuilder } from "./updateBuilder";
import { type WrittenColumn, writtenColumns } from "./writtenColumns";

interface TableConfig {
  model: BaseModelClass;
  queryConfig: QueryConfig;
  /** Whether the row is a new one: dates that it lacks are now, and it is active. So unless it is false. */
  autoFillSystemDate?: boolean;
}

export interface InsertConfig extends TableConfig {
  record: Pick<BaseModel, "get">;
}

export interface InsertRowsConfig extends TableConfig {
  records: readonly Pick<BaseModel, "get">[];
  /** Which of the rows are added: gets the stored names in brackets, and calls the columns [column1], [column2] and so on. */
  condition: (names: readonly string[]) => string;
  /** Whether rows that are replaced keep the values of columns that aren't written. */
  keepsOthers?: boolean;
}

const { CreatedOn, ModifiedOn, RecordInactive } = SystemColumnName;

const heads: Record<string, string> = {
  [QueryConflictResolutionStrategies.Replace]: "INSERT OR REPLACE INTO",
  [QueryConflictResolutionStrategies.Ignore]: "INSERT OR IGNORE INTO",
};

/** Writes the statement that adds a record to its table. */
@published("Quovane.Sql.InsertBuilder")
export class InsertBuilder extends Base {
  model!: BaseModelClass;
  queryConfig!: QueryConfig;
  record!: Pick<BaseModel, "get">;
  autoFillSystemDate = true;
  sql = "";

  override construct(): void {}

  private static builder: InsertBuilder | undefined;

  /** Each class has one builder, which forgets one statement with the next. */
  private static getBuilder(): InsertBuilder {
    if (!Object.hasOwn(this, "builder")) this.builder = this.create();
    return this.builder as InsertBuilder;
  }

  static build(config: InsertConfig): string {
    return this.getBuilder().build(config);
  }

  /** One statement for many rows, which is much faster than a statement for each. */
  static buildRows(config: InsertRowsConfig): string {
    return this.getBuilder().buildRows(config);
  }

  addInsertExpression(): void {
    const head = heads[this.queryConfig.insertConflictResolutionStrategy] ?? "INSERT INTO";
    this.sql = `${head} ${encodeName(this.model.getName())}`;
  }

  addColumnExpressions(): void {
    const { columns, names } = writtenColumns(this.model, this.getColumns());
    // Joined once, at the end: thousands of texts put together piece by piece would keep all of their pieces.
    const pieces = [this.sql, " (", names, ") VALUES "];
    this.addRow(columns, pieces);
    this.sql = pieces.join("");
  }

  private addRow(columns: readonly WrittenColumn[], pieces: (string | number)[]): void {
    let separator = "(";
    for (const column of columns) {
      pieces.push(separator, sqlValues.convert(this.getValue(column), column.type));
      separator = ", ";
    }
    pieces.push(")");
  }

  /** Lists ask for records that are not inactive: where there is such a column, a new row needs a value in it. */
  private getColumns(): readonly string[] {
    const { model, autoFillSystemDate, queryConfig } = this;
    const { columns } = queryConfig;
    if (!autoFillSystemDate || !model.UseRecordDeactivation || columns.includes(RecordInactive)) return columns;
    return model.hasColumn(RecordInactive) ? [...columns, RecordInactive] : columns;
  }

  private getValue({ column }: WrittenColumn): unknown {
    const value = this.record.get(column);
    if (!isEmpty(value) || !this.autoFillSystemDate) return value;
    if (column === RecordInactive) return false;
    return column === CreatedOn || column === ModifiedOn ? new Date(environment.now()) : value;
  }

  build(config: InsertConfig): string {
    this.begin(config);
    this.record = config.record;
    this.addColumnExpressions();
    return this.sql;
  }

  buildRows(config: InsertRowsConfig): string {
    const { records, condition, keepsOthers } = config;
    this.begin(config);
    const { columns, names } = writtenColumns(this.model, this.getColumns());
    const others = keepsOthers ? this.getOthers(columns) : [];
    const pieces = [this.sql, " (", [names, ...others].join(", "), ") "];
    if (others.length > 0) pieces.push("SELECT [new].*, ", others.map((name) => `[old].${name}`).join(", "), " FROM (");
    pieces.push("SELECT * FROM (VALUES ");
    for (const [index, record] of records.entries()) {
      if (index > 0) pieces.push(",");
      this.record = record;
      this.addRow(columns, pieces);
    }
    pieces.push(") WHERE ", condition(columns.map(({ name }) => name)));
    if (others.length > 0) pieces.push(") AS [new]", this.getJoin(columns));
    return pieces.join("");
  }

  private getOthers(written: readonly WrittenColumn[]): string[] {
    const { model } = this;
    const names = new Set(written.map(({ name }) => name));
    const all = model.getColumnNames().map((column) => encodeColumnName(column, columnOf(model, column), true));
    return all.filter((name) => !names.has(name));
  }

  /** Leads to the rows that are there. */
  private getJoin(written: readonly WrittenColumn[]): string {
    const key = encodeName(this.model.PrimaryColumnName ?? "Id");
    const place = written.findIndex(({ name }) => name === key) + 1;
    return ` LEFT JOIN ${encodeName(this.model.getName())} AS [old] ON [old].${key} = [new].[column${place}]`;
  }

  private begin({ model, queryConfig, autoFillSystemDate }: TableConfig): void {
    this.model = model;
    this.queryConfig = queryConfig;
    this.autoFillSystemDate = autoFillSystemDate ?? true;
    this.addInsertExpression();
  }

  /**
   * Keeps a local copy of a lookup record, which the lists that show it read; a row that exists stays. None for a record
   * that is only shown, or that has no name to show.
   */
  static buildCachingSql(record: BaseModel, allColumns?: unknown, exceptSql?: ExceptSql): string | null {
    const model = record.self;
    const { PrimaryColumnName: key, PrimaryDisplayColumnName: display, PrimaryImageColumnName: image } = model;
    if (record.isVirtual || model.IsVirtual || (!allColumns && !record.getPrimaryDisplayColumnValue())) return null;
    const names = allColumns ? model.getColumnNames() : [key, display, ...Object.keys(record.modified), image];
    const columns = [...new Set(names)].filter((name): name is string => Boolean(name && model.hasColumn(name)));
    const queryConfig = QueryConfig.create({
      modelName: model.getName(),
      columns,
      insertConflictResolutionStrategy: QueryConflictResolutionStrategies.Ignore,
      isLogged: false,
      updateSysColumns: false,
    });
    const config = { model, queryConfig, autoFillSystemDate: false };
    if (!exceptSql) return this.build({ ...config, record });
    const condition = (names: readonly string[]) =>
      `[column${names.indexOf(encodeName(key ?? "Id")) + 1}] NOT IN (${exceptSql(model.getName())})`;
    return this.buildRows({ ...config, records: [record], condition });
  }

  /** The same for all records to which the columns of a record refer. Simple lookups are in the database anyway. */
  static buildCachingSqlForLookups(
    record: BaseModel,
    columns?: readonly string[] | null,
    updateExistedValues?: boolean,
    exceptSql?: ExceptSql,
  ): string[] {
    const allColumns = !columns?.length;
    const sqls = new Set<string | null>();
    for (const column of allColumns ? record.self.getColumnNames() : columns) {
      const lookup = record.get(column);
      if (!isRecord(lookup)) continue;
      const value = lookup as BaseModel;
      if (value.self.isSimple()) continue;
      if (updateExistedValues) sqls.add(UpdateBuilder.buildCachingSql(value, exceptSql));
      // Pictures are read without their names.
      const isPicture = column === record.self.PrimaryImageColumnName;
      sqls.add(this.buildCachingSql(value, allColumns || isPicture, exceptSql));
      const image = value.self.PrimaryImageColumnName && value.get(value.self.PrimaryImageColumnName);
      if (isRecord(image)) sqls.add(this.buildCachingSql(image as BaseModel, true, exceptSql));
    }
    return [...sqls].filter((sql): sql is string => sql !== null);
  }
}
