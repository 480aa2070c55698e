import { DirectoryNotFoundException } from "#core/failures/exceptions";
import { appDirectoryStructureService } from "#core/services/appDirectoryStructure";
import { featuresService } from "#core/services/features";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { constants } from "#core/vocabulary/constants";
import { NativeTask } from "#core/vocabulary/enums";
import { callerId } from "#device/facades/callerId";
import { nativeUtils } from "#device/facades/nativeUtils";
import { locationService, taskScheduler } from "#device/facades/scheduledServices";
import { syncService } from "#device/facades/syncService";
import { Directory } from "#device/files/directory";
import { type PromiseAnswers, promised } from "#toolkit/answer";
import { root } from "#toolkit/classes/registry";
import { emptyingSqls, runSqls } from "./emptying";

/** Takes all that the application keeps off the device, but for the addresses of the servers that were used. */
export async function wipe(): Promise<void> {
  root.SysSettings = {};
  await stopServices();
  await runSqls(await emptyingSqls((table) => constants.PersistentModels.includes(table)));
  currentUserInfo.clear();
  // Without the switches nobody would know that the phone has such a list.
  await attempt((answers) => callerId.clearAddressBook(answers));
  featuresService().clear();
  await nativeUtils.clearApplicationData().catch(() => {});
  const folders = appDirectoryStructureService();
  await removeFolder(folders.ApplicationDownloadDirectoryPath);
  await removeFolder(folders.ApplicationStructureDirectoryPath);
  await promised<void>((answers) => folders.createAppDirectoryStructure(answers));
}

/** A synchronization that went on would bring back what goes. */
async function stopServices(): Promise<void> {
  taskScheduler.remove({ name: NativeTask.SyncService });
  locationService.stop();
  await attempt((answers) => syncService.stopSync(answers));
}

/** What comes of the step doesn't matter. */
async function attempt(step: (answers: PromiseAnswers<void>) => void): Promise<void> {
  await promised<void>(step).catch(() => {});
}

async function removeFolder(name: string | null): Promise<void> {
  if (!name) return;
  await promised<void>((answers) => Directory.remove({ name, ...answers })).catch((error) => {
    if (!(error instanceof DirectoryNotFoundException)) throw error;
  });
}
