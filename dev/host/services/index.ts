import { application } from "./application";
import { applicationInfo } from "./applicationInfo";
import { zip } from "./archives";
import { links, push } from "./callsFromOutside";
import { camera, cameraPreview } from "./camera";
import { copyDatabase } from "./copyDatabase";
import { database } from "./database";
import { externalLoginPage } from "./externalLoginPage";
import { fileIntent } from "./fileIntent";
import { fileLog } from "./fileLog";
import { fileSystem } from "./fileSystem";
import { keyStore } from "./keyStore";
import { dataService, queryExecutor } from "./queryExecutor";
import { recorded } from "./recorded";
import type { Service } from "./service";
import { authEngine, cookie, serverServices } from "./signIn";
import { syncService } from "./syncService";

/** The native services that the device answers, by name. */
export const services: Record<string, Service> = {
  ...recorded,
  QVDBEnginePlugin: database,
  QVFileSystem: fileSystem,
  QVZip: zip,
  QVCopyDB: copyDatabase,
  QVFileLogger: fileLog,
  QVFileIntent: fileIntent,
  QVKeyStore: keyStore,
  QVApplication: application,
  QVApplicationInfo: applicationInfo,
  QVCookie: cookie,
  QVAuthEnginePlugin: authEngine,
  QVPush: push,
  QVLinks: links,
  QVCamera: camera,
  QVCameraPreview: cameraPreview,
  QVServicesPlugin: serverServices,
  QVExternalLoginPage: externalLoginPage,
  QVQueryExecutorPlugin: queryExecutor,
  QVDataServicePlugin: dataService,
  QVSyncService: syncService,
};
