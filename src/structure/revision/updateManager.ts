import { reloadPage, reloadPageWithDelay } from "#core/addresses/leaving";
import { canRestart, isNewRevisionAvailable } from "#core/application/newRevision";
import { diff } from "#core/dates/calendar";
import { application } from "#core/startup/application";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { systemSettings } from "#core/values/systemSettings";
import { SyncSteps } from "#core/vocabulary/enums";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { ApplicationInfo } from "#device/facades/applicationInfo";
import { syncService } from "#device/facades/syncService";
import { MobileCodeService } from "#remote/services/mobileCodeService";
import { type Answers, answer, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { AppDirectoryStructure } from "../appDirectoryStructure";
import type { AppMetadata } from "./appMetadata";
import { AppMetadataV2Comparer } from "./comparison";
import { readJson } from "./structureReader";

/** Brings a newer structure now and then, or finds out whether the server has one. */
@published("Quovane.Sync.AppUpdateManager")
export class AppUpdateManager extends Base {
  static initialConfig: Answers<[boolean]> = {};
  static currentMetadata: AppMetadata | null = null;
  static newMetadata: AppMetadata | null = null;
  /** What the last comparison came to. */
  static areEqual: boolean | undefined;

  /** Has the background synchronization bring it. What has come is used from when nobody looks. Always calls back. */
  static syncStructure(config: Pick<Answers, "callback" | "scope">): void {
    this.initialConfig = config;
    const end = () => {
      this.initialConfig = {};
      run(config.callback, config.scope, []);
    };
    update().then(end, end);
  }

  /** Answers whether there is something new. Between two checks nobody is asked, and there is nothing. */
  static checkForUpdates(config: Answers<[boolean]>): void {
    this.initialConfig = config;
    this.currentMetadata = null;
    this.newMetadata = null;
    this.areEqual = true;
    answer(config, () => (isDue() ? this.compare() : [false]));
  }

  private static async compare(): Promise<[boolean]> {
    const revision = currentUserInfo.applicationRevision as number;
    const oldMetadata = await readJson<AppMetadata>(AppDirectoryStructure.getAppMetadataFilePathForRevision(revision));
    const newMetadata = (await promised<unknown>((answers) =>
      MobileCodeService.getAppMetadata({ suppressRequestEvents: true, ...answers }),
    )) as AppMetadata;
    this.currentMetadata = oldMetadata;
    this.newMetadata = newMetadata;
    this.areEqual = AppMetadataV2Comparer.create({ oldMetadata, newMetadata }).areEqual();
    await saveCheckDate();
    return [!this.areEqual];
  }
}

async function update(): Promise<void> {
  if (!isDue() || (await promised<boolean>((answers) => syncService.isSyncStarted(answers)))) return;
  await promised<void>((answers) =>
    syncService.run({
      syncSteps: [SyncSteps.Structure, SyncSteps.ImportInitialData],
      ...{ hideNotifications: true, notificationCaption: text("Sys.SyncService.DefaultCaption"), isCancelable: true },
      ...answers,
    }),
  );
  await new Promise<unknown>((ended) => syncService.observeProgress({ finish: ended, failure: ended }));
  await saveCheckDate();
  if (!(await new Promise<boolean>((callback) => isNewRevisionAvailable({ callback })))) return;
  const isShown = await promised<boolean>((answers) => ApplicationInfo.getIsActive(answers));
  if (isShown) application.on("pause", () => canRestart() && reloadPage(), null, { single: true });
  else if (canRestart()) reloadPageWithDelay();
}

/** Without the setting only the first check is due. One that lies in the future was noted by a clock that was ahead. */
function isDue(): boolean {
  const { lastUpdateCheckDate: last } = currentUserInfo;
  const now = new Date(environment.now());
  const period = systemSettings.getIntegerValue("MobileAppCheckUpdatePeriod");
  return !last || last > now || (period !== undefined && diff(last, now, "hour") >= period);
}

async function saveCheckDate(): Promise<void> {
  const LastUpdateCheckDate = new Date(environment.now());
  currentUserInfo.lastUpdateCheckDate = LastUpdateCheckDate;
  await promised((answers) => mobileSettingsManager.save({ data: { LastUpdateCheckDate }, ...answers }));
}
