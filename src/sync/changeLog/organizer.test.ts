/*
 * Runs shorthand changes through organize and compares what comes back, in the order of sending. A
 * text such as "update a1 Name,Logo" becomes a Change, is merged, divided and ordered against a
 * small fixed structure, and is turned back into the same shorthand. The first test follows the
 * pieces in detail, down to their identifiers; the two tables take merging and ordering
 * separately.
 */
import { describe, expect, test } from "vitest";
import { ColumnTypes, type LogAction } from "#core/vocabulary/enums";
import { type Change, type Column, organize, type Structure } from "./organizer";

const { guid, string, lookup, image } = ColumnTypes;
const contact = (name: string): Column => ({ name, columnType: lookup, modelName: "Contact" });
const account = (name: string): Column => ({ name, columnType: lookup, modelName: "Account" });
const id = { name: "Id", columnType: guid };
const name = { name: "Name", columnType: string };
/**
 * Account and Contact refer to each other, so their new records lose lookups to a later update.
 * Call has neither lookups nor files, so its changes are never divided, and the merging cases can
 * use it to show merging alone.
 */
const models: Record<string, readonly Column[]> = {
  Account: [
    id,
    name,
    account("Parent"),
    contact("PrimaryContact"),
    { name: "Logo", columnType: image },
    contact("CreatedBy"),
  ],
  Contact: [id, name, account("Account")],
  Picture: [id, name, { name: "Data", columnType: image }],
  Call: [id, name],
};
/**
 * Picture and Call are left out of the order on purpose: they stand for models that come after the
 * ordered ones.
 */
const structure: Structure = {
  topologicalOrder: ["Contact", "Account"],
  loops: [["Account", "Contact"]],
  // An unknown model gets no columns, which makes organize pass its changes on undivided.
  columnsOf: (model) => models[model] ?? [],
  isSentWhole: (model) => model === "Picture",
};

/** "create a1 Id,Name": the first letter of the record tells its model; "!" that an export has had it before. */
function change(text: string, place: number): Change {
  // Without a third word the columns are undefined and end up as an empty list, which stands for
  // all columns of the model.
  const [Action, RecordId = "", columns] = text.replace("!", "").split(" ");
  return {
    Id: String(place + 1),
    ModelName: { a: "Account", c: "Contact", p: "Picture", t: "Call", x: "Unknown" }[RecordId[0] as string] as string,
    RecordId,
    RecordPrimaryDisplayValue: `The ${RecordId}`,
    Action: Action as LogAction,
    ActionDateTime: new Date(2026, 0, 1, place),
    ColumnNames: columns?.split(",") ?? [],
    IsSplit: text.endsWith("!"),
  };
}
/**
 * The mark of an earlier export isn't shown in the result, so "create t1!" comes back as "create
 * t1". Trimming removes the space that an empty column list leaves.
 */
const sent = (...texts: string[]) =>
  organize(texts.map(change), structure).map(({ Action, RecordId, ColumnNames }) =>
    `${Action} ${RecordId} ${ColumnNames}`.trim(),
  );

test("new records go first, without lookups and files that have to follow", () => {
  const changes = ["create a1 Id,Name,Logo", "create c1 Id,Name,Account", "update a1 PrimaryContact"];
  // The create and delete of c2 cancel each other out, as no export has had them, so neither
  // appears below.
  const organized = organize([...changes, "create c2 Id,Name", "delete c2"].map(change), structure);
  // Changes from the log keep their one-digit Id, while pieces that were split off get a
  // generated, longer one. The create of a1 thus yields "1" and two new pieces, and that of c1 "2"
  // and one.
  expect(organized.map(({ Id }) => (Id.length === 1 ? Id : "new"))).toEqual(["2", "1", "new", "new", "3", "new"]);
  expect(organized.map(({ Action, RecordId, ColumnNames }) => `${Action} ${RecordId} ${ColumnNames}`)).toEqual([
    "create c1 Id,Name",
    "create a1 Id,Name,CreatedBy",
    "update a1 Logo",
    "update a1 Parent,PrimaryContact",
    "update a1 PrimaryContact",
    "update c1 Account",
  ]);
  // The generated Id can't be predicted, so it is taken out before the piece is compared with the
  // change it came from.
  const { Id, ...file } = organized[2] as Change;
  expect(file).toEqual({
    ...change(changes[0] as string, 0),
    Id: undefined,
    Action: "update",
    ColumnNames: ["Logo"],
    IsSplit: true,
  });
  // The next export divides nothing again.
  const again = organize(organized, structure);
  // Identifiers are sorted because the places do change: the Logo piece is now an ordinary update
  // and no longer goes ahead. Equal identifiers show that no piece was added or lost.
  expect(again.map(({ Id }) => Id).sort()).toEqual(organized.map(({ Id }) => Id).sort());
});

describe("what later changes have overtaken", () => {
  // Call's changes keep their columns here, so each expected list shows which changes survive.
  // After "update, delete, create" the list starts at the delete, because the server may know the
  // old record; after "create, delete, create" it starts behind the delete.
  test.each([
    ["a record that was only here", ["create t1 Id", "update t1 Name", "delete t1"], []],
    ["a new record with all its columns", ["create t1", "update t1 Name"], ["create t1"]],
    ["a new record with some", ["create t1 Id", "update t1 Name"], ["create t1 Id", "update t1 Name"]],
    ["a record that the server has", ["update t1 Name", "delete t1"], ["update t1 Name", "delete t1"]],
    ["one that the server may have got", ["create t1 Id!", "update t1 Name", "delete t1"], ["delete t1"]],
    ["changes since it may have got it", ["create t1!", "update t1 Name"], ["create t1", "update t1 Name"]],
    ["a record that was made anew", ["update t1 Name", "delete t1", "create t1 Id"], ["delete t1", "create t1 Id"]],
    ["one that ended again", ["update t1 Name", "delete t1", "create t1 Id", "delete t1"], ["delete t1"]],
    ["one made anew that was only here", ["create t1 Id", "delete t1", "create t1 Id,Name"], ["create t1 Id,Name"]],
  ])("%s", (_, changes, expected) => expect(sent(...changes)).toEqual(expected));
});

describe("the order", () => {
  // In the last case Contact and Account have places 0 and 1, and the unordered models get theirs
  // at first sight: Unknown 4, Call 5. So x2 moves up to x1, ahead of t1, although it was made
  // after t1.
  test.each([
    ["files of a changed record go ahead of its values", ["update a1 Name,Logo"], ["update a1 Logo", "update a1 Name"]],
    ["files alone stay with the changes", ["update t1 Name", "update a1 Logo"], ["update t1 Name", "update a1 Logo"]],
    [
      "the file of a record that is sent whole follows it",
      ["create p1 Id,Data", "update p1 Name,Data", "update p2 Name,Data"],
      ["update p2 Data", "create p1 Id,Data", "update p1 Name", "update p1 Data", "update p2 Name"],
    ],
    [
      "models that nobody ordered come last, each by itself",
      ["create x1 Id", "create t1 Id", "create x2 Id", "update a1 Name,Logo", "create c1 Id"],
      [
        "create c1 Id,Name",
        "update a1 Logo",
        "create x1 Id",
        "create x2 Id",
        "create t1 Id",
        "update a1 Name",
        "update c1 Account",
      ],
    ],
  ])("%s", (_, changes, expected) => expect(sent(...changes)).toEqual(expected));
});
