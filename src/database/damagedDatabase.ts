import { redirectToPage, reloadPage } from "#core/addresses/leaving";
import { entryPages } from "#core/addresses/servicePaths";
import type { Exception } from "#core/failures/exception";
import { busyMaskService } from "#core/services/busyMask";
import { messageBoxService } from "#core/services/messageBox";
import { application } from "#core/startup/application";
import { stopServices } from "#data/application/wipe";
import type { BaseModelClass } from "#data/models/baseModel";
import { Directory } from "#device/files/directory";
import { File } from "#device/files/file";
import type { FileSystemEntry } from "#device/files/fileSystemEntry";
import { type Answers, answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { root } from "#toolkit/classes/registry";
import { DatabaseHelper } from "./engine/databaseHelper";
import { DBEngine } from "./engine/dbEngine";
import { applicationStructureInitializer } from "./schema/systemTables";

/**
 * A database whose file is damaged lies aside, beside the one that has taken its place: work that the server hasn't got may
 * still be read from it. Two files belong to it, since the newest work may stand in its log alone.
 */
class DamagedDatabase extends Base {
  private isLeaving = false;

  /** The user signs in anew, and a new database is filled. Meanwhile other failures may offer the same. */
  async beginAnew(): Promise<void> {
    if (this.isLeaving) return;
    this.isLeaving = true;
    busyMaskService().show();
    await stopServices();
    await new Promise<void>((closed) => application.close(closed));
    try {
      await promised<void>((answers) => this.putAside(answers));
      redirectToPage(entryPages.LoginPageUrl);
    } catch (error) {
      busyMaskService().hide({ force: true });
      messageBoxService().showException(error as Exception, null, null, () => reloadPage());
    }
  }

  /** Puts the files aside, under names that are free; whoever opens the database then finds an empty one. */
  putAside(config: Answers): void {
    answer(config, async () => {
      await promised<void>((closed) => DBEngine.closeDatabase(closed));
      const name = await readName();
      const numbers = (await findAside()).map((file) => Number(file.name.split("-")[1]));
      const place = `damaged-${Math.max(0, ...numbers) + 1}-`;
      // Without its database the log would be emptied.
      for (const sourceFilePath of [`${name}-wal`, name]) {
        if (!(await File.exists({ name: sourceFilePath }))) continue;
        const destinationFileName = place + sourceFilePath;
        await promised<void>((answers) => File.rename({ sourceFilePath, destinationFileName, ...answers }));
      }
      return [];
    });
  }

  /** Has a new database take the place of the damaged one while the page goes on. */
  replace(config: Answers): void {
    answer(config, async () => {
      await promised<void>((answers) => this.putAside(answers));
      await applicationStructureInitializer.initSystemTables(root.SystemModels as BaseModelClass[]);
      return [];
    });
  }

  isAside(config: Answers<[boolean]>): void {
    answer(config, async () => [(await findAside()).length > 0]);
  }

  /** Removes what lies aside. */
  remove(config: Answers): void {
    answer(config, async () => {
      for (const { fullPath: name } of await findAside()) {
        await promised<void>((answers) => File.remove({ name, ...answers }));
      }
      return [];
    });
  }
}

async function readName(): Promise<string> {
  await new Promise<void>((callback) => DatabaseHelper.initialize({ callback }));
  return DatabaseHelper.DatabaseName ?? "";
}

async function findAside(): Promise<FileSystemEntry[]> {
  const entries = await promised<FileSystemEntry[]>((answers) => Directory.getEntries({ name: "/", ...answers }));
  return entries.filter(({ name }) => /^damaged-\d+-/.test(name));
}

export const damagedDatabase = singleton(DamagedDatabase, "Quovane.Sql.DamagedDatabase");
