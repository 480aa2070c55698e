import { logger } from "#core/log/logger";
import { FilterFunctions } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { WriteConfig } from "#data/models/savedRecord";
import { systemModels } from "#data/models/systemModels";
import type { RecordNamed } from "#data/models/typedRecords";
import { QueryConfig } from "#data/queries/queryConfig";
import { dataUtils } from "#data/utilities/dataUtils";
import { type Answers, answer, isSilence, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";

type ProfileRow = RecordNamed<"SysMobileProfile">;

const { SysMobileProfile: model } = systemModels;

/** The user's small choices on this device, each a text under its key. */
class MobileProfileManager extends Base {
  readonly profileModelName = "SysMobileProfile";
  private saves: Promise<unknown> = Promise.resolve();
  /** What `loadRecords` has read and others have written since, so that a page opened again needn't wait for it. */
  private readonly known = new Map<string, ProfileRow | null>();

  getQueryConfig(): QueryConfig {
    return QueryConfig.create({ modelName: this.profileModelName, isLogged: false, columns: ["Key", "Value"] });
  }

  getFilter(key: string): Filter {
    return Filter.create({ property: "Key", value: key });
  }

  /** The row of a key, or null. */
  loadData({ key, ...answers }: Answers<[ProfileRow | null]> & { key: string }): void {
    answer(answers, async () => [await this.loadRow(key)]);
  }

  private async loadRow(key: string): Promise<ProfileRow | null> {
    const [row = null] = await this.loadRows(this.getFilter(key), { pageSize: 1 });
    return row;
  }

  private loadRows(
    filters: Filter,
    more: { pageSize?: number; cancellationId?: string | null },
  ): Promise<ProfileRow[]> {
    return dataUtils.load({ modelName: this.profileModelName, columns: ["Key", "Value"], filters, ...more });
  }

  /** The rows of several keys, by key; those without a row are missing. */
  loadRecords(
    config: Answers<[Record<string, ProfileRow>]> & { keys: readonly string[]; cancellationId?: string | null },
  ): void {
    const { keys, cancellationId, ...answers } = config;
    const findKnown = () => {
      const rows = keys.map((key) => [key, this.known.get(key)] as const);
      return Object.fromEntries(rows.filter((entry): entry is [string, ProfileRow] => Boolean(entry[1])));
    };
    if (keys.every((key) => this.known.has(key))) {
      answer(answers, () => [findKnown()]);
      return;
    }
    const filters = Filter.create({ property: "Key", funcType: FilterFunctions.In, funcArgs: [...keys] });
    answer(answers, async () => {
      const { saves } = this;
      const rows = await this.loadRows(filters, { cancellationId });
      const found = Object.fromEntries(rows.map((row) => [row.get("Key"), row]));
      // What was written meanwhile is newer.
      if (saves === this.saves) for (const key of keys) this.known.set(key, found[key] ?? null);
      return [found];
    });
  }

  /** Keeps a value as text; one that is null or missing leaves the row without a value. */
  saveData({ key, value, ...answers }: Answers<[ProfileRow]> & { key: string; value?: unknown }): void {
    answer(answers, async () => {
      // One after the other: two that overlap would both find no row, and make two.
      const save = this.saves.then(() => this.saveRow(key, value));
      this.saves = save.catch(() => {});
      return [await save];
    });
  }

  private async saveRow(key: string, value: unknown): Promise<ProfileRow> {
    const row = (await this.loadRow(key)) ?? model.create({ Key: key });
    row.set("Value", value === null || value === undefined ? null : String(value));
    const queryConfig = this.getQueryConfig();
    await promised((answers) => row.save({ queryConfig, ...(answers as WriteConfig) }));
    this.known.set(key, row);
    return row;
  }

  async eraseData(key: string): Promise<void> {
    const config = { queryConfig: this.getQueryConfig(), filters: this.getFilter(key), isCancelable: false };
    try {
      await promised((answers) => model.erase({ ...config, ...answers }));
      this.known.delete(key);
    } catch (error) {
      if (!isSilence(error)) logger.error(error);
      throw error;
    }
  }
}

export const mobileProfileManager = singleton(MobileProfileManager, "Quovane.MobileProfileManager");
