import { RevisionFileException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { Cancellable } from "#core/operations/cancellable";
import { LogDestination } from "#core/vocabulary/enums";
import { type Answers, answer, endSilently, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { mix } from "#toolkit/classes/mixin";
import { ownValue } from "#toolkit/objects";
import type { SchemasPaths } from "../appDirectoryStructure";
import { revisionManager } from "../revision/revisionManager";
import { addOnce } from "./dependencies";
import { ScriptRuns } from "./scriptRuns";

export interface LoadConfig extends Answers {
  /** Under this key the load can be cancelled. */
  cancellationId?: string | null;
}

/** Knows the scripts of a revision, and runs lists of them. */
export class SchemaLoading extends mix(Base, Cancellable) {
  schemaPaths: SchemasPaths | null = null;
  /** What has run in this page: the names of modules, and the paths of system scripts. */
  structureItemsCache: string[] = [];
  isInitialized = false;
  protected runs = new ScriptRuns();

  /** Takes the scripts of a revision. Those of another one replace them only by force: they run anew. */
  initialize(schemaPaths: SchemasPaths, force = false): void {
    if (this.isInitialized && force !== true) return;
    this.schemaPaths = schemaPaths;
    this.structureItemsCache = [];
    this.runs = new ScriptRuns(this.isInitialized);
    this.isInitialized = true;
  }

  getUncachedItems(items: readonly string[]): string[] {
    return items.filter((item) => !this.structureItemsCache.includes(item));
  }

  getPathBySchemaName(schemaName: string): string | undefined {
    return ownValue(this.schemaPaths?.schemas ?? {}, schemaName) as string | undefined;
  }

  hasSchema(schemaName: string): boolean {
    return Boolean(this.getPathBySchemaName(schemaName));
  }

  getSchemaPaths(schemaNames: readonly string[]): string[] {
    return schemaNames.flatMap((name) => {
      const path = this.getPathBySchemaName(name);
      if (!path) logger.warn(`Path for schema '${name}' not found.`);
      return path ?? [];
    });
  }

  /** The one way in which modules are loaded: all of a list together, run in its order. */
  loadSchemas(schemaNames: readonly string[], { cancellationId, ...answers }: LoadConfig): void {
    answer(answers, () => {
      const names = this.getUncachedItems(schemaNames);
      const paths = this.getSchemaPaths(names);
      return paths.length > 0 ? this.runSchemas(names, paths, cancellationId) : [];
    });
  }

  private async runSchemas(names: string[], paths: string[], cancellationId: LoadConfig["cancellationId"]) {
    const { files, isCancelled } = await this.runFiles(names, paths, cancellationId);
    if (files.length > 0) {
      logger.error(RevisionFileException.create({ files }), LogDestination.Analytics);
      if (!isCancelled) revisionManager.revertToPrevious();
    }
    return files.length > 0 || isCancelled ? endSilently() : ([] as []);
  }

  /** Runs files as one cancellable operation; answers those that can't be loaded. */
  protected async runFiles(items: string[], paths: string[], cancellationId: LoadConfig["cancellationId"]) {
    let isStarted = false;
    const started = () => {
      isStarted = true;
    };
    const operation = this.startCancellableOperation({ cancellationId, started });
    if (!isStarted) endSilently();
    const { runs } = this;
    const files = await runs.run(paths);
    // Another revision may have come meanwhile, whose scripts haven't run.
    if (files.length === 0 && runs === this.runs) addOnce(this.structureItemsCache, items);
    const isCancelled = await new Promise<boolean>((end) =>
      this.finishCancellableOperation({
        cancellationId,
        operation,
        finished: () => end(false),
        cancelled: () => end(true),
      }),
    );
    return { files, isCancelled };
  }
}

/** Loads modules in several steps, all under one key. */
export function inSteps(
  loader: Pick<SchemaLoading, "loadSchemas">,
  { cancellationId, ...answers }: LoadConfig,
  work: (load: (schemaNames: readonly string[]) => Promise<void>) => Promise<void>,
): void {
  const load = (schemaNames: readonly string[]) =>
    promised<void>((answers) => loader.loadSchemas(schemaNames, { cancellationId, ...answers }));
  answer(answers, async () => {
    await work(load);
    return [];
  });
}
