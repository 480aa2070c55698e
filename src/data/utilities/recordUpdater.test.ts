/*
 * Checks that records which are already held take over what was saved elsewhere without counting
 * as changed. The first two tests share one updater, which compares keys to decide between copying
 * values and renewing lookups. The third goes through updateBeneath, which lays unsaved work over
 * the present values and settles which details stay. The models are defined once, while each test
 * creates its own records.
 */
import { expect, test } from "vitest";
import { ColumnTypes } from "#core/vocabulary/enums";
import { defineModel } from "#data/models/modelFactory";
import { noteInput } from "#data/models/userInput";
import { HasManyAssociation } from "#toolkit/records/association";
import { Store } from "#toolkit/records/store";
import { RecordUpdater } from "./recordUpdater";
import { updateBeneath } from "./updateBeneath";
import "#structure/applicationConfig";

const { guid, string, lookup } = ColumnTypes;
const id = { name: "Id", columnType: guid };
const Contact = defineModel({
  name: "Contact",
  primaryDisplayColumnName: "Name",
  columns: [id, { name: "Name", columnType: string }, { name: "Phone", columnType: string }],
});
const columns = [id, ...["Owner", "Author"].map((name) => ({ name, columnType: lookup, modelName: "Contact" }))];
const Task = defineModel({ name: "Task", columns });
const Account = defineModel({ name: "Account", columns });
Account.getAssociations().add(
  HasManyAssociation.create({
    ownerModel: Account,
    associatedModel: Task,
    primaryKey: "Id",
    foreignKey: "Account",
    name: "Tasks",
  }),
);
const updater = RecordUpdater.create();

test("the same record takes the values of the columns that were saved, and isn't changed by that", () => {
  const source = Contact.create({ Id: "1", Name: "Ann", Phone: "1" });
  source.commit();
  const saved = Contact.create({ Id: "1", Name: "Anna", Phone: "2" });
  const heard: unknown[] = [];
  const store = Store.create({ model: Contact, data: [source] });
  store.on("updaterecord", (_store, _record, columns) => heard.push(columns));
  // The saved record holds no Email, so that name is dropped and the event tells of Name alone;
  // Phone wasn't asked for and stays "1".
  updater.update(source, saved, ["Name", "Email"]);
  expect([source.get("Name"), source.get("Phone")]).toEqual(["Anna", "1"]);
  // Without a list all loaded columns are taken, but only Phone still differs, so the second event
  // names just that one.
  updater.update(source, saved);
  expect([source.get("Phone"), source.dirty, heard]).toEqual(["2", false, [["Name"], ["Phone"]]]);
});

test("lookups show the new name of the record that they refer to, in details as well, and aren't changed by that", () => {
  const person = (Id: string, Name: string) => Contact.create({ Id, Name });
  const account = Account.create({ Id: "a", Owner: person("1", "Ann"), Author: person("2", "Ben") });
  const tasks = account.getAssociationStore("Tasks");
  // The two people are swapped against the account, so a lookup has to be matched by its record's
  // key and not by its column.
  tasks.setData([{ Id: "t", Owner: person("2", "Ben"), Author: person("1", "Ann") }]);
  account.commitWithAssociations();
  updater.updateWithAssociations(account, person("1", "Anna"));
  const [task] = tasks.getRange();
  const names = [account, task].flatMap((record) => [record?.get("Owner.Name"), record?.get("Author.Name")]);
  expect([...names, account.isDirtyWithAssociations()]).toEqual(["Anna", "Ben", "Ben", "Anna", false]);
});

test("what was changed stays over the present values, and of the details go those that are gone", () => {
  const person = (Id: string, Name: string) => Contact.create({ Id, Name });
  const [ann, ben, cem] = [person("1", "Ann"), person("2", "Ben"), person("3", "Cem")];
  const open = (values: object, ...ids: string[]) => {
    const account = Account.create({ Id: "a", ...values });
    account.getAssociationStore("Tasks").setData(ids.map((Id) => ({ Id, Owner: ann })));
    account.commitWithAssociations();
    return account;
  };
  const account = open({ Owner: ann, Author: ann }, "kept", "erased", "gone", "typed");
  const tasks = account.getAssociationStore("Tasks");
  // Author becomes what the present record has as well, so only Owner is left as a change
  // afterwards.
  for (const column of ["Owner", "Author"]) account.set(column, ben);
  tasks.remove(tasks.getById("erased") as never);
  // Both details are changed, but only "typed" is noted as the user's input, which is what keeps
  // it when its row is gone.
  for (const id of ["gone", "typed"]) tasks.getById(id)?.set("Owner", ben);
  noteInput(tasks.getById("typed") as never, "Owner");
  tasks.add({ Id: "new" });
  const present = open({ Owner: cem, Author: ben }, "kept", "erased", "others'");
  updateBeneath(account, present);
  const names = () => ["Owner.Name", "Author.Name"].map((column) => account.get(column));
  const ids = (records: readonly { getId(): unknown }[]) => records.map((record) => record.getId());
  expect([names(), Object.keys(account.modified)]).toEqual([["Ben", "Ben"], ["Owner"]]);
  // "erased" isn't added again although the present record has it, because it is still among the
  // removed records.
  expect(ids(tasks.getRange())).toEqual(["kept", "typed", "new", "others'"]);
  updateBeneath(account, present, true);
  expect([ids(tasks.getRange()), ids(tasks.getRemovedRecords())]).toEqual([["kept", "new", "others'"], ["erased"]]);
  // Rejecting leads back to the present values, so Owner is Cem and not Ann; "erased" returns and
  // the unsaved "new" goes.
  account.rejectWithAssociations();
  expect([names(), ids(tasks.getRange())]).toEqual([
    ["Cem", "Ben"],
    ["kept", "others'", "erased"],
  ]);
});
