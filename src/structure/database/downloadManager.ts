import { Proxies } from "#core/vocabulary/enums";
import { builtInModels } from "#data/models/systemModels";
import { dataUtils } from "#data/utilities/dataUtils";
import { DBEngine } from "#database/engine/dbEngine";
import { EntityData } from "#remote/entityData/entityData";
import { type Answers, answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";

const { MobileData } = builtInModels;

/** Installs the database that the server offers, if it does. */
@published("Quovane.Sync.DatabaseDownloadManager")
export class DatabaseDownloadManager extends Base {
  /** Answers the address of the database. */
  checkPredefinedDatabaseExists(config: Answers<[string | null]>): void {
    answer(config, async () => {
      const modelName = MobileData.getName();
      const records = await dataUtils.load({ modelName, proxy: Proxies.OData, expandLookupColumns: false });
      const { DemoDatabaseKey: key } = MobileData as unknown as { DemoDatabaseKey: string };
      const offered = records.find((record) => record.get("Key") === key);
      return [(offered?.get("Data") as string | null | undefined) || null];
    });
  }

  /** Puts the database in the place of the local one; without a path the server had an empty file, and nothing came. */
  download({ url, ...answers }: Answers<[path: string | null]> & { url: string }): void {
    answer(answers, async () => {
      const name = DBEngine.getDatabasePath() ?? "";
      await promised<void>((closed) => DBEngine.closeDatabase(closed));
      DBEngine.deleteDatabase();
      return [await promised<string | null>((loaded) => EntityData.downloadFile({ url, name, ...loaded }))];
    });
  }
}
