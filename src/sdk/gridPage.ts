import type { NamedModel } from "#core/services/applicationConfig";
import { findText } from "#core/texts/texts";
import type { OrderColumn, QueryConfig } from "#data/queries/queryConfig";
import { images } from "#remote/files/images";
import { applicationConfig } from "#structure/applicationConfig";
import { OrderedCollection } from "#structure/orderedCollection";
import type { FilterModuleSettings, GridSettings, RowColumn, ShownAs } from "#structure/pageSettings";
import { Base } from "#toolkit/classes/base";
import { published, singleton } from "#toolkit/classes/publish";
import { deepCopy, deepMerge, isPlainObject } from "#toolkit/objects";
import { dropColumns, needColumns, releaseColumns } from "./neededColumns";

/** One column, several, or a function that makes a text of several: then only that is kept. */
type Shown = string | readonly RowColumn[] | ShownAs | { columns?: readonly RowColumn[]; convertFunction?: ShownAs };
type Kept = GridSettings["primaryColumn"];
/** The settings that say which columns a row shows. */
type Place = "primaryColumn" | "secondaryColumn" | "subtitleColumns" | "groupColumns" | "imageColumn";

/** Says what stands in the rows of a model's list, and in which order. What they show is read with them. */
@published("Quovane.sdk.BaseGrid")
export class BaseGrid extends Base {
  /** Each kind of list has its own settings, and a query of its own. */
  getConfig(_model: NamedModel): GridSettings {
    return undefined as unknown as GridSettings;
  }

  getQueryConfig(_model: NamedModel): QueryConfig {
    return undefined as unknown as QueryConfig;
  }

  setPrimaryColumn(model: NamedModel, column: Shown): void {
    this.show(model, "primaryColumn", column);
  }

  /** The label is given by its key. */
  setSecondaryColumn(model: NamedModel, column: Shown, label?: string): void {
    this.show(model, "secondaryColumn", column);
    if (label) this.getConfig(model).secondaryColumnLabel = findText(label);
  }

  setGroupColumns(model: NamedModel, columns: Shown): void {
    this.show(model, "groupColumns", columns);
  }

  configureGroupColumn(model: NamedModel, columnName: string, newColumnConfig: Partial<RowColumn & object>): void {
    this.configureColumn(model, "groupColumns", columnName, newColumnConfig);
  }

  setSubtitleColumns(model: NamedModel, columns: Shown): void {
    this.show(model, "subtitleColumns", columns);
  }

  configureSubtitleColumn(model: NamedModel, columnName: string, newColumnConfig: Partial<RowColumn & object>): void {
    this.configureColumn(model, "subtitleColumns", columnName, newColumnConfig);
  }

  private configureColumn(model: NamedModel, place: Place, name: string, settings: Partial<RowColumn & object>): void {
    const config = this.getConfig(model);
    // Modules give the same columns for several lists, but configure those of one.
    config[place] = deepCopy(config[place]);
    this.updateColumnConfigByName(config[place], name, settings);
  }

  /** Rows without a picture show the icon. */
  setImageColumn(model: NamedModel, column: Shown, defaultImageId?: string): void {
    this.show(model, "imageColumn", column);
    if (!defaultImageId) return;
    this.getConfig(model).defaultImage = images.getBase64ImageUrlByImageId(defaultImageId) ?? undefined;
  }

  private show(model: NamedModel, place: Place, value: Shown): void {
    const config = this.getConfig(model);
    config[place] = this.resolveColumnValue(model, value, config[place], place);
  }

  /** A column alone means ascending. */
  setOrderByColumns(model: NamedModel, orderByConfig: string | OrderColumn | readonly (string | OrderColumn)[]): void {
    this.getQueryConfig(model).setConfig({ orderByColumns: [orderByConfig].flat() });
  }

  setSearchColumn(model: NamedModel, column: string): void {
    this.setSearchColumns(model, [column]);
  }

  setSearchColumns(model: NamedModel, columns: string[]): void {
    const config = this.getConfig(model);
    this.updateQueryConfigColumns(config.searchColumns, columns, this.getQueryConfig(model), "searchColumns");
    config.searchColumns = columns;
  }

  setSearchPlaceholder(model: NamedModel, placeholder?: string): void {
    this.getConfig(model).searchPlaceholder = placeholder;
  }

  /** Has the new columns read in place of the present ones, and answers what is kept of the setting. */
  resolveColumnValue(model: NamedModel, columnConfig: Shown, gridConfigColumn: Kept, setting = ""): Kept {
    this.updateQueryConfigColumns(gridConfigColumn, columnConfig, this.getQueryConfig(model), setting);
    if (!isPlainObject(columnConfig)) return columnConfig as Kept;
    return (columnConfig.convertFunction || columnConfig.columns) as Kept;
  }

  getColumnsByConfig(columnConfig: unknown): string[] {
    const columns = isPlainObject(columnConfig) ? columnConfig.columns : columnConfig;
    const names = [columns].flat().map((column) => (isPlainObject(column) ? column.name : column));
    return names.filter((name) => typeof name === "string");
  }

  /** Takes columns in any form that settings have. */
  updateQueryConfigColumns(oldColumns: unknown, newColumns: unknown, queryConfig: QueryConfig, setting = ""): void {
    releaseColumns(queryConfig, this.getColumnsByConfig(oldColumns), setting);
    needColumns(queryConfig, this.getColumnsByConfig(newColumns), setting);
  }

  updateColumnConfigByName(columns: unknown, columnName: string, newColumnConfig: Partial<RowColumn & object>): void {
    if (!Array.isArray(columns)) return;
    const index = columns.findIndex((column) => (isPlainObject(column) ? column.name : column) === columnName);
    if (index < 0) return;
    if (isPlainObject(columns[index])) deepMerge(columns[index], newColumnConfig);
    else columns[index] = { ...newColumnConfig, name: columnName };
  }
}

/** The list page of a model. */
class GridPage extends BaseGrid {
  override getConfig(model: NamedModel): GridSettings {
    return applicationConfig.getModelConfig(model).gridConfig;
  }

  override getQueryConfig(model: NamedModel): QueryConfig {
    return applicationConfig.getModelConfig(model).gridQueryConfig;
  }

  /** Adds a module to the panel over the list; the other name does the same. */
  setAdditionalFilterModule(model: NamedModel, filterModuleConfig: FilterModuleSettings): void {
    const config = this.getConfig(model);
    config.additionalFilterModules ??= OrderedCollection.create() as OrderedCollection<FilterModuleSettings>;
    config.additionalFilterModules.add(filterModuleConfig);
  }

  addAdditionalFilterModule(model: NamedModel, filterModuleConfig: FilterModuleSettings): void {
    this.setAdditionalFilterModule(model, filterModuleConfig);
  }

  removeAdditionalFilterModule(model: NamedModel, filterModuleName: string): void {
    this.getConfig(model).additionalFilterModules?.remove(filterModuleName);
  }

  configureAdditionalFilterModule(
    model: NamedModel,
    filterModuleName: string,
    filterModuleConfig: Partial<FilterModuleSettings>,
  ): void {
    this.getConfig(model).additionalFilterModules?.configure(filterModuleName, filterModuleConfig);
  }

  /** The title is given, and kept, as the key of its text. */
  setTitle(model: NamedModel, title: string): void {
    this.getConfig(model).gridTitle = title;
  }

  getTitle(model: NamedModel): string | undefined {
    return this.getConfig(model).gridTitle;
  }

  /** Has columns read without showing them. */
  addColumns(model: NamedModel, columns: string | readonly string[]): void {
    needColumns(this.getQueryConfig(model), [columns].flat());
  }

  removeColumns(model: NamedModel, columns: string | readonly string[]): void {
    dropColumns(this.getQueryConfig(model), [columns].flat());
  }
}

/** The list from which lookup fields let choose a record of the model. */
class LookupGridPage extends BaseGrid {
  override getConfig(model: NamedModel): GridSettings {
    return applicationConfig.getModelConfig(model).lookupGridConfig;
  }

  override getQueryConfig(model: NamedModel): QueryConfig {
    return applicationConfig.getModelConfig(model).lookupGridQueryConfig;
  }
}

export const gridPage = singleton(GridPage, "Quovane.sdk.GridPage");
export const lookupGridPage = singleton(LookupGridPage, "Quovane.sdk.LookupGridPage");
