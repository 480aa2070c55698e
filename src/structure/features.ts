import { featureUtils } from "#core/application/featureUtils";
import { logger } from "#core/log/logger";
import { platform } from "#core/platform/platform";
import { FilterFunctions, Proxies, ProxyType, QueryConflictResolutionStrategies } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { Filter } from "#data/filters/filter";
import { systemModels } from "#data/models/systemModels";
import type { RecordNamed } from "#data/models/typedRecords";
import { QueryConfig } from "#data/queries/queryConfig";
import { dataUtils } from "#data/utilities/dataUtils";
import { runSqls } from "#database/runSqls";
import { DeleteBuilder } from "#database/sql/deleteBuilder";
import { InsertBuilder } from "#database/sql/insertBuilder";
import { NativeServices } from "#device/facades/nativeServices";
import { nativeUtils } from "#device/facades/nativeUtils";
import { type Answers, answer, isSilence } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";

type ServerState = RecordNamed<"AdminUnitFeatureState">;
interface CachedState {
  Code: string;
  Value: unknown;
}

const { SysMobileFeature: model } = systemModels;
const noItems = (): Record<string, unknown> => Object.create(null);

/**
 * The server's feature switches. Each start finds them in the local database; a synchronization brings the server's, which
 * count at once.
 */
class Features extends Base {
  /** States by code; none until they are loaded. */
  items: Record<string, unknown> | null = null;
  /** The states in the local database, which the next start finds. */
  private cached = noItems();

  /** Reads the switches as the last synchronization left them. */
  initialize(config: Pick<Answers, "callback" | "scope">): void {
    answer(config, async () => {
      this.items = noItems();
      await this.loadFromCache(this.items);
      if (!featureUtils.useNativeFeatures()) await nativeUtils.clearFeaturesCache();
      return [];
    });
  }

  private async loadFromCache(items: Record<string, unknown>): Promise<void> {
    const proxyType = ProxyType.Offline;
    const query = {
      modelName: "SysMobileFeature" as const,
      columns: ["Code", "Value"],
      proxyType,
      isCancelable: false,
    };
    const rows = await dataUtils.load(query).catch((error) => {
      if (isSilence(error)) throw error;
      return [];
    });
    for (const row of rows) items[row.get("Code") ?? ""] = row.get("Value");
    this.cached = Object.assign(noItems(), items);
  }

  isInitialized(): boolean {
    return this.items !== null;
  }

  getIsEnabled(code: string, defaultValue = false): boolean {
    if (!this.items) {
      logger.warn("Features not initialized");
      return false;
    }
    return code in this.items ? Boolean(this.items[code]) : defaultValue;
  }

  /** The codes of those that are on, as the last synchronization found them. */
  getEnabledCodes(): string[] {
    return Object.keys(this.cached)
      .filter((code) => this.cached[code])
      .sort();
  }

  /** Forgets all switches: each is what its asker takes for the default. */
  clear(): void {
    this.items = noItems();
    this.cached = noItems();
  }

  /** Asks the server; tells whether anything has changed. */
  load(config: Answers<[boolean]>): void {
    answer(config, async () => {
      const records = await this.loadRecords();
      if (records.length === 0) return [false];
      const states = this.getStates(records);
      this.updateItems(states);
      const { cached } = this;
      const changed = states.filter(({ Code, Value }) => !(Code in cached) || Boolean(cached[Code]) !== Boolean(Value));
      const removed = this.getRemovedFeatures(states.map(({ Code }) => Code));
      if (changed.length === 0 && removed.length === 0) return [false];
      await this.updateCache(changed, removed);
      this.cached = noItems();
      for (const { Code, Value } of states) this.cached[Code] = Value;
      return [true];
    });
  }

  /** Where the client runs in a browser, the data service tells them. */
  loadRecords(): Promise<ServerState[]> {
    const unit = ["SysAdminUnit", "SysAdminUnit.SysAdminUnitTypeValue"];
    return dataUtils.load({
      modelName: "AdminUnitFeatureState",
      columns: ["Feature.Code", ...unit, "FeatureState", "ModifiedOn", "CreatedOn"],
      orderByColumns: ["Feature.Code", { column: "ModifiedOn", orderType: "desc" }],
      ...(platform.isWebKit ? { proxy: Proxies.DataService } : { proxyType: ProxyType.Online }),
      isCancelable: false,
    });
  }

  /** What each switch is for the user: the own state, or else the latest of a role. */
  private getStates(records: readonly ServerState[]): CachedState[] {
    const byCode = new Map<string, ServerState[]>();
    for (const record of records) {
      const code = record.get("Feature.Code") as string | null | undefined;
      if (code) byCode.set(code, [...(byCode.get(code) ?? []), record]);
    }
    const stateOf = (states: ServerState[]) => applicationUtils.findValueForCurrentUser(states, "FeatureState").value;
    return [...byCode].map(([Code, states]) => ({ Code, Value: stateOf(states) }));
  }

  private updateItems(states: readonly CachedState[]): void {
    this.items ??= noItems();
    for (const { Code, Value } of states) this.items[Code] = Boolean(Value);
  }

  /** The switches that the server has no longer; they stay as they are until the next start. */
  getRemovedFeatures(serverFeatures: readonly string[]): string[] {
    return Object.keys(this.cached).filter((code) => !serverFeatures.includes(code));
  }

  private updateCache(changed: readonly CachedState[], removed: readonly string[]): Promise<unknown> {
    const queryConfig = QueryConfig.create({
      modelName: model.getName(),
      columns: model.getColumnNames(),
      insertConflictResolutionStrategy: QueryConflictResolutionStrategies.Replace,
    });
    const sqls = changed.map((state) =>
      InsertBuilder.build({ model, queryConfig, record: model.create({ ...state }) }),
    );
    const filter = Filter.create({ property: "Code", funcType: FilterFunctions.In, funcArgs: [...removed] });
    if (removed.length > 0) sqls.push(DeleteBuilder.build({ model, filter }));
    return runSqls(sqls);
  }

  /** Asks the native side, which has the switches before this page has loaded them. */
  async getFeatureState(code: string): Promise<boolean> {
    return Boolean(await NativeServices.FeatureService.getFeatureState(code));
  }
}

export const features = singleton(Features, "Quovane.core.Features", { also: ["Quovane.Features"] });
