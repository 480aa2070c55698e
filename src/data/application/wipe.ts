import { isDatabaseDamaged } from "#core/failures/damage";
import { appDirectoryStructureService } from "#core/services/appDirectoryStructure";
import { damagedDatabaseService } from "#core/services/database";
import { featuresService } from "#core/services/features";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { constants } from "#core/vocabulary/constants";
import { NativeTask } from "#core/vocabulary/enums";
import { syncManagerService } from "#data/services/syncManager";
import { callerId } from "#device/facades/callerId";
import { nativeUtils } from "#device/facades/nativeUtils";
import { locationService, taskScheduler } from "#device/facades/scheduledServices";
import { syncService } from "#device/facades/syncService";
import { type PromiseAnswers, promised } from "#toolkit/answer";
import { root } from "#toolkit/classes/registry";
import { Delay } from "#toolkit/timers";
import { emptyFolders, emptyingSqls, emptyTables, type Found, runSqls } from "./emptying";

/** Milliseconds. */
const longestWait = 10_000;

const key = "Wipe";
/** As long as the tables say so, there are files of the user's left. */
const noteSql = `INSERT INTO [SysMobileData] ([Id], [Key]) VALUES ('${key}', '${key}')`;

/** Takes all that the application keeps off the device, but for the addresses of the servers that were used. */
export async function wipe(): Promise<void> {
  root.SysSettings = {};
  await stopServices();
  await endSynchronizations();
  await emptyDatabase();
  currentUserInfo.clear();
  // Without the switches nobody would know that the phone has such a list.
  await attempt((answers) => callerId.clearAddressBook(answers));
  featuresService().clear();
  await nativeUtils.clearApplicationData().catch(() => {});
  await removeFiles();
}

/** Does the rest of a wipe in the middle of which the phone has ended the application, unless somebody works there by now. */
export async function finishWipe(): Promise<void> {
  const isUsed = "EXISTS (SELECT 1 FROM [SysMobileApplicationSettings] WHERE [ApplicationRevision] IS NOT NULL)";
  const [found] = await runSqls([`SELECT 1 FROM [SysMobileData] WHERE [Key] = '${key}' AND NOT ${isUsed}`]);
  if ((found as Found).rows.length > 0) await removeFiles();
}

/** A database that is damaged goes whole. */
async function emptyDatabase(): Promise<void> {
  try {
    await emptyTables([...(await emptyingSqls((table) => constants.PersistentModels.includes(table))), noteSql]);
  } catch (error) {
    if (!isDatabaseDamaged(error)) throw error;
    await promised<void>((answers) => damagedDatabaseService().replace(answers));
    await runSqls([noteSql]);
  }
}

async function removeFiles(): Promise<void> {
  await promised<void>((answers) => damagedDatabaseService().remove(answers));
  const { ApplicationDownloadDirectoryPath, ApplicationStructureDirectoryPath } = appDirectoryStructureService();
  await emptyFolders(ApplicationDownloadDirectoryPath, ApplicationStructureDirectoryPath);
  await runSqls([`DELETE FROM [SysMobileData] WHERE [Key] = '${key}'`]);
}

/** A synchronization that went on would bring back what goes. */
export async function stopServices(): Promise<void> {
  taskScheduler.remove({ name: NativeTask.SyncService });
  locationService.stop();
  await attempt((answers) => syncService.stopSync(answers));
}

/** What the phone itself imports can't be stopped: nobody waits for that any longer. */
async function endSynchronizations(): Promise<void> {
  await new Promise<void>((go) => {
    const limit = new Delay(go);
    limit.start(longestWait);
    syncManagerService().abandon(() => {
      limit.cancel();
      go();
    });
  });
}

/** What comes of the step doesn't matter. */
async function attempt(step: (answers: PromiseAnswers<void>) => void): Promise<void> {
  await promised<void>(step).catch(() => {});
}
