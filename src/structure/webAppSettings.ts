import { logger } from "#core/log/logger";
import { ProxyType } from "#core/vocabulary/enums";
import { systemModels } from "#data/models/systemModels";
import { QueryConfig } from "#data/queries/queryConfig";
import { dataUtils } from "#data/utilities/dataUtils";
import { runSqls } from "#database/runSqls";
import { DeleteBuilder } from "#database/sql/deleteBuilder";
import { InsertBuilder } from "#database/sql/insertBuilder";
import { MobileCodeService } from "#remote/services/mobileCodeService";
import { type Answers, answer, isSilence, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";

type Texts = Map<string, string | null | undefined>;

const { SysMobileWebAppSetting: model } = systemModels;

/** Settings that the client needs before it has synchronized anything, above all to know how to talk to the server. */
class WebAppSettings extends Base {
  /** Texts by name; none until they are loaded. */
  items: Texts | null = null;

  /** Reads the settings as the server last gave them. */
  initialize(config: Pick<Answers, "callback" | "scope">): void {
    answer(config, async () => {
      this.items = new Map();
      await this.loadFromDatabase(this.items);
      return [];
    });
  }

  private async loadFromDatabase(items: Texts): Promise<void> {
    const proxyType = ProxyType.Offline;
    const query = { modelName: "SysMobileWebAppSetting" as const, columns: ["Name", "Value"], proxyType };
    const rows = await dataUtils.load({ ...query, isCancelable: false }).catch((error) => {
      if (isSilence(error)) throw error;
      return [];
    });
    for (const row of rows) items.set(row.get("Name") ?? "", row.get("Value"));
  }

  isInitialized(): boolean {
    return this.items !== null;
  }

  get(name: string): string | null | undefined {
    if (!this.items) logger.warn(`Web app settings not initialized! Value of ${name} is unknown`);
    return this.items ? this.items.get(name) : null;
  }

  /** Only the text "true" is true; what the server doesn't tell is the default. */
  getBooleanValue(name: string, defaultValue: unknown = false): boolean {
    const value: unknown = this.get(name);
    if (typeof value === "boolean") return value;
    return value === undefined && typeof defaultValue === "boolean" ? defaultValue : value === "true";
  }

  /** Takes the server's settings in the place of all that are known. */
  load(config: Answers): void {
    answer(config, async () => {
      const settings = await promised<unknown>((answers) => MobileCodeService.getWebAppSettings(answers));
      await this.updateSettings(Object(settings));
      return [];
    });
  }

  private async updateSettings(settings: object): Promise<void> {
    const texts = Object.entries(settings).map(
      ([name, value]) => [name, value === null ? null : String(value)] as const,
    );
    this.items = new Map(texts);
    const queryConfig = QueryConfig.create({ modelName: model.getName(), columns: model.getColumnNames() });
    const inserts = texts.map(([Name, Value]) =>
      InsertBuilder.build({ model, queryConfig, record: model.create({ Name, Value }) }),
    );
    const sqls = [DeleteBuilder.build({ model }), ...inserts];
    await runSqls(sqls);
  }

  /** Forgets all settings, here and in the local database. */
  override destroy(): void {
    const forget = () => {
      this.items = null;
    };
    this.updateSettings({}).then(forget, forget);
  }
}

export const webAppSettings = singleton(WebAppSettings, "Quovane.core.WebAppSettings", {
  also: ["Quovane.WebAppSettings"],
});
