/*
 * Runs whole synchronizations of a client against the development server and compares the records
 * on both sides afterwards. Through client.controls a test changes what the server holds or how it
 * answers; through client.call it reaches into the application itself. Most tests first
 * synchronize once, then cause changes, failures or damage, and look at how the following runs
 * end. Each test has a client of its own, so the order of calls matters only within a test.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { SyncSteps } from "#core/vocabulary/enums";
import type { Column, Model } from "../../../dev/server/store/model";
import { id, smallCompany } from "../../../dev/server/tests/smallCompany";
import { type RunEnd, SynchronizingClient } from "../../../tests/synchronizingClient";

let client: SynchronizingClient;
/**
 * Both sides are read anew at each call, so it can be used after every run.
 */
const expectSame = async () => expect(await client.read("here")).toEqual(await client.read("at the server"));
beforeEach(async () => {
  client = await SynchronizingClient.start();
});
afterEach(() => client.close());

// The second row turns on two switches before the first run; otherwise both rows go through the
// same changes and expectations.
test.each([
  ["as entity data", []],
  ["through the data service", ["UseMobileDataService", "UseDataServiceImport"]],
])("after a run both sides have the same records, whoever changed them; they come %s", async (_, switches) => {
  for (const code of switches) client.controls.feature({ code, state: 1 });
  const first = await client.synchronize();
  const { Structure, ExportData, ImportData, MergeData } = SyncSteps;
  // Keeps the entries of one kind in the order in which they were told; the kind is an entry's
  // first element.
  const told = (name: string, { told }: RunEnd) => told.filter((entry) => (entry as string[])[0] === name);
  const steps = (...steps: number[]) => steps.map((step) => ["completed", step]);
  expect(first).toMatchObject({ end: "success", result: false });
  expect(told("completed", first)).toEqual(steps(Structure, ExportData, ImportData));
  // Only the first four beginnings are compared, so what begins after the contacts is left open.
  expect(told("begin", first).slice(0, 4)).toEqual([
    ["begin", Structure, 8],
    ["begin", ImportData, "SysImage", 1],
    ["begin", ImportData, "Account", 2],
    ["begin", ImportData, "Contact", 4],
  ]);
  await expectSame();

  // Both sides change between the runs: the device renames contact 2 and adds 11, the server
  // renames 3 and removes 4. The second run has to carry all of it across.
  await client.do(
    { model: "Contact", id: id(2), values: { Name: "Benjamin" } },
    { model: "Contact", id: id(11), values: { Id: id(11), Name: "Cy" }, isNew: true },
  );
  client.controls.row({ model: "Contact", id: id(3), values: { Name: "Julia" } });
  client.controls.row({ model: "Contact", id: id(4), values: null });
  const second = await client.synchronize();
  expect(second).toMatchObject({ end: "success", result: false });
  expect(told("completed", second)).toEqual(steps(Structure, ExportData, ImportData, MergeData));
  await expectSame();
  // Equal sides alone would also pass if both had lost a change, so the names are looked at as
  // well.
  const names = Object.values(await client.read("here")).map(({ Name }) => Name);
  expect(names).toEqual(expect.arrayContaining(["Benjamin", "Cy", "Julia"]));
  expect(names).not.toContain("100% <b>");
  // Makes sure that the switches had an effect: the data service's address must turn up in the log
  // with them, and must not without them.
  const isAsked = client.controls.log().some(({ address }) => address.includes("DataService/json"));
  expect(isAsked).toBe(switches.length > 0);
});

/**
 * Contact 2 is the record that the later tests change to have something waiting for the server.
 */
const change = (name: string) => client.do({ model: "Contact", id: id(2), values: { Name: name } });

test("a run stops before its next step, and the next one goes on from there", async () => {
  // The held request keeps the run in the middle of its import. Without waiting for it, the stop
  // could come too early or too late.
  client.controls.rule({ match: { path: "ContactCollection?" }, do: { hold: "import" } });
  const run = client.synchronize();
  await client.controls.held({ name: "import" });
  await client.call(({ Sync }: any) => Sync.AppSyncModule.stop());
  client.controls.release({ name: "import" });
  // The run is awaited only after the release, since it can't get past the held answer before.
  expect((await run).end).toBe("stop");
  expect((await client.synchronize()).end).toBe("success");
  await expectSame();
});

test("merged records go, whatever the device's clock says; those that the user has changed stay until the server knows", async () => {
  // Sets the clock back by 86,400,000 milliseconds, which is one day. Dates taken from the device
  // instead of the server would be wrong by that much.
  client.controls.clock({ offset: -86_400_000 });
  await client.synchronize();
  await client.synchronize();
  await client.do({ model: "Account", id: id(101), values: { Amount: "99" } });
  client.controls.merge({ model: "Account", oldId: id(101), newId: id(102) });
  client.controls.merge({ model: "Activity", oldId: id(201), newId: id(202) });
  // Only the import may run, so the change to account 101 isn't sent and the record has to stay,
  // although it is merged into 102.
  await client.synchronize({ syncOptions: { syncSteps: [SyncSteps.ImportData] } });
  expect(Object.keys(await client.read("here"))).toContain(id(101));
  // With all steps allowed the change goes out first, and nothing keeps account 101 on the device
  // any longer.
  expect((await client.synchronize()).end).toBe("success");
  await expectSame();
});

test("a merged record whose change waits goes later, also when the user has given that change up", async () => {
  await client.synchronize();
  await client.do({ model: "Account", id: id(101), values: { Amount: "99" } });
  // Without the right to write, the server refuses the change, and it goes on waiting in the log.
  client.controls.rights({ model: "Account", write: false });
  client.controls.merge({ model: "Account", oldId: id(101), newId: id(102) });
  await client.synchronize();
  expect(Object.keys(await client.read("here"))).toContain(id(101));
  // Empties the log directly in the database, as if the change had been given up. The record
  // itself stays.
  await client.call(async ({ Sql }: any) => {
    const sqls = ["DELETE FROM [SysMobileLog]"];
    await new Promise((success, failure) => Sql.DBExecutor.executeSql({ sqls, success, failure }));
  });
  // The merge is still found, because eraseMerged moves the date of the history on only when none
  // of the merged records is left.
  await client.synchronize();
  expect(Object.keys(await client.read("here"))).not.toContain(id(101));
});

test("a new revision comes with a new structure, another language or other switches, also when a run has failed since", async () => {
  const revision = () => client.call(({ CurrentUserInfo }: any) => CurrentUserInfo.getCurrentRevision());
  const synchronizeTwice = async () => {
    // The failing answer hits the first run only: the second succeeds although the rule isn't
    // taken back.
    client.controls.rule({ match: { path: "getAppMetadata" }, do: { status: 500 } });
    expect((await client.synchronize()).end).toBe("failure");
    // After the restart nothing in memory can tell of the failed run, so the need for a new
    // revision must be found again.
    await client.restart();
    expect((await client.synchronize()).end).toBe("success");
  };
  await client.synchronize();
  client.controls.feature({ code: "UseMobileFolders", state: 1 });
  await synchronizeTwice();
  // The failed run uses up no number: the first structure is revision 0, and the one with the new
  // switch is 1.
  expect(await revision()).toBe(1);
  client.controls.user({ account: "ann", values: { CultureName: "de-DE" } });
  await synchronizeTwice();
  expect(await revision()).toBe(2);
  const contact = smallCompany.models.find(({ name }) => name === "Contact") as Model;
  const columns: Column[] = [...contact.columns, { name: "Nickname", type: "string" }];
  // The model is sent with all its columns plus Nickname, and a value for it waits at the server,
  // so that both structure and data show the new revision.
  client.controls.structure({ models: [{ ...contact, columns }] });
  client.controls.row({ model: "Contact", id: id(2), values: { Nickname: "Benny" } });
  await client.synchronize();
  await client.restart();
  expect(await revision()).toBe(3);
  expect((await client.read("here"))[id(2)]).toMatchObject({ Nickname: "Benny" });
  await client.synchronize();
  // With nothing changed in between, the number stays.
  expect(await revision()).toBe(3);
});

test("what somebody has done stays with the device until another user has signed in; it never goes out in that one's name", async () => {
  await client.synchronize();
  const nameAtServer = async () => (await client.read("at the server"))[id(2)]?.Name;
  await change("by Ann");
  // Ben signs in but doesn't synchronize, so Ann's change is still there when she returns, and
  // goes out in her run.
  await client.signIn("ben");
  await client.signIn("ann");
  await client.synchronize();
  expect(await nameAtServer()).toBe("by Ann");
  await change("by Ann, too");
  // Somebody else had a look at the server meanwhile: Ben's session goes on, but it is Ann who synchronizes.
  await client.signIn("ben");
  await client.call(({ LoginManager }: any) => {
    return new Promise((success, failure) => LoginManager.login({ authOnly: true, success, failure }));
  });
  await client.signIn("ann");
  await client.synchronize();
  expect(await nameAtServer()).toBe("by Ann, too");
  await change("by Ann, again");
  await client.signIn("ben");
  // Replaces the message box by one that answers at once: it calls the named callback of the
  // question, if there is one, and then hideCallback. The name is handed over as an argument.
  const answer = (name: string) =>
    client.call((Quovane: any, name: string) => {
      const showConfirmation = (question: any) => {
        question[name]?.();
        question.hideCallback();
      };
      Quovane.define("Quovane.MessageBox", { singleton: true, showConfirmation });
    }, name);
  await answer("noCallback");
  // Declining ends the run as stopped, so the question comes again in the next one.
  expect((await client.synchronize()).end).toBe("stop");
  await answer("yesCallback");
  expect((await client.synchronize()).end).toBe("success");
  // The last change, "by Ann, again", has been dropped and never reached the server, which still
  // has the name from Ann's own run.
  expect(await nameAtServer()).toBe("by Ann, too");
  await expectSame();
  expect(await client.call(({ CurrentUserInfo }: any) => CurrentUserInfo.userId)).toBe(id(902));
});

// Each row names a file and how to spoil it: cut in half, replaced by other text, or filled with
// null characters at the same length, which a look at the length alone wouldn't notice. The last
// row also makes the basis older.
test.each([
  ["a model's script", "src/Contact.js", (text: string) => text.slice(0, text.length / 2)],
  ["a module that holds another's text", "src/MobileContactModelConfig.js", () => "Quovane.isAnotherThere = true;"],
  ["a model's description", "metadata/Contact", (text: string) => "\0".repeat(text.length)],
  ["a model's script of an earlier version", "src/Contact.js", (text: string) => text.slice(0, text.length / 2), true],
])(
  "a damaged file costs nothing that waits, and the next run mends it: %s",
  async (_, name, damage, isOlder?: boolean) => {
    const fileOf = (revision: number) => join(client.device.files, `Pellium700/AppStructure/rev_${revision}`, name);
    const values = { Name: "Cy", Email: "cy@example.com", Age: 30 };
    // With this setting a run skips the structure unless the application is empty, so the mending
    // can't come from an ordinary update.
    client.controls.setting({ code: "SyncAppStructureOnce", value: true });
    await client.synchronize();
    await client.restart();
    await change("Benjamin");
    await client.do({ model: "Contact", id: id(11), values: { Id: id(11), ...values }, isNew: true });
    const whole = readFileSync(fileOf(0), "utf8");
    writeFileSync(fileOf(0), damage(whole));
    if (isOlder) {
      const basis = fileOf(0).replace(name, "_basis.json");
      // JSON.stringify leaves out a key that is undefined, so the basis is written back without
      // any texts.
      writeFileSync(basis, JSON.stringify({ ...JSON.parse(readFileSync(basis, "utf8")), texts: undefined }));
    }
    // The spoiled file takes effect only when the application loads it again.
    await client.restart();
    client.controls.row({ model: "Contact", id: id(3), values: { Name: "Julia" } });
    // Import and export are started by themselves, without a full run, to see what the damaged
    // application does with the waiting changes.
    const outcome = await client.call(async ({ Sync, Sql, DataUtils }: any) => {
      await new Promise((success, failure) => Sync.DataImportSyncModule.synchronize({ success, failure }));
      await new Promise((success, failure) => Sync.DataExportSyncModule.synchronize({ success, failure }));
      const sqls = ["SELECT [Id] FROM [Contact] WHERE [Age] = 35"];
      const [{ rows }] = await new Promise<any>((success, failure) =>
        Sql.DBExecutor.executeSql({ sqls, success, failure }),
      );
      // No row of the table expects "lost": a contact with Age 35 must still be found after the
      // import.
      if (rows.length === 0) return "lost";
      const [logRecord] = await DataUtils.load({ modelName: "SysMobileLog" });
      if (!logRecord) return "all sent";
      // Tries to take the first waiting change back. That must fail here, since a success would
      // throw away the user's work.
      return new Promise((resolve) => {
        const [success, failure] = [() => resolve("taken back"), () => resolve("waits")];
        new Sync.LogManager().revert({ logRecord, success, failure });
      });
    });
    // Both rows that spoil the contact's script expect "waits"; the other two files don't keep the
    // changes from being sent.
    expect(outcome).toBe(name === "src/Contact.js" ? "waits" : "all sent");
    expect(await client.synchronize()).toMatchObject({ end: "success", result: false });
    // The next run writes a new revision, whose file is the same as the one before the damage.
    expect(readFileSync(fileOf(1), "utf8")).toBe(whole);
    await client.restart();
    expect(await client.read("at the server")).toMatchObject({ [id(2)]: { Name: "Benjamin" }, [id(11)]: values });
    await expectSame();
  },
);

test("wherever a run fails, the next one makes up for it", async () => {
  await client.synchronize();
  // Only DuplicatesHistory lets the run succeed: readMerges swallows such a failure and leaves the
  // merges to a later run.
  const failures: [path: string, end: string][] = [
    ["getSystemInfo", "failure"],
    ["AuthService.svc/Login", "failure"],
    ["AdminUnitFeatureState", "failure"],
    ["getAppMetadata", "failure"],
    ["loadSysData", "failure"],
    ["DuplicatesHistory", "success"],
    ["ContactCollection(guid", "failure"],
    ["$batch", "failure"],
    ["ContactCollection?", "failure"],
  ];
  for (const [path, end] of failures) {
    // The path serves as the new value on both sides, so every round has something to send and
    // something to fetch.
    await change(path);
    client.controls.row({ model: "Activity", id: id(201), values: { Title: path } });
    client.controls.rule({ match: { path }, do: { status: 503 } });
    // The path stands in both arrays so that a failed comparison shows which request it was.
    expect([path, (await client.synchronize()).end]).toEqual([path, end]);
    expect([path, (await client.synchronize()).end]).toEqual([path, "success"]);
    await expectSame();
  }
});
