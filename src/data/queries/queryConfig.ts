import { Cloneable } from "#core/serializing/cloneable";
import {
  type OrderType,
  OrderTypes,
  QueryConflictResolutionStrategies,
  type QueryConflictResolutionStrategy,
} from "#core/vocabulary/enums";
import { proxyChoice } from "#data/proxies/proxyChoice";
import { Base } from "#toolkit/classes/base";
import { mix } from "#toolkit/classes/mixin";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";

export interface OrderColumn {
  column: string;
  orderType: OrderType;
}

/**
 * What one operation reads or writes, and how. Whoever runs it may complete it, with columns above all: callers that keep
 * one hand out clones.
 */
@published("Quovane.core.QueryConfig", { also: ["Quovane.QueryConfig"] })
export class QueryConfig extends options(mix(Base, Cloneable), {
  modelName: null as string | null,
  /** Column paths; an empty list stands for all columns of the model. */
  columns: option<string[], readonly string[] | null>([]),
  orderByColumns: option<OrderColumn[], readonly (string | OrderColumn)[] | null>([]),
  /** What of each association is read or written together with the record. */
  associationsConfig: null as unknown as KeyedCollection<QueryConfig>,
  /** Whether the record and its associations travel as one request; see `getIsBatch`. */
  isBatch: false,
  attachAssociations: false,
  /** Whether a write is entered in the change log. */
  isLogged: true,
  /** Whether lookup columns are read as records, not as identifiers alone. */
  expandLookupColumns: true,
  insertConflictResolutionStrategy: QueryConflictResolutionStrategies.None as QueryConflictResolutionStrategy,
  suspendModelEvents: false,
  /** Whether local writes stamp who changed the record, and when. */
  updateSysColumns: true,
  /** Whether the proxy follows the application's mode; else the one that the caller has set stays. */
  autoSetProxy: true,
  isDistinct: false,
  onlineProxy: null as string | null,
  excludeBinaryColumns: true,
}) {
  override initConfig(config: Record<string, unknown>): void {
    super.initConfig({ ...config, associationsConfig: config.associationsConfig ?? KeyedCollection.create() });
  }

  protected applyAssociationsConfig(config: KeyedCollection | null) {
    return config ?? undefined;
  }

  protected applyColumns(columns: string[] | null, old?: string[]): string[] {
    return columns ?? old ?? [];
  }

  /** Plain names are replaced in the list itself. */
  protected applyOrderByColumns(columns: (string | OrderColumn)[] | null, old: OrderColumn[] = []): OrderColumn[] {
    if (!columns) return old;
    for (const [index, column] of columns.entries()) {
      if (typeof column === "string") columns[index] = { column, orderType: OrderTypes.ASC };
    }
    return columns as OrderColumn[];
  }

  /** A configuration that attaches associations is always a batch. */
  getIsBatch(): boolean {
    return this.attachAssociations || (this.readOption("isBatch") as boolean);
  }

  getOnlineProxy(): string {
    return (this.readOption("onlineProxy") as string | null) || proxyChoice().getOnlineProxy();
  }

  addColumn(name: string): void {
    if (!this.columns.includes(name)) this.columns.push(name);
  }

  /** Takes one name, a list, or several names. */
  addColumns(...names: (string | readonly string[])[]): void {
    this.columns = [...new Set([...this.columns, ...names.flat()])];
  }

  removeColumn(name: string): void {
    const index = this.columns.indexOf(name);
    if (index >= 0) this.columns.splice(index, 1);
  }

  removeColumns(...names: (string | readonly string[])[]): void {
    const removed = new Set(names.flat());
    this.columns = this.columns.filter((name) => !removed.has(name));
  }

  override getCloneConfig(): Record<string, unknown> {
    const associationsConfig: KeyedCollection = KeyedCollection.create();
    this.associationsConfig.eachKey((name, config) => {
      associationsConfig.add(String(name), config.clone());
    });
    return {
      ...this.getCurrentConfig(),
      columns: [...this.columns],
      associationsConfig,
      orderByColumns: [...this.orderByColumns],
      isBatch: this.readOption("isBatch"),
      onlineProxy: this.readOption("onlineProxy"),
    };
  }
}
