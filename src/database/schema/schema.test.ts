import { expect, test } from "vitest";
import { ddlEngine } from "./ddlEngine";
import { metadataToSqlGenerator } from "./generator";
import { MetadataManager } from "./metadataManager";
import { ModelMetadata } from "./modelMetadata";

type Column = string | { name: string; [key: string]: unknown };

function model(name: string, columns: Column[], config: object = {}): ModelMetadata {
  const id = { name: "Id", type: "guid" };
  const all = [
    id,
    ...columns.map((column) => (typeof column === "string" ? { name: column, type: "string" } : column)),
  ];
  return ModelMetadata.create({ name, primaryColumnName: "Id", columns: all, ...config });
}

function revision(...models: ModelMetadata[]): MetadataManager {
  return MetadataManager.create({ metadata: new Map(models.map((model) => [model.name, model])) });
}

const owner = {
  name: "Owner",
  type: "lookup",
  referenceSchemaName: "Contact",
  referenceColumnName: "Id",
  cascade: true,
};
const contact = model("Contact", ["Name"], { primaryDisplayColumnName: "Name" });
const lines = (...texts: string[]) => texts.join("\r\n");

test("a first revision makes tables, indexes and triggers", () => {
  const activity = model("Activity", [
    { name: "Title", type: 0, isIndexed: true },
    { ...owner, isIndexed: true },
    { name: "Amount", type: "decimal" },
    { name: "Due", type: "datetime" },
    { name: "Photo", type: "image" },
    { name: "Odd", type: "constructor" },
  ]);
  const virtual = model("Virtual", [owner], { isVirtual: 1 });
  expect(metadataToSqlGenerator.generate(revision(contact, virtual, activity))).toEqual([
    "DROP TABLE IF EXISTS [Contact]",
    lines("CREATE TABLE [Contact] (", "[Id] TEXT NOT NULL PRIMARY KEY,", "[Name] TEXT", ")"),
    "CREATE INDEX IF NOT EXISTS [QVContactName] ON [Contact]([Name]);",
    "DROP TABLE IF EXISTS [Activity]",
    lines(
      "CREATE TABLE [Activity] (",
      "[Id] TEXT NOT NULL PRIMARY KEY,",
      "[Title] TEXT,",
      "[OwnerId] TEXT,",
      "[Amount] TEXT,",
      "[Due] DATETIME,",
      "[Photo] BLOB,",
      "[Odd] TEXT",
      ")",
    ),
    "CREATE INDEX IF NOT EXISTS [QVActivityTitle] ON [Activity]([Title]);",
    "CREATE INDEX IF NOT EXISTS [QVActivityOwner] ON [Activity]([OwnerId]);",
    "DROP TRIGGER IF EXISTS [ContactOnCascadeDeleteTrigger]",
    lines(
      "CREATE TRIGGER [ContactOnCascadeDeleteTrigger]",
      "BEFORE DELETE ON [Contact]",
      "BEGIN",
      "DELETE FROM [Activity] WHERE [Activity].[OwnerId] = OLD.[Id];",
      "END;",
    ),
  ]);
});

test("a next revision adds what is new, drops nothing, and makes the triggers anew", () => {
  const older = revision(contact, model("Activity", [owner]), model("Gone", ["Name"]), model("Note", [{ ...owner }]));
  const newer = revision(
    // The same column to the database, whatever its case.
    model("Contact", ["NAME", { name: "RecordInactive", type: "bool" }, { name: "Account", type: "lookup" }]),
    model("Call", []),
    model("Activity", [{ ...owner, cascade: false }]),
    model("Note", [{ ...owner, referenceSchemaName: "Call" }]),
  );
  const sqls = metadataToSqlGenerator.generate(older, newer);
  expect(sqls.slice(0, -1)).toEqual([
    "DROP TABLE IF EXISTS [Call]",
    lines("CREATE TABLE [Call] (", "[Id] TEXT NOT NULL PRIMARY KEY", ")"),
    "ALTER TABLE [Contact] ADD COLUMN [RecordInactive] BOOLEAN",
    "UPDATE [Contact] SET [RecordInactive] = 0",
    "ALTER TABLE [Contact] ADD COLUMN [AccountId] TEXT",
    "DROP TRIGGER IF EXISTS [ContactOnCascadeDeleteTrigger]",
    "DROP TRIGGER IF EXISTS [CallOnCascadeDeleteTrigger]",
  ]);
  expect(metadataToSqlGenerator.generate(newer, newer)).toEqual(sqls.slice(-2));
});

test("statements without an existence clause have one blank, and a model without columns has no list", () => {
  const bare = ModelMetadata.create({ name: "Bare" });
  expect(ddlEngine.generateCreateTableSQL(bare)).toBe("CREATE TABLE [Bare]");
  expect(ddlEngine.generateDropTableSQL(bare)).toBe("DROP TABLE [Bare]");
  expect(ddlEngine.generateCreateTableSQL(bare, true)).toBe("CREATE TABLE IF NOT EXISTS [Bare]");
});
