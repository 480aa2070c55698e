/*
 * Reads what the local database holds and runs the statements that turn it into the tables of a
 * new revision. The update loads the metadata of both revisions first, then takes the state of the
 * tables and of the waiting records, and hands all three to updateStatements. The list of waiting
 * models also serves the structure module, which asks for it before it replaces the whole
 * database.
 */
import { performanceCounter } from "#core/usage/performanceCounter";
import { readRows, runSqls } from "#database/runSqls";
import { MetadataManagerFactory } from "#database/schema/metadataFactory";
import type { MetadataManager } from "#database/schema/metadataManager";
import { SysLogManager } from "#database/usage/sysLogManager";
import { type Answers, answer, isSilence, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { type DatabaseState, updateStatements } from "./schemaUpdate";

const tablesSql =
  "SELECT t.name AS [Table], c.name AS [Column] FROM sqlite_master t JOIN pragma_table_info(t.name) c WHERE t.type = 'table'";
const waitingSql = "SELECT DISTINCT [ModelName] FROM [SysMobileLog]";

const unlogged = { disableLog: true };

/** The models with records that the server hasn't got yet. */
export async function readWaiting(): Promise<Set<string>> {
  return new Set((await readRows(waitingSql, unlogged)).map(({ ModelName }) => String(ModelName)));
}

async function readState(): Promise<DatabaseState> {
  const tables = new Map<string, Set<string>>();
  // There is one row for each column, so a table's set grows over several rows: Contact/Id and
  // Contact/Name end as "contact" with "id" and "name".
  for (const { Table, Column } of await readRows(tablesSql, unlogged)) {
    const name = Table.toLowerCase();
    tables.set(name, (tables.get(name) ?? new Set()).add(Column.toLowerCase()));
  }
  // Model names keep their case here, since standingModels looks them up unchanged.
  return { tables, waiting: await readWaiting() };
}

const readRevision = (revision: number) =>
  promised<MetadataManager>((answers) => MetadataManagerFactory.createFromRevision({ revision, ...answers }));

/** Where a file of the revision before is lost, all tables that are there count as known. */
const orKnown = (newer: MetadataManager) => (error: unknown) => {
  // A silence is passed on; after other errors the newer revision stands in for the older, so no
  // model counts as new.
  if (isSilence(error)) throw error;
  return newer;
};

/** Brings the tables to the models of a new revision. */
@published("Quovane.Sync.DatabaseCreationManager")
export class DatabaseCreationManager extends Base {
  /** All of it is done, or nothing. */
  updateDatabase(config: Answers & { oldRevision?: number | null; newRevision: number }): void {
    const { oldRevision, newRevision, ...answers } = config;
    this.initialConfig = { ...config };
    answer(answers, async () => {
      const key = performanceCounter.start();
      const newer = await readRevision(newRevision);
      // The check is for a number, as revision 0 is valid; null leaves each table unaccounted for.
      const older = typeof oldRevision === "number" ? await readRevision(oldRevision).catch(orKnown(newer)) : null;
      await runSqls(updateStatements(older, newer, await readState()), unlogged);
      const duration = performanceCounter.getDuration(key);
      SysLogManager.write({ message: "Updates database folders and triggers", duration, scope: this });
      return [];
    });
  }
}
