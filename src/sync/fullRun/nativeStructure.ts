import { featureUtils } from "#core/application/featureUtils";
import { currentUserInfo, type SettingsRecord } from "#core/user/currentUserInfo";
import { Proxies, SyncSteps } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { Filter } from "#data/filters/filter";
import { dataUtils } from "#data/utilities/dataUtils";
import { forgetCurrentModels } from "#database/schema/currentModels";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { File } from "#device/files/file";
import { AppDirectoryStructure, type ChecksumInfo } from "#structure/appDirectoryStructure";
import { features } from "#structure/features";
import { endSilently, isSilence, promised } from "#toolkit/answer";
import { NativeSynchronization } from "../nativeRun/nativeSynchronization";
import type { FullRun } from "./fullRun";

/** The unit of all users: its switches are everybody's. */
const everybody = "a29a3ba5-4b0d-de11-9a51-005056c00008";

/** Whether the native side has made the revision that is in use. */
async function isNativeRevision(): Promise<boolean> {
  const revision = currentUserInfo.getCurrentRevision();
  if (revision === null) return false;
  return promised<boolean>((answers) => AppDirectoryStructure.isChecksumInfoFileExist({ revision, ...answers }));
}

/** A revision that scripts have made isn't known to the native side. */
export async function shouldUseOldSyncStep(): Promise<boolean> {
  return !applicationUtils.isAppEmpty() && !(await isNativeRevision());
}

/** The switch by which the server hands the switches themselves over to the native side. */
export async function shouldUseNativeImportFeatures(): Promise<boolean> {
  if (!featureUtils.useNativeFeatures()) return false;
  const filters = Filter.group([
    Filter.create({ property: "Feature.Code", value: "UseMobileNativeImportFeatures" }),
    Filter.create({ property: "SysAdminUnit", value: everybody }),
  ]);
  const query = { modelName: "AdminUnitFeatureState", columns: ["FeatureState"], filters, isCancelable: false };
  try {
    const [state] = await dataUtils.load({ ...query, proxy: Proxies.DataService });
    return state?.get("FeatureState") === 1;
  } catch (error) {
    if (isSilence(error)) throw error;
    return false;
  }
}

export async function runNativeImportFeatures(sync: FullRun): Promise<void> {
  sync.areFeaturesChanged = Boolean(await NativeSynchronization.importFeatures());
  await new Promise<void>((callback) => features.initialize({ callback }));
}

/** Answers whether there is a new revision, which the settings row then names. */
export async function syncMetadataNatively(sync: FullRun, shouldUpdateApplicationStructure: boolean): Promise<boolean> {
  const { Structure: syncStep } = SyncSteps;
  sync.tell("synchronizationBegin", { syncStep });
  const isChanged = await NativeSynchronization.syncMetadata(shouldUpdateApplicationStructure);
  sync.module.callSynchronizationStepCompleted(syncStep);
  if (!isChanged) return false;
  forgetCurrentModels();
  const row = await promised<SettingsRecord | null>((answers) => mobileSettingsManager.load(answers));
  if (row) currentUserInfo.saveFromRecord(row, false, ["ApplicationRevision", "NewApplicationRevision"]);
  return true;
}

/** Lists the models of a revision that the native side has made, so that the next one can be made by scripts. */
export async function describeNativeRevision({ run }: FullRun): Promise<void> {
  if (!(await isNativeRevision())) return;
  const revision = currentUserInfo.getCurrentRevision() as number;
  const name = AppDirectoryStructure.getChecksumInfoFilePath(revision);
  const { Models } = await promised<string>((answers) => File.readToEnd({ name, ...answers })).then(
    (text) => JSON.parse(text) as ChecksumInfo,
    (error) => {
      if (!isSilence(error)) run.fail(error);
      return endSilently();
    },
  );
  const models = Models.map(({ Key }) => Key);
  const text = JSON.stringify({ sys: ["appmanifest"], sourcecode: [], models, attachedMetadata: {} });
  const file = await File.create({ name: AppDirectoryStructure.getAppMetadataFilePathForRevision(revision) });
  await file?.write({ text });
}
