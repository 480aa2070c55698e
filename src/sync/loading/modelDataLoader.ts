import { ServerNotReachableException } from "#core/failures/exceptions";
import type { QueryFilter } from "#data/dataService/filters";
import { Filter, type FilterConfig } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { BaseStore } from "#data/stores/baseStore";
import { AllRecords } from "#data/stores/paging";
import { classOf } from "#database/sql/models";
import type { ImportItem } from "#structure/manifest";
import { type Answers, answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { abstractCall } from "#toolkit/classes/define";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { readRecords } from "./readRecords";

/** Conditions in the words of the client or, for the server's data service, in its own. */
export type ModelFilters = Filter | QueryFilter;

export interface FiltersConfig extends Answers<[filters: ModelFilters | null]> {
  /** How the model is imported. */
  dataImportConfig?: ImportItem | null;
  additionalFilters?: readonly Filter[] | null;
  /** Leaves out the filter that the model's configuration has. */
  ignoreModelFilters?: boolean | undefined;
}

export interface CountsConfig extends Answers<[counts: Record<string, number>]> {
  modelNames: readonly string[];
  /** By model name. */
  syncItems: Readonly<Record<string, { readonly filters?: ModelFilters | null }>>;
  isCancelable?: boolean;
}

interface Load {
  records: BaseModel[];
  isLast: boolean;
}

type FilterFunction = (config: Answers<[filters: Filter]> & { currentFilter: Filter }) => void;

/**
 * Reads the server's rows of one model in loads of several pages. While the caller works on a load, the next one is on its way
 * already; more than these two are never held.
 */
@published("Quovane.core.sync.BaseModelDataLoader")
export class BaseModelDataLoader extends options(Base, {
  modelName: "",
  pageSize: AllRecords as number,
  pagesPerLoad: 1,
  filters: null as ModelFilters | null,
  /** The column paths to read. */
  syncColumns: null as string[] | null,
  /** No more rows than these are read. */
  modelDataImportLimit: null as number | null,
  /** Whether each page begins behind the last identifier of the one before, so that no row is missed between two pages. */
  useSkipToken: false,
}) {
  /** Counts several models in one request, where the server's interface can do that. */
  static calculateTotalForMultipleModels?(config: CountsConfig): void;
  /** Where a configured filter function arrives when its text has run. */
  static filterFunction: FilterFunction | null = null;

  static canCalculateTotalForMultipleModels(): boolean {
    return typeof this.calculateTotalForMultipleModels === "function";
  }

  loadedPages = 0;
  /** The identifier of the last row read. */
  skipToken: string | null = null;
  /** Unknown until the rows are counted. */
  totalCount: number | null = null;
  totalPages: number | null = null;
  /** Whether there are more rows than are read. */
  isLimited = false;
  private nextLoad: Promise<Load> | null = null;

  /** The kind of proxy through which the rows are read. */
  getProxy(): string {
    return abstractCall(this, "getProxy") ?? "";
  }

  createFilters({ dataImportConfig, additionalFilters, ignoreModelFilters, ...answers }: FiltersConfig): void {
    answer(answers, async () => {
      const filters = Filter.group(additionalFilters ?? []);
      const own = ignoreModelFilters ? null : dataImportConfig?.SyncFilter;
      if (Array.isArray(own)) return [await this.runFilterFunction(own.join("\n"), filters)];
      if (own) filters.addFilter(own as FilterConfig);
      return [filters];
    });
  }

  /** The function belongs to the server's configuration, and runs where all of it does. */
  private runFilterFunction(text: string, currentFilter: Filter): Promise<Filter> {
    BaseModelDataLoader.filterFunction = null;
    const thrown = environment.runScript(`Quovane.core.sync.BaseModelDataLoader.filterFunction = ${text}`);
    if (thrown) throw thrown.error;
    const run = BaseModelDataLoader.filterFunction as unknown as FilterFunction;
    return promised<Filter>((answers) => run({ currentFilter, ...answers, scope: this }));
  }

  calculateTotal(config: Answers<[total: number | null]>): void {
    answer(config, async () => {
      this.setTotalCount(await this.count());
      return [this.getTotalCount()];
    });
  }

  getTotalCount(): number | null {
    return this.totalCount;
  }

  /** A model with more rows than the limit is read as one page of so many. */
  setTotalCount(count: number): void {
    const { modelDataImportLimit: limit } = this;
    this.isLimited = Boolean(limit) && count > Number(limit);
    if (this.isLimited) this.pageSize = Number(limit);
    this.totalCount = this.isLimited ? Number(limit) : count;
    this.totalPages = this.pageSize === AllRecords ? 1 : Math.ceil(this.totalCount / this.pageSize);
  }

  /** Answers the rows of the next pages, and whether they were the last. */
  load(config: Answers<[records: BaseModel[], noMoreRecords: boolean]>): void {
    answer(config, async () => {
      const { records, isLast } = await (this.nextLoad ?? this.loadPages());
      this.nextLoad = isLast ? null : this.loadPages();
      // Whoever asks for that load hears of its failure.
      this.nextLoad?.catch(() => {});
      return [records, isLast];
    });
  }

  private async loadPages(): Promise<Load> {
    const { loadedPages } = this;
    const places = Array.from({ length: this.countPages() }, (_, place) => loadedPages + place);
    const pages = await Promise.all(places.map((place) => this.readPage(place)));
    const accepted: BaseModel[][] = [];
    for (const page of pages) {
      const rows = this.accept(page);
      if (!rows) return { records: accepted.flat(), isLast: false };
      accepted.push(rows);
    }
    return { records: accepted.flat(), isLast: this.isLast(accepted.at(-1) ?? []) };
  }

  /** Only pages whose places are known can be asked for side by side. The others go by identifier at no cost. */
  private get isByPlace(): boolean {
    return !this.useSkipToken && this.totalPages !== null;
  }

  private countPages(): number {
    return this.isByPlace ? Math.min(Number(this.totalPages) - this.loadedPages, this.pagesPerLoad) : 1;
  }

  /**
   * A page that goes by its place begins with the last row of the one before, which shows that no row moved between them. The
   * last page asks for one row more than it should find.
   */
  private readPage(place: number): Promise<BaseModel[]> {
    const { queryConfig, modelName, pageSize, totalPages, filters, skipToken, isByPlace, isWhole } = this;
    const before = isByPlace && place > 0 ? 1 : 0;
    const behind = totalPages !== null && place + 1 >= totalPages && !isWhole ? 1 : 0;
    if (isByPlace && !isWhole) {
      queryConfig.setConfig({ orderByColumns: [classOf(modelName).PrimaryColumnName ?? "Id"] });
    }
    const range = { page: place + 1, start: place * pageSize - before, limit: pageSize + before + behind };
    const request = { queryConfig, filters, proxy: this.getProxy(), pageSize, ...range, isCancelable: false };
    return readRecords({ ...request, ...(!isByPlace && { skipToken }) });
  }

  /** Answers a page's own rows; none where others came or went meanwhile: from there on it goes by identifier. */
  private accept(page: BaseModel[]): BaseModel[] | null {
    const isShared = this.isByPlace && this.loadedPages > 0;
    if (isShared && page[0]?.getPrimaryColumnValue() !== this.skipToken) {
      this.useSkipToken = true;
      return null;
    }
    this.loadedPages++;
    this.skipToken = (page.at(-1)?.getPrimaryColumnValue() as string | undefined) ?? this.skipToken;
    return isShared ? page.slice(1) : page;
  }

  private isLast(page: readonly BaseModel[]): boolean {
    const { pageSize, totalPages, loadedPages, useSkipToken, isWhole } = this;
    if (useSkipToken && page.length === 0) return true;
    if (totalPages === null) return !useSkipToken && (isWhole || page.length < pageSize);
    if (loadedPages < totalPages) return false;
    // Rows that came since the count push others behind the last page.
    this.useSkipToken = true;
    return isWhole || page.length <= pageSize;
  }

  /** Whether a single page holds all that is wanted. */
  private get isWhole(): boolean {
    return this.isLimited || this.pageSize === AllRecords;
  }

  private get queryConfig(): QueryConfig {
    const { modelName, syncColumns } = this;
    const columns = syncColumns && [...syncColumns];
    return QueryConfig.create({ modelName, columns, expandLookupColumns: false, autoSetProxy: false });
  }

  private async count(): Promise<number> {
    const { modelName, filters, queryConfig } = this;
    const settings = { autoSetProxy: false, useRecordDeactivationFilter: false };
    const store = BaseStore.create({
      model: modelName,
      proxy: this.getProxy(),
      filters: filters as Filter,
      ...settings,
    });
    const total = await promised<number>((answers) =>
      store.getActualTotalCount({ queryConfig, isCancelable: false, setProxyByOnlineMode: false, ...answers }),
    );
    store.destroy();
    return readCount(total);
  }
}

/** A count that can't be read is none: taken for 0 it would end the import of a model as complete. */
export function readCount(value: unknown): number {
  if (!/^\d+$/.test(String(value))) throw ServerNotReachableException.create();
  return Number(value);
}
