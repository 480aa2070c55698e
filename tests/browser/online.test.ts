/*
 * Plays an online user's work against a server, in four combinations of browser query and feature
 * switches. `prepare`, `work` and `workInTrouble` run inside the page and can't use this module's
 * variables; they share `ask` and `control`, which `prepare` leaves there as globals. `prepare`
 * must come first, because it signs in and defines the models whose records the others create.
 * What went over the network is checked through the server's log, and the part with failures
 * follows in the runs without switches.
 */
import { expect, inject, test } from "vitest";
import { Phone } from "./phone";

type Script = any;

/** Signs in, works online from then on, and has the classes of some of the server's models. */
async function prepare([password, switches, ...modelNames]: string[]): Promise<void> {
  // Playwright hands over a single argument, hence the one array: the password, the switches in
  // one text, and then the names of the models.
  const { Quovane } = globalThis as Script;
  // Turns an operation with callbacks into a promise. The callbacks are spread last and win over
  // any in `config`. A cancelled operation fails with a message like other failures, so callers
  // can tell it by "no answer".
  const ask = (object: Script, operation: string, config: object = {}) =>
    new Promise<Script>((success, failure) => {
      const cancelled = () => failure({ message: "no answer" });
      object[operation]({ ...config, success, failure, cancelled });
    });
  const serverUrl = new URL("server/", location.href).href;
  const control = (name: string, argument: object = {}) =>
    fetch(`${serverUrl}__dev/${name}`, { method: "POST", body: JSON.stringify(argument) });
  Object.assign(globalThis, { ask, control });
  await ask(Quovane.ApplicationInfo, "initialize");
  await ask(Quovane.ApplicationStructureInitializer, "initialize");
  Object.assign(Quovane.CurrentUserInfo, { serverUrl, login: "ann", password });
  Quovane.LoginManager.initialize({});
  await ask(Quovane.LoginManager, "login", { authOnly: true });
  await ask(Quovane.MobileSettingsManager, "save", { data: Quovane.CurrentUserInfo.getData() });
  Quovane.SysSettings.MobileApplicationMode = Quovane.ApplicationMode.Online;
  // Replaces the whole set of features: the two codes of `dataService` become two entries that are
  // on, and whatever was there before is gone.
  Quovane.Features.items = Object.fromEntries(
    String(switches)
      .split(" ")
      .map((code) => [code, true]),
  );
  for (const name of modelNames) {
    // The description arrives as JSON text. Its columns are translated into the client's column
    // types below and then take the place of the raw ones in `defineModel`.
    const described = JSON.parse(await ask(Quovane.MobileCodeService, "getModelMetadata", { name, culture: "en-GB" }));
    const columns = described.columns.map(({ name, type, referenceSchemaName }: Script) => ({
      ...{ name, columnType: Quovane.ColumnTypes[type], modelName: referenceSchemaName },
    }));
    Quovane.defineModel({ ...described, columns, also: `Quovane.model.${name}` });
  }
  const { Contact, ContactCommunication } = Quovane.model;
  const keys = { ownerModel: Contact, associatedModel: ContactCommunication, primaryKey: "Id", foreignKey: "Contact" };
  // The name of the association is also the name of the method by which `work` reaches the
  // details, `contact.Communications()`.
  Contact.getAssociations().add(new Quovane.model.Association({ ...keys, name: "Communications" }));
}

/** What an online user does: a contact comes, gets a photo and goes. */
async function work(): Promise<object> {
  const { Quovane, ask } = globalThis as Script;
  const { model, QueryConfig, DataUtils, Filter, File, FileCache } = Quovane;
  const queryFor = (modelName: string, columns?: string[]) => new QueryConfig({ modelName, columns });
  // An existing contact lends its account, so that the new one refers to an account the server
  // knows.
  const [first] = await DataUtils.load({ modelName: "Contact", columns: ["Name", "Account"], pageSize: 1 });

  const contact = new model.Contact({ Name: "Cem <b>", Account: first.get("Account") });
  const CommunicationType = "d4a2dc80-30ca-df11-9b2a-001d60e938c6";
  const communication = { Contact: contact.getId(), CommunicationType };
  // The details refer to the contact's id before it has been saved, so the id must exist from the
  // record's creation on.
  contact.Communications().add({ ...communication, Number: "+44 1" }, { ...communication, Number: "+44 2" });
  const withDetails = queryFor("Contact");
  withDetails.attachAssociations = true;
  withDetails.associationsConfig.add("Communications", queryFor("ContactCommunication"));
  // One save is to carry the contact together with both details; the numbers read at the end show
  // whether they arrived.
  await ask(contact, "save", { queryConfig: withDetails });
  contact.commitWithAssociations();

  const photo = new Uint8Array(3_000_000).fill(7);
  const file = await File.create({ name: "photo.png" });
  await file.write({ text: photo });
  const image = new model.SysImage({ Name: "Cem", Data: file.toURL() });
  // The image is saved before the contact refers to it.
  await ask(image, "save", { queryConfig: queryFor("SysImage") });
  contact.set("Photo", image);
  await ask(contact, "save", { queryConfig: queryFor("Contact", ["Photo"]) });

  const load = () =>
    DataUtils.load({ modelName: "Contact", filters: new Filter({ property: "Name", value: "Cem <b>" }) });
  const [read] = await load();
  const heard: number[] = [];
  const addIfNotExist = { fileColumnName: "Data", fileName: "photo.png", progress: (part: number) => heard.push(part) };
  const path = await ask(FileCache, "get", { fileRecord: read.get("Photo"), addIfNotExist });
  const content = new Uint8Array(await ask(File, "readToEnd", { name: path, isBinary: true }));

  // Read before the contact is erased. The count of what is left is taken afterwards, in the
  // returned object, and has to be 0.
  const details = await DataUtils.load({
    modelName: "ContactCommunication",
    filters: new Filter({ property: "Contact", value: read.getId() }),
  });
  await ask(read, "erase", { queryConfig: queryFor("Contact") });
  return {
    hasAccount: read.get("Account.Name") === first.get("Account.Name"),
    numbers: details.map((detail: Script) => detail.get("Number")).sort(),
    isWhole: content.length === photo.length && content.every((byte) => byte === 7),
    heard: [heard.length > 0, heard.at(-1)],
    left: (await load()).length,
  };
}

/** The server ends sign-ins, loses answers, and goes away and comes back, while the user works. */
async function workInTrouble(): Promise<object> {
  const { Quovane, ask, control } = globalThis as Script;
  const { model, QueryConfig, DataUtils, Filter } = Quovane;
  const told: Record<string, unknown> = {};
  let lost = 0;
  Quovane.RequestManager.on("connectionlost", () => lost++);
  // Resolves to undefined on success and to the message on failure, and never rejects. A saved
  // record is committed, so a later operation on it starts from the saved state.
  const attempt = (record: Script, operation: string) =>
    ask(record, operation, { queryConfig: new QueryConfig({ modelName: "Contact", columns: ["Name"] }) }).then(
      () => void record.commit(),
      ({ message }: Script) => message,
    );
  const make = () => new model.Contact({ Name: "Dora" });
  const loseAnswer = () => control("rule", { match: { path: "ContactCollection" }, do: { drop: "after" } });

  // The sign-in ends before the save, which must succeed all the same: `signedOut` is expected to
  // be undefined.
  await control("expire", { status: 401 });
  told.signedOut = await attempt(make(), "save");
  const contact = make();
  await loseAnswer();
  told.answerLost = await attempt(contact, "save");
  await loseAnswer();
  told.eraseLost = await attempt(contact, "erase");

  await control("unavailable", { on: true });
  const late = make();
  told.away = String(await attempt(late, "save")).includes("unable to handle the request");
  await control("unavailable", { on: false });
  // The same record that was refused is saved again, now that the server is back.
  told.back = await attempt(late, "save");

  // The last of these rules would hold for ever: the next try has another name.
  const unheard = new model.Contact({ Name: "Emil" });
  // Two rules in this order: the first try loses its answer, and those after it are dropped before
  // they are handled. The client thus hears nothing, though its first request may have taken
  // effect.
  for (const [drop, times] of Object.entries({ after: 1, before: "always" })) {
    await control("rule", { match: { body: "Emil", times }, do: { drop } });
  }
  // The elements are evaluated in turn, so `lost` is read after the attempt has ended and includes
  // its event.
  told.unreachable = [await attempt(unheard, "save"), lost];
  // The rules look for "Emil" in the request's body; with the new name it passes.
  unheard.set("Name", "Finn");
  told.reachable = await attempt(unheard, "save");

  const filters = new Filter({ property: "Name", funcType: "in", funcArgs: ["Dora", "Emil", "Finn"] });
  const left = await DataUtils.load({ modelName: "Contact", columns: ["Name"], orderByColumns: ["Name"], filters });
  return { ...told, left: left.map((record: Script) => record.get("Name")) };
}

const dataService = "UseMobileDataService UseMobileDataServiceChangeOperations";

test.each([
  ["", ""],
  ["platform=webkit", ""],
  ["", dataService],
  ["platform=webkit", dataService],
])("an online user's work, in a browser with the query '%s' and the switches '%s'", async (query, switches) => {
  const phone = new Phone({ query });
  const page = await phone.openQuiet();
  const models = ["Account", "Contact", "ContactCommunication", "CommunicationType", "SysImage"];
  await page.evaluate(prepare, [inject("password"), switches, ...models]);
  // In the runs with the webkit query no progress is heard, and an empty list gives false and
  // undefined. In the others the last part reported must be 100.
  expect(await page.evaluate(work)).toEqual({
    hasAccount: true,
    numbers: ["+44 1", "+44 2"],
    isWhole: true,
    heard: query ? [false, undefined] : [true, 100],
    left: 0,
  });
  const asked = await page.evaluate("control('log').then((answer) => answer.text())");
  expect(String(asked).includes("SelectQuery")).toBe(switches !== "");
  if (switches) {
    await phone.close();
    return;
  }
  // Three records were made as "Dora" and one of them was erased, which leaves two: repeating a
  // request after a lost answer has added none. "Emil" became "Finn" and exists once.
  expect(await page.evaluate(workInTrouble)).toEqual({
    ...{ signedOut: undefined, answerLost: undefined, eraseLost: undefined, away: true, back: undefined },
    ...{ unreachable: ["no answer", 1], reachable: undefined, left: ["Dora", "Dora", "Finn"] },
  });
  expect(phone.errors).toEqual([]);
  await phone.close();
});
