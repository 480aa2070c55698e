import { featureUtils } from "#core/application/featureUtils";
import { ODataItemNotFoundException } from "#core/failures/exceptions";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { SyncSteps } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { rememberUser } from "#remote/signIn/formerUser";
import { loginManager } from "#remote/signIn/loginManager";
import { applicationConfig } from "#structure/applicationConfig";
import { features } from "#structure/features";
import { loadCustomSchemas } from "#structure/loading/customSchemas";
import { structureLoader } from "#structure/loading/structureLoader";
import { isDamaged } from "#structure/revision/inspection";
import { appStructureLoader, type StoredStructure } from "#structure/revision/structureReader";
import { appStructureSyncModule, type StructureResult } from "#structure/revision/structureSync";
import { isSilence, promised } from "#toolkit/answer";
import { RunTypes } from "../runs/syncRun";
import { type SystemDataConfig, SystemDataImportSyncModule } from "../systemDataImport";
import type { FullRun } from "./fullRun";
import {
  describeNativeRevision,
  runNativeImportFeatures,
  shouldUseNativeImportFeatures,
  shouldUseOldSyncStep,
  syncMetadataNatively,
} from "./nativeStructure";
import { confirmUser, identify, learnSystemInfo } from "./systemInfo";

/** A run has brought a new structure, and may have been stopped before it was used. */
let isStructureUnused = false;

/** The steps that make the application what the server has configured. */
export const structureSteps = {
  getSystemInfo: learnSystemInfo,

  /** A session that the server keeps may be older than what it has learnt of the user's rights. */
  async logout(): Promise<void> {
    await promised<void>((answers) => loginManager.logout(answers)).catch((error) => {
      if (isSilence(error)) throw error;
    });
  },

  async login(sync: FullRun): Promise<void> {
    await promised<void>((answers) => loginManager.login({ authOnly: true, ...answers }));
    await confirmUser(sync);
  },

  async syncFeatures(sync: FullRun): Promise<void> {
    if (await shouldUseNativeImportFeatures()) return runNativeImportFeatures(sync);
    try {
      sync.areFeaturesChanged = await promised<boolean>((answers) => features.load(answers));
    } catch (error) {
      // Older servers have no switches.
      if (!(error instanceof ODataItemNotFoundException)) throw error;
    }
  },

  async syncStructure(sync: FullRun): Promise<void> {
    const isNative = featureUtils.useNativeMetadataSync() || featureUtils.useNativeFullSynchronization();
    if (!sync.module.shouldSyncStructure() && !(await isToMend(sync))) await readStructure(sync);
    else if (isNative) await syncStructureNatively(sync);
    else {
      await describeNativeRevision(sync);
      await downloadStructure(sync);
    }
    if (sync.appSyncConfig?.isMetadataChanged) isStructureUnused = true;
  },

  loadAppConfig: (sync: FullRun) => readStructure(sync),

  async loadAppStructure({ run, appSyncConfig }: FullRun): Promise<void> {
    if (!appSyncConfig) return;
    const { pathsConfig, appMetadata, isMetadataChanged } = appSyncConfig;
    if (run.runType !== RunTypes.Background) {
      // A revision may also have come in the background.
      const isOther = structureLoader.schemaPaths?.sys?.appmanifest !== pathsConfig.sys?.appmanifest;
      structureLoader.initialize(pathsConfig, isMetadataChanged || isStructureUnused || isOther);
      await promised<void>((answers) => structureLoader.loadApplicationStructure(answers));
    }
    const { models: modelNames } = appMetadata;
    await promised<void>((answers) => structureLoader.loadModels({ modelNames, ...answers }));
    isStructureUnused = false;
  },

  /** From here on the application's mode and settings are those that the server has now. */
  async syncSystemData(sync: FullRun): Promise<void> {
    const { SysSettingsImportConfig: sysSettingsImportConfig } = applicationConfig.manifest?.SyncOptions ?? {};
    const config: SystemDataConfig = { sysSettingsImportConfig };
    await sync.perform(SystemDataImportSyncModule, config);
    await promised<void>((answers) => applicationUtils.initializeSystemData(answers));
  },

  async loadSyncExtensions(): Promise<void> {
    await promised<void>((answers) => structureLoader.loadSyncExtensions(answers));
  },

  loadCustomSchemas,
};

/** What was to come only once comes once more when the device has lost some of it. */
async function isToMend({ run }: FullRun): Promise<boolean> {
  const revision = currentUserInfo.getCurrentRevision();
  return run.runType !== RunTypes.Background && revision !== null && isDamaged(revision);
}

async function downloadStructure(sync: FullRun): Promise<void> {
  const { culture, cultureChanged, areFeaturesChanged: featuresChanged } = sync;
  const { checkForPredefinedDatabase } = sync.syncOptions;
  sync.appSyncConfig = await promised<StructureResult>(({ success: synchronizationEnd, ...answers }) =>
    appStructureSyncModule.synchronize({
      ...{ culture, cultureChanged, featuresChanged, checkForPredefinedDatabase, synchronizationEnd, ...answers },
      synchronizationBegin: sync.teller("synchronizationBegin"),
      itemSynchronized: sync.teller("itemSynchronized"),
    }),
  );
  appStructureLoader.clearCache();
  // The database may have come with it.
  if (sync.appSyncConfig.isFirstSync) await rememberUser(identify(currentUserInfo.userId));
  sync.module.callSynchronizationStepCompleted(SyncSteps.Structure);
}

/** What scripts have made, scripts bring up to date once more: then the native side can go on from there. */
async function syncStructureNatively(sync: FullRun): Promise<void> {
  const isOld = await shouldUseOldSyncStep();
  if (isOld) await downloadStructure(sync);
  if (!(await syncMetadataNatively(sync, !isOld))) {
    await readStructure(sync);
    return;
  }
  await readStructure(sync, currentUserInfo.newApplicationRevision ?? currentUserInfo.applicationRevision);
  if (sync.appSyncConfig) sync.appSyncConfig.isMetadataChanged = true;
}

/** Takes what is stored of a revision: the one in use, unless given. What is remembered may be of another. */
async function readStructure(sync: FullRun, revision: number | null = null): Promise<void> {
  const force = revision !== null;
  sync.appSyncConfig = await promised<StoredStructure>((answers) =>
    appStructureLoader.load({ revision, force, ...answers }),
  );
}
