/*
 * Plays a user who reads, edits and leaves a contact's preview page, mostly by touch, and checks
 * what is shown and what reaches the server. A value is typed with field(), and leave() takes the
 * focus away, which starts the saving. GalleryProxy stands in for the server: its writes list what
 * was accepted, and its answer decides how a save ends. Many tests replace answer, read or destroy
 * to refuse a request or to hold its end back until a chosen moment. The order of those steps is
 * what such a test is about.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { editInPlace, middleOf, tapTwice } from "./touch";

let page: Page;
openGalleryEach("previewPage", async (opened) => {
  page = opened;
  await settle();
});

/**
 * The value of the script's last expression is carried back, and a promise is awaited first.
 * Scripts that end in 0 or then(() => 0) hand back a plain number in place of an object of the
 * page.
 */
const run = (script: string): Promise<any> => page.evaluate(script);
const settle = () => page.evaluate(() => stage.settle());
/**
 * Pages beneath the current one stay in the document with the same labels, so only visible fields
 * count. The locator is resolved at each use and follows the user from the preview page to the
 * edit page and back.
 */
const field = (label: string) => page.getByLabel(label, { exact: true }).filter({ visible: true }).first();
/**
 * A tap on the title ends the typing without starting anything else. settle() then waits, so that
 * a save begun by it has been sent before the next step.
 */
const leave = async () => {
  await page.locator(".x-preview-page .x-title").first().tap();
  await settle();
};
/** What has been written, in order. */
const writes = () => run("Quovane.GalleryProxy.writes.map(({ action, columns }) => [action, columns.join()])");

test("nothing is saved while the rules find something wrong, and then all of it", async () => {
  // Nor does a page to read ask for anything.
  expect(await page.locator(".x-preview-page :is([data-mark], [placeholder$='*'])").count()).toBe(0);
  await field("Full name").fill("");
  await leave();
  await field("Job title").fill("Director");
  await leave();
  expect([await writes(), await page.locator(".x-invalid").count()]).toEqual([[], 1]);
  await field("Full name").fill("Andrea Lind");
  await leave();
  // The job title was held back with the invalid name, so one update carries both columns once the
  // name is filled in.
  expect([await writes(), await page.locator(".x-invalid").count()]).toEqual([[["update", "Name,JobTitle"]], 0]);
});

test("what is missing among values to read is named in a notice, and offers nothing to do", async () => {
  // The values are emptied on a copy and committed, so they count as what the record has and not
  // as changes of the user. Otherwise the columns would turn up in the writes.
  await run(`(() => {
    const { record, onLoadRecord } = Quovane.PageNavigator.getLastPageController();
    const caller = record.clone();
    for (const column of ["MobilePhone", "Phone", "Email"]) caller.set(column, null);
    caller.commit();
    return onLoadRecord.call(Quovane.PageNavigator.getLastPageController(), caller);
  })()`);
  const buttons = () => page.locator(".x-viewfield .x-action-button:visible").count();
  const notices = () => page.locator(".x-notification-item-message").allInnerTexts();
  const before = await buttons();
  // Two changes make the rule run twice, yet the notice is expected once.
  for (const name of ["Known caller", "Caller"]) {
    await field("Full name").fill(name);
    await leave();
  }
  await page.getByText("Business phone", { exact: true }).waitFor();
  expect([await buttons(), await writes(), await notices()]).toEqual([
    before,
    [],
    ["One of the fields has to be filled in"],
  ]);
  await page.locator("[data-item-marker=edit]").tap();
  await settle();
  await field("Business phone").fill("+47 1");
  await page.getByRole("button", { name: "Save" }).tap();
  await settle();
  await field("Job title").fill("Pilot");
  await leave();
  // The edit page saves the number alone. The name typed before was still waiting on this page and
  // goes out with the job title. With a number there are three more buttons, and the notice is
  // gone.
  expect([await buttons(), await writes(), await notices()]).toEqual([
    before + 3,
    [
      ["update", "Phone"],
      ["update", "Name,JobTitle"],
    ],
    [],
  ]);
});

test("what is missing is shown, though nothing else of its group is", async () => {
  // With the whole address empty, its group has nothing to show. Loading the record doesn't yet
  // bring the required field out; that takes a change which makes the rules run, here that of the
  // job title.
  await run(`(() => {
    Quovane.sdk.Model.addBusinessRule("Contact", { name: "Need", ruleType: Quovane.RuleTypes.Requirement, triggeredByColumns: ["PostalCode"] });
    const page = Quovane.PageNavigator.getLastPageController();
    const record = page.record.clone();
    for (const column of ["Address", "PostalCode", "City", "Country"]) record.set(column, null);
    record.commit();
    return page.onLoadRecord(record);
  })()`);
  expect(await field("Postcode").count()).toBe(0);
  await field("Job title").fill("Pilot");
  await leave();
  await field("Postcode").waitFor();
});

test("what the model's handlers fill in while the record is saved is shown at once", async () => {
  // The handlers are plain functions because the record comes as their this. Each has to call
  // success, or the save wouldn't go on.
  await run(`for (const [event, name, column] of [["BeforeUpdate", "early", "Name"], ["AfterUpdate", "late", "Account"]]) {
    Quovane.ModelEventManager.addHandler("Contact", Quovane.ModelEvents[event], name, function ({ success, scope }) {
      this.set(column, column === "Name" ? this.get("JobTitle") + " Lindqvist" : null);
      success.call(scope);
    });
  } 0`);
  await field("Job title").fill("Captain");
  await leave();
  // The name was set before the update and the account after it, and both have to be on the page
  // without a reload.
  expect(await field("Full name").inputValue()).toBe("Captain Lindqvist");
  expect(await page.getByText("Nordwind Logistics").filter({ visible: true }).count()).toBe(0);
  // The handlers hang on the model and not on the page shown, so the test takes them off itself.
  await run(`Quovane.ModelEventManager.removeHandler("Contact", Quovane.ModelEvents.BeforeUpdate, "early");
    Quovane.ModelEventManager.removeHandler("Contact", Quovane.ModelEvents.AfterUpdate, "late"); 0`);
});

const edit = (text: string) => editInPlace(page, text);
const editors = () => page.locator(".x-in-place-editor").count();
const record = (column: string) => run(`Quovane.PageNavigator.getLastPageController().record.get("${column}")`);

test("a record to which this one refers is taken away and chosen anew without leaving the editor", async () => {
  await edit("Nordwind Logistics");
  await page.getByRole("button", { name: "Reset" }).tap();
  await settle();
  // Reset empties the reference and saves that at once, but the editor stays open, so that another
  // record can be chosen in it.
  expect([await editors(), await record("Account"), await writes()]).toEqual([1, null, [["update", "Account"]]]);
  await page.locator(".x-in-place-editor").tap();
  await settle();
  await page.getByRole("dialog").getByText("Nordwind Logistics").tap();
  await settle();
  // The choice is the second write, and it closes the editor.
  expect([await editors(), await record("Account.Name"), (await writes()).length]).toEqual([
    0,
    "Nordwind Logistics",
    2,
  ]);
  await page.getByText("Nordwind Logistics").waitFor();
});

test("an editor goes when the same record is chosen again, and when one is to be added after all not", async () => {
  // The name is scrolled into view before the editor is opened on it; the editor of a reference
  // comes with its dialog already open.
  const choose = async () => {
    await page.getByText("Tomasz Zieliński").scrollIntoViewIfNeeded();
    await edit("Tomasz Zieliński");
    return page.getByRole("dialog");
  };
  await (await choose()).getByText("Tomasz Zieliński").tap();
  await settle();
  expect(await editors()).toBe(0);
  await (await choose()).getByRole("button", { name: "Add" }).tap();
  await settle();
  await page.getByRole("button", { name: "Cancel" }).tap();
  await settle();
  // Cancel has to close the dialog and the editor beneath it as well, and neither way of ending
  // leaves a write.
  expect([await editors(), await page.getByRole("dialog").count(), await writes()]).toEqual([0, 0, []]);
});

test("what a rule has hidden stays hidden when the page shows its record again, until a rule shows it", async () => {
  const hide = (hidden: boolean) =>
    run(`for (const column of ["Owner", "JobTitle"])
      Quovane.PageNavigator.getLastPageController().record.changeProperty(column, { hidden: ${hidden} })`);
  // The owner is looked for as text and the job title as a field, so both kinds of display are
  // covered.
  const seen = async () => [await page.getByText("Tomasz Zieliński").isVisible(), await field("Job title").count()];
  await hide(true);
  await edit("Nordwind Logistics");
  await page.getByRole("button", { name: "Reset" }).tap();
  await settle();
  await page.locator(".x-in-place-editor").tap();
  await settle();
  await page.getByRole("dialog").getByText("Nordwind Logistics").tap();
  await settle();
  // A new value and a fresh display are both occasions on which a column with a value would
  // appear. The rule's hidden has to outlast them.
  await run(`Quovane.PageNavigator.getLastPageController().record.set("JobTitle", "Director");
    Quovane.PageNavigator.getLastPageController().showRecordAgain()`);
  expect([await editors(), await seen()]).toEqual([0, [false, 0]]);
  await hide(false);
  expect(await seen()).toEqual([true, 1]);
});

test("a number is there as long as the record has one, also 0, unless a rule says something else", async () => {
  await run(`Quovane.util.openPreviewPage("Deal", { recordId: "00000008-0000-4000-8000-000000000000" })`);
  // The deal's page now lies over the contact's, and the scripts below reach it as the last page.
  // They need it loaded first.
  await settle();
  /** Shows the deal with such numbers, on the page and in the row of a detail. */
  const showWith = (number: number | null) =>
    run(`(async () => {
      const page = Quovane.PageNavigator.getLastPageController();
      const record = page.record.clone();
      record.set("Probability", ${number});
      record.Products().first().set("Quantity", ${number});
      record.commitWithAssociations();
      await page.onLoadRecord(record);
    })()`);
  const numbers = () =>
    page
      .getByLabel(/^(Probability, %|Quantity)$/)
      .evaluateAll((inputs) =>
        (inputs as HTMLInputElement[]).filter((input) => input.checkVisibility()).map(({ value }) => value),
      );
  const seen: string[][] = [];
  for (const number of [null, 0, null]) {
    await showWith(number);
    seen.push(await numbers());
  }
  // The last "2" is the quantity of another product, which showWith() leaves alone. With 0 the
  // probability and the first product's quantity join it; with null both go again.
  expect(seen).toEqual([["2"], ["0", "0", "2"], ["2"]]);
  const decide = (work: string) =>
    run(`(() => {
      const page = Quovane.PageNavigator.getLastPageController();
      page.${work};
      page.showRecordAgain();
    })()`);
  await decide(`showColumns(["Probability"], page.record)`);
  // Here the "0" is the probability: it is null, but showColumns() asks for it, and an empty
  // number reads as 0. The first product's quantity is null and stays away.
  expect(await numbers()).toEqual(["0", "2"]);
  await showWith(0);
  await decide(`record.changeProperty("Probability", { hidden: true })`);
  // The same result comes about differently: the probability is 0 but hidden by the rule, and the
  // "0" is now the first product's quantity.
  expect(await numbers()).toEqual(["0", "2"]);
  // Where a new record is filled in, a rule may empty what the user has still to type.
  await run(`(() => {
    const page = Quovane.PageNavigator.getLastPageController();
    page.doActionAddEmbeddedDetailRecord({ settings: { detailName: "Products" } });
    page.onRecordColumnChange(page.record.Products().last(), "Quantity");
  })()`);
  // The new row's quantity is seen although it is empty, next to the 0 and the 2 of the other
  // rows.
  expect((await numbers()).length).toBe(3);
  await run("Quovane.PageNavigator.getLastPageController().completeInPlaceEditingComponent(true)");
});

test("a choice ends the editing: the next touch does what it is for, though the keys go on at the field", async () => {
  const picked = field("Date of birth");
  await picked.focus();
  await page.keyboard.press("Enter");
  await page.getByRole("dialog").getByRole("button", { name: "Select" }).tap();
  await settle();
  // The dialog gives the focus back to the field. Were the field still taken as being edited, the
  // next tap would only end that, as it does in the test after this one, and the edit page
  // wouldn't open.
  expect(await picked.evaluate((element) => element === document.activeElement)).toBe(true);
  await page.locator("[data-item-marker=edit]").tap();
  await settle();
  expect(await page.locator(".x-edit-page").count()).toBe(1);
});

test("a detail's record is changed and deleted in its own place, and a touch beside it does nothing else", async () => {
  const rows = () =>
    run(`Quovane.PageNavigator.getLastPageController().record.getAssociationStore("Communications")
    .getRange().map((row) => row.get("Number"))`);
  await edit("office@lindqvist.example");
  await page.locator(".x-in-place-editor").getByRole("textbox").last().fill("new@lindqvist.example");
  await page.locator("[data-item-marker=edit]").tap();
  await settle();
  // The tap on the edit button only closes the editor and keeps the new value; no edit page opens.
  expect([await editors(), await rows(), await page.locator(".x-edit-page").count()]).toEqual([
    0,
    ["new@lindqvist.example", "lindqvist.example"],
    0,
  ]);
  await page.getByText("new@lindqvist.example").waitFor();
  await edit("new@lindqvist.example");
  // The second of the two taps falls on whatever has taken the deleted row's place, which may be
  // the web address. Its opening is recorded here instead of carried out.
  await run("opened = []; Quovane.util.openUrl = (address) => opened.push(address);");
  await tapTwice(page, await middleOf(page.getByRole("button", { name: "Delete" })));
  await settle();
  expect([await editors(), await rows(), (await writes()).length]).toEqual([0, ["lindqvist.example"], 2]);
  expect(await run("opened")).toEqual([]);
  expect(await page.getByText("new@lindqvist.example").count()).toBe(0);
});

test("who may not change the record finds nothing to change it with", async () => {
  // The mode has to be set before the page is told of it and launched again, since both steps look
  // at what the user may do.
  await run(`Quovane.sdk.Module.setChangeModes("Contact", [Quovane.ChangeModes.Read]) ?? 0`);
  await run("Quovane.PageNavigator.getLastPageController().onChangeModeChange() ?? 0");
  await run("Quovane.PageNavigator.getLastPageController().launch().then(() => 0)");
  await settle();
  const names = await run("Quovane.PageNavigator.getLastPageController().getActions().map(({ name }) => name)");
  expect(names).toEqual(["Phone", "Email", "Meeting"]);
  const contact = page.locator(".x-preview-page");
  // No button and no text field is left, but the name is still there, as plain text.
  expect([
    await contact.getByRole("button", { name: "Edit" }).count(),
    await contact.getByRole("textbox").count(),
    await contact.getByText("Andrea Lindqvist").count(),
  ]).toEqual([0, 0, 1]);
});

test("numbers and addresses are found where each model's configuration says", async () => {
  // Both ways out, the call and the mail, are replaced by a list, so that the test can see which
  // number or address was used.
  await run(`heard = []; Quovane.util.callByPhone = (number) => heard.push(number);
    Quovane.EmailManager.Manager = { sendEmail: ({ to }) => heard.push(to) }; 0`);
  /** Runs an action for the contact; answers how it ended. */
  const execute = (type: string, config: object, pageType: string) =>
    run(`new Promise((end) => {
      const action = Quovane.create("Quovane.Action${type}", ${JSON.stringify({ name: type, ...config })});
      action.on("executionend", (_action, success) => end(success));
      action.execute(Quovane.PageNavigator.getLastPageController().record, { pageType: "${pageType}" });
    })`);
  // The first column yields no address, so the action goes on to the next. With a single address
  // it sends without asking.
  const own = { model: "Contact", columns: ["JobTitle2", "Email"] };
  expect([await execute("Email", own, "Grid"), await run("heard")]).toEqual([true, ["andrea@lindqvist.example"]]);
  const shown = async (valueColumn: string) => {
    const communication = { model: "Deal", filterColumn: "Contact" };
    // The action ends as soon as its dialog is open, not when the dialog is closed; otherwise this
    // would wait for the tap that follows.
    await execute("Phone", { communication, valueColumn }, "Preview");
    await settle();
    const values = await page.getByRole("dialog").locator(".x-viewfield-label:visible").allInnerTexts();
    await page.getByRole("button", { name: "Close" }).last().tap();
    await settle();
    return values;
  };
  // The deal is found by its contact column, and valueColumn decides what of it is listed: its
  // name, or its probability of 60.
  expect([await shown("Name"), await shown("Probability")]).toEqual([["Pallets for the new warehouse"], ["60"]]);
  await execute("Phone", { model: "Contact", columns: ["Nothing"] }, "Preview");
  await page.getByText("No Communication Options").waitFor();
  await page.getByRole("button", { name: "OK" }).tap();
  await settle();
});

test("what was refused here and corrected on the edit page isn't written again", async () => {
  // From here on each save is refused, until answer is replaced again after the message.
  await run(
    `Quovane.GalleryProxy.answer = (finish) => finish(Quovane.Exception.create({ message: "No such job" })); 0`,
  );
  await field("Job title").fill("Nobody");
  await leave();
  await page.getByRole("button", { name: "OK" }).tap();
  await settle();
  await run("Quovane.GalleryProxy.answer = (finish) => finish(); 0");
  await page.locator("[data-item-marker=edit]").tap();
  await settle();
  await field("Job title").fill("Pilot");
  await page.getByRole("button", { name: "Save" }).tap();
  await settle();
  expect(await field("Job title").inputValue()).toBe("Pilot");
  await field("Full name").fill("Andrea Lind");
  await leave();
  // The refused attempt isn't among the writes: the first entry is the edit page's. The second has
  // the name alone, so the old "Nobody" no longer waits on this page.
  expect(await writes()).toEqual([
    ["update", "JobTitle"],
    ["update", "Name"],
  ]);
});

test("who takes a change back while it is being saved has that saved, too", async () => {
  await run("held = []; Quovane.GalleryProxy.answer = (finish) => held.push(finish); 0");
  // The second title is the one that the record had at first. Compared with that, nothing has
  // changed, but "Pilot" is already on its way and would remain on the server.
  for (const title of ["Pilot", "Head of purchasing"]) {
    await field("Job title").fill(title);
    await leave();
  }
  await run("Quovane.Router.back() ?? 0");
  await settle();
  // A save may begin only when the one before it ends. The loop also reaches entries that are
  // added to held while it runs.
  await run("for (const save of held) save();");
  expect(await writes()).toEqual([
    ["update", "JobTitle"],
    ["update", "JobTitle"],
  ]);
});

test("what is saved once the user has gone on to the edit page is shown there, beneath what is typed", async () => {
  // The finish of the save is kept in a global, so that the save can end while the edit page is
  // open.
  await run("Quovane.GalleryProxy.answer = (finish) => { save = finish; }; 0");
  await field("Job title").fill("Pilot");
  await leave();
  await page.locator("[data-item-marker=edit]").tap();
  await settle();
  await field("Mobile phone").fill("+47 1");
  await field("Email").focus();
  await run("save() ?? 0");
  await field("Full name").focus();
  const values = () => Promise.all(["Job title", "Mobile phone"].map((label) => field(label).inputValue()));
  // The job title saved from the other page arrives in the open form, and the phone number typed
  // there, not yet saved, isn't overwritten by it.
  await expect.poll(values).toEqual(["Pilot", "+47 1"]);
});

test("what was saved on the edit page is shown while the server is still asked for the record", async () => {
  await page.locator("[data-item-marker=edit]").tap();
  await settle();
  await field("Job title").fill("Pilot");
  await page.locator(".x-edit-page").getByLabel("Email").last().fill("new@lindqvist.example");
  // The edit page has been loaded by now, so only the reading after the save is held back. A plain
  // function is needed to pass the proxy on as this.
  await run(`const { read } = Quovane.GalleryProxy.prototype;
    Quovane.GalleryProxy.prototype.read = function (...args) { answer = () => read.apply(this, args); }; 0`);
  await page.getByRole("button", { name: "Save" }).tap();
  await settle();
  const look = async () => [
    await page.locator(".x-preview-page").getByLabel("Job title").inputValue(),
    await page.getByText("new@lindqvist.example").isVisible(),
  ];
  // Nothing has been read since the save, so both values can only come from what the edit page
  // had. The second look makes sure that the late answer doesn't change them.
  expect(await look()).toEqual(["Pilot", true]);
  await run("answer() ?? 0");
  await settle();
  expect(await look()).toEqual(["Pilot", true]);
});

test("what couldn't be saved lies over what others have saved since, and what rules and scripts set holds nothing up", async () => {
  const controller = "Quovane.PageNavigator.getLastPageController()";
  await run(`Quovane.sdk.Model.addBusinessRule("ContactCommunication", { name: "Own", events: ["load"],
    ruleType: Quovane.RuleTypes.Custom, executeFn(record, rule, column, data, { success }) {
      record.set("Number", String(record.get("Number")).toUpperCase(), {});
      success();
    } }) ?? 0`);
  // The rule runs on loading, so the record has to be loaded once more. It then rewrites the
  // numbers in capitals, which makes the record count as changed though the user did nothing.
  await run(`${controller}.loadData().then(() => 0)`);
  await expect.poll(() => run(`${controller}.record.isDirtyWithAssociations()`)).toBe(true);
  // Each call also deletes the last of the detail's records, so the two calls bring their count
  // from 2 to 1 and then to 0.
  const change = async (label: string, value: string) => {
    await page.locator("[data-item-marker=edit]").tap();
    await settle();
    await field(label).fill(value);
    await page.getByRole("button", { name: "Delete" }).filter({ visible: true }).last().tap();
    await page.getByRole("button", { name: "Save" }).tap();
    await settle();
  };
  const numbers = () => page.locator("#Contact_Preview_Communications_ColumnSet .x-draggable-actions").count();
  await change("Mobile phone", "+47 1");
  await page.getByText("+47 1", { exact: true }).waitFor();
  expect(await numbers()).toBe(1);
  await run(`Quovane.GalleryProxy.answer = (finish) => finish(Quovane.Exception.create({ message: "Not now" })); 0`);
  await field("Job title").fill("Pilot");
  await leave();
  await page.getByRole("button", { name: "OK" }).tap();
  await settle();
  await run("Quovane.GalleryProxy.answer = (finish) => finish(); 0");
  await change("Mobile phone", "+47 2");
  await page.getByText("+47 2", { exact: true }).waitFor();
  // The page has taken over the other changes from the edit page, but the refused "Pilot" is still
  // shown above what the server has.
  expect([await field("Job title").inputValue(), await numbers()]).toEqual(["Pilot", 0]);
  await field("Full name").fill("Andrea Lind");
  await leave();
  // The script saves the job title by itself, past the page. "Pilot" went out with the name
  // before, so nothing of the user's lies over the newly loaded "Captain".
  await run(`new Promise((success) => {
    const { record } = ${controller};
    record.set("JobTitle", "Captain");
    record.save({ queryConfig: new Quovane.QueryConfig({ modelName: "Contact", columns: ["JobTitle"] }), success });
  }).then(() => ${controller}.loadData())`);
  await expect.poll(() => field("Job title").inputValue()).toBe("Captain");
});

test("who types while the record is read anew isn't disturbed, and what is saved meanwhile is newer than what was read", async () => {
  const jobTitle = () => field("Job title").inputValue();
  const read = "Quovane.PageNavigator.getLastPageController().loadData().then(() => 0)";
  // The real reading takes place at once and only its callback waits. The promise of loadData()
  // has to settle without that callback, since run(read) returns before it is called.
  await run(`const { read } = Quovane.GalleryProxy.prototype;
    held = [];
    Quovane.GalleryProxy.prototype.read = function (operation, callback, scope) {
      read.call(this, operation, () => held.push(() => callback.call(scope, operation)));
    }; 0`);
  await run(read);
  await field("Job title").focus();
  // Characters 8 to 18 of "Head of purchasing" are its last word. The typed "sales" replaces just
  // that only if the answer in between leaves the selection as it was.
  await field("Job title").evaluate((input: HTMLInputElement) => input.setSelectionRange(8, 18));
  await run("held.shift()() ?? 0");
  await page.keyboard.type("sales");
  await run(read);
  await field("Job title").press("End");
  await field("Job title").pressSequentially("!");
  // This answer comes between two keystrokes. "!" and "?" both have to remain, and one write has
  // to hold the whole text.
  await run("held.shift()() ?? 0");
  await field("Job title").pressSequentially("?");
  await leave();
  expect([await jobTitle(), await writes()]).toEqual(["Head of sales!?", [["update", "JobTitle"]]]);
  await run(read);
  await field("Job title").fill("Pilot");
  await leave();
  // At least one of the waiting answers was asked for before "Pilot" was saved. The older title in
  // it must not come back, neither in the field nor in the record.
  await run("held.shift()() ?? 0");
  await run("held.shift()() ?? 0");
  expect([await jobTitle(), await record("JobTitle")]).toEqual(["Pilot", "Pilot"]);
});

test("what was refused is tried again as the user goes on to another record, and isn't forgotten for that one", async () => {
  await run(`Quovane.GalleryProxy.answer = (finish) => finish(Quovane.Exception.create({ message: "Needs one" })); 0`);
  await edit("Nordwind Logistics");
  await page.getByRole("button", { name: "Reset" }).tap();
  await page.getByRole("button", { name: "OK" }).tap();
  await settle();
  await run("Quovane.GalleryProxy.answer = (finish) => finish(); 0");
  // The tap leads to the owner's page. Going there sends the refused change once more, and this
  // time it is accepted, which gives the single write.
  await page.getByText("Tomasz Zieliński").tap();
  await settle();
  expect([await editors(), await writes()]).toEqual([0, [["update", "Account"]]]);
});

test("nor is what was refused of a detail's record: neither its value nor that it should go", async () => {
  const editor = page.locator(".x-in-place-editor");
  const change = () => editor.getByRole("textbox").last().fill("nobody@lindqvist.example").then(leave);
  const erase = () => editor.getByRole("button", { name: "Delete" }).tap();
  // The second round edits the address that the first one has left, so the rounds depend on their
  // order.
  let shown = "office@lindqvist.example";
  for (const [refused, corrected] of [
    [change, "sales@lindqvist.example"],
    [erase, "shop@lindqvist.example"],
  ] as const) {
    await run("Quovane.GalleryProxy.answer = (finish) => finish(Quovane.Exception.create({ message: 'No' })); 0");
    await editInPlace(page, shown);
    await refused();
    await page.getByRole("button", { name: "OK" }).tap();
    await run("Quovane.GalleryProxy.answer = (finish) => finish(); 0");
    await page.locator("[data-item-marker=edit]").tap();
    await settle();
    await field("Number or address").fill(corrected);
    await page.getByRole("button", { name: "Save" }).tap();
    await settle();
    expect(await page.getByText(corrected).isVisible()).toBe(true);
    // A refused value or a refused deletion that was still remembered would keep the record
    // changed, and might undo the correction with the next save.
    expect(await run("Quovane.PageNavigator.getLastPageController().record.isDirtyWithAssociations()")).toBe(false);
    shown = corrected;
  }
});

test("a detail's record that the server won't delete is there again, and holds nothing up", async () => {
  await run("Quovane.GalleryProxy.answer = (finish) => finish(Quovane.Exception.create({ message: 'No right' })); 0");
  await edit("office@lindqvist.example");
  await page.locator(".x-in-place-editor").getByRole("button", { name: "Delete" }).tap();
  await page.getByRole("button", { name: "OK" }).tap();
  await settle();
  expect(await page.getByText("office@lindqvist.example").isVisible()).toBe(true);
  // Once the row is back, the record has to count as unchanged, or the deletion would be tried
  // again with each later save.
  expect(await run("Quovane.PageNavigator.getLastPageController().record.isDirtyWithAssociations()")).toBe(false);
});

test("what is deleted while an earlier change is on its way stays deleted, though that one is refused", async () => {
  await run("held = []; Quovane.GalleryProxy.answer = (finish) => held.push(finish); 0");
  await field("Job title").fill("Nobody");
  await leave();
  await edit("office@lindqvist.example");
  await page.locator(".x-in-place-editor").getByRole("button", { name: "Delete" }).tap();
  await settle();
  // The saves are answered in the order in which they were sent: first the title is refused, then
  // the deletion is confirmed. Undoing the first must not bring the row back.
  await run("held.shift()(Quovane.Exception.create({ message: 'No such job' })) ?? 0");
  await page.getByRole("button", { name: "OK" }).tap();
  await run("held.shift()() ?? 0");
  await settle();
  expect(await page.getByText("office@lindqvist.example").count()).toBe(0);
});

test.each([
  ["Pilot", "what was corrected"],
  ["Captain", "what is typed later"],
])("nor is it where the same record was opened over its page, which goes on with %s", async (job) => {
  await run("held = []; Quovane.GalleryProxy.answer = (finish) => held.push(finish); 0");
  await field("Job title").fill("Nobody");
  await leave();
  await run("held.shift()(Quovane.Exception.create({ message: 'No such job' })) ?? 0");
  await page.getByRole("button", { name: "OK" }).tap();
  const recordId = await run("Quovane.PageNavigator.getLastPageController().recordId");
  // Another contact and then the first one again are opened, so the same record has two pages with
  // one between them. Two steps back lead to the lower one.
  for (const next of ["00000006-0000-4000-8000-000000000000", recordId]) {
    await run(`Quovane.util.openPreviewPage("Contact", { recordId: "${next}" })`);
    await settle();
  }
  await field("Job title").fill("Pilot");
  // Within this loop page is a counter and hides the browser's page, which therefore can be
  // reached only through run() and settle().
  for (let page = 0; page < 2; page++) {
    await run("Quovane.Router.back() ?? 0");
    await settle();
  }
  if (job === "Captain") await field("Job title").fill(job);
  // With "Captain", the answer to an earlier save arrives while the new title is typed but not yet
  // left. It must not replace what is in the field.
  await run("held.shift()() ?? 0");
  await leave();
  expect(await field("Job title").inputValue()).toBe(job);
  // An answer may let the next save begin, so the list is emptied until nothing more follows.
  await run("while (held.length > 0) held.shift()(); 0");
  await run("Quovane.Router.back() ?? 0");
  await settle();
  // The refused "Nobody" isn't counted. "Pilot" makes one write, and "Captain" is a second one.
  expect(await run("Quovane.GalleryProxy.writes.length")).toBe(job === "Pilot" ? 1 : 2);
});

test("whoever goes on to another page while the record is erased stays there", async () => {
  // The deletion is carried out only when erase() is called, which leaves time to go to another
  // page.
  await run(`Quovane.GalleryProxy.prototype.destroy = (operation, callback, scope) => {
    erase = () => { operation.setSuccessful(); callback.call(scope, operation); };
  }; 0`);
  await run(`Quovane.create("Quovane.ActionDelete", { name: "Delete" }).execute(
    Quovane.PageNavigator.getLastPageController().record, { pageType: "Preview" })`);
  await page.getByRole("button", { name: "Yes" }).tap();
  await settle();
  await run("Quovane.Router.back() ?? 0");
  await settle();
  await run(`Quovane.util.openEditPage("Contact", {})`);
  await settle();
  // The deleted record's page has been left already. Another step back now would close the new
  // edit page.
  await run("erase() ?? 0");
  await settle();
  expect(await page.locator(".x-edit-page").count()).toBe(1);
});

test("whoever deletes a record in the list while it is edited isn't led back to its page", async () => {
  await page.locator("[data-item-marker=edit]").tap();
  await settle();
  await run(`Quovane.GalleryProxy.prototype.destroy = (operation, callback, scope) => {
    operation.setSuccessful();
    callback.call(scope, operation);
  }; 0`);
  // "Grid" makes this a deletion from the list. The record's edit page and the preview page
  // beneath it both have to go, not just the upper one.
  await run(`Quovane.create("Quovane.ActionDelete", { name: "Delete" }).execute(
    Quovane.PageNavigator.getLastPageController().record, { pageType: "Grid" })`);
  await page.getByRole("button", { name: "Yes" }).tap();
  await settle();
  expect(await page.locator(".x-record-page:visible").count()).toBe(0);
});

test("a new detail's record that is given up leaves nothing, and what is typed as the page is left is saved", async () => {
  const controller = "Quovane.PageNavigator.getLastPageController()";
  const lines = () => page.locator("#Contact_Preview_Communications_ColumnSet .x-draggable-actions").count();
  await run(`${controller}.executeAction({ name: "AddNumber" }).then(() => 0)`);
  await settle();
  // Two numbers were there, and the new one makes a third line at once, before anything is saved.
  expect([await editors(), await lines()]).toEqual([1, 3]);
  await run(`${controller}.completeInPlaceEditingComponent(true) ?? 0`);
  // Completing with true gives the new record up: its line goes, and the record isn't left changed
  // by it.
  expect([await editors(), await lines(), await run(`${controller}.record.isDirtyWithAssociations()`)]).toEqual([
    0,
    2,
    false,
  ]);
  await field("Job title").fill("Director");
  // leave() is missing on purpose: the field still has the focus, and going back has to save it.
  await run("Quovane.Router.back() ?? 0");
  await settle();
  expect(await writes()).toEqual([["update", "JobTitle"]]);
});

test("what can't reach the server is told once, and sent again by itself until it arrives, but not while the user writes", async () => {
  // All waits become a hundred times shorter, so 90 seconds pass in 0.9. The first four attempts
  // fail and the fifth arrives.
  await run(`{ const wait = setTimeout; setTimeout = (work, time) => wait(work, time / 100); }
    tries = 0;
    Quovane.GalleryProxy.answer = (finish) => finish(tries++ < 4 ? Quovane.ServerNotReachableException.create() : undefined); 0`);
  const tries = () => run("tries");
  await field("Job title").fill("Pilot");
  await leave();
  await page.getByRole("button", { name: "OK" }).tap();
  await field("Full name").focus();
  await run("new Promise((end) => setTimeout(end, 90_000))");
  // With the focus in a field, the time passes without a second attempt.
  expect(await tries()).toBe(1);
  // Nor is it told over another page.
  await leave();
  await run("Quovane.util.openEditPage('Contact', {}) ?? 0");
  await expect.poll(tries).toBe(5);
  await run("new Promise((end) => setTimeout(end, 90_000))");
  // After the fifth attempt none follows, and the failed ones in between have opened no dialog
  // over the edit page.
  expect([await tries(), await page.getByRole("dialog").count()]).toEqual([5, 0]);
});

test("what is refused after the page was left comes back to be corrected, whichever message is read", async () => {
  await run("Quovane.GalleryProxy.answer = (finish) => { refuse = finish; }; 0");
  await field("Job title").fill("Nobody");
  await run("Quovane.Router.back() ?? 0");
  await settle();
  await run(`refuse(Quovane.Exception.create({ message: "No such job" })) ?? 0`);
  // This message comes before the one about the refusal has been answered. The title has to return
  // although OK is tapped only once.
  await run(`Quovane.MessageBox.showMessage("The connection was lost") && 0`);
  await page.getByRole("button", { name: "OK" }).tap();
  await settle();
  expect([await page.locator(".x-edit-page").count(), await field("Job title").inputValue()]).toEqual([1, "Nobody"]);
});

// The count is that of the numbers in the record: two were there, and a new one stays as the third
// only if something was typed.
test.each([
  ["", "goes", 2],
  ["+49 1", "stays in its editor", 3],
])(
  "a new detail's record without a type isn't saved when another one is edited: with '%s' it %s",
  async (number, _goes, count) => {
    await run(`Quovane.PageNavigator.getLastPageController().executeAction({ name: "AddNumber" }).then(() => 0)`);
    await settle();
    const editor = page.locator(".x-in-place-editor");
    if (number) await editor.getByRole("textbox").last().fill(number);
    await leave();
    await editInPlace(page, "office@lindqvist.example");
    const numbers = "Quovane.PageNavigator.getLastPageController().record.Communications().getCount()";
    // One editor is open in both cases: that of the number tapped, where the empty record has
    // gone, or still that of the new record, which keeps the user until it is complete.
    expect([await writes(), await run(numbers), await editor.count()]).toEqual([[], count, 1]);
    await run("Quovane.Router.back() ?? 0");
    await settle();
  },
);

// The table is built before any page is open, so the steps are functions that are called only
// within the test.
test.each([
  ["corrected", () => field("Number or address").fill("sales@lindqvist.example"), 2],
  ["deleted", () => page.getByRole("button", { name: "Delete" }).filter({ visible: true }).first().tap(), 1],
])(
  "what the rules have refused in an editor and was %s on the edit page isn't edited here any more",
  async (_done, mend, count) => {
    await editInPlace(page, "office@lindqvist.example");
    // An empty number breaks a rule, so the editor stays open as the user goes to the edit page.
    // After the save there it has to be gone, whether its record was corrected or deleted.
    await page.locator(".x-in-place-editor").getByRole("textbox").last().fill("");
    await leave();
    await page.locator("[data-item-marker=edit]").tap();
    await settle();
    await mend();
    await page.getByRole("button", { name: "Save" }).tap();
    await settle();
    const numbers = await page
      .locator("#Contact_Preview_Communications_ColumnSet .x-draggable-actions:visible")
      .count();
    expect([await editors(), numbers]).toEqual([0, count]);
  },
);

test("whoever leaves a value as it was goes on, though a later rule refuses it", async () => {
  // The address contains letters and breaks this rule, but nobody has changed it. It must neither
  // keep the editor open nor stop the job title from being saved.
  await run(`Quovane.sdk.Model.addBusinessRule("ContactCommunication", { name: "Digits", regExp: /^[0-9]+$/,
    ruleType: Quovane.RuleTypes.RegExp, triggeredByColumns: ["Number"] }) ?? 0`);
  await edit("office@lindqvist.example");
  await leave();
  expect(await editors()).toBe(0);
  await field("Job title").fill("Pilot");
  await leave();
  expect(await writes()).toEqual([["update", "JobTitle"]]);
});

test("a new detail's record comes out from under the button for actions", async () => {
  const controller = "Quovane.PageNavigator.getLastPageController()";
  const view = `${controller}.getView()`;
  const add = async () => {
    await run(`${controller}.executeAction({ name: "AddNumber" }).then(() => 0)`);
    await settle();
  };
  const giveUp = () => run(`${controller}.completeInPlaceEditingComponent(true) ?? 0`);
  // This gives the text of a script and not a place, so that two of them can be combined in one
  // expression and measured at the same moment.
  const place = (selector: string) =>
    `[...document.querySelectorAll(".x-preview-page ${selector}")].at(-1).getBoundingClientRect()`;
  await add();
  // Adding the scrolled distance turns the editor's lower edge into a height within the page's
  // content, which holds wherever the page is scrolled.
  const end = await run(`${place(".x-in-place-editor")}.bottom + ${view}.getScroller().getPosition().y`);
  await giveUp();
  await run(`${view}.scrollToTop() ?? 0`);
  // The window then ends 10 pixels below where the editor would end unscrolled, so that without
  // scrolling it would lie behind the button at the bottom.
  await page.setViewportSize({ width: 360, height: Math.ceil(end) + 10 });
  await settle();
  await add();
  const room = `${place(".x-actions-button")}.top - ${place(".x-in-place-editor")}.bottom`;
  await expect.poll(() => run(room)).toBeGreaterThan(0);
  await giveUp();
});

test("whoever writes sees the page to its end above the keyboard, and no button for actions", async () => {
  const actions = page.locator(".x-preview-page .x-actions-button");
  // Only the full opacity counts as seen; while the button fades, the answer is no.
  const isSeen = () => actions.evaluate((button) => getComputedStyle(button).opacity === "1");
  expect(await isSeen()).toBe(true);
  await field("Job title").tap();
  expect(await isSeen()).toBe(false);
  // The keyboard is played by the event that announces it. In a window 740 high, 440 remain above
  // it, and at the end of scrolling the content's lower edge may lie no deeper than that.
  const left = await run(`(() => {
    dispatchEvent(Object.assign(new Event("native.keyboardshow"), { keyboardHeight: 300 }));
    const scroller = document.activeElement.closest(".x-scroll-container");
    scroller.scrollTo(0, 99999);
    const left = scroller.querySelector(".x-inner").getBoundingClientRect().bottom - (innerHeight - 300);
    dispatchEvent(new Event("native.keyboardhide"));
    return left;
  })()`);
  expect(left).toBeLessThanOrEqual(0);
  // The field still has the focus, but with the keyboard gone the button is shown again.
  expect(await isSeen()).toBe(true);
  // Keys go on to it all the same.
  await field("Job title").tap();
  await actions.focus();
  expect(await isSeen()).toBe(true);
});

test("details are there from the first picture in which their page slides back", async () => {
  // All of it runs within the page, since a question from outside would come too late for the
  // first picture. The loop waits for the frame in which the item's page is displayed, and the
  // timeout lets that frame be painted.
  const seen = await run(`(async () => {
    const item = Quovane.PageNavigator.getLastPageController().getView().element.dom.querySelector(".x-edetail-item *");
    Quovane.util.openEditPage("Contact", { recordId: "00000007-0000-4000-8000-000000000000" });
    await stage.settle();
    const isSeen = () => item.checkVisibility({ contentVisibilityAuto: true });
    const seen = [isSeen()];
    Quovane.Router.back();
    while (!item.checkVisibility()) await new Promise(requestAnimationFrame);
    await new Promise((painted) => setTimeout(painted));
    return [...seen, isSeen()];
  })()`);
  // The first answer shows that the browser does skip the item while its page is covered, so the
  // second one means something.
  expect(seen).toEqual([false, true]);
});
