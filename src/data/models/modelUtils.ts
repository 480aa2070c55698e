import { logger } from "#core/log/logger";
import { applicationConfigService } from "#core/services/applicationConfig";
import { ColumnTypes, JoinType } from "#core/vocabulary/enums";
import type { applicationUtils } from "#data/application/applicationUtils";
import { modelCacheService } from "#data/services/modelCache";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import { functionsOf, replaceable } from "#toolkit/classes/replaceable";
import type { BaseModelClass } from "./baseModel";
import type { ColumnConfig } from "./columns";

/** A step of a path to the rows of another model that refer to the current row. */
export interface ReferenceConfig {
  modelName: string;
  columnName: string;
  /** The current row's column to which they refer; empty stands for the primary one. */
  parentColumnName: string;
  joinType: JoinType;
  model?: BaseModelClass;
}

/** What a column path leads to. */
export interface ResolvedColumn {
  columnPath: string;
  column: ColumnConfig | undefined;
  isLookupSubColumn?: boolean;
  /** The model that holds the last column of a lookup path. */
  lookupModel?: BaseModelClass;
  isOppositeReferenceColumn?: boolean;
  referenceConfig?: ReferenceConfig;
}

export interface PathStep {
  name: string;
  columnConfig: ColumnConfig | undefined;
}

/** For example "=[Activity:Account:Id]": join symbols, model, its column and, maybe, the column it refers to. */
const reference = /([=<>*]*)\[([\w-]+):([\w-]+)(?::([\w-]+))?\]/;

/**
 * Understands column paths: "Account.Owner.Name" follows lookups, "[Activity:Account].Title" reaches the rows of another
 * model that refer to this one.
 */
class ModelUtils extends Base {
  readonly lookupPathSeparator = ".";
  readonly innerJoinSpecSymbol = "=";
  readonly leftJoinSpecSymbol = ">";
  readonly rightJoinSpecSymbol = "<";
  readonly fullJoinSpecSymbol = "<>";
  readonly crossJoinSpecSymbol = "*";

  getColumnConfig(model: BaseModelClass, columnPath: string): ResolvedColumn {
    const match = reference.exec(columnPath);
    if (match) {
      const referenceConfig = this.getOppositeReferenceConfig(match.slice(1));
      const referred = this.getClass(referenceConfig.modelName);
      const start = match[0] + this.lookupPathSeparator;
      const rest = columnPath.startsWith(start) ? columnPath.slice(start.length) : "";
      const resolved = referred ? this.getColumnConfig(referred, rest) : { columnPath: rest, column: undefined };
      if (referred) referenceConfig.model = referred;
      return { ...resolved, columnPath: rest, isOppositeReferenceColumn: true, referenceConfig };
    }
    if (!this.isLookupSubColumn(columnPath)) return { columnPath, column: model.ColumnConfigs.get(columnPath) };
    const lookupModel = this.getLastModel(model, columnPath);
    const column = lookupModel?.ColumnConfigs.get(this.getColumnNameFromLookupPath(columnPath));
    return { columnPath, column, isLookupSubColumn: true, ...(lookupModel && { lookupModel }) };
  }

  /** The model that holds the last column of a lookup path. */
  private getLastModel(model: BaseModelClass, columnPath: string): BaseModelClass | undefined {
    let current: BaseModelClass | undefined = model;
    for (const name of this.getLookupPathColumns(columnPath).slice(0, -1)) {
      const next: string | null | undefined = current?.ColumnConfigs.get(name)?.modelName;
      current = next ? this.getClass(next) : undefined;
    }
    return current;
  }

  /** Reads the parts of a reference: join symbols, model, column, parent column. */
  getOppositeReferenceConfig([symbols, modelName, columnName, parentColumnName]: (
    | string
    | undefined
  )[]): ReferenceConfig {
    const joinTypes = new Map<string | undefined, JoinType>([
      [this.innerJoinSpecSymbol, JoinType.Inner],
      [this.rightJoinSpecSymbol, JoinType.RightOuter],
      [this.fullJoinSpecSymbol, JoinType.FullOuter],
      [this.crossJoinSpecSymbol, JoinType.Cross],
    ]);
    return {
      modelName: modelName ?? "",
      columnName: columnName ?? "",
      parentColumnName: parentColumnName ?? "",
      joinType: joinTypes.get(symbols) ?? JoinType.LeftOuter,
    };
  }

  isOppositeReferenceColumn(columnPath: string): boolean {
    return reference.test(columnPath);
  }

  isLookupSubColumn(columnName: string | null | undefined): boolean {
    return Boolean(columnName?.includes(this.lookupPathSeparator));
  }

  getLookupPathColumns(columnName: string): string[] {
    return columnName.split(this.lookupPathSeparator);
  }

  getSubColumnPath(...names: string[]): string {
    return names.join(this.lookupPathSeparator);
  }

  /** Takes a list of names or several names. */
  convertColumnsToLookupPath(...names: (string | readonly string[])[]): string | null {
    return names.length > 0 ? names.flat().join(this.lookupPathSeparator) : null;
  }

  getColumnNameFromLookupPath(columnPath: string): string {
    return this.getLookupPathColumns(columnPath).at(-1) as string;
  }

  /** The path of the lookup column that holds the last column. */
  getRecordColumnFromLookupPath(columnPath: string): string {
    return this.getLookupPathColumns(columnPath).slice(0, -1).join(this.lookupPathSeparator);
  }

  getRecordPrimaryColumnFromLookupPath(columnPath: string): string {
    return this.getSubColumnPath(this.getRecordColumnFromLookupPath(columnPath), "Id");
  }

  getLookupPathConfig(model: BaseModelClass, columnName: string): PathStep[] {
    let current: BaseModelClass | undefined = model;
    return this.getLookupPathColumns(columnName).map((name) => {
      const columnConfig = current?.ColumnConfigs.get(name);
      if (columnConfig?.modelName) current = this.getClass(columnConfig.modelName);
      return { name, columnConfig };
    });
  }

  isLookupColumn(columnConfig: ColumnConfig | null | undefined): boolean {
    return columnConfig?.columnType === ColumnTypes.lookup;
  }

  isLookupModelColumn(model: BaseModelClass, columnName: string): boolean {
    return this.isLookupColumn(model.ColumnConfigs.get(columnName));
  }

  isBinaryColumnConfig(columnConfig: ColumnConfig | null | undefined): boolean {
    return columnConfig?.columnType === ColumnTypes.image || columnConfig?.columnType === ColumnTypes.binary;
  }

  isBinaryColumn(model: BaseModelClass, columnName: string): boolean {
    return this.isBinaryColumnConfig(model.ColumnConfigs.get(columnName));
  }

  isBinaryColumnPath(model: BaseModelClass, columnPath: string): boolean {
    const holder = this.getLastModel(model, columnPath);
    return holder !== undefined && this.isBinaryColumn(holder, this.getColumnNameFromLookupPath(columnPath));
  }

  /** Whether the model's records are kept locally, too. */
  isHybridModel(modelName: string): boolean {
    return (
      !find<typeof applicationUtils>("Quovane.ApplicationUtils")?.isOnlineMode() ||
      modelCacheService().isEnabledForModel(modelName)
    );
  }

  isOfflineModel(modelName: string): boolean {
    return this.isHybridModel(modelName);
  }

  /** The names of the model's detail models. */
  getDefaultAssociatedModels(modelName: string): string[] {
    return Object.keys(applicationConfigService().getModelAssociationsConfigs(modelName));
  }

  getClass(modelName: string): BaseModelClass | undefined {
    const model = find<BaseModelClass>(modelName);
    if (!model) logger.warn(`Model "${modelName}" is not defined`);
    return model;
  }
}

export const modelUtils = singleton(ModelUtils, "Quovane.util.Model", { also: ["Quovane.ModelUtils"] });

/** Nearly all models call it "Id". */
export const primaryColumnOf = (modelName: string) => find<BaseModelClass>(modelName)?.PrimaryColumnName ?? "Id";

replaceable(
  "Quovane.util",
  functionsOf(
    modelUtils,
    "isLookupSubColumn",
    "getLookupPathColumns",
    "getSubColumnPath",
    "convertColumnsToLookupPath",
    "isLookupColumn",
    "isLookupModelColumn",
    "isBinaryColumnConfig",
    "isBinaryColumn",
    "isBinaryColumnPath",
    "getLookupPathConfig",
  ),
);
replaceable("Quovane", { getModelClass: functionsOf(modelUtils, "getClass").getClass });
