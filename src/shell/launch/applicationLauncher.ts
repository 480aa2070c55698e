import { featureUtils } from "#core/application/featureUtils";
import { isNewRevisionAvailable } from "#core/application/newRevision";
import type { Exception } from "#core/failures/exception";
import { RevisionFileException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { viewportService } from "#core/services/viewport";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { applicationUtils } from "#data/application/applicationUtils";
import { systemModels } from "#data/models/systemModels";
import { dbExecutor } from "#database/executor";
import { leftFiles } from "#database/local/leftFiles";
import { ddlEngine } from "#database/schema/ddlEngine";
import { metadataToSqlGenerator } from "#database/schema/generator";
import { MetadataManagerFactory } from "#database/schema/metadataFactory";
import type { MetadataManager } from "#database/schema/metadataManager";
import { syncService } from "#device/facades/syncService";
import { revisionManager } from "#structure/revision/revisionManager";
import { syncServiceProgress } from "#sync/background/syncServiceProgress";
import { isConflict } from "#sync/entry/outcomes";
import { published } from "#toolkit/classes/publish";
import { BaseLauncher, type Next } from "./baseLauncher";
import { core } from "./core";
import { tellFailedStart } from "./failedStart";

/** Starts the main page. */
@published("Quovane.ApplicationLauncher")
export class ApplicationLauncher extends BaseLauncher {
  static override launchApplication(): void {
    this.runSteps([
      "subscribeApplicationEvents",
      "initializePlugins",
      "loadDefaultResources",
      "openDatabase",
      "initializeAppStructure",
      "updateSettings",
      "initializeFeatures",
      "initializeWebAppSettings",
      "prepareAppForDevMode",
      "checkAppState",
      "updateRevision",
      "updateTriggers",
      "updateSysModelsTriggers",
      "removeLeftFiles",
      "loadUserCultureResources",
      "initializeRoutes",
      "loadApp",
      "hideSplashscreen",
    ]);
  }

  static override handleException(exception: Exception): void {
    tellFailedStart(exception);
  }

  static override onRevisionReverted(isSuccess: boolean): void {
    if (isSuccess) core.redirectToMainPage();
    else core.redirectToLoginPage();
  }

  static updateSettings(next: Next): void {
    core.updateSettings(this.orTell(next));
  }

  static prepareAppForDevMode(next: Next): void {
    if (core.isDevMode()) viewportService().addCls("qv-dev-mode");
    next();
  }

  /** A synchronization may be under way in the background: without the first one there is nothing to show. */
  static checkAppState(next: Next): void {
    syncService.getSyncData({
      success: (record) => {
        const isRunning = record?.isStarted && !record.isCancelable;
        if (isRunning && !applicationUtils.isAppSynchronized()) this.awaitFirstSynchronization();
        else if (isRunning) {
          syncServiceProgress.observe();
          next();
        } else if (applicationUtils.isAppEmpty()) core.redirectToLoginPage();
        else next();
      },
      failure: (exception) => this.handleException(exception),
    });
  }

  private static awaitFirstSynchronization(): void {
    this.hideSplashscreen();
    const goOn = () => core.redirectToMainPage();
    const fail = (exception: Exception) => (isConflict(exception) ? goOn() : this.handleException(exception));
    syncServiceProgress.on("finish", goOn, null, { single: true });
    syncServiceProgress.on("failure", fail, null, { single: true });
    syncServiceProgress.show();
  }

  /** A new revision whose files are gone is given up. */
  static updateRevision(next: Next): void {
    const revision = currentUserInfo.newApplicationRevision;
    if (revision === null) return next();
    revisionManager.isAvailable(revision, (isAvailable, path) => {
      if (isAvailable) return next();
      logger.error(RevisionFileException.create({ files: path ? [path] : [] }));
      revisionManager.revertToPrevious();
    });
  }

  /** With a new revision other records may belong to each other, and go together. */
  static updateTriggers(next: Next): void {
    if (featureUtils.useNativeMetadataSync() || featureUtils.useNativeFullSynchronization()) return next();
    const update = (metadata: MetadataManager) => {
      const sqls = metadataToSqlGenerator.generate(metadata, metadata);
      this.runSqls(
        sqls.filter((sql) => /(DROP|CREATE) TRIGGER/.test(sql)),
        next,
      );
    };
    isNewRevisionAvailable({
      callback: (isAvailable) => {
        if (!isAvailable) return next();
        const revision = currentUserInfo.getCurrentRevision() as number;
        MetadataManagerFactory.createFromRevision({ revision, success: update, failure: () => next() });
      },
    });
  }

  /** What the server said of a change goes with the change. */
  static updateSysModelsTriggers(next: Next): void {
    const name = systemModels.SysMobileLog.getName();
    const model = systemModels.SysMobileSyncErrorLog.getName();
    const sqls = [
      ddlEngine.generateDropTriggerForCascadeDeleteSQL(name, true),
      ddlEngine.generateCreateTriggerForCascadeDeleteSQL(name, [{ refColumn: "Id", model, column: name }]),
    ];
    this.runSqls(sqls, next);
  }

  /** Goes on with the triggers as they were where they can't be changed. */
  private static runSqls(sqls: readonly string[], next: Next): void {
    dbExecutor.executeSql({ sqls, isCancelable: false, disableLog: true, ...this.orGoOn(next) });
  }

  static removeLeftFiles(next: Next): void {
    leftFiles.remove(this.orGoOn(next));
  }

  static loadApp(next: Next): void {
    core.loadApplication(next);
  }
}
