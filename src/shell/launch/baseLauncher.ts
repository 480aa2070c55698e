import type { Exception } from "#core/failures/exception";
import { RevisionFileException } from "#core/failures/exceptions";
import { analyticsLogger } from "#core/log/analyticsLogger";
import { logger } from "#core/log/logger";
import { startup } from "#core/startup/startup";
import { text } from "#core/texts/texts";
import { LogSeverityLevel } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { DatabaseHelper } from "#database/engine/databaseHelper";
import { DBEngine } from "#database/engine/dbEngine";
import { applicationStructureInitializer } from "#database/schema/systemTables";
import { ApplicationInfo } from "#device/facades/applicationInfo";
import { File } from "#device/files/file";
import { callWebView } from "#device/native/webView";
import { router } from "#device/router/router";
import { features } from "#structure/features";
import { revisionManager } from "#structure/revision/revisionManager";
import { webAppSettings } from "#structure/webAppSettings";
import type { Answers } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { Delay } from "#toolkit/timers";
import { type Next, runSteps, type StepOf } from "./steps";

export type { Next } from "./steps";

/** The file is sometimes still locked by the page before. */
const lockTime = 100;

/**
 * Starts an entry page, step by step. Each step is an operation of the class, which a page's launcher or a script may
 * replace; what a failure comes to, each says by what it answers its work with: `orTell` or `orGoOn`.
 */
@published("Quovane.app.BaseLauncher", { also: ["Quovane.BaseLauncher"] })
export class BaseLauncher extends Base {
  /** Runs the page's steps; the launchers of the pages say which. */
  static launchApplication(): void {}

  /** Runs steps by name, one after the other, each with the launcher as its scope. */
  protected static runSteps<L extends object>(this: L, names: readonly StepOf<L>[]): void {
    runSteps(this, names);
  }

  /** Answers for work without which the page can't start. */
  protected static orTell(next: Next): Answers {
    return { success: () => next(), failure: (exception) => this.handleException(exception) };
  }

  /** Answers for work that the page can do without. */
  protected static orGoOn(next: Next): Answers {
    const failure = (exception: unknown) => {
      logger.error(exception);
      next();
    };
    return { success: () => next(), failure };
  }

  /** Hears of a failure that has ended the start. */
  static handleException(_exception: unknown): void {}

  /** Hears that a broken revision was given up, and whether one is left. */
  static onRevisionReverted(_isSuccess: boolean, _exception?: unknown): void {}

  /** What a user is told of that who waits for the revision. */
  protected static explainReversion(): Exception {
    return RevisionFileException.create({ message: text("Sys.Exception.DamagedConfiguration") });
  }

  static subscribeApplicationEvents(next: Next): void {
    revisionManager.on("revisionreverted", "onRevisionReverted", this);
    next();
  }

  static initializePlugins(next: Next): void {
    ApplicationInfo.initialize(this.orTell(next));
  }

  static initializeRoutes(next: Next): void {
    const route = (page: string) => ({ handlers: { load: `open${page}`, unload: `close${page}` } });
    router.add("credentialsPage", route("CredentialsPage"));
    router.add("certificatePage", route("CertificatePage"));
    next();
  }

  static loadDefaultResources(next: Next): void {
    startup.GlobalizationManager?.initialize(this.orTell(next));
  }

  static loadUserCultureResources(next: Next): void {
    startup.GlobalizationManager?.loadUserCultureResources(this.orTell(next));
  }

  /** A second try follows the first, and only its failure is told. */
  static openDatabase(next: Next): void {
    const failure = (exception: unknown) => {
      analyticsLogger.logException(LogSeverityLevel.Error, exception);
      this.handleException(exception);
    };
    const again = new Delay(() => this.reopenDatabase(next, failure));
    this.reopenDatabase(next, () => again.start(lockTime));
  }

  static reopenDatabase(success: Next, failure: (exception: unknown) => void): void {
    const open = () => DBEngine.openDatabase({ success: () => success(), failure });
    DBEngine.closeDatabase(this.orTell(open));
  }

  static initializeAppStructure(next: Next): void {
    void applicationStructureInitializer.initialize(this.orTell(() => this.makeDatabaseFileNonSyncable(next)));
  }

  static makeDatabaseFileNonSyncable(next: Next): void {
    File.makeNonSyncable({ name: DatabaseHelper.DatabaseName ?? "", ...this.orTell(next) });
  }

  static initializeFeatures(next: Next): void {
    features.initialize({ callback: next });
  }

  static initializeWebAppSettings(next: Next): void {
    webAppSettings.initialize({ callback: next });
  }

  static loadSysSettings(next: Next): void {
    applicationUtils.loadSysSettings(this.orGoOn(next));
  }

  static hideSplashscreen(next?: Next): void {
    callWebView("QVApplication", "hideSplashScreen").catch(() => {});
    next?.();
  }
}
