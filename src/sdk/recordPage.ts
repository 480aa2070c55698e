import type { NamedModel } from "#core/services/applicationConfig";
import { findText, text } from "#core/texts/texts";
import type { ColumnConfig } from "#data/models/columns";
import { modelUtils } from "#data/models/modelUtils";
import { QueryConfig } from "#data/queries/queryConfig";
import { images } from "#remote/files/images";
import { applicationConfig } from "#structure/applicationConfig";
import { features } from "#structure/features";
import type { ModelConfig } from "#structure/modelConfig";
import { OrderedCollection } from "#structure/orderedCollection";
import type {
  ColumnItem,
  ColumnSet,
  ColumnSetSettings,
  ColumnSettings,
  EmbeddedDetailSettings,
  ImageSettings,
} from "#structure/pageSettings";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { deepCopy, deepMerge } from "#toolkit/objects";
import { dropColumns, forgetSetting, needColumns, releaseColumns } from "./neededColumns";

type Positions = Readonly<Record<string, number>>;

/**
 * The set that shows a column of the page's model, or the detail whose rows are of another one. Of several details with rows of
 * one model, which may be the page's own, it is the first that has the column.
 */
export function findColumnSet(
  sets: KeyedCollection<ColumnSet>,
  columnName: string,
  mainModelName: string,
  contextModelName: string,
): ColumnSet | undefined {
  const hasColumn = ({ columns }: ColumnSet) => columns.get(columnName) !== undefined;
  const isDetail = ({ modelName }: ColumnSet) => modelName === contextModelName;
  const own = contextModelName === mainModelName && sets.findBy((set) => !set.modelName && hasColumn(set));
  return own || sets.findBy((set) => isDetail(set) && hasColumn(set)) || sets.findBy(isDetail);
}

/**
 * Says what the record pages of a model show: groups of columns and details, the column sets, in order. What they show is
 * read with the record. A set that isn't there is passed over.
 */
class RecordPage extends Base {
  /** The given record itself is kept, unless it is a set already: then it may be that of another model. */
  addColumnSet(model: NamedModel, columnSetConfig: ColumnSetSettings, columns?: readonly ColumnSettings[]): void {
    const config = applicationConfig.getModelConfig(model);
    const isTaken = (columnSetConfig as Partial<ColumnSet>).columns instanceof OrderedCollection;
    const set: ColumnSet = Object.assign(isTaken ? deepCopy(columnSetConfig) : columnSetConfig, {
      columns: OrderedCollection.create() as OrderedCollection<ColumnItem>,
    });
    this.forgetColumns(model, set.name);
    if (set.isPrimary) config.primaryColumnSetName = set.name;
    config.columnSets.add(set);
    for (const column of columns ?? []) this.addColumn(model, column, set.name);
  }

  addPanelItem(model: NamedModel, panelItemConfig: ColumnSetSettings): void {
    this.addColumnSet(model, panelItemConfig);
  }

  /** Its columns are still read. */
  removeColumnSet(model: NamedModel, columnSetName: string): void {
    this.forgetColumns(model, columnSetName);
    applicationConfig.getModelConfig(model).columnSets.remove(columnSetName);
  }

  private forgetColumns(model: NamedModel, columnSetName: string): void {
    const set = this.findColumnSet(model, columnSetName);
    const query = set && this.queryOf(model, set);
    if (query) forgetSetting(query, columnSetName);
  }

  /** Its columns have operations of their own. */
  configureColumnSet(model: NamedModel, columnSetName: string, newColumnSetConfig: Partial<ColumnSet>): void {
    const { columns: _, ...settings } = newColumnSetConfig;
    applicationConfig.getModelConfig(model).columnSets.configure(columnSetName, settings);
  }

  setColumnSetsOrder(model: NamedModel, orderConfig: Positions): void {
    applicationConfig.getModelConfig(model).columnSets.setOrder(orderConfig);
  }

  getColumnSets(model: NamedModel): KeyedCollection<ColumnSet> {
    return applicationConfig.getModelConfig(model).columnSets.getCollection();
  }

  /** The set of that name, or an empty record. */
  getColumnSetConfig(modelName: string, columnSetName: string): Partial<ColumnSet> {
    return this.findColumnSet(modelName, columnSetName) ?? {};
  }

  private findColumnSet(model: NamedModel, name: string): ColumnSet | undefined {
    return applicationConfig.getModelConfig(model).columnSets.get(name);
  }

  getColumnSetConfigByColumnName(
    columnName: string,
    mainModelName: string,
    contextModelName: string,
  ): ColumnSet | undefined {
    return findColumnSet(this.getColumnSets(mainModelName), columnName, mainModelName, contextModelName);
  }

  getIsEmbeddedDetail(columnSetConfig?: Partial<ColumnSet> | null): boolean | undefined {
    return columnSetConfig ? Boolean(columnSetConfig.modelName) : undefined;
  }

  getIsStandardDetail(columnSetConfig?: Partial<ColumnSet> | null): boolean | undefined {
    return columnSetConfig?.isStandardDetail;
  }

  /** Adds to the primary set unless another is named. A hidden column is read, but not shown. */
  addColumn(model: NamedModel, columnConfig: ColumnSettings, columnSetName?: string | null): void {
    const set = this.findColumnSet(model, columnSetName || this.primarySetOf(model));
    if (!set) return;
    if (columnConfig.hidden !== true) set.columns.add(this.resolveColumnConfig(set.modelName || model, columnConfig));
    const query = this.queryOf(model, set);
    if (!query) return;
    needColumns(query, [columnConfig.name], set.name);
    if (columnConfig.displayColumn) needColumns(query, [columnConfig.displayColumn]);
  }

  removeColumn(model: NamedModel, columnName: string, columnSetName?: string | null): void {
    const set = this.findColumnSet(model, columnSetName || this.primarySetOf(model));
    const query = set && this.queryOf(model, set);
    set?.columns.remove(columnName);
    if (query) releaseColumns(query, [columnName], set.name);
  }

  private primarySetOf(model: NamedModel): string {
    return applicationConfig.getModelConfig(model).primaryColumnSetName ?? "";
  }

  /** Changes how a column is shown, never what is read. */
  configureColumn(
    model: NamedModel,
    columnSetName: string,
    columnName: string,
    newColumnConfig: Partial<ColumnSettings>,
  ): void {
    const columns = this.getColumnSetColumns(model, columnSetName);
    const item = columns?.get(columnName);
    if (!columns || !item) return;
    if (newColumnConfig.hidden === true) {
      columns.remove(columnName);
      return;
    }
    // Modules give the same columns for several models, but configure those of one.
    item.columnConfig = deepMerge(deepCopy(item.columnConfig), newColumnConfig);
    columns.configure(columnName, { position: item.columnConfig.position });
  }

  setColumnsOrder(model: NamedModel, columnSetName: string, orderConfig: Positions): void {
    this.getColumnSetColumns(model, columnSetName)?.setOrder(orderConfig);
  }

  getColumns(model: NamedModel, columnSetName: string): KeyedCollection<ColumnItem> | undefined {
    return this.getColumnSetColumns(model, columnSetName)?.getCollection();
  }

  getColumnSetColumns(model: NamedModel, columnSetName: string): OrderedCollection<ColumnItem> | undefined {
    return applicationConfig.getModelConfig(model).columnSets.get(columnSetName)?.columns;
  }

  /** The columns of the page's own model, but not those of details. */
  getAllColumnConfigs(modelName: string): ColumnItem[] {
    return this.getColumnSets(modelName)
      .getRange()
      .filter((set) => !this.getIsEmbeddedDetail(set) && !this.getIsStandardDetail(set))
      .flatMap(({ columns }) => columns.getCollection().getRange());
  }

  resolveColumnConfig(model: NamedModel, columnConfig: ColumnSettings): ColumnItem {
    const { name, position } = columnConfig;
    return { name, columnConfig, position, model: applicationConfig.getModelName(model) };
  }

  /** A key without a text leaves the model's own caption. */
  getColumnLabel(
    columnConfig: ColumnSettings | null | undefined,
    modelColumnConfig: Pick<ColumnConfig, "caption">,
  ): string | null | undefined {
    const { useAsLabel, hideLabel, label } = columnConfig ?? {};
    if (useAsLabel || hideLabel) return undefined;
    const key = typeof label === "object" ? label?.label : label;
    return (key && findText(key)) || modelColumnConfig.caption;
  }

  getColumnPlaceHolder(
    columnConfig: ColumnSettings | null | undefined,
    modelColumnConfig: Pick<ColumnConfig, "caption">,
  ): string | null | undefined {
    const key = columnConfig?.placeHolder;
    return key === undefined ? this.getColumnLabel(columnConfig, modelColumnConfig) : findText(String(key));
  }

  /** Shows rows of another model among the columns. */
  addEmbeddedDetail(
    model: NamedModel,
    embeddedDetailConfig: EmbeddedDetailSettings,
    columns?: readonly ColumnSettings[],
  ): void {
    this.addEmbeddedDetailToQueryConfig(model, embeddedDetailConfig);
    this.addColumnSet(model, embeddedDetailConfig, columns);
  }

  removeEmbeddedDetail(model: NamedModel, embeddedDetailName: string): void {
    this.removeColumnSet(model, embeddedDetailName);
    this.removeEmbeddedDetailFromQueryConfig(model, embeddedDetailName);
  }

  /** The model of a detail can't be changed: that is an error. */
  configureEmbeddedDetail(
    model: NamedModel,
    embeddedDetailName: string,
    { pagingConfig, ...settings }: Partial<EmbeddedDetailSettings>,
  ): void {
    const set = this.findColumnSet(model, embeddedDetailName);
    if (!set) return;
    const { modelName } = settings;
    if (modelName) {
      throw new Error(text("Sys.Exception.ChangeOfEmbeddedModelIsNotAllowed", modelName, embeddedDetailName));
    }
    const isLimited = pagingConfig !== undefined && features.getIsEnabled("UseMobileEmbeddedDetailLimit");
    this.configureColumnSet(model, embeddedDetailName, isLimited ? { pagingConfig, ...settings } : settings);
    this.configureEmbeddedDetailInQueryConfig(model, embeddedDetailName, set);
  }

  /** Has columns of a set read, or of a detail's rows, without showing them. */
  addQueryConfigColumns(model: NamedModel, columns: string | readonly string[], columnSetName: string): void {
    const set = this.findColumnSet(model, columnSetName);
    const query = set && this.queryOf(model, set);
    if (query) needColumns(query, [columns].flat());
  }

  addColumnToQueryConfig(
    model: NamedModel,
    columnName: string,
    columnSetName?: string,
    isEmbeddedModel?: boolean,
  ): void {
    const config = applicationConfig.getModelConfig(model);
    const query = this.getRecordQueryConfig(config, columnSetName, isEmbeddedModel);
    if (query) needColumns(query, [columnName]);
  }

  removeColumnFromQueryConfig(model: NamedModel, columnName: string, columnSetName?: string): void {
    const query = this.queryOf(model, this.findColumnSet(model, columnSetName ?? ""));
    if (query) dropColumns(query, [columnName]);
  }

  addEmbeddedDetailToQueryConfig(model: NamedModel, columnSetConfig: EmbeddedDetailSettings): void {
    const { name, primaryKey, foreignKey, orderByColumns } = columnSetConfig;
    const { recordQueryConfig } = applicationConfig.getModelConfig(model);
    const { associationsConfig } = recordQueryConfig;
    const known = associationsConfig.get(name);
    const modelName = columnSetConfig.modelName ?? known?.modelName ?? null;
    const query =
      known?.modelName === modelName ? known : associationsConfig.add(name, QueryConfig.create({ modelName }));
    if (primaryKey) needColumns(recordQueryConfig, [primaryKey]);
    if (foreignKey) needColumns(query, [foreignKey]);
    if (orderByColumns) query.setConfig({ orderByColumns: [...orderByColumns] });
  }

  removeEmbeddedDetailFromQueryConfig(model: NamedModel, columnSetName: string): void {
    applicationConfig.getModelConfig(model).recordQueryConfig.associationsConfig.removeAtKey(columnSetName);
  }

  /** After a detail was configured anew: what isn't given stays as it was. */
  configureEmbeddedDetailInQueryConfig(
    model: NamedModel,
    columnSetName: string,
    columnSetConfig: EmbeddedDetailSettings,
  ): void {
    this.addEmbeddedDetailToQueryConfig(model, { ...columnSetConfig, name: columnSetName });
  }

  /** What reads the record, or the rows of one of its details. */
  getRecordQueryConfig(
    { recordQueryConfig }: ModelConfig,
    columnSetName?: string,
    isEmbeddedDetail?: boolean,
  ): QueryConfig | undefined {
    return isEmbeddedDetail ? recordQueryConfig.associationsConfig.get(columnSetName ?? "") : recordQueryConfig;
  }

  private queryOf(model: NamedModel, set?: ColumnSet): QueryConfig | undefined {
    const config = applicationConfig.getModelConfig(model);
    return this.getRecordQueryConfig(config, set?.name, this.getIsEmbeddedDetail(set));
  }

  /** The title of the "preview", "create" or "update" page, as the key of its text. */
  setTitle(model: NamedModel, titleType: string, title: string): void {
    applicationConfig.getModelConfig(model)[`${titleType}Title`] = title;
  }

  getTitle(model: NamedModel, titleType: string): string | undefined {
    return applicationConfig.getModelConfig(model)[`${titleType}Title`] as string | undefined;
  }

  setPreviewPageTitleConvertFunction(model: NamedModel, convertFunction: (...given: unknown[]) => unknown): void {
    applicationConfig.getModelConfig(model).previewConfig.titleConvertFunction = convertFunction;
  }

  setImageConfig(model: NamedModel, config: ImageSettings | null): void {
    const modelConfig = applicationConfig.getModelConfig(model);
    modelConfig.imageConfig = config;
    const column = this.getImageColumn(model);
    if (column) needColumns(modelConfig.recordQueryConfig, [column]);
  }

  getImageConfig(model: NamedModel): ImageSettings | null {
    return applicationConfig.getModelConfig(model).imageConfig;
  }

  getImageColumn(model: NamedModel): string | undefined {
    const config = this.getImageConfig(model);
    return config ? modelUtils.getSubColumnPath(config.column, config.imageDataColumnName) : undefined;
  }

  /** The address of the picture of records without one. */
  getDefaultImage(model: NamedModel): string | null {
    const id = this.getImageConfig(model)?.defaultImageId;
    return id ? images.getBase64ImageUrlByImageId(id) : null;
  }
}

export const recordPage = singleton(RecordPage, "Quovane.sdk.RecordPage");
