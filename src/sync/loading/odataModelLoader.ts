/*
 * Reads and counts a model's rows through the server's OData interface. Paging and filters come
 * from the base loader unchanged, since this interface takes the client's own kind of filter. What
 * is added is the proxy to read through and a batch that counts several models in one request.
 */
import { Proxies } from "#core/vocabulary/enums";
import type { Filter } from "#data/filters/filter";
import { EntityData } from "#remote/entityData/entityData";
import "#remote/entityData/odataProxy";
import { requestBuilder } from "#remote/entityData/requestBuilder";
import { type BatchAnswer, responseParser } from "#remote/entityData/responseParser";
import { answer, promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { BaseModelDataLoader, type CountsConfig, readCount } from "./modelDataLoader";

/** Reads the rows of a model as the server's entity data. */
@published("Quovane.core.sync.ODataModelLoader", { also: ["Quovane.Sync.ModelDataLoadManager"] })
export class ODataModelLoader extends BaseModelDataLoader {
  override getProxy(): string {
    return Proxies.OData;
  }

  /** Answers the counts of those models that have rows. */
  static override calculateTotalForMultipleModels(config: CountsConfig): void {
    const { modelNames, syncItems, isCancelable, ...answers } = config;
    answer(answers, async () => {
      const requests = modelNames.map((modelName) => {
        const filters = (syncItems[modelName]?.filters ?? null) as Filter | null;
        return requestBuilder.buildRequestForCount({ modelName, filters, buildShortPath: true });
      });
      const request = requestBuilder.buildRequest({ isBatchRequest: true, requests });
      // These inner `answers` settle only this request; those of the caller are left to the
      // surrounding `answer`.
      const result = await promised<BatchAnswer>((answers) =>
        EntityData.sendRequest({ request, isBatchRequest: true, isCancelable, ...answers }),
      );
      const parts = responseParser.getBatchResponses(result);
      // Parts belong to models by their place alone, so the requests must keep the order of
      // `modelNames`. A part that is missing has no data and makes `readCount` throw.
      const counts = modelNames.map((modelName, place) => [modelName, readCount(parts[place]?.data)] as const);
      return [Object.fromEntries(counts.filter(([, count]) => count > 0))];
    });
  }
}
