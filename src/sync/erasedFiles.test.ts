import { expect, test, vi } from "vitest";
import type { ColumnTypes } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { systemModels } from "#data/models/systemModels";
import { ModelMetadata } from "#database/schema/modelMetadata";
import { applicationStructureInitializer } from "#database/schema/systemTables";
import { connectDevice, runSql } from "../../tests/localDevice";
import { noteFilesOfDetails } from "./erasedFiles";
import "#database/proxy/sqlProxy";

vi.mock("#database/schema/currentModels", () => {
  const model = (name: string, owner: string, type: keyof typeof ColumnTypes) => {
    const lookup = { name: owner, type: "lookup", referenceSchemaName: owner, cascade: true };
    return [name, ModelMetadata.create({ name, columns: [lookup, { name: "Content", type }] })] as const;
  };
  const models = [model("Visit", "Contact", "string"), model("VisitFile", "Visit", "binary")];
  return { readCurrentModels: async () => new Map(models) };
});

test("the files of what goes along with an erased record, however far below, are noted", async () => {
  const device = connectDevice();
  await applicationStructureInitializer.initSystemTables(Object.values(systemModels));
  await runSql(
    "CREATE TABLE [Visit] ([Id] TEXT, [ContactId] TEXT)",
    "CREATE TABLE [VisitFile] ([Id] TEXT, [VisitId] TEXT)",
    "INSERT INTO [Visit] VALUES ('v1', 'ann'), ('v2', 'ben')",
    "INSERT INTO [VisitFile] VALUES ('f1', 'v1'), ('f2', 'v2'), ('f3', 'v1')",
    "INSERT INTO [SysMobileFileCache] ([Id], [Path]) VALUES ('f1', 'a'), ('f2', 'b'), ('v1', 'c')",
  );
  await noteFilesOfDetails({ modelName: "Contact", getPrimaryColumnValue: () => "ann" } as unknown as BaseModel);
  expect(await runSql("SELECT [Key], [Value] FROM [SysMobileData]")).toEqual([
    [{ Key: "LeftFile/erased/f1", Value: "VisitFile/ann" }],
  ]);
  await device.close();
});
