import { ColumnExpressionFunctionAlias, type JoinType, QueryAggregationType } from "#core/vocabulary/enums";
import type { BaseModelClass } from "#data/models/baseModel";
import type { ColumnConfig } from "#data/models/columns";
import { modelUtils } from "#data/models/modelUtils";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { columnOf, unknownColumn } from "./models";
import { encodeColumnName, encodeName, type LookupMark } from "./names";

/** How one column, or a count, is written in a statement. */
export interface ColumnAlias {
  /** The value: [table alias].[stored column]. */
  readonly expr: string;
  /** The name under which it comes back, and the same without brackets. */
  readonly alias: string;
  readonly columnMapAlias?: string;
  /** The stored column alone, as statements that write have it. */
  readonly name?: string;
}

export interface Join {
  readonly model: string;
  readonly alias: string;
  readonly on: readonly [left: string, right: string];
  readonly type?: JoinType;
}

/** What is selected besides columns: a count of the rows. */
export interface AggregationExpression {
  readonly aggregationType: number;
}

export const countExpression: AggregationExpression = { aggregationType: QueryAggregationType.Count };

/** A column path, or an expression. */
export type ColumnExpression = string | AggregationExpression;

interface AliasConfig {
  primaryModel: BaseModelClass;
  /** The manager of the statement around a sub-query: together they use no alias twice. */
  parentAliasManager?: AliasManager | null;
}

/** Names all that one statement reaches: tables, columns, and the joins that column paths need. */
@published("Quovane.Sql.AliasManager")
export class AliasManager extends Base {
  primaryModel!: BaseModelClass;
  primaryModelName = "";
  primaryModelAlias = "";
  joins: Join[] = [];
  joinNames = new Set<string>();
  modelAliasesByPath = new Map<string, string>();
  columnAliasesByName = new Map<ColumnExpression, ColumnAlias>();
  private expressionsByAlias = new Map<string, string>();
  modelCounter = new Map<string, number>();
  /** Whether a lookup column at the end of the path under way joins its model. */
  addJoinForLookupColumn = true;

  static encodeName(name: string): string {
    return encodeName(name);
  }

  static encodeColumnName(name: string, mark?: LookupMark, wrap?: boolean): string {
    return encodeColumnName(name, mark, wrap);
  }

  static encodeColumnExpression(table: string, column: string, mark?: LookupMark): string {
    return `${encodeName(table)}.${encodeColumnName(column, mark, true)}`;
  }

  override construct({ primaryModel, parentAliasManager }: Record<string, unknown> & AliasConfig): void {
    this.primaryModel = primaryModel;
    if (parentAliasManager) this.modelCounter = parentAliasManager.modelCounter;
    this.primaryModelName = primaryModel.getName();
    this.primaryModelAlias = this.incrementModelCounter(this.primaryModelName);
  }

  static of(primaryModel: BaseModelClass, parentAliasManager?: AliasManager | null): AliasManager {
    return this.create({ primaryModel, parentAliasManager });
  }

  getPrimaryModelAlias(): ColumnAlias {
    return { expr: encodeName(this.primaryModelName), alias: encodeName(this.primaryModelAlias) };
  }

  getJoins(): readonly Join[] {
    return this.joins;
  }

  getColumnAlias(path: ColumnExpression): ColumnAlias | undefined {
    return this.columnAliasesByName.get(path);
  }

  createCountFunctionExpression(): string {
    return "COUNT(*)";
  }

  /** Describes a column path, once for the whole statement. A path that the model lacks is an error. */
  addColumn(column: ColumnExpression, addJoinForLookupColumn = true): ColumnAlias {
    const known = this.columnAliasesByName.get(column);
    if (known) return known;
    this.addJoinForLookupColumn = addJoinForLookupColumn !== false;
    const alias = this.describe(column);
    this.columnAliasesByName.set(column, alias);
    return alias;
  }

  private describe(column: ColumnExpression): ColumnAlias {
    if (typeof column !== "string") return this.createExpressionAliasConfig(column);
    if (modelUtils.isOppositeReferenceColumn(column)) return this.createOppositeReferenceColumnAliasConfig(column);
    return modelUtils.isLookupSubColumn(column)
      ? this.addLookupSubcolumn(column)
      : this.createColumnAliasConfig(column, columnOf(this.primaryModel, column), column, this.primaryModelAlias);
  }

  private createExpressionAliasConfig({ aggregationType }: AggregationExpression): ColumnAlias {
    if (aggregationType !== QueryAggregationType.Count) throw unknownColumn(this.primaryModel, "expression");
    return { expr: this.createCountFunctionExpression(), alias: ColumnExpressionFunctionAlias.Count };
  }

  createColumnAliasConfig(name: string, column: ColumnConfig, path: string, tableAlias: string): ColumnAlias {
    const stored = encodeColumnName(name, column);
    if (this.addJoinForLookupColumn && modelUtils.isLookupColumn(column))
      this.joinLookup(column, stored, path, tableAlias);
    const encoded = encodeName(stored);
    const expr = `${encodeName(tableAlias)}.${encoded}`;
    const columnMapAlias = this.addResultAlias(tableAlias + stored, expr);
    return {
      expr,
      alias: encodeName(columnMapAlias),
      columnMapAlias,
      name: encoded,
    };
  }

  /** "StatusId" of "Activity" and "Id" of "ActivityStatus" would come back under one name: the later one gets another. */
  private addResultAlias(alias: string, expr: string): string {
    const known = this.expressionsByAlias.get(alias) ?? expr;
    if (known !== expr) return this.addResultAlias(`${alias}_`, expr);
    this.expressionsByAlias.set(alias, expr);
    return alias;
  }

  /** Follows a lookup path; every model on the way is joined. */
  addLookupSubcolumn(
    path: string,
    model = this.primaryModel,
    alias = this.primaryModelAlias,
    from: string | null = null,
  ): ColumnAlias {
    const names = modelUtils.getLookupPathColumns(path);
    const last = names.pop() as string;
    let walked = from ?? "";
    for (const name of names) {
      const column = columnOf(model, name);
      const next = column.modelName ? modelUtils.getClass(column.modelName) : undefined;
      if (!modelUtils.isLookupColumn(column) || !next) throw unknownColumn(model, path);
      walked = walked ? `${walked}.${name}` : name;
      alias = this.joinLookup(column, encodeColumnName(name, column), walked, alias);
      model = next;
    }
    return this.createColumnAliasConfig(last, columnOf(model, last), `${walked}.${last}`, alias);
  }

  private joinLookup(column: ColumnConfig, stored: string, path: string, tableAlias: string): string {
    const modelName = column.modelName ?? "";
    const alias = this.addModelAlias(path, modelName);
    this.addJoin(tableAlias, alias, modelName, stored);
    return alias;
  }

  createOppositeReferenceColumnAliasConfig(path: string): ColumnAlias {
    const { columnPath, referenceConfig } = modelUtils.getColumnConfig(this.primaryModel, path);
    if (!referenceConfig?.model) throw unknownColumn(this.primaryModel, path);
    const { model, modelName, columnName, parentColumnName, joinType } = referenceConfig;
    const parent = parentColumnName || this.primaryModel.PrimaryColumnName || "";
    const alias = this.addModelAlias(path, modelName);
    const stored = encodeColumnName(parent, columnOf(this.primaryModel, parent));
    columnOf(model, columnName);
    this.addJoin(this.primaryModelAlias, alias, modelName, stored, columnName, joinType);
    return modelUtils.isLookupSubColumn(columnPath)
      ? this.addLookupSubcolumn(columnPath, model, alias, path)
      : this.createColumnAliasConfig(columnPath, columnOf(model, columnPath), `${path} `, alias);
  }

  /** Adds a join, each once. Without a right column it is the right model's primary one. */
  addJoin(
    leftAlias: string,
    rightAlias: string,
    rightModelName: string,
    leftColumn: string,
    rightColumn?: string,
    type?: JoinType,
  ): void {
    const key = [leftAlias, rightAlias, leftColumn, rightColumn ?? ""].join("\n");
    if (this.joinNames.has(key)) return;
    this.joinNames.add(key);
    const model = modelUtils.getClass(rightModelName);
    const rightName = rightColumn || model?.PrimaryColumnName || "Id";
    const right = encodeColumnName(rightName, model?.ColumnConfigs.get(rightName));
    this.joins.push({
      model: model?.IsVirtual ? emptyTable(model) : encodeName(rightModelName),
      alias: encodeName(rightAlias),
      on: [`${encodeName(leftAlias)}.${encodeName(leftColumn)}`, `${encodeName(rightAlias)}.${encodeName(right)}`],
      ...(type && { type }),
    });
  }

  /** The alias of the table to which a path leads, drawn when the path is first met. */
  addModelAlias(path: string, modelName: string): string {
    const alias = this.modelAliasesByPath.get(path) ?? this.incrementModelCounter(modelName);
    this.modelAliasesByPath.set(path, alias);
    return alias;
  }

  /** The first table of a model is called like the model, the next ones get a number with which no model is called. */
  incrementModelCounter(modelName: string): string {
    let count = this.modelCounter.get(modelName) ?? 0;
    while (count > 0 && this.modelCounter.has(modelName + count)) count++;
    this.modelCounter.set(modelName, count + 1);
    if (count === 0) return modelName;
    const alias = modelName + count;
    this.modelCounter.set(alias, 1);
    return alias;
  }
}

/** What is joined for a model that has no table: rows that refer to it find no record. */
function emptyTable(model: BaseModelClass): string {
  const columns: string[] = [];
  model.ColumnConfigs.eachKey((name, column) => {
    columns.push(`NULL AS ${encodeColumnName(String(name), column, true)}`);
  });
  return `(SELECT ${columns.join(", ")})`;
}
