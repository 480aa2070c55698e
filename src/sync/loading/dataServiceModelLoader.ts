/*
 * Reads and counts a model's rows through the data service, while the paging itself stays with the
 * base loader. Its own part is the conditions: they are brought into the data service's form
 * before a query uses them. A configured filter function still goes through the base class, and
 * its result is converted afterwards. Counting several models sends one batch and matches the
 * results to the models by their place.
 */
import { genGuid } from "#core/values/guid";
import { Proxies, QueryType } from "#core/vocabulary/enums";
import { FilterGroup, queryFilterFactory } from "#data/dataService/filters";
import { BatchQuery, SelectQuery } from "#data/dataService/queries";
import type { Filter } from "#data/filters/filter";
import { dataUtils } from "#data/utilities/dataUtils";
import "#remote/dataService/dataServiceProxy";
import { executeQuery } from "#remote/dataService/execution";
import type { SelectResult } from "#remote/dataService/queryAnswers";
import { applicationConfig } from "#structure/applicationConfig";
import { answer, promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import {
  BaseModelDataLoader,
  type CountsConfig,
  type FiltersConfig,
  type ModelFilters,
  readCount,
} from "./modelDataLoader";

/** Reads the rows of a model through the server's data service. */
@published("Quovane.core.sync.DataServiceModelLoader")
export class DataServiceModelLoader extends BaseModelDataLoader {
  override getProxy(): string {
    return Proxies.DataService;
  }

  /** The configured function makes filters of the client's kind; other conditions are the data service's own. */
  override createFilters(config: FiltersConfig): void {
    const { dataImportConfig, additionalFilters, ignoreModelFilters, success, failure, callback, cancelled, scope } =
      config;
    answer({ success, failure, callback, cancelled, scope }, async () => {
      const { modelName } = this;
      // An array holds the lines of a function's text. A `SyncFilter` of another form isn't used
      // here; the application's query filter takes its place.
      if (!ignoreModelFilters && Array.isArray(dataImportConfig?.SyncFilter)) {
        const given = { dataImportConfig, additionalFilters };
        // The additional filters are already in the filter that the function is given, so they
        // aren't added again afterwards.
        const made = await promised<ModelFilters | null>((answers) => super.createFilters({ ...given, ...answers }));
        return [this.convert(made)];
      }
      const main = ignoreModelFilters ? null : queryFilterFactory.create(applicationConfig.getQueryFilter(modelName));
      // Each key gets a new guid, so that no filter replaces another in `items`.
      const more = (additionalFilters ?? []).map((filter) => [`sysFilter${genGuid()}`, this.convert(filter)]);
      const items = { ...(main && { mainFilter: main }), ...Object.fromEntries(more) };
      // Without a condition the answer is null, not an empty group.
      return [Object.keys(items).length > 0 ? FilterGroup.create({ rootSchemaName: modelName, items }) : null];
    });
  }

  private convert(filter: Filter | ModelFilters | null): ModelFilters | null {
    return dataUtils.convertToQueryFilters(filter, this.modelName) as ModelFilters | null;
  }

  /** Answers the counts of those models that have rows. */
  static override calculateTotalForMultipleModels(config: CountsConfig): void {
    const { modelNames, syncItems, isCancelable, ...answers } = config;
    answer(answers, async () => {
      const queries = modelNames.map((modelName) =>
        SelectQuery.createCountQuery({ modelName, filters: syncItems[modelName]?.filters }),
      );
      const results = await executeQuery(QueryType.Batch, { query: BatchQuery.create({ queries }), isCancelable });
      const counts = modelNames.map((modelName, place) => {
        // A missing result or row leaves the count undefined, and `readCount` throws on that.
        const [row] = (results as SelectResult[])[place]?.rows ?? [];
        return [modelName, readCount(row?.[SelectQuery.DefaultCountAlias])] as const;
      });
      // Counts of 1, 0 and 20 leave two entries: a model without rows has no key at all.
      return [Object.fromEntries(counts.filter(([, count]) => count > 0))];
    });
  }
}
