/*
 * Runs judge over a table of refusals, where each row gives an action, a refusal and the judgement
 * expected for one shared record and one shared state of knowledge. Small helpers build both
 * sides, so a row shows only what sets it apart. The last test varies the knowledge and the
 * record's id instead.
 */
import { expect, test } from "vitest";
import { type Judgement, judge, type Knowledge, type Reference, type Refusal } from "./judgement";

const reference = (column: string, modelName: string, id: string | null, caption?: string): Reference => ({
  ...{ column, modelName, id, caption },
});
/**
 * Each model name stands for a case of its own: Contact has a stamp, an id of unknown fate and an
 * empty reference; Account has one refused and one doubtful record; City is empty; Country is
 * merged; Employee is a merged stamp. Another reference to one of these models would change what
 * its row expects.
 */
const record = {
  id: "r",
  displayValue: "Ann",
  primaryColumn: "Id",
  references: [
    reference("CreatedBy", "Contact", "me"),
    reference("Owner", "Contact", "gone", "Owned by"),
    reference("Boss", "Contact", null),
    reference("Account", "Account", "new"),
    reference("Partner", "Account", "maybe"),
    reference("City", "City", null),
    reference("Country", "Country", "merged"),
    reference("ModifiedBy", "Employee", "merged"),
  ],
};
/**
 * Answers by fixed ids: "new" was refused, "merged" became "kept", and nothing is known of others,
 * which makes them doubtful when a lookup holds them.
 */
const known: Knowledge = {
  isCreateRefused: (id) => id === "new",
  mergedInto: (id) => (id === "merged" ? "kept" : undefined),
  areMergesKnown: true,
};
/**
 * The table is read from what follows "dbo." in the message, so missing("City") selects the
 * references whose modelName is City.
 */
const missing = (table: string): Refusal => ({
  kind: "database",
  message: `The INSERT statement conflicted with the FOREIGN KEY constraint "FK", table "dbo.${table}", column 'Id'.`,
});
const said = (message: string): Refusal => ({ kind: "database", message });
const about = (kind: Refusal["kind"], more: Partial<Refusal> = {}): Refusal => ({ kind, message: "", ...more });

const done: Judgement = { is: "done" };
const refused = (exceptionType: string, more: object = {}): Judgement => ({
  is: "refused",
  data: { primaryDisplayValue: "Ann", exceptionType: `Quovane.${exceptionType}`, ...more },
});
const database = (exceptionSubtype: string, more = {}) =>
  refused("ODataDbOperationException", { exceptionSubtype, ...more });
const lost = (tableName: string, hideAtSyncErrorLog: boolean, potentialErrorColumns: string[], more = {}) =>
  database("ForeignKeyException", {
    tableName,
    hideAtSyncErrorLog,
    potentialErrorColumns,
    isIgnorable: false,
    ...more,
  });
/**
 * Carries the data of a refusal, because that is what remains if the server has no such record.
 */
const unique: Judgement = { ...database("UniqueIndexException"), is: "doneIfThere" } as Judgement;

// For missing("Contact"), the stamp CreatedBy drops out as "me" isn't merged, Boss has no id, and
// Owner alone is doubtful: the judgement is gone. For missing("Account"), "new" was refused, so
// the doubtful Partner leads to a hidden refusal instead.
test.each<[string, string, Refusal, Judgement]>([
  ["a record that is there already", "create", said("Violation of PRIMARY KEY constraint"), done],
  ["a key that may be any column's", "create", said("ORA-00001: unique constraint violated"), unique],
  ["a value that another record has", "create", said("duplicate key row with unique index"), unique],
  ["the same in a change", "update", said("Violation of PRIMARY KEY constraint"), database("PrimaryKeyException")],
  ["a value too long", "create", said("String would be truncated"), refused("ODataDbOperationException")],
  ["a reference of nobody knows which table", "create", said("ORA-02291"), database("ForeignKeyException")],
  ["a reference that isn't filled", "update", missing("City"), lost("City", false, ["City"])],
  [
    "a reference to a record that may be gone",
    "update",
    missing("Contact"),
    { is: "gone", doubtful: [{ modelName: "Contact", columnName: "Owner", id: "gone" }] },
  ],
  [
    "a reference to a record that was refused itself",
    "create",
    missing("Account"),
    lost("Account", true, ["Account", "Partner"], {
      potentialIrrelevantRecords: [{ modelName: "Account", columnName: "Partner", id: "maybe" }],
    }),
  ],
  [
    "a reference to a merged record",
    "create",
    missing("Country"),
    { is: "repaired", values: { Country: "kept" }, doubtful: [] },
  ],
  [
    "the stamp of a merged contact",
    "create",
    missing("Employee"),
    { is: "repaired", values: { ModifiedBy: "kept" }, doubtful: [] },
  ],
  ["a record that is gone", "update", about("notFound"), { is: "gone" }],
  ["a new record that nobody finds", "create", about("notFound"), refused("ODataItemNotFoundException")],
  ["no right to change it", "update", about("rights"), refused("ODataSecurityException", { primaryValue: "r" })],
  ["a file that isn't here", "update", about("file", { isFileMissing: true }), done],
  ["a file that didn't arrive", "update", about("file"), refused("FileTransferException")],
  ["anything else", "update", about("other"), { is: "refused" }],
  ["a delete of what is gone", "delete", about("notFound"), done],
  ["a delete that isn't allowed", "delete", about("rights"), { is: "undone" }],
])("%s", (_, action, refusal, expected) => expect(judge(action, refusal, record, known)).toEqual(expected));

// Without knowledge of merges, the update that the table judges gone is refused. With the id
// "merged", the new identifier "kept" is filed under the record's primaryColumn, Id.
test("a changed record that isn't found may have been merged, as long as nobody has asked", () => {
  const unasked = judge("update", about("notFound"), record, { ...known, areMergesKnown: false });
  expect(unasked).toEqual(refused("ODataItemNotFoundException"));
  const merged = judge("update", about("notFound"), { ...record, id: "merged" }, known);
  expect(merged).toEqual({ is: "repaired", values: { Id: "kept" } });
});
