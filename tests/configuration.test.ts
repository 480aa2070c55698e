/*
 * Tests the configuration of the sample company against a running server, in two ways. The first
 * test reads each import condition through two services and compares the records found. The second
 * lets a separate client synchronize while records change their owner, and looks at what is on the
 * device afterwards. The setup loads the user's ids and the manifest into shared objects, which
 * the first test then reads.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { logger } from "#core/log/logger";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { Proxies } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import { dataUtils } from "#data/utilities/dataUtils";
import { MobileCodeService } from "#remote/services/mobileCodeService";
import { applicationConfig } from "#structure/applicationConfig";
import { features } from "#structure/features";
import { promised } from "#toolkit/answer";
import { company } from "../dev/server/company";
import { idOf } from "../dev/server/company/data/chance";
import { colleagues } from "../dev/server/company/data/office";
import { communicationType } from "../dev/server/company/ids";
import { Caller } from "../dev/server/tests/client";
import { connectServer, defineServerModels } from "./businessServer";
import { SynchronizingClient } from "./synchronizingClient";
import "#remote/entityData/odataProxy";

// Keeps warnings out of the test output for the whole file.
vi.spyOn(logger, "warn").mockImplementation(() => {});
let server: Awaited<ReturnType<typeof connectServer>>;
beforeAll(async () => {
  server = await connectServer();
  // Stores would leave inactive records out, which the conditions don't speak of.
  defineServerModels(company.models.map((model) => ({ ...model, useRecordDeactivation: false })));
  features.clear();
  const info = await promised<any>((answers) => MobileCodeService.getSystemInfo(answers));
  Object.assign(currentUserInfo, { contactId: info.UserInfo.ContactId, accountId: info.UserInfo.AccountId });
  const asked = { name: "appmanifest", isSystem: true, culture: "en-GB" };
  // The structure element arrives as script text and is run for its effect; the first test
  // afterwards finds the manifest in applicationConfig.
  new Function(await promised<string>((answers) => MobileCodeService.getStructureElement({ ...asked, ...answers })))();
});
afterAll(() => server.close());

test("the company's packages select the same records to import in both forms of their conditions", async () => {
  const items = applicationConfig.manifest?.SyncOptions?.ModelDataImportConfig ?? [];
  const found: string[] = [];
  const caller = new Caller(server);
  await caller.signIn();
  for (const item of items) {
    // Only items with a single filter object can be compared; bare names, items without a filter
    // and lists of filters are passed over.
    if (typeof item === "string" || !item.SyncFilter || Array.isArray(item.SyncFilter)) continue;
    const modelName = item.Name ?? "";
    const filters = Filter.create({ ...item.SyncFilter });
    // One form is the item's own filter, read through OData. The other, below, is the query filter
    // that applicationConfig gives for the same model, sent straight to the server.
    const read = await dataUtils.load({ modelName, columns: ["Id"], filters, proxy: Proxies.OData });
    const columns = { items: { Id: { expression: { expressionType: 0, columnPath: "Id" } } } };
    const body = { rootSchemaName: modelName, type: 0, filters: applicationConfig.getQueryFilter(modelName), columns };
    const answer = await caller.send("DataService/json/SyncReply/SelectQuery", { body });
    const { rows } = (await answer.json()) as { rows: { Id: string }[] };
    // Both sides are sorted because neither request asks for an order.
    expect(rows.map(({ Id }) => Id).sort()).toEqual(read.map((record) => String(record.get("Id"))).sort());
    // Two empty answers would agree without proving anything, so the models with records are noted
    // and compared with a fixed list at the end. A missing manifest fails there too.
    if (rows.length > 0) found.push(modelName);
  }
  const names = [
    "Account",
    "Contact",
    "ContactCommunication",
    "ContactFile",
    "SysImage",
    "Deal",
    "DealProduct",
    "SalesTarget",
  ];
  expect(found).toEqual(names);
});

test("what a colleague hands over comes with all that belongs to it, and takes it along again", async () => {
  const client = await SynchronizingClient.start(company);
  const withoutFiles = ["SysImage", "ContactFile"].map((Name) => {
    return { Name, SyncColumns: [{ Name: "Data", ImportBinaryData: false }] };
  });
  client.controls.structure({ manifest: [{ SyncOptions: { ModelDataImportConfig: withoutFiles } }] });
  // A row and the references to it take their id from the same word: the contact's photo is
  // idOf("SysImage"), which is also the id of the image row. The keys are in order of dependence,
  // so each row is sent after those among them that it refers to.
  const rows = {
    SysImage: { Name: "Hugo.png" },
    Contact: { Name: "Hugo", Photo: idOf("SysImage") },
    Deal: { Name: "Lamps for Hugo", Contact: idOf("Contact") },
    ContactCommunication: {
      ...{ Contact: idOf("Contact"), CommunicationType: communicationType.otherPhone, Number: "112" },
    },
    DealProduct: { Deal: idOf("Deal"), Product: idOf("product without anything") },
  };
  const names = Object.keys(rows);
  for (const [model, values] of Object.entries(rows)) client.controls.row({ model, id: idOf(model), values });
  /** What the phone has of them after a synchronization. */
  const synchronizeAs = async (Owner: string) => {
    // Only the contact and the deal change hands. The image, the communication and the deal's
    // product are left untouched and have to follow through their relations.
    for (const model of ["Contact", "Deal"]) client.controls.row({ model, id: idOf(model), values: { Owner } });
    expect(await client.synchronize()).toMatchObject({ end: "success", result: false });
    const present = await Promise.all(names.map((model) => client.call(isHere, model, idOf(model))));
    return names.filter((_, index) => present[index]);
  };
  // Starting with claire shows that nothing is there beforehand. With ann all five rows arrive,
  // and going back to claire proves that a synchronization also removes them.
  expect(await synchronizeAs(colleagues.claire.id)).toEqual([]);
  expect(await synchronizeAs(colleagues.ann.id)).toEqual(names);
  expect(await synchronizeAs(colleagues.claire.id)).toEqual([]);
  await client.close();
});

/**
 * The client puts the object with DataUtils in front of the arguments given to call.
 */
async function isHere({ DataUtils }: any, modelName: string, value: string): Promise<boolean> {
  const filters = { property: "Id", value };
  return (await DataUtils.load({ modelName, columns: ["Id"], filters, proxy: "qvsql" })).length > 0;
}
