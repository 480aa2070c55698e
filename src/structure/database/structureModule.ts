import { platform } from "#core/platform/platform";
import { currentUserInfo } from "#core/user/currentUserInfo";
import type { BaseModelClass } from "#data/models/baseModel";
import { applicationStructureInitializer } from "#database/schema/systemTables";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { type Answers, answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { root } from "#toolkit/classes/registry";
import { DatabaseCopyManager } from "./copyManager";
import { DatabaseCreationManager, readWaiting } from "./creationManager";
import { DatabaseDownloadManager } from "./downloadManager";

export interface DatabaseSyncConfig extends Answers {
  /** Looks for a database that is ready for use, if this is the first download. */
  checkForPredefinedDatabase?: boolean;
  isFirstSync?: boolean;
  oldRevision?: number | null;
  newRevision: number;
}

/** Brings the local database to a new revision. */
class DatabaseStructureSyncModule extends Base {
  syncConfig: DatabaseSyncConfig | null = null;
  copyManager = DatabaseCopyManager.create();
  downloadManager = DatabaseDownloadManager.create();
  creationManager = DatabaseCreationManager.create();

  synchronize(config: DatabaseSyncConfig): void {
    const { isFirstSync, checkForPredefinedDatabase } = config;
    this.syncConfig = config;
    this.copyManager = DatabaseCopyManager.create();
    this.downloadManager = DatabaseDownloadManager.create();
    this.creationManager = DatabaseCreationManager.create();
    answer(config, async () => {
      const isReplaced =
        isFirstSync && checkForPredefinedDatabase && (await canReplace()) && (await this.tryPredefinedDatabase());
      if (isReplaced) await keepSettings();
      else await this.updateDatabaseStructure(config);
      return [];
    });
  }

  /** Answers whether there was one to take the local one's place. */
  private async tryPredefinedDatabase(): Promise<boolean> {
    return (await this.tryCopyPredefinedDatabase()) || (await this.tryDownloadPredefinedDatabase());
  }

  async tryCopyPredefinedDatabase(): Promise<boolean> {
    const { copyManager } = this;
    const path = await promised<string | null>((answers) => copyManager.checkPredefinedDatabaseExists(answers));
    if (path) await promised<void>((answers) => copyManager.copy({ path, ...answers }));
    return Boolean(path);
  }

  async tryDownloadPredefinedDatabase(): Promise<boolean> {
    const { downloadManager } = this;
    const url = await promised<string | null>((answers) => downloadManager.checkPredefinedDatabaseExists(answers));
    return Boolean(url && (await promised<string | null>((answers) => downloadManager.download({ url, ...answers }))));
  }

  updateDatabaseStructure({ oldRevision, newRevision }: DatabaseSyncConfig): Promise<void> {
    return promised((answers) => this.creationManager.updateDatabase({ oldRevision, newRevision, ...answers }));
  }
}

/** The ready database knows neither this server nor this user, and maybe not all of this version's own tables. */
async function keepSettings(): Promise<void> {
  await applicationStructureInitializer.initSystemTables(root.SystemModels as BaseModelClass[]);
  currentUserInfo.loseRow();
  await promised((answers) => mobileSettingsManager.save({ data: currentUserInfo.getData(), ...answers }));
}

/** Records that the server hasn't got yet would go with the database; and that of a browser is no file. */
async function canReplace(): Promise<boolean> {
  return !platform.isWebKit && (await readWaiting()).size === 0;
}

export const databaseStructureSyncModule = singleton(
  DatabaseStructureSyncModule,
  "Quovane.Sync.DatabaseStructureSyncModule",
);
