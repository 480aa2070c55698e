/*
 * Joins proxy choice, loading, updating from server rows and local caching into one singleton, and
 * adds erasing, filter conversion, change modes and product information. Erasing builds on the
 * mixed-in `loadStore`: it reads the records through the offline proxy, then erases them one by
 * one and counts the answers. The filter methods bring both kinds of filter into the form of the
 * data service before `joinFilters` combines them. Product information saved here also sets the
 * server version that `useBatchExport` later asks for.
 */
import { applicationConfigService } from "#core/services/applicationConfig";
import { settingsManagerService } from "#core/services/settingsManager";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { serverInfo } from "#core/user/serverInfo";
import { bitMask } from "#core/values/bitMask";
import { byColumnType, ChangeModes, type ColumnType, DataValueType } from "#core/vocabulary/enums";
import { queryFilterFactory } from "#data/dataService/filters";
import type { queryFilterConverter } from "#data/dataService/queryFilterConverter";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { primaryColumnOf } from "#data/models/modelUtils";
import { ProxyChoice } from "#data/proxies/proxyChoice";
import { QueryConfig } from "#data/queries/queryConfig";
import { type Answers, run } from "#toolkit/answer";
import { mix } from "#toolkit/classes/mixin";
import { singleton } from "#toolkit/classes/publish";
import { createByName, find } from "#toolkit/classes/registry";
import { functionsOf, replaceable } from "#toolkit/classes/replaceable";
import { isPlainObject } from "#toolkit/objects";
import { DataLoading } from "./dataLoading";
import { LocalCaching } from "./localCaching";
import { ServerRows } from "./serverRows";

export interface ChangeOperations {
  canCreate: boolean;
  canUpdate: boolean;
  canDelete: boolean;
}

/**
 * A plain number counts as an integer; a column with fractions has to be of type decimal to become
 * a float.
 */
const dataValueTypes = byColumnType({
  string: DataValueType.Text,
  number: DataValueType.Integer,
  lookup: DataValueType.Lookup,
  date: DataValueType.Date,
  guid: DataValueType.Guid,
  bool: DataValueType.Boolean,
  decimal: DataValueType.Float,
  datetime: DataValueType.DateTime,
  image: DataValueType.Image,
  binary: DataValueType.Blob,
  time: DataValueType.Time,
});

/** Chooses proxies, loads records, brings local records up to date, and knows the small rules of the system's data. */
class DataUtils extends mix(ProxyChoice, DataLoading, ServerRows, LocalCaching) {
  /** Erases the local records that the filters select; failures are passed over. */
  eraseRecords(config: {
    modelName: string;
    filters?: Filter | null;
    isLogged?: boolean;
    suspendModelEvents?: boolean;
    callback?: (() => void) | null;
    cancelled?: (() => void) | null;
    scope?: unknown;
  }): void {
    const { modelName, filters = null, isLogged, suspendModelEvents, scope } = config;
    // Used for the read and for each erase, so the online mode never sends either to the server.
    const proxy = this.getOfflineProxy();
    // Variable, because a cancelled erase puts another function in its place; `finish` looks at it
    // only at the end.
    let end = config.callback;
    const finish = () => run(end, scope, []);
    this.loadStore(
      {
        modelName,
        columns: [primaryColumnOf(modelName)],
        filters,
        proxy,
        isCancelable: false,
        cancelled: config.cancelled,
        scope,
      },
      (records, _operation, isLoaded) => {
        // A failed read counts as no records and ends like an empty one. The full number is set
        // before the first erase, so an erase that answers at once can't end the whole too early.
        let left = isLoaded ? records.length : 0;
        if (left === 0) finish();
        // Success and failure count alike: with 3 records, the third answer ends the run, whatever
        // the first two were.
        const answered = () => {
          if (--left === 0) finish();
        };
        // One cancelled erase makes the whole run end in `cancelled` instead of `callback`, but
        // still after the remaining answers.
        const cancelled = () => {
          end = config.cancelled;
          answered();
        };
        for (const record of isLoaded ? (records as BaseModel[]) : []) {
          record.setProxy(proxy);
          // Without `autoSetProxy: false` the query would leave the choice to the mode and could
          // undo the proxy set above.
          const options = { modelName, isLogged, suspendModelEvents, autoSetProxy: false } as Partial<QueryConfig>;
          record.erase({ queryConfig: QueryConfig.create(options), success: answered, failure: answered, cancelled });
        }
      },
    );
  }

  /** The same filters for the server's data service. */
  convertToQueryFilters(filters: unknown, modelName: string): unknown {
    // A plain object is taken as the config of a query filter. Anything else, null included,
    // passes through as it is.
    if (filters instanceof Filter)
      return find<typeof queryFilterConverter>("Quovane.QueryFilterConverter")?.convert(filters, modelName);
    return isPlainObject(filters) ? queryFilterFactory.create(filters) : filters;
  }

  mergeToQueryFilters(filters: unknown, modelName: string, queryFilters: unknown): unknown {
    return joinFilters({ convertedQueryFilters: this.convertToQueryFilters(filters, modelName), queryFilters });
  }

  mergeQueryFilters(queryFiltersA: unknown, queryFiltersB: unknown): unknown {
    return joinFilters({ queryFiltersA, queryFiltersB });
  }

  /** One mask of several modes; what is no list allows everything. */
  getChangeModeByList(changeModes: unknown): number {
    if (!Array.isArray(changeModes)) return ChangeModes.All;
    // An empty list leaves `Read` alone. Since bits are joined and not added, a mode listed twice
    // changes nothing: [1, 4, 4] gives 5.
    return changeModes.reduce((mask: number, mode: number) => mask | mode, ChangeModes.Read);
  }

  getChangeModeOperations(changeMode: number): ChangeOperations {
    return {
      canCreate: bitMask.contains(changeMode, ChangeModes.Create),
      canUpdate: bitMask.contains(changeMode, ChangeModes.Update),
      canDelete: bitMask.contains(changeMode, ChangeModes.Delete),
    };
  }

  /** What a list of modes allows; without a list, everything. */
  getChangeModes(changeOperations?: readonly unknown[] | null): ChangeOperations {
    // A mode may be listed by its number or by its name. An empty list allows nothing, unlike a
    // missing one.
    const allows = (mode: "Create" | "Update" | "Delete") =>
      !changeOperations || changeOperations.includes(ChangeModes[mode]) || changeOperations.includes(mode);
    return { canCreate: allows("Create"), canUpdate: allows("Update"), canDelete: allows("Delete") };
  }

  useBatchExport(): boolean {
    const isOn = Boolean(applicationConfigService().manifest?.SyncOptions?.UseBatchExport);
    return isOn && serverInfo.isGreaterThanOrEqual("7.10.3");
  }

  /** Keeps what the server says of its product. */
  saveProductInfo(config: Answers<[unknown?]> & { productInfo?: unknown }): void {
    const { productInfo, ...answers } = config;
    // A text would get quotes around it from `JSON.stringify`, so the outer ones are cut off; an
    // object is kept as its JSON.
    const text = productInfo ? JSON.stringify(productInfo).replace(/^"|"$/g, "") : "";
    currentUserInfo.productInfo = text;
    serverInfo.initialize(text);
    // The values in memory are already set at this point; the caller's answers tell only how the
    // saving of the setting went.
    settingsManagerService().save({ data: { ProductInfo: text }, ...answers });
  }

  getDataValueType(columnType: ColumnType): DataValueType {
    return dataValueTypes.get(columnType) ?? DataValueType.Text;
  }
}

/** One filter of two, under their names; when one is missing, the other as it is. */
function joinFilters(items: Record<string, unknown>): unknown {
  // Missing filters are dropped first, so with none at all the result is undefined and no empty
  // group is made.
  const present = Object.values(items).filter(Boolean);
  return present.length > 1 ? createByName("Quovane.QueryFilterGroup", { items }) : present[0];
}

/**
 * One instance under three names, so state and replaced methods are the same whichever name is
 * used.
 */
export const dataUtils = singleton(DataUtils, "Quovane.util.Data", { also: ["Quovane.DataUtils", "Quovane.Data"] });

replaceable("Quovane.util", { getProxyNameByOnlineMode: functionsOf(dataUtils, "getProxyName").getProxyName });
