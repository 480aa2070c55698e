/*
 * Turns a model, a query configuration and an optional filter into one SELECT for SQLite, and
 * fills a map that tells under which alias a row carries each column. Work goes in two rounds: the
 * calculate methods collect columns, ordering and condition on the builder, then the add methods
 * append the clauses to sql. Both rounds share one alias manager: naming a column may register a
 * join there, so joins are written only once columns, ordering and condition are known.
 * WhereBuilder writes the condition and comes back here for the queries inside it.
 */
import { logger } from "#core/log/logger";
import { platform } from "#core/platform/platform";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { type ColumnType, ColumnTypes, JoinType } from "#core/vocabulary/enums";
import type { Filter } from "#data/filters/filter";
import type { BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import type { QueryConfig } from "#data/queries/queryConfig";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { root } from "#toolkit/classes/registry";
import { AliasManager, type ColumnExpression } from "./aliasManager";
import { WhereBuilder } from "./whereBuilder";

/** Where a row carries the value of each column path; of a lookup: its identifier, and what was joined. */
export type ColumnMap = Map<string, string | LookupAliases>;

export interface LookupAliases {
  /** The identifier that the reading table stores. */
  IdInParent: string;
  /** The joined model's primary and primary display columns, by name. */
  [column: string]: string;
}

export interface SelectConfig {
  model: BaseModelClass;
  queryConfig: QueryConfig;
  filter?: Filter | null;
  top?: number | null;
  skip?: number | null;
  /** The map to fill. */
  columnMap?: ColumnMap | null;
  /** What is selected after the columns. */
  queryColumnExpressions?: readonly ColumnExpression[] | null;
  /** The manager of the statement around a sub-query. */
  aliasManager?: AliasManager | null;
}

const joinKeywords: Partial<Record<JoinType, string>> = {
  [JoinType.Inner]: "INNER JOIN",
  [JoinType.Cross]: "CROSS JOIN",
  [JoinType.LeftOuter]: "LEFT JOIN",
};

/** Writes the statement that reads rows of a model, and tells where each row carries which value. */
@published("Quovane.Sql.SelectBuilder")
export class SelectBuilder extends Base {
  selectConfig!: SelectConfig;
  model!: BaseModelClass;
  queryConfig!: QueryConfig;
  aliasManager!: AliasManager;
  columnMap: ColumnMap = new Map();
  columnExpressions: ColumnExpression[] = [];
  selectSqls = new Set<string>();
  orderSqls: string[] = [];
  filterSql = "";
  sql = "";

  override construct(): void {}

  /**
   * Each statement gets a builder of its own: build appends to sql, selectSqls and orderSqls
   * without clearing them, so a second call on one instance would mix two statements.
   */
  static build(config: SelectConfig): string {
    return this.create().build(config);
  }

  getColumnType(path: string): ColumnType | undefined {
    return modelUtils.getColumnConfig(this.model, path).column?.columnType;
  }

  calculateOrderByExpression(): void {
    for (const { column, orderType } of this.queryConfig.orderByColumns) {
      const { expr } = this.aliasManager.addColumn(column, false);
      const value = this.getColumnType(column) === ColumnTypes.decimal ? `CAST(${expr} as REAL)` : expr;
      // Anything but "desc", in whatever case, sorts upwards, so the given text itself stays out
      // of the statement.
      const direction = orderType.toUpperCase() === "DESC" ? "DESC" : "ASC";
      // UNICODE is a collation that Android's SQLite brings along; a SQLite without it would
      // refuse the statement.
      this.orderSqls.push(`${value}${platform.isAndroid ? " COLLATE UNICODE " : " "}${direction}`);
    }
  }

  /** Adds a column to the list, each once, and answers the name under which rows carry it. */
  calculateSelectExpressionForColumn(column: ColumnExpression, addJoinForLookupColumn = true): string {
    const { expr, alias, columnMapAlias = "" } = this.aliasManager.addColumn(column, addJoinForLookupColumn);
    this.selectSqls.add(`${expr} AS ${alias}`);
    return columnMapAlias;
  }

  calculateColumnMapEntryForColumn(column: ColumnExpression): void {
    if (typeof column !== "string") {
      this.calculateSelectExpressionForColumn(column);
      return;
    }
    const config = modelUtils.getColumnConfig(this.model, column).column;
    const isLookup = config && modelUtils.isLookupColumn(config);
    // Without a joined model, because expansion is off or the class is unknown, a lookup is still
    // selected, but its entry holds IdInParent alone.
    const lookup = isLookup && this.queryConfig.expandLookupColumns ? this.getJoinedModel(config.modelName) : undefined;
    const alias = this.calculateSelectExpressionForColumn(column, lookup !== undefined);
    if (!isLookup) {
      this.columnMap.set(column, alias);
      return;
    }
    const aliases: Record<string, string> = {};
    const { PrimaryColumnName: primary, PrimaryDisplayColumnName: display } = lookup ?? {};
    for (const name of [primary, display]) {
      if (name && lookup?.hasColumn(name)) {
        aliases[name] = this.calculateSelectExpressionForColumn(modelUtils.getSubColumnPath(column, name));
      }
    }
    // For a lookup to a model with primary column Id and display column Name, the entry has the
    // keys Id, Name and IdInParent. IdInParent comes last, so that no joined column of that name
    // can replace it.
    this.columnMap.set(column, { ...aliases, IdInParent: alias });
  }

  /**
   * The model that a lookup column joins. Before the first synchronization there are system tables alone: these are read
   * without what they refer to.
   */
  private getJoinedModel(modelName: string | null | undefined): BaseModelClass | undefined {
    const lookup = modelName ? modelUtils.getClass(modelName) : undefined;
    if (!lookup) return undefined;
    const isSystem = (model: BaseModelClass) => (root.SystemModels as unknown[] | undefined)?.includes(model);
    const isSystemRead = isSystem(this.model) && currentUserInfo.getCurrentRevision() === null;
    // A join is dropped only when a system model refers to one that isn't: naming a table that
    // doesn't exist yet would make the whole statement fail. Lookups between system models stay
    // joined.
    return isSystemRead && !isSystem(lookup) ? undefined : lookup;
  }

  /** The identifiers of all records on the way of a lookup path. */
  calculateColumnMapEntryForLookupPrimaryColumns(path: string): void {
    const names: string[] = [];
    // For a path such as Account.Owner.Name the last part is cut off, and the loop adds the
    // primary column of Account, then that of Account.Owner. The list of names grows even where a
    // step has no known model, so later paths stay complete.
    for (const { name, columnConfig } of modelUtils.getLookupPathConfig(this.model, path).slice(0, -1)) {
      names.push(name);
      const lookup = columnConfig?.modelName ? modelUtils.getClass(columnConfig.modelName) : null;
      if (lookup?.PrimaryColumnName) {
        this.calculateColumnMapEntryForColumn(modelUtils.getSubColumnPath(...names, lookup.PrimaryColumnName));
      }
    }
  }

  calculateSelectExpression(): void {
    for (const column of this.columnExpressions) {
      const isPath = typeof column === "string" && !modelUtils.isOppositeReferenceColumn(column);
      if (isPath && modelUtils.isLookupSubColumn(column)) this.calculateColumnMapEntryForLookupPrimaryColumns(column);
      this.calculateColumnMapEntryForColumn(column);
    }
  }

  calculateFilterExpression(): void {
    const { model, aliasManager } = this;
    // The condition shares the alias manager, so columns of joined models that only the filter
    // names get their joins in this statement as well.
    this.filterSql = WhereBuilder.build({ filter: this.selectConfig.filter, model, aliasManager });
  }

  getJoins(): string[] {
    return this.aliasManager.getJoins().map(({ type, model, alias, on: [left, right] }) => {
      // No type means LEFT JOIN without a warning; a type missing in joinKeywords gives the same
      // with one. LEFT JOIN keeps rows that have no partner.
      const keyword = type ? joinKeywords[type] : "LEFT JOIN";
      if (!keyword) logger.warn(`SQLite does not support join type: ${type}. LEFT JOIN will be used instead`);
      return `${keyword ?? "LEFT JOIN"} ${model} AS ${alias} ON ${left} = ${right}`;
    });
  }

  addSelectExpression(): void {
    this.sql += `SELECT ${this.queryConfig.isDistinct ? "DISTINCT " : ""}${[...this.selectSqls].join(", ")}`;
  }

  addFromExpression(): void {
    const { expr, alias } = this.aliasManager.getPrimaryModelAlias();
    this.sql += ` FROM ${expr} AS ${alias}`;
  }

  addJoinsExpression(): void {
    for (const join of this.getJoins()) this.sql += ` ${join}`;
  }

  addWhereExpression(): void {
    if (this.filterSql) this.sql += ` ${this.filterSql}`;
  }

  addOrderByExpression(): void {
    if (this.orderSqls.length > 0) this.sql += ` ORDER BY ${this.orderSqls.join(", ")}`;
  }

  /** -1 stands for all rows, or for none to be skipped. */
  addLimitExpression(): void {
    const { top, skip } = this.selectConfig;
    // With skip 20 and no top this gives LIMIT -1 OFFSET 20: SQLite has no OFFSET without a LIMIT
    // before it.
    if (top || skip) this.sql += ` LIMIT ${Number(top) || -1} OFFSET ${Number(skip) || -1}`;
  }

  build(config: SelectConfig): string {
    const { model, queryConfig, columnMap, aliasManager, queryColumnExpressions } = config;
    this.selectConfig = config;
    this.model = model;
    this.queryConfig = queryConfig;
    // The map is written back to the config, so a caller that passed none finds the filled one
    // there after the call.
    this.columnMap = config.columnMap = columnMap ?? new Map();
    this.aliasManager = AliasManager.of(model, aliasManager);
    this.columnExpressions = [...queryConfig.columns, ...(queryColumnExpressions ?? [])];
    this.calculateSelectExpression();
    this.calculateOrderByExpression();
    this.calculateFilterExpression();
    this.addSelectExpression();
    this.addFromExpression();
    this.addJoinsExpression();
    this.addWhereExpression();
    this.addOrderByExpression();
    this.addLimitExpression();
    return this.sql;
  }
}
