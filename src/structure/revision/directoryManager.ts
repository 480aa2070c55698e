import { DirectoryNotFoundException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { Directory } from "#device/files/directory";
import type { FileSystemEntry } from "#device/files/fileSystemEntry";
import { type Answers, answer, isSilence, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { AppDirectoryStructure } from "../appDirectoryStructure";

/** Makes the folders of a new revision, and removes those of the others once it is in use. */
@published("Quovane.Sync.DirectoryManager")
export class DirectoryManager extends options(Base, {
  newRevision: 0,
  failure: option<Answers["failure"]>(null),
  scope: option<unknown>(null),
}) {
  /** What an earlier attempt has left goes. */
  prepareDirectoryStructure(config: Answers): void {
    this.answer(config, async () => {
      const { root, src, metadata } = AppDirectoryStructure.getAppStructurePathConfigForRevision(this.newRevision);
      await promised<void>((answers) => Directory.remove({ name: root, ...answers })).catch((error) => {
        if (!(error instanceof DirectoryNotFoundException)) throw error;
      });
      for (const name of [root, src, metadata]) {
        await promised<void>((answers) => Directory.create({ name, ...answers }));
      }
    });
  }

  /** A revision with a higher number stays: another page may be downloading it. */
  removeOldRevisions(config: Answers): void {
    this.answer(config, async () => {
      const folder = AppDirectoryStructure.ApplicationStructureDirectoryPath ?? "";
      const prefix = AppDirectoryStructure.revisionDirectoryNamePrefix;
      const isOld = (name: string) =>
        !name.startsWith(prefix) || !(Number(name.slice(prefix.length)) >= this.newRevision);
      const entries = await promised<FileSystemEntry[]>((answers) =>
        Directory.getEntries({ name: folder, ...answers }),
      );
      const old = entries.filter((entry) => isOld(entry.name));
      await Promise.all(
        old.map(({ name, self }) =>
          promised<void>((answers) => {
            const kind = self as unknown as typeof Directory;
            kind.remove({ name: `${folder}/${name}`, ...answers });
          }),
        ),
      );
    });
  }

  private answer(config: Answers, work: () => Promise<void>): void {
    const { failure, scope } = this;
    answer({ failure, scope, ...config }, async () => {
      try {
        await work();
      } catch (error) {
        if (!isSilence(error)) logger.error(error);
        throw error;
      }
      return [];
    });
  }
}
