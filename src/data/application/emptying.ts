import { isDatabaseDamaged } from "#core/failures/damage";
import { DirectoryNotFoundException } from "#core/failures/exceptions";
import { appDirectoryStructureService } from "#core/services/appDirectoryStructure";
import { type SqlExecutorService, sqlExecutorService } from "#core/services/database";
import type { BaseModelClass } from "#data/models/baseModel";
import { Directory } from "#device/files/directory";
import { isSilence, promised } from "#toolkit/answer";
import { namespace } from "#toolkit/classes/registry";

export interface Found {
  rows: { length: number; item(index: number): { type: string; name: string; sql: string } };
}
type Sqls = Parameters<SqlExecutorService["executeSql"]>[0]["sqls"];

export const runSqls = (sqls: Sqls) =>
  promised<unknown[]>((answers) => sqlExecutorService().executeSql({ sqls, isCancelable: false, ...answers }));

/** Tables of the database engine and of the phone. */
const isForeign = (name: string) => /^(sqlite|android)?_/.test(name);

/**
 * The statements that empty the local tables, but for those to be kept and those that the configuration has for itself. No
 * trigger runs meanwhile: it would look for the details of each record.
 */
export async function emptyingSqls(isKept: (table: string) => boolean): Promise<string[]> {
  const [found] = await runSqls(["SELECT type, name, sql FROM sqlite_master WHERE type IN ('table', 'trigger')"]);
  const { rows } = found as Found;
  const all = Array.from({ length: rows.length }, (_, index) => rows.item(index));
  const configured = (namespace("Quovane.configuration").SystemModels ?? []) as BaseModelClass[];
  const own = new Set(configured.map((model) => model.getName()));
  const tables = all.filter(
    ({ type, name }) => type === "table" && !isForeign(name) && !own.has(name) && !isKept(name),
  );
  const triggers = all.filter(({ type }) => type === "trigger");
  return [
    ...triggers.map(({ name }) => `DROP TRIGGER [${name}]`),
    ...tables.map(({ name }) => `DELETE FROM [${name}]`),
    ...triggers.map(({ sql }) => sql),
  ];
}

/**
 * Runs these statements, and others that belong to them, as one transaction. That needs room: on a full phone the files of
 * records make it. What the database still holds of the records where nothing stands any more goes, too, if it can.
 */
export async function emptyTables(sqls: Sqls): Promise<void> {
  try {
    await runSqls(sqls);
  } catch (error) {
    // There the files would go for nothing.
    if (isSilence(error) || isDatabaseDamaged(error) || isLocked(error)) throw error;
    await emptyFolders(appDirectoryStructureService().ApplicationDownloadDirectoryPath).catch(() => {});
    await runSqls(sqls);
  }
  await runSqls(["VACUUM"]).catch(() => {});
}

const isLocked = (error: unknown) => /is locked/.test(String((error as { message?: unknown } | null)?.message));

/** Removes all that is in some of the application's folders. */
export async function emptyFolders(...names: (string | null)[]): Promise<void> {
  for (const name of names) {
    if (!name) continue;
    await promised<void>((answers) => Directory.remove({ name, ...answers })).catch((error) => {
      if (!(error instanceof DirectoryNotFoundException)) throw error;
    });
  }
  await promised<void>((answers) => appDirectoryStructureService().createAppDirectoryStructure(answers));
}
