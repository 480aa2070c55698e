/*
 * Merges contacts that were imported beforehand with the list of those the server still shows, and
 * checks which local rows go, stay or come. The list is set by a filter on ids. The log of unsent
 * changes and held or broken answers provide the cases in which a missing record must not be
 * deleted.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { ann, id } from "../../../dev/server/tests/smallCompany";
import { type Client, ImportingClient } from "./tests/importingClient";

let client: ImportingClient;
beforeEach(async () => {
  client = await ImportingClient.start();
  await client.synchronize("DataImport", { modelNames: ["Contact", "Activity", "ContactCommunication"] });
});
afterEach(() => client.close());

/** Merges the contacts, of which the server shows those with these numbers. */
function merge(shown: readonly number[], config = {}) {
  const group = { type: "Quovane.FilterTypes.Group", logicalOperation: "Quovane.FilterLogicalOperations.Or" };
  const SyncFilter = { ...group, subfilters: shown.map((number) => ({ property: "Id", value: id(number) })) };
  const modelDataImportConfig = [{ Name: "Contact", SyncFilter }];
  // Two ids per page make even this small list span several requests, so that a later page can
  // fail on its own.
  return client.synchronize("DataMerge", {
    ...{ modelNames: ["Contact"], modelDataImportConfig, sqlLoadingIdPageSize: 2 },
    ...config,
  });
}
const contacts = async () => Object.keys(await client.read("Contact"));

/** Logs a change of the user that the server hasn't heard of. */
const log = (model: string, recordId: string) =>
  client.run(
    `INSERT INTO [SysMobileLog] ([Id], [ModelName], [RecordId], [Action]) VALUES ('${recordId}', '${model}', '${recordId}', 'U')`,
  );

test("records that the server doesn't show any more go with their events, and those that it shows again come", async () => {
  // Ann is missing locally, and the others get a name that the server doesn't know. After the
  // merge Ann has come from the server, while the third contact is still called Here: rows that
  // exist already aren't read again.
  await client.run(`DELETE FROM [Contact] WHERE [Id] = '${ann}'`, "UPDATE [Contact] SET [Name] = 'Here'");
  await client.call(({ ModelEventManager, ModelEvents, model }: Client) => {
    model.Contact.told = [];
    for (const event of Object.values(ModelEvents)) {
      ModelEventManager.addHandler(model.Contact, event, "tell", ({ success }: Client, { record }: Client) => {
        model.Contact.told.push([event, record.getPrimaryColumnValue()]);
        success();
      });
    }
  });
  expect(await merge([1, 3])).toMatchObject({ end: "success", told: [] });
  const rows = await client.read("Contact");
  expect(Object.values(rows).map(({ Name }) => Name)).toEqual(["Ann O'Neil", "Here"]);
  expect(rows[ann]).toMatchObject({ AccountId: id(101) });
  // Contacts 4 and 2 go in this order, with two events each. Ann's arrival raises none.
  expect(await client.call(({ model }: Client) => model.Contact.told)).toEqual(
    [4, 2].flatMap((number) => [
      [expect.any(String), id(number)],
      [expect.any(String), id(number)],
    ]),
  );
  // The deleted contacts take their details along, and the log stays empty: the server must not be
  // told to delete what it merely stopped showing.
  expect([await client.read("ContactCommunication"), await client.read("SysMobileLog")]).toEqual([{}, {}]);
});

test("records stay as long as something of them or of their details waits for the server, even if it came just now", async () => {
  const { controls } = client.server;
  await client.run(`INSERT INTO [Contact] ([Id], [Name]) VALUES ('${id(9)}', 'New')`);
  await log("Contact", id(9));
  // This detail belongs to contact 2, which stays on its account.
  await log("ContactCommunication", id(401));
  controls.rule({ match: { path: "skip=0" }, do: { hold: "list" } });
  const end = merge([1]);
  await controls.held({ name: "list" });
  // Logged while the list is already on its way, so the log has to be consulted after the list has
  // arrived. Only contact 4, for which nothing waits, may go.
  await log("Contact", id(3));
  controls.release({ name: "list" });
  expect(await end).toMatchObject({ end: "success" });
  expect(await contacts()).toEqual([ann, id(2), id(3), id(9)]);
  expect(Object.keys(await client.read("ContactCommunication"))).toEqual([id(401)]);
});

test("nothing goes for being absent from a list that was cut or couldn't be read, and all when the server shows none", async () => {
  const { controls } = client.server;
  // Three contacts are shown but only two may be listed. Absence from such a list proves nothing,
  // so even contact 4 stays.
  expect(await merge([1, 2, 3], { modelDataImportLimit: 2 })).toMatchObject({ end: "success" });
  expect(await contacts()).toHaveLength(4);
  controls.rule({ match: { path: "skip=", nth: 2 }, do: { status: 500, body: "broken" } });
  expect(await merge([1, 2, 3])).toMatchObject({ end: "failure" });
  controls.rule({ match: { path: "$count", times: 2 }, do: { status: 200, body: "<html>" } });
  expect(await merge([1, 2, 3])).toMatchObject({ end: "failure" });
  expect(await contacts()).toHaveLength(4);
  // The server has no contact 8, so its list is empty but complete, and all local contacts go.
  expect(await merge([8])).toMatchObject({ end: "success" });
  expect(await contacts()).toEqual([]);
});
