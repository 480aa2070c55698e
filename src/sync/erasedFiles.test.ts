/*
 * Checks on a real local database that the cached files of an erased contact's details are noted
 * before the rows vanish, and are removed only after the erasure is confirmed. The models are
 * replaced by a chain of two lookups, VisitFile to Visit to Contact, so the query has to nest.
 */
import { expect, test, vi } from "vitest";
import type { ColumnTypes } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { systemModels } from "#data/models/systemModels";
import { leftFiles } from "#database/local/leftFiles";
import { ModelMetadata } from "#database/schema/modelMetadata";
import { applicationStructureInitializer } from "#database/schema/systemTables";
import { type Answers, promised } from "#toolkit/answer";
import { override } from "#toolkit/classes/define";
import { connectDevice, runSql } from "../../tests/localDevice";
import { noteFilesOfDetails } from "./erasedFiles";
import "#database/proxy/sqlProxy";

// Stands in for the native side, which isn't there in a test: no synchronization is going on.
override("Quovane.SyncService", { isSyncStarted: ({ success }: Answers<[boolean]>) => success?.(false) });
vi.mock("#database/schema/currentModels", () => {
  const model = (name: string, owner: string, type: keyof typeof ColumnTypes) => {
    const lookup = { name: owner, type: "lookup", referenceSchemaName: owner, cascade: true };
    return [name, ModelMetadata.create({ name, columns: [lookup, { name: "Content", type }] })] as const;
  };
  // Only VisitFile has a column that holds files, so Visit itself is passed over when files are
  // noted.
  const models = [model("Visit", "Contact", "string"), model("VisitFile", "Visit", "binary")];
  return { readCurrentModels: async () => new Map(models) };
});

test("the files of what goes along with an erased record, however far below, are noted, and go once the server has erased it", async () => {
  const device = connectDevice();
  await applicationStructureInitializer.initSystemTables(Object.values(systemModels));
  // Ann owns v1 and through it f1 and f3; f2 hangs on Ben's v2. Nothing is cached for f3, while v1
  // has a cached row although its model has no files.
  await runSql(
    "CREATE TABLE [Visit] ([Id] TEXT, [ContactId] TEXT)",
    "CREATE TABLE [VisitFile] ([Id] TEXT, [VisitId] TEXT)",
    "INSERT INTO [Visit] VALUES ('v1', 'ann'), ('v2', 'ben')",
    "INSERT INTO [VisitFile] VALUES ('f1', 'v1'), ('f2', 'v2'), ('f3', 'v1')",
    "INSERT INTO [SysMobileFileCache] ([Id], [Path]) VALUES ('f1', 'a'), ('f2', 'b'), ('v1', 'c')",
  );
  // The cast is enough because noteFilesOfDetails reads nothing but these two members of the
  // record.
  await noteFilesOfDetails({ modelName: "Contact", getPrimaryColumnValue: () => "ann" } as unknown as BaseModel);
  const start = async () => {
    await promised<void>((answers) => leftFiles.remove(answers));
    return runSql("SELECT [Id] FROM [SysMobileFileCache]");
  };
  // From here on no query could tell whose file f1 was; what follows rests on the note taken
  // before.
  await runSql("DELETE FROM [VisitFile]");
  // Noted alone isn't enough: all three rows survive a removal as long as the erasure of ann isn't
  // confirmed.
  expect(await start()).toEqual([[{ Id: "f1" }, { Id: "f2" }, { Id: "v1" }]]);
  await leftFiles.noteErased(new Map([["ann", "Contact"]]));
  // Only f1 goes. f2 belongs to another contact, and v1 was never noted.
  expect(await start()).toEqual([[{ Id: "f2" }, { Id: "v1" }]]);
  await device.close();
});
