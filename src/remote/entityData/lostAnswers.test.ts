import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { ApplicationMode } from "#core/vocabulary/enums";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { requestManager } from "#remote/requests/requestManager";
import { isSilence, promised } from "#toolkit/answer";
import { root } from "#toolkit/classes/registry";
import { HasManyAssociation } from "#toolkit/records/association";
import { ann, id, smallCompany } from "../../../dev/server/tests/smallCompany";
import { connectServer, defineServerModels } from "../../../tests/businessServer";
import "../requests/serviceResponseParser";
import "./odataProxy";

let server: Awaited<ReturnType<typeof connectServer>>;
const { Contact, Activity } = defineServerModels(smallCompany.models) as Record<"Contact" | "Activity", BaseModelClass>;
const keys = { ownerModel: Contact, associatedModel: Activity, primaryKey: "Id", foreignKey: "Contact" };
Contact.getAssociations().add(HasManyAssociation.create({ ...keys, name: "Activities" }));

beforeAll(async () => {
  root.SysSettings = { MobileApplicationMode: ApplicationMode.Online };
  server = await connectServer({ company: smallCompany });
  server.server.controls.snapshot();
});
beforeEach(() => server.server.controls.restore());
afterAll(() => server.close());

const queryFor = () => {
  const queryConfig = QueryConfig.create({ modelName: "Contact", columns: ["Id", "Name", "Owner"], isBatch: true });
  queryConfig.associationsConfig.add("Activities", QueryConfig.create({ modelName: "Activity" }));
  return queryConfig;
};
const detailsOf = (record: BaseModel) => record.getAssociationStore("Activities");
/** Saves a record; answers how that ended. */
const save = (record: BaseModel): Promise<string> =>
  promised((answers) => record.save({ queryConfig: queryFor(), ...answers })).then(
    () => {
      record.commitWithAssociations();
      return "saved";
    },
    (error) => (isSilence(error) ? "no connection" : error.constructor.name),
  );
const load = (id: string) =>
  promised<BaseModel>((answers) => Contact.load(id, { queryConfig: queryFor(), ...answers }));
/** What the server has of a record: its name and its details'. */
const atServer = async (id: string) => {
  const record = await load(id);
  const titles = detailsOf(record)
    .getRange()
    .map((detail) => detail.get("Title"));
  return [record.get("Name"), ...titles.sort()];
};
/** The next requests lose their answers, all of them or one. */
const lose = (drop: "before" | "after", times: number | "always" = 1) =>
  server.server.controls.rule({ match: { path: "$batch", times }, do: { drop } });

test("a write whose answer was lost is done once, and the user hears of nothing", async () => {
  const record = Contact.create({ Id: id(500), Name: "Cem" }) as BaseModel;
  detailsOf(record).add({ Title: "Call" });
  lose("after");
  expect([await save(record), await atServer(id(500))]).toEqual(["saved", ["Cem", "Call"]]);

  record.set("Name", "Dora");
  detailsOf(record).removeAll();
  lose("after");
  expect([await save(record), await atServer(id(500))]).toEqual(["saved", ["Dora"]]);

  lose("after");
  const erase = (record: BaseModel) => promised((answers) => record.erase({ queryConfig: queryFor(), ...answers }));
  await erase(record);
  await erase(record);
  const unseen = Contact.create({ Id: id(500) }) as BaseModel;
  await expect(erase(unseen)).rejects.toMatchObject({ message: "Record not found" });
});

test("what else is to be changed is changed, also when a detail is gone by somebody else", async () => {
  const record = await load(ann);
  record.set("Name", "Anna");
  const [first, second] = detailsOf(record).getRange();
  detailsOf(record).remove([first!, second!]);
  server.server.controls.row({ model: "Activity", id: String(first!.getId()), values: null });
  lose("before");
  expect([await save(record), await atServer(ann)]).toEqual(["saved", ["Anna"]]);
});

test.each(["before", "after"] as const)(
  "a record that nobody heard of is saved once more, with what changed since: cut %s it was written",
  async (drop) => {
    const record = Contact.create({ Id: id(500), Name: "Cem" }) as BaseModel;
    detailsOf(record).add({ Title: "Call" }, { Title: "Mail" });
    lose(drop, "always");
    expect(await save(record)).toBe("no connection");
    server.server.controls.rules.restore([]);
    record.set("Name", "Dora");
    detailsOf(record).removeAt(0);
    detailsOf(record).add({ Title: "Visit", Contact: id(500) });
    expect([await save(record), await atServer(id(500))]).toEqual(["saved", ["Dora", "Mail", "Visit"]]);
    expect(record.isDirtyWithAssociations()).toBe(false);
  },
);

test("a detail that was removed before anybody heard of it doesn't stay at the server", async () => {
  const record = await load(ann);
  detailsOf(record).add({ Title: "Mail", Contact: ann });
  lose("after", "always");
  expect(await save(record)).toBe("no connection");
  server.server.controls.rules.restore([]);
  detailsOf(record).removeAt(2);
  expect([await save(record), await atServer(ann)]).toEqual(["saved", ["Ann O'Neil", "Call", "Visit"]]);
});

test("when the server can't say whether a record was made, the next save finds out, and brings what changed since", async () => {
  const record = Contact.create({ Id: id(500), Name: "Cem" }) as BaseModel;
  lose("after");
  server.server.controls.rule({ match: { path: "ContactCollection(" }, do: { status: 503 } });
  expect(await save(record)).toBe("ServiceUnavailable");
  record.set("Name", "Dora");
  expect([await save(record), await atServer(id(500))]).toEqual(["saved", ["Dora"]]);
});

test("a save that was given up and arrives late doesn't stand in the way of the next", async () => {
  const { controls } = server.server;
  const record = Contact.create({ Id: id(500), Name: "Cem" }) as BaseModel;
  controls.rule({ match: { path: "$batch" }, do: { hold: "first" } });
  controls.rule({ match: { path: "$batch", nth: 2 }, do: { hold: "second" } });
  const first = save(record);
  await controls.held({ name: "first" });
  requestManager.abortRequests();
  expect(await first).toBe("no connection");
  record.set("Name", "Dora");
  const second = save(record);
  await controls.held({ name: "second" });
  controls.release({ name: "first" });
  await expect.poll(() => atServer(id(500))).toEqual(["Cem"]);
  controls.release({ name: "second" });
  expect([await second, await atServer(id(500))]).toEqual(["saved", ["Dora"]]);
});

test("of two saves at once the second brings what changed since the first", async () => {
  const record = Contact.create({ Id: id(500), Name: "Cem" }) as BaseModel;
  detailsOf(record).add({ Title: "Call" });
  const first = save(record);
  record.set("Name", "Dora");
  detailsOf(record).add({ Title: "Mail", Contact: id(500) });
  expect([await save(record), await first, await atServer(id(500))]).toEqual([
    ...["saved", "saved"],
    ["Dora", "Call", "Mail"],
  ]);
  expect(record.isDirtyWithAssociations()).toBe(false);
});
