/*
 * Checks how saves and erases end when an answer is lost, late, wordless or overtaken by another
 * write. The tests change records through the client's models while rules at a test server drop,
 * hold or replace answers. Then they read the record back, so that what the client was told is
 * compared with what the server really holds. The mode is one variable shared by all tests: a
 * block sets it before its tests run, and the hook before each test applies it and puts the
 * server's data back.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { ApplicationMode } from "#core/vocabulary/enums";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { hasInput, noteInput } from "#data/models/userInput";
import { QueryConfig } from "#data/queries/queryConfig";
import { requestManager } from "#remote/requests/requestManager";
import { isSilence, promised } from "#toolkit/answer";
import { HasManyAssociation } from "#toolkit/records/association";
import { ann, id, smallCompany } from "../../../dev/server/tests/smallCompany";
import { sides, startBothSides, workIn } from "../../../tests/bothSides";
import "../requests/serviceResponseParser";

let client: Awaited<ReturnType<typeof startBothSides>>;
let Contact: BaseModelClass;
/**
 * Read whenever a helper runs, not when it is defined. That is why write() and lose() pick the
 * right address only inside a test.
 */
let mode: string = ApplicationMode.Online;

beforeAll(async () => {
  client = await startBothSides(smallCompany, "UTC", []);
  ({ Contact } = client.models as Record<"Contact", BaseModelClass>);
  const keys = { ownerModel: Contact, associatedModel: "Activity", primaryKey: "Id", foreignKey: "Contact" };
  Contact.getAssociations().add(HasManyAssociation.create({ ...keys, name: "Activities" }));
  // The state that restore() brings back before each test. Without it, id(500), which many tests
  // create, would still be there for the next one.
  client.server.server.controls.snapshot();
});
beforeEach(() => {
  workIn(mode);
  client.server.server.controls.restore();
});
afterAll(() => client.close());

const queryFor = () => {
  const queryConfig = QueryConfig.create({
    modelName: "Contact",
    columns: ["Id", "Name", "Owner"],
    attachAssociations: true,
  });
  queryConfig.associationsConfig.add("Activities", QueryConfig.create({ modelName: "Activity" }));
  return queryConfig;
};
const detailsOf = (record: BaseModel) => record.getAssociationStore("Activities");
/** Saves a record; answers how that ended. */
const save = (record: BaseModel): Promise<string> =>
  promised((answers) => record.save({ queryConfig: queryFor(), ...answers })).then(
    () => {
      // Committing is left to the caller of record.save. After a failure nothing is committed, so
      // the record keeps its changes and the next save can bring them.
      record.commitWithAssociations();
      return "saved";
    },
    (error) => (isSilence(error) ? "no connection" : error.constructor.name),
  );
const load = (id: string) =>
  promised<BaseModel>((answers) => Contact.load(id, { queryConfig: queryFor(), ...answers }));
/** What the server has of a record: its name and its details'. */
const atServer = async (id: string) => {
  // Rejects when the record isn't there; one test below relies on that to see that it is gone.
  const record = await load(id);
  const titles = detailsOf(record)
    .getRange()
    .map((detail) => detail.get("Title"));
  // The name stays first and the titles are sorted behind it, so expectations don't depend on the
  // order in which details come back.
  return [record.get("Name"), ...titles.sort()];
};
/** The address of what writes a record with its details, or reads it. */
const write = () => (mode === ApplicationMode.Online ? "$batch" : "Query");
/** The next requests lose their answers, all of them or one. */
const lose = (drop: "before" | "after", times: number | "always" = 1) =>
  client.server.server.controls.rule({ match: { path: write(), times }, do: { drop } });

describe.each(sides.slice(1))("%s", (_, tried) => {
  beforeAll(() => {
    mode = tried;
  });

  test("a write whose answer was lost is done once, and the user hears of nothing", async () => {
    const record = Contact.create({ Id: id(500), Name: "Cem" }) as BaseModel;
    detailsOf(record).add({ Title: "Call", Contact: id(500) });
    // The server does the work and the answer is cut. A client that blindly repeated the write
    // would create id(500) twice, and one that gave up would report a failure for a record that
    // exists.
    lose("after");
    expect([await save(record), await atServer(id(500))]).toEqual(["saved", ["Cem", "Call"]]);

    record.set("Name", "Dora");
    detailsOf(record).removeAll();
    lose("after");
    expect([await save(record), await atServer(id(500))]).toEqual(["saved", ["Dora"]]);

    lose("after");
    // The first erase loses its answer, the second finds nothing left to erase. Neither may
    // reject, or the test fails at its await.
    const erase = (record: BaseModel) => promised((answers) => record.erase({ queryConfig: queryFor(), ...answers }));
    await erase(record);
    await erase(record);
  });

  test.each(["before", "after"] as const)(
    "success without a word is none of the server's answers: cut %s a record was made, changed and erased",
    async (drop) => {
      const { controls } = client.server.server;
      // Without details a single record is written at its own address rather than in a batch, so
      // write() of the outer scope doesn't fit here.
      const path = mode === ApplicationMode.Online ? "ContactCollection" : "Query";
      const queryConfig = QueryConfig.create({ modelName: "Contact", columns: ["Id", "Name"] });
      const record = Contact.create({ Id: id(500), Name: "Cem" }) as BaseModel;
      const write = (work: "save" | "erase") => {
        // The client tries again what was cut.
        if (drop === "after") controls.rule({ match: { path }, do: { drop } });
        // An empty 200 takes the place of the real answer. For "before" it meets the first
        // request, so the server has done nothing yet; for "after" the first request is carried
        // out and cut, and the repeated one, the second, gets the empty answer.
        controls.rule({ match: { path, nth: drop === "after" ? 2 : 1 }, do: { status: 200 } });
        return promised((answers) => record[work]({ queryConfig, ...answers }));
      };
      await write("save");
      expect(await atServer(id(500))).toEqual(["Cem"]);
      // This write() doesn't commit as save() does, so it is done here before the next change.
      record.commit();
      record.set("Name", "Dora");
      await write("save");
      expect(await atServer(id(500))).toEqual(["Dora"]);
      await write("erase");
      expect(await atServer(id(500)).catch(() => "gone")).toBe("gone");
    },
  );

  test("what else is to be changed is changed, also when a detail is gone by somebody else", async () => {
    const record = await load(ann);
    record.set("Name", "Anna");
    const [first, second] = detailsOf(record).getRange();
    detailsOf(record).remove([first!, second!]);
    // Takes the first detail away behind the client's back. The save then asks to delete two
    // details of which one is gone, and must still change the name and delete the other.
    client.server.server.controls.row({ model: "Activity", id: String(first!.getId()), values: null });
    lose("before");
    expect([await save(record), await atServer(ann)]).toEqual(["saved", ["Anna"]]);
  });

  test.each(["before", "after"] as const)(
    "a record that nobody heard of is saved once more, with what changed since: cut %s it was written",
    async (drop) => {
      const record = Contact.create({ Id: id(500) }) as BaseModel;
      record.set("Name", "Cem");
      detailsOf(record).add({ Title: "Call", Contact: id(500) }, { Title: "Mail", Contact: id(500) });
      noteInput(record, "Name");
      lose(drop, "always");
      expect(await save(record)).toBe("no connection");
      // Whoever leaves its page now would lose that.
      expect(hasInput(record)).toBe(true);
      // A rule with "always" stays until it is taken away, so without this the second save would
      // fail like the first.
      client.server.server.controls.rules.restore([]);
      record.set("Name", "Dora");
      // Takes "Call" away, which in the "after" case is already at the server. The second save
      // must then delete it there, keep "Mail", add "Visit" and rename "Cem" to "Dora"; in the
      // "before" case it has to create everything.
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
    client.server.server.controls.rules.restore([]);
    // Ann has two details, "Call" and "Visit", so "Mail" was added at index 2. For the client it
    // is a new record that was dropped again, yet the server has it.
    detailsOf(record).removeAt(2);
    expect([await save(record), await atServer(ann)]).toEqual(["saved", ["Ann O'Neil", "Call", "Visit"]]);
  });

  test.each(["before", "after"] as const)(
    "a value that was taken back before anybody heard of it doesn't stay at the server: cut %s it was written",
    async (drop) => {
      const record = await load(ann);
      record.set("Name", "Bea");
      lose(drop, "always");
      expect(await save(record)).toBe("no connection");
      client.server.server.controls.rules.restore([]);
      // The name is again what was loaded, so a plain comparison finds nothing to write. In the
      // "after" case the server has "Bea" by now, and the save must put the old name back.
      record.set("Name", "Ann O'Neil");
      expect([await save(record), await atServer(ann)]).toEqual(["saved", ["Ann O'Neil", "Call", "Visit"]]);
      expect(record.isDirtyWithAssociations()).toBe(false);
    },
  );

  test("a save that was given up and arrives late doesn't stand in the way of the next", async () => {
    const { controls } = client.server.server;
    const record = Contact.create({ Id: id(500), Name: "Cem" }) as BaseModel;
    controls.rule({ match: { path: write() }, do: { hold: "first" } });
    controls.rule({ match: { path: write(), nth: 2 }, do: { hold: "second" } });
    const first = save(record);
    await controls.held({ name: "first" });
    // Gives up the first save while the server still holds its request, so that request can be
    // carried out later although the client has stopped waiting.
    requestManager.abortRequests();
    expect(await first).toBe("no connection");
    record.set("Name", "Dora");
    const second = save(record);
    await controls.held({ name: "second" });
    // The order matters: the second save is already on its way when the first is carried out.
    // Polling until "Cem" is there makes sure that the late write came in between, before the
    // second is let go.
    controls.release({ name: "first" });
    await expect.poll(() => atServer(id(500))).toEqual(["Cem"]);
    controls.release({ name: "second" });
    expect([await second, await atServer(id(500))]).toEqual(["saved", ["Dora"]]);
  });

  test("whoever changes a record that somebody else has erased hears of it", async () => {
    const record = await load(id(4));
    client.server.server.controls.row({ model: "Contact", id: id(4), values: null });
    record.set("Name", "Anna");
    expect(await save(record)).toMatch(/ItemNotFound/);
  });

  test("of two saves at once the second brings what changed since the first", async () => {
    const record = Contact.create({ Id: id(500), Name: "Cem" }) as BaseModel;
    detailsOf(record).add({ Title: "Call", Contact: id(500) });
    // Not awaited, so the name and the second detail change while this save is under way. The
    // second save has to leave out what the first has written and bring "Dora" and "Mail".
    const first = save(record);
    record.set("Name", "Dora");
    detailsOf(record).add({ Title: "Mail", Contact: id(500) });
    expect([await save(record), await first, await atServer(id(500))]).toEqual([
      ...["saved", "saved"],
      ["Dora", "Call", "Mail"],
    ]);
    expect(record.isDirtyWithAssociations()).toBe(false);
  });

  test.each([
    [
      "value",
      (record: BaseModel) => record.set("Name", "Bea"),
      (record: BaseModel) => record.set("Name", "Ann O'Neil"),
    ],
    [
      "detail",
      (record: BaseModel) => detailsOf(record).add({ Title: "Mail", Contact: ann }),
      (record: BaseModel) => detailsOf(record).removeAt(2),
    ],
  ])("a %s that is taken back while it is being saved doesn't stay at the server", async (_, change, takeBack) => {
    const record = await load(ann);
    change(record);
    const first = save(record);
    takeBack(record);
    // The record looks as it was loaded, but a write with the other value is under way. If it
    // counted as unchanged here, nobody would save it again and the server would keep "Bea" or
    // "Mail".
    expect(record.isDirtyWithAssociations()).toBe(true);
    expect([await save(record), await first, await atServer(ann)]).toEqual([
      ...["saved", "saved"],
      ["Ann O'Neil", "Call", "Visit"],
    ]);
    expect(record.isDirtyWithAssociations()).toBe(false);
  });

  test("of two pages that save the same record the later has the last word, however slow the server is", async () => {
    const { controls } = client.server.server;
    // Two separate objects for one record, as two open pages would have them, so neither knows of
    // the other's change.
    const [first, second] = [await load(ann), await load(ann)];
    controls.rule({ match: { path: write() }, do: { hold: "first" } });
    first.set("Name", "Bea");
    const saves = [save(first)];
    await controls.held({ name: "first" });
    second.set("Name", "Cleo");
    saves.push(save(second));
    // A whole round trip to the server while the first write is held. A second write that didn't
    // wait for its turn would have time to arrive first, and "Bea" would then overwrite "Cleo".
    await load(id(4));
    controls.release({ name: "first" });
    expect([...(await Promise.all(saves)), (await atServer(ann))[0]]).toEqual(["saved", "saved", "Cleo"]);
  });
});

describe("at the server", () => {
  beforeAll(() => {
    // The blocks above have left their own mode in the shared variable.
    mode = ApplicationMode.Online;
  });

  test("whoever erases a record that was never seen hears that it isn't there", async () => {
    const unseen = Contact.create({ Id: id(500) }) as BaseModel;
    // Unlike the repeated erase further up, no earlier write speaks for this record, so its
    // absence is a real failure.
    const erased = promised((answers) => unseen.erase({ queryConfig: queryFor(), ...answers }));
    await expect(erased).rejects.toMatchObject({ message: "Record not found" });
  });

  test("when the server can't say whether a record was made, the next save finds out, and brings what changed since", async () => {
    const record = Contact.create({ Id: id(500), Name: "Cem" }) as BaseModel;
    lose("after");
    // The record is made, its answer is lost, and the question whether it was made fails too. The
    // save ends with that failure, and the next one must find "Cem" at the server and change it to
    // "Dora" instead of creating it again.
    client.server.server.controls.rule({ match: { path: "ContactCollection(" }, do: { status: 503 } });
    expect(await save(record)).toBe("ServiceUnavailable");
    record.set("Name", "Dora");
    expect([await save(record), await atServer(id(500))]).toEqual(["saved", ["Dora"]]);
  });
});
