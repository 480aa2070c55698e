/*
 * Turns requests for lookup models into one common query for their whole tables. `load` narrows
 * the names to simple lookups not yet in `cache`, and `read` brings in their modules, runs the
 * query and hands each store to its model class. Names enter `cache` only when the result is
 * there, so a failure on the way leaves them to be asked for again.
 */
import type { Exception } from "#core/failures/exception";
import { BaseModel, type BaseModelClass } from "#data/models/baseModel";
import { proxyChoice } from "#data/proxies/proxyChoice";
import { ModelCollection } from "#data/queries/modelCollection";
import { QueryConfig } from "#data/queries/queryConfig";
import { AllRecords } from "#data/stores/paging";
import { Analytics } from "#device/facades/analytics";
import { type Answers, answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { isPlainObject } from "#toolkit/objects";
import type { Store } from "#toolkit/records/store";
import { classOf, lookupTargets } from "./dependencies";
import { structureLoader } from "./structureLoader";

interface Request extends Answers {
  modelNames?: string | readonly string[] | null;
  proxy?: string | null;
  cancellationId?: string | null;
}
type Names = NonNullable<Request["modelNames"]>;

function wholeQuery(model: BaseModelClass): QueryConfig {
  const columns: string[] = [];
  model.ColumnConfigs.eachKey((name) => {
    columns.push(String(name));
  });
  return QueryConfig.create({ modelName: model.getName(), columns });
}

/** Reads the simple lookups whole, each once, into the `Store` of its model. */
class LookupCache extends Base {
  /** The names of the models that have been read. */
  cache: string[] = [];

  /** Scripts also give names, callbacks and their scope one by one. */
  load(given: Request | Names, success?: () => void, failure?: (exception: Exception) => void, scope?: unknown): void {
    // Anything but a plain object, such as a string or an array, is taken for the names
    // themselves.
    const request = isPlainObject(given) ? (given as Request) : { modelNames: given as Names, success, failure, scope };
    answer(request as Answers, () => {
      // One name and a list come out alike: "Kind" gives ["Kind"], null gives an empty set, and
      // doubled names fall together.
      const names = new Set([request.modelNames ?? []].flat());
      const missing = [...names].filter((name) => !this.cache.includes(name) && BaseModel.isSimpleLookup(name));
      // With nothing to read, the plain array rather than a promise lets the caller be answered
      // within the call.
      return missing.length > 0 ? this.read(missing, request) : [];
    });
  }

  private async read(modelNames: string[], { proxy = null, cancellationId = null }: Request): Promise<[]> {
    const loadModels = (names: readonly string[]) =>
      promised<void>((answers) => structureLoader.loadModels({ modelNames: names, cancellationId, ...answers }));
    // The modules must have run first, since `classOf` finds a class only then.
    await loadModels(modelNames);
    // A name that still has no class is dropped: it isn't queried and doesn't enter `cache`, so a
    // later load tries it again.
    const models = modelNames.map(classOf).filter((model): model is BaseModelClass => model !== undefined);
    // The models that lookup columns refer to are needed as classes too, but their records aren't
    // read here. Those already registered are left out.
    const targets = models.flatMap((model) => lookupTargets(model)).filter((name) => !find(name));
    await loadModels([...new Set(targets)]);
    // The query configurations are made from `models` by `map`, so both lists have the same order
    // and length.
    const result = await promised<KeyedCollection<Store>>((answers) =>
      ModelCollection.load({
        models,
        queryConfigs: models.map(wholeQuery),
        proxy,
        skip: 0,
        top: AllRecords,
        isCancelable: true,
        cancellationId,
        ...answers,
      }),
    );
    const empty: string[] = [];
    result.eachKey((key, store) => {
      const name = String(key);
      // An empty lookup is entered as well, so it isn't read again until `clear`.
      this.cache.push(name);
      const model = classOf(name);
      if (model) model.Store = store;
      if (store.getCount() === 0) empty.push(name);
    });
    // Only emptiness met through the offline proxy is reported, in one event that names all the
    // empty models of this read.
    if (empty.length > 0 && proxy === proxyChoice().getOfflineProxy()) {
      Analytics.trackEvent({ eventName: "Extended Logging", properties: { modelNames: empty } });
    }
    return [];
  }

  /** The next load reads again. */
  clear(): void {
    // Only the names are forgotten: the model classes keep their stores until a new read replaces
    // them.
    this.cache = [];
  }
}

export const lookupCache = singleton(LookupCache, "Quovane.LookupCache");
