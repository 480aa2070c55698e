import { diff } from "#core/dates/calendar";
import { settingsManager } from "#core/services/settingsManager";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { systemSettings } from "#core/values/systemSettings";
import { MobileCodeService } from "#remote/services/mobileCodeService";
import { type Answers, answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { AppDirectoryStructure } from "../appDirectoryStructure";
import type { AppMetadata } from "./appMetadata";
import { AppMetadataV2Comparer } from "./comparison";
import { readJson } from "./structureReader";

/** Finds out now and then whether the server has a newer structure. */
@published("Quovane.Sync.AppUpdateManager")
export class AppUpdateManager extends Base {
  static initialConfig: Answers<[boolean]> = {};
  static currentMetadata: AppMetadata | null = null;
  static newMetadata: AppMetadata | null = null;
  /** What the last comparison came to. */
  static areEqual: boolean | undefined;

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

/** Without the setting only the first check is due. */
function isDue(): boolean {
  const { lastUpdateCheckDate: last } = currentUserInfo;
  const period = systemSettings.getIntegerValue("MobileAppCheckUpdatePeriod");
  return !last || (period !== undefined && diff(last, new Date(environment.now()), "hour") >= period);
}

async function saveCheckDate(): Promise<void> {
  const LastUpdateCheckDate = new Date(environment.now());
  currentUserInfo.lastUpdateCheckDate = LastUpdateCheckDate;
  await promised<void>((answers) => settingsManager().save({ data: { LastUpdateCheckDate }, ...answers }));
}
