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
import { emptyFolders, emptyingSqls, emptyTables } from "./emptying";

/** Takes all that the application keeps off the device, but for the addresses of the servers that were used. */
export async function wipe(): Promise<void> {
  root.SysSettings = {};
  await stopServices();
  await emptyDatabase();
  currentUserInfo.clear();
  // Without the switches nobody would know that the phone has such a list.
  await attempt((answers) => callerId.clearAddressBook(answers));
  featuresService().clear();
  await nativeUtils.clearApplicationData().catch(() => {});
  const { ApplicationDownloadDirectoryPath, ApplicationStructureDirectoryPath } = appDirectoryStructureService();
  await emptyFolders(ApplicationDownloadDirectoryPath, ApplicationStructureDirectoryPath);
}

/** One that is damaged goes whole, and so do those that were before it. */
async function emptyDatabase(): Promise<void> {
  const damaged = damagedDatabaseService();
  try {
    await emptyTables(await emptyingSqls((table) => constants.PersistentModels.includes(table)));
  } catch (error) {
    if (!isDatabaseDamaged(error)) throw error;
    await promised<void>((answers) => damaged.replace(answers));
  }
  await promised<void>((answers) => damaged.remove(answers));
}

/** A synchronization that went on would bring back what goes. */
async function stopServices(): Promise<void> {
  taskScheduler.remove({ name: NativeTask.SyncService });
  locationService.stop();
  await attempt((answers) => syncService.stopSync(answers));
  await new Promise<void>((ended) => syncManagerService().abandon(ended));
}

/** What comes of the step doesn't matter. */
async function attempt(step: (answers: PromiseAnswers<void>) => void): Promise<void> {
  await promised<void>(step).catch(() => {});
}
