import { SyncException } from "#core/failures/exceptions";
import { type SyncStep, SyncSteps } from "#core/vocabulary/enums";
import type { SchemasPaths } from "#structure/appDirectoryStructure";
import type { AppMetadata } from "#structure/revision/appMetadata";
import { isSilence, promised, run as runCallback } from "#toolkit/answer";
import { ErrorLogManager } from "../errorLog/errorLogManager";
import type { ModelStatistics } from "../import/dataSyncModule";
import { getActualException } from "../runs/actualException";
import { type SyncConfig, type SyncRun, toException } from "../runs/syncRun";
import type { Choices } from "./choices";

export interface SyncOptions {
  /** The steps that may run; all, unless given. */
  syncSteps?: readonly number[] | null;
  /** Changes only go to the server; none come. */
  exportOnly?: boolean;
  checkForPredefinedDatabase?: boolean;
  importPageSize?: number | null;
  pagesInImportTransaction?: number | null;
  useSkipToken?: boolean | null;
  modelDataImportLimit?: number | null;
  /** The page that has begun the run does without the scripts that the configuration adds to the application. */
  withoutCustomSchemas?: boolean;
}

/** What a run tells on its way: about one step, or about several kinds of things within it. */
export interface SyncProgress {
  syncStep?: number;
  itemName?: string;
  itemCount?: number | null;
  itemsSynchronized?: number;
  additionalInfo?: unknown;
  items?: readonly { itemName: string; itemsSynchronized: number; totalItemCount?: number | null }[];
}
type Tell = ((progress: SyncProgress) => void) | null;

/** The structure with which a run works. */
export interface AppSyncConfig {
  appMetadata: AppMetadata;
  pathsConfig: SchemasPaths;
  isFirstSync?: boolean;
  oldRevision?: number | null;
  newRevision?: number;
  isMetadataChanged?: boolean;
}

export interface ImportResult {
  statistics: { modelData: Record<string, ModelStatistics> };
}

export interface FullRunConfig extends SyncConfig {
  syncOptions?: SyncOptions | null;
  startSync?: (() => void) | null;
  prepareSynchronizationStep?: Tell;
  synchronizationBegin?: Tell;
  itemSynchronized?: Tell;
  importingFile?: Tell;
  synchronizationStepCompleted?: Tell;
  success?:
    | ((hasExportExceptions: boolean, imported: ImportResult | null, appSyncConfig: AppSyncConfig) => void)
    | null;
}

type Event = {
  [K in keyof FullRunConfig]-?: FullRunConfig[K] extends Tell | undefined ? K : never;
}[keyof FullRunConfig];

/** The module of the full run, as its steps need it: scripts may have replaced each operation. */
export type FullRunModule = typeof Choices & {
  handleException(exception: unknown): void;
  callPrepareSynchronizationStep(syncStep: number): void;
  callSynchronizationStepCompleted(syncStep: number): void;
};

/** What does a part of a run. */
export interface RunPart {
  synchronize(config: SyncConfig): void;
}

/** What one full run knows and has come to. Its steps get it, and so nothing of them reaches a later run. */
export class FullRun {
  readonly syncOptions: SyncOptions;
  readonly availableSyncSteps: readonly number[];
  /** Whether the run signs in by itself. */
  isToSignIn = false;
  /** Whether it isn't certain yet who the user is. */
  isUserOpen = false;
  /** The language that the server holds for the user. */
  culture: string | undefined;
  cultureChanged = false;
  areFeaturesChanged = false;
  hasExportExceptions = false;
  importResult: ImportResult | null = null;
  /** The server's time before it was asked which records it has merged; none while that isn't known. */
  mergesReadOn: Date | null = null;

  constructor(
    readonly run: SyncRun<FullRunConfig>,
    public appSyncConfig: AppSyncConfig | null,
    readonly module: FullRunModule,
  ) {
    this.syncOptions = run.config.syncOptions ?? {};
    this.availableSyncSteps = this.syncOptions.syncSteps ?? Object.values(SyncSteps);
  }

  get config(): FullRunConfig {
    return this.run.config;
  }

  isAvailable(step: SyncStep): boolean {
    return this.availableSyncSteps.includes(step);
  }

  tell(event: Event, progress: SyncProgress): void {
    runCallback(this.config[event], this.config.scope, [progress]);
  }

  /** For a module that tells of its progress without naming the step. */
  teller(event: Event, syncStep?: SyncStep): (progress: SyncProgress) => void {
    return (progress) => this.tell(event, syncStep === undefined ? progress : Object.assign(progress, { syncStep }));
  }

  /** Has another module do its part; what stops that one stops the run. */
  perform<Result = void>(part: RunPart, config: SyncConfig = {}): Promise<Result> {
    return promised<Result>((answers) => {
      const stopSync = () => {
        this.run.stop();
        answers.cancelled();
      };
      part.synchronize({ ...config, runType: this.config.runType, ...answers, stopSync });
    });
  }

  /** Has the module end the run with the failure of a step, and waits until it has. */
  async fail(error: unknown): Promise<void> {
    if (this.module.latestSync !== this) return this.endByFailure(error);
    this.module.handleException(error);
    await this.run.ending();
  }

  /** Ends the run with the failure of a step. The user finds it in the error log, unless it is of a kind that tells nothing. */
  async endByFailure(error: unknown): Promise<void> {
    const exception = getActualException(SyncException.create({ innerException: toException(error) }));
    try {
      await promised<void>((answers) => ErrorLogManager.writeErrorLog({ exception, ...answers }));
    } catch (failure) {
      if (isSilence(failure)) this.run.cancel();
      else this.run.fail(failure);
      return;
    }
    this.run.fail(exception);
  }
}
