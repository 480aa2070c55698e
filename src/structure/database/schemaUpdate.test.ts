/*
 * Checks which statements updateStatements gives and in which order, without running them on a
 * database. The helpers build revisions and table states from short lists of names, and the
 * statements are cut to their beginnings, so column lists and subqueries aren't compared.
 */
import { expect, test } from "vitest";
import { MetadataManager } from "#database/schema/metadataManager";
import { ModelMetadata } from "#database/schema/modelMetadata";
import { type DatabaseState, updateStatements } from "./schemaUpdate";

/** A revision of models, each with its name and further columns; those in brackets are lookups. */
function revision(...models: string[][]): MetadataManager {
  const metadata = models.map(([name = "", ...columns]) => {
    // "Owner[]" becomes a lookup named Owner, whose column in the table is "ownerid".
    const described = columns.map((column) => ({
      name: column.replace("[]", ""),
      type: column.endsWith("[]") ? "lookup" : "string",
    }));
    const all = [{ name: "Id", type: "guid" }, ...described];
    return [name, ModelMetadata.create({ name, primaryColumnName: "Id", columns: all })] as const;
  });
  return MetadataManager.create({ metadata: new Map(metadata) });
}

/**
 * Table and column names have to be given in lower case, as standingModels looks for them that
 * way; waiting models keep their own case.
 */
function state(tables: Record<string, string>, ...waiting: string[]): DatabaseState {
  const columns = Object.entries(tables).map(([name, names]) => [name, new Set(["id", ...names.split(" ")])] as const);
  return { tables: new Map(columns), waiting: new Set(waiting) };
}

/**
 * Cuts at the first bracket after a space or at a line break: "CREATE TABLE [Deal] (…" becomes
 * "CREATE TABLE [Deal]".
 */
const short = (sql: string) => sql.split(/ \(|\r\n/)[0];
const forgetDate = (name: string) => `DELETE FROM [SysMobileSyncDate] WHERE [ModelName] = '${name}'`;

// In the first case Visit stands with Id and Title because it waits, so it is cleared and gets
// Owner, while Contact is replaced. In the second, Contact has its new columns already and needs
// only the UPDATE; Visit has no table, and Deal's is unknown to the older revision, so both are
// made anew. Dates go first for models that differ from the standing tables, then for those that
// differ between revisions, each once: Visit, Deal, then Contact.
test.each([
  {
    when: "a first download finds tables: one is made anew, one has records that wait for the server",
    older: null,
    newer: revision(["Contact", "Name"], ["Visit", "Title", "Owner"], ["Deal"]),
    database: state({ contact: "name", visit: "title" }, "Visit"),
    expected: [
      ...["DROP TRIGGER IF EXISTS [VisitOnCascadeDeleteTrigger]", "DELETE FROM [Visit] WHERE [Id] NOT IN"],
      ...["DROP TABLE IF EXISTS [Contact]", "CREATE TABLE [Contact]"],
      ...["DROP TABLE IF EXISTS [Deal]", "CREATE TABLE [Deal]"],
      "ALTER TABLE [Visit] ADD COLUMN [Owner] TEXT",
      ...["Contact", "Deal", "Visit"].map(forgetDate),
    ],
  },
  {
    when: "a revision had been given up: what came with it isn't added again, but rows have come without it since",
    older: revision(["Contact", "Name"], ["Visit", "Title"], ["City"]),
    newer: revision(["Contact", "Name", "Owner[]", "RecordInactive"], ["Visit", "Title", "Note"], ["Deal"], ["City"]),
    database: state({ contact: "name ownerid recordinactive", deal: "", city: "" }),
    expected: [
      ...["DROP TABLE IF EXISTS [Visit]", "CREATE TABLE [Visit]"],
      ...["DROP TABLE IF EXISTS [Deal]", "CREATE TABLE [Deal]"],
      "UPDATE [Contact] SET [RecordInactive] = 0 WHERE [RecordInactive] IS NULL",
      ...["Visit", "Deal", "Contact"].map(forgetDate),
    ],
  },
])("when $when", ({ older, newer, database, expected }) => {
  expect(updateStatements(older, newer, database).map(short)).toEqual(expected);
});
