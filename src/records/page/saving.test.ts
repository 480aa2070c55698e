/*
 * Checks how a save gets from its page to the server and back, with a page that only takes notes
 * and proxies whose calls the tests answer by hand. `take` hands over the calls made since it was
 * last asked, so a test decides when and in which order answers come. What the page notes begins
 * with the name of the record in `page.saving`, which shows whether each operation ran for the
 * right save.
 */
import { beforeEach, expect, test } from "vitest";
import { isInputTyped } from "#core/application/typedInput";
import { Exception } from "#core/failures/exception";
import "#structure/applicationConfig";
import type { BaseModel } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { RecordsWrite } from "#toolkit/records/changes";
import { defineBusinessModels } from "../../../tests/businessModels";
import { installProxies } from "../../../tests/dataProxies";
import { Saving, type SavingPage } from "./saving";

const { take } = installProxies();
const { Contact } = defineBusinessModels();
const refusal = Exception.create({ message: "No rights" });

/** A page without a screen. It notes what it hears, and of which record. */
function openPage(isOptimistic = false) {
  const heard: string[] = [];
  // Reads `page.saving` at the moment of the call, so an answer handled for the wrong save would
  // show the wrong name.
  const hear = (what: string) => heard.push(`${page.saving?.record.get("Name")} ${what}`);
  const page: SavingPage = {
    saving: null,
    getQueryConfigForSave: () => QueryConfig.create({ modelName: "Contact", columns: ["Name"] }),
    onDataSavingRequestSend() {
      hear("sent");
      if (isOptimistic) page.saving?.goOn();
    },
    onDataSavedSuccessfully() {
      hear("saved");
      page.saving?.succeed();
    },
    onDataSavingFailed(exception) {
      hear(`${exception?.getMessage()}, ${page.saving?.fail() ? "the page has waited" : "the page has gone on"}`);
    },
  };
  const begin = (record: BaseModel) => {
    page.saving = new Saving(page, record);
    return page.saving;
  };
  return { page, heard, begin };
}

function contact(name: string, isNew = false): BaseModel {
  // A record that isn't new is committed with "before" first, so that the name set afterwards
  // counts as its one modified column.
  const record = Contact.create({ Name: isNew ? name : "before" }) as BaseModel;
  if (!isNew) record.commit();
  record.set("Name", name);
  return record;
}

// Takes away calls that an earlier test left unanswered, as they would be counted in the next one.
beforeEach(() => void take());

test("answers come in any order, and each is heard for its own save", () => {
  const { page, heard, begin } = openPage();
  const [first, second] = ["Ann", "Ben"].map((name) => begin(contact(name))) as [Saving, Saving];
  // The page is already at the second save. `later` puts the first in its place for the call and
  // the second back afterwards, as the expectation below shows.
  first.later(() => first.send({}))();
  second.send({});
  expect([first.state, second.state, page.saving]).toEqual(["sent", "sent", second]);
  const [toAnn, toBen] = take();
  toBen?.fail(refusal);
  // The failed save was itself the page's present one, and one that is over isn't put back.
  expect(page.saving).toBeNull();
  const third = begin(contact("Cy"));
  toAnn?.succeed();
  expect([first.state, second.state, page.saving]).toEqual(["saved", "failed", third]);
  expect(heard).toEqual(["Ann sent", "Ben sent", "Ben No rights, the page has waited", "Ann saved"]);
  expect([first.record.dirty, second.record.dirty]).toEqual([false, true]);
});

test("a page that goes on as soon as the record is sent hears of a failure all the same, and the application stays for it", () => {
  const { page, heard, begin } = openPage(true);
  const saving = begin(contact("Ann"));
  saving.send({});
  expect([saving.state, isInputTyped()]).toEqual(["ahead", true]);
  take()[0]?.fail(refusal);
  // The answer alone ends this: while the save was "ahead" and the record unwritten, it counted as
  // typed input.
  expect(isInputTyped()).toBe(false);
  expect([saving.state, heard]).toEqual(["failed", ["Ann sent", "Ann No rights, the page has gone on"]]);

  // What is written is safe, though a script that runs afterwards never answers.
  const { record } = begin(contact("Ben"));
  const write = new RecordsWrite();
  page.saving?.send({});
  record.beginWrite(write);
  const isTyped = isInputTyped();
  // No answer has come, so the save is still under way, but its record now counts as written.
  write.state = "arrived";
  expect([isTyped, isInputTyped()]).toEqual([true, false]);
});

test("what refers to a new record that is still on its way is sent after it, and waits where that can't be saved", async () => {
  const { begin, heard } = openPage(true);
  const owner = contact("Ann", true);
  const detail = contact("Ben", true);
  detail.set("Owner", owner);
  begin(owner).send({});
  begin(detail).send({});
  const calls = take();
  // Only the owner's call is there, because the detail refers to a new record that is still
  // awaited.
  expect(calls.length).toBe(1);
  calls[0]?.fail(refusal);
  // The detail fails without an exception, hence "undefined". It was never sent, so the page had
  // no occasion to go on. The owner's outcome arrives through a promise, which is why the test
  // polls.
  await expect.poll(() => heard.at(-1)).toBe("Ben undefined, the page has waited");
  expect(take()).toEqual([]);
  begin(owner).send({});
  begin(detail).send({});
  take()[0]?.succeed();
  await expect.poll(() => take().length).toBe(1);
});

test("of a new record that nobody answered for, the next save says that the server may have it", () => {
  const { begin } = openPage();
  const record = contact("Ann", true);
  // The first save looks before it notes the record as sent and finds nothing; the second finds
  // that note.
  for (const expected of [false, true]) {
    begin(record).send({ isServerTold: true });
    const [call] = take();
    expect(call?.operation.config.isMaybeSent).toBe(expected);
    call?.fail(refusal);
  }
});

test("of a record that a script has written in its own way it is known what was changed", () => {
  const saving = openPage().begin(contact("Ann"));
  // Nothing was sent, so `succeed` must take down the modified columns before its commit empties
  // them.
  saving.succeed();
  expect([saving.changes.get(saving.record), saving.record.dirty]).toEqual([["Name"], false]);
});
