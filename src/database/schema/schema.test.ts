/*
 * Checks the path from a revision's files to the SQL that shapes the database. The generator tests
 * build revisions in memory and compare the complete statements in order, since tables must come
 * before the triggers that name them. The reading tests replace the file and directory calls with
 * a small table of texts and collect the answers given. The rest covers names that must be refused
 * and the forms of single statements.
 */
import { afterEach, expect, test, vi } from "vitest";
import { Directory } from "#device/files/directory";
import { File } from "#device/files/file";
import { enter } from "#toolkit/classes/registry";
import { ddlEngine } from "./ddlEngine";
import { metadataToSqlGenerator } from "./generator";
import { MetadataManagerFactory } from "./metadataFactory";
import { MetadataManager } from "./metadataManager";
import { ModelMetadata } from "./modelMetadata";

type Column = string | { name: string; [key: string]: unknown };

/**
 * Puts a guid column Id first, which is also the key; a plain string stands for a text column. The
 * config is spread last, so it can override any of this.
 */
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

/**
 * A cascading lookup to Contact, stored as OwnerId; the tests spread it and override single
 * fields.
 */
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
  // Title gives its type as a number, which is kept, the others by name. "constructor" is a member
  // of every object but no column type, so Odd must fall back to TEXT.
  const activity = model("Activity", [
    { name: "Title", type: 0, isIndexed: true },
    { ...owner, isIndexed: true },
    { name: "Amount", type: "decimal" },
    { name: "Due", type: "datetime" },
    { name: "Photo", type: "image" },
    { name: "Odd", type: "constructor" },
    // The server keeps a model to itself; a system table is always there.
    { ...owner, name: "Hidden", referenceSchemaName: "Nowhere" },
    { ...owner, name: "Unit", referenceSchemaName: "SysAdminUnit" },
  ]);
  // The 1 is turned into true. This model must get no table, and its cascading Owner must add no
  // DELETE to Contact's trigger.
  const virtual = model("Virtual", [owner], { isVirtual: 1 });
  // Contact gets its index through its display column alone. Nowhere is in neither the revision
  // nor the system models and gets no trigger; SysAdminUnit gets one although no table is made for
  // it here.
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
      "[Odd] TEXT,",
      "[HiddenId] TEXT,",
      "[UnitId] TEXT",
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
    "DROP TRIGGER IF EXISTS [SysAdminUnitOnCascadeDeleteTrigger]",
    expect.stringContaining("BEFORE DELETE ON [SysAdminUnit]"),
  ]);
});

test("a next revision adds what is new, drops nothing, and makes the triggers anew", () => {
  // Contact has two cascading children here, Activity and Note, and Call has no table yet.
  const older = revision(
    contact,
    model("Activity", [owner]),
    model("Gone", ["Name"]),
    model("Note", [{ ...owner }, "Kind"]),
    model("Call", [], { isVirtual: true }),
  );
  // Contact loses both children: Activity no longer cascades and Note's Owner now points to Call,
  // which gains a table and its first child. Gone is missing, yet no statement may drop it.
  const newer = revision(
    // The same column to the database, whatever its case.
    model("Contact", ["NAME", { name: "RecordInactive", type: "bool" }, { name: "Account", type: "lookup" }]),
    model("Call", []),
    model("Activity", [{ ...owner, cascade: false }]),
    // A column that became a lookup is stored under another name.
    model("Note", [
      { ...owner, referenceSchemaName: "Call" },
      { name: "Kind", type: "lookup" },
    ]),
  );
  const sqls = metadataToSqlGenerator.generate(older, newer);
  // The last statement, cut off here, creates the trigger of Call. Contact's trigger is only
  // dropped, since no cascading child is left.
  expect(sqls.slice(0, -1)).toEqual([
    "DROP TABLE IF EXISTS [Call]",
    lines("CREATE TABLE [Call] (", "[Id] TEXT NOT NULL PRIMARY KEY", ")"),
    "ALTER TABLE [Contact] ADD COLUMN [RecordInactive] BOOLEAN",
    "UPDATE [Contact] SET [RecordInactive] = 0",
    "ALTER TABLE [Contact] ADD COLUMN [AccountId] TEXT",
    "ALTER TABLE [Note] ADD COLUMN [KindId] TEXT",
    "DROP TRIGGER IF EXISTS [ContactOnCascadeDeleteTrigger]",
    "DROP TRIGGER IF EXISTS [CallOnCascadeDeleteTrigger]",
  ]);
  // A revision compared with itself adds no table or column; what remains is the drop and creation
  // of Call's trigger, the last two statements from before.
  expect(metadataToSqlGenerator.generate(newer, newer)).toEqual(sqls.slice(-2));
});

/** Reads a revision with these files; tells what was answered. */
async function read(files: Record<string, string>): Promise<unknown[]> {
  vi.spyOn(File, "readToEnd").mockImplementation(({ name, success, failure }: any) => {
    // Files are keyed by the last two parts of their path, such as "metadata/A"; one without an
    // entry fails like a missing file.
    const text = files[name.split("/").slice(-2).join("/")];
    setImmediate(() => (text === undefined ? failure(`no ${name}`) : success(text)));
  });
  vi.spyOn(Directory, "getEntries").mockImplementation(({ name: folder, success }: any) => {
    const names = Object.keys(files).map((path) => path.split("/"));
    // Lists the entries whose first part is the last part of the folder asked for.
    success(names.filter(([within]) => folder.endsWith(`/${within}`)).map(([, name]) => ({ name })));
  });
  const answers: unknown[] = [];
  MetadataManagerFactory.createFromRevision({
    revision: 7,
    success: (manager) => answers.push([...manager.getMetadataForAllModels().keys()]),
    failure: () => answers.push("failed"),
  });
  // Waits a fixed number of turns instead of for an answer, so that a reading which never answers
  // shows as an empty array and doesn't hang the test.
  for (let turn = 0; turn < 6; turn++) await new Promise(setImmediate);
  return answers;
}

afterEach(() => void vi.restoreAllMocks());

test("a revision's models are read under the names of its list, or of their files; one that can't be read fails it once", async () => {
  const list = (...models: string[]) => ({ "rev_7/appmetadata": JSON.stringify({ models }) });
  // The second file calls itself "Other", but the name in the list counts.
  expect(await read({ ...list("A", "B"), "metadata/A": "{}", "metadata/B": '{"name":"Other"}' })).toEqual([["A", "B"]]);
  // An empty list that can be read is answered with no models; it is not a broken revision.
  expect(await read(list())).toEqual([[]]);
  // The list is cut off and doesn't parse, so the file names in the folder take its place.
  expect(await read({ "rev_7/appmetadata": '{"models":["A"', "metadata/A": "{}" })).toEqual([["A"]]);
  // A doesn't parse, and B and C have no file: three failures, but a single answer.
  expect(await read({ ...list("A", "B", "C"), "metadata/A": "{" })).toEqual(["failed"]);
});

/**
 * Put between brackets unchecked, its own bracket would end the name, and the rest would go on as
 * a statement that drops a table.
 */
const attack = "Name] TEXT); DROP TABLE [Contact]; --";

test.each([
  ["a model", { models: [attack] }, {}],
  ["a model's file", { models: ["../appmetadata"] }, {}],
  ["a column", { models: ["A"] }, { columns: [{ name: attack }] }],
  ["a reference", { models: ["A"] }, { columns: [{ name: "Owner", referenceSchemaName: attack }] }],
])("a revision in which %s has a name that is none can't be read", async (_what, list, description) => {
  const file = JSON.stringify(description);
  // Every path that the names lead to has a file, so a failure can only come from the check of
  // names and not from a missing file.
  const files = { "rev_7/appmetadata": JSON.stringify(list), "metadata/A": file, [`metadata/${attack}`]: "{}" };
  expect(await read({ ...files, "../appmetadata": "{}" })).toEqual(["failed"]);
});

// These models are made without the factory and its checks, so the encoding itself has to refuse
// the name.
test("no statement takes up a name that is none", () => {
  expect(() => ddlEngine.generateCreateTableSQL(model("Contact", [attack]))).toThrow();
  expect(() => ddlEngine.generateDropTableSQL(model(attack, []))).toThrow();
  // Letters beyond ASCII, digits and underscores are allowed in a name.
  expect(ddlEngine.generateDropTableSQL(model("Käufer_2", []))).toBe("DROP TABLE [Käufer_2]");
});

test("a revision without its list gives way to the one before it, and nobody is answered", async () => {
  const revertToPrevious = vi.fn();
  enter({ revertToPrevious }, ["Quovane.RevisionManager"]);
  // Neither success nor failure may be called; the empty array shows both.
  expect(await read({})).toEqual([]);
  expect(revertToPrevious).toHaveBeenCalledOnce();
});

test("statements without an existence clause have one blank, and a model without columns has no list", () => {
  const bare = ModelMetadata.create({ name: "Bare" });
  expect(ddlEngine.generateCreateTableSQL(bare)).toBe("CREATE TABLE [Bare]");
  expect(ddlEngine.generateDropTableSQL(bare)).toBe("DROP TABLE [Bare]");
  expect(ddlEngine.generateCreateTableSQL(bare, true)).toBe("CREATE TABLE IF NOT EXISTS [Bare]");
});
