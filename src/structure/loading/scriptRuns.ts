import { type Exception, SourceCodeException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { promised } from "#toolkit/answer";
import { root } from "#toolkit/classes/registry";
import type { Thrown } from "#toolkit/pageScripts";
import { AppDirectoryStructure } from "../appDirectoryStructure";
import { ScriptLoader } from "./scriptLoader";

/** The scripts of a revision that have run in this page, or are about to: each does so once, whoever asks for it. */
export class ScriptRuns {
  /** By path, whether the file can't be loaded. */
  private readonly broken = new Map<string, Promise<boolean>>();
  private readonly thrown = new Map<string, Exception>();
  private readonly pages = new Map<string, unknown>();

  /** Those of another revision may have run here before. */
  constructor(private readonly areRepeated = false) {}

  /** Answers the files that can't be loaded; they are tried again the next time. */
  async run(paths: readonly string[]): Promise<string[]> {
    const fresh = [...new Set(paths)].filter((path) => !this.broken.has(path));
    if (fresh.length > 0) {
      const failed = this.load(fresh);
      for (const path of fresh) this.broken.set(path, this.note(path, failed));
    }
    const outcomes = await Promise.all(paths.map((path) => this.broken.get(path)));
    return paths.filter((_, index) => outcomes[index]);
  }

  private async note(path: string, failed: Promise<string[]>): Promise<boolean> {
    const isBroken = (await failed).includes(path);
    if (isBroken) this.broken.delete(path);
    return isBroken;
  }

  private async load(paths: readonly string[]): Promise<string[]> {
    const scripts = paths.filter(isInStructure);
    const ran = (path: string, thrown?: Thrown) => this.keep(path, thrown);
    const failed = await promised<string[]>(({ success }) =>
      ScriptLoader.load({
        ...{ scripts, useAbsolutePath: true, disableCache: true, areRepeated: this.areRepeated, ran },
        ...{ success: () => success([]), failure: success },
      }),
    );
    return [...failed, ...paths.filter((path) => !isInStructure(path))];
  }

  private keep(path: string, thrown?: Thrown): void {
    if (thrown) {
      const message = `${path.split("/").at(-1)} failed: ${(thrown.error as Error | null)?.message ?? thrown.error}`;
      const exception = SourceCodeException.create({ message, uri: path });
      this.thrown.set(path, exception);
      logger.error(exception);
    }
    this.pages.set(path, root.LastLoadedPageData);
  }

  /** What a file threw. */
  failureOf(path: string): Exception | undefined {
    return this.thrown.get(path);
  }

  /** The script of a page leaves word of its classes: others may have run since. One that failed has no page. */
  restorePage(path: string): void {
    const failure = this.failureOf(path);
    if (failure) throw failure;
    root.LastLoadedPageData = this.pages.get(path);
  }
}

/** Nothing else on the device is a script of ours. */
function isInStructure(path: string): boolean {
  const folder = AppDirectoryStructure.ApplicationStructureDirectoryPath;
  return Boolean(folder) && path.startsWith(`${folder}/`) && !path.split("/").includes("..");
}
