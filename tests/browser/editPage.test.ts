/*
 * Drives the edit page in a real browser and checks what the user sees and what gets written. The
 * tests press and type through the imported helpers, and reach into the page with scripts passed
 * to run, which talk to the global Quovane. GalleryProxy logs the writes and, through its answer
 * hook, lets a test delay or refuse them. A test that delays calls hold before Save, and answer
 * once for each write it lets go. Delayed writes and other leftovers live in globals of the
 * browser page, such as held, so the helpers here and the scripts share them.
 */
import type { Locator } from "playwright-core";
import { describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { field, page, press, run, settle, show, type } from "./shown";

/**
 * Hidden title bars are left out, as pages that are covered may still be in the document.
 */
const titles = () => page.locator(".x-titlebar .x-title:visible").allInnerTexts();
/**
 * Joins with a comma, so a second title that is visible at the same time spoils the comparison:
 * "Contact" and "Contacts" would give "Contact,Contacts".
 */
const title = async () => (await titles()).join();
/** What has been written, in order. */
const writes = () =>
  run("Quovane.GalleryProxy.writes.map(({ action, record, columns }) => [action, record.modelName, columns.join()])");
/** The record and the state of the page that is open. */
const record = (column: string) => run(`Quovane.PageNavigator.getLastPageController().record.get("${column}")`);
/** Adds a rule for some columns that does what the script says. */
const rule = (columns: string[], script: string) =>
  run(`Quovane.sdk.Model.addBusinessRule("Contact", { name: "Own", ruleType: Quovane.RuleTypes.Custom, position: 9,
    triggeredByColumns: ${JSON.stringify(columns)}, events: ["valuechanged", "save"],
    executeFn(record, rule, column, data, answers) { ${script} } }) ?? 0`);
/**
 * Tells whether the mask lies over the page. Tests read it after a save or a refusal, since a mask
 * that stayed would lock the user out.
 */
const isBusy = () => run("Quovane.Mask.isMasked()");
/** The next writes wait until they are let go, with an error or without. */
const hold = () => run("held = []; Quovane.GalleryProxy.answer = (finish) => held.push(finish); 0");
/** Shows the contact that is open with so many numbers; that at a place may be missing. */
const giveNumbers = (length: number, missing: number) =>
  run(`(async () => {
    const page = Quovane.PageNavigator.getLastPageController();
    const record = page.record.clone();
    const numbers = record.getAssociationStore("Communications");
    const CommunicationType = numbers.first().get("CommunicationType");
    numbers.setData(Array.from({ length: ${length} }, (_, at) =>
      ({ Id: "n" + at, CommunicationType, Number: at === ${missing} ? "" : "+47 " + at })));
    record.commitWithAssociations();
    await page.onLoadRecord(record);
  })()`);
/** Saves a contact as "Director"; the answer waits. */
async function saveHeld(): Promise<void> {
  await press("Change Andrea");
  await type("Job title", "Director");
  // Has to come before Save: a write that starts earlier would not end up in held.
  await hold();
  await press("Save");
}
/**
 * Lets the oldest waiting write go, first in, first out; it throws when none is waiting. Without
 * an error the script is held.shift()(), a success; with "No rights" it passes an exception with
 * that message. The text goes into a quoted string of the script, so it must not hold double
 * quotes itself.
 */
const answer = (error = "") =>
  run(`held.shift()(${error && `Quovane.Exception.create({ message: "${error}" })`}) ?? 0`);

describe("beside its list", () => {
  // On a tablet the list stays visible beside the record, so these tests expect two titles where
  // those on a phone expect one.
  openGalleryEach("editPage", show, "tablet");

  test("a new record is in the list at once", async () => {
    await press("New contact");
    await type("Full name", "Ole Brun");
    await type("Business phone", "+47 1");
    await press("Save");
    // Sorted, so that the order of the two panels in the document doesn't matter.
    expect((await titles()).sort()).toEqual(["Contact Ole Brun", "Contacts, read anew"]);
  });

  test("a record that is erased from the list leaves it at once, and its own page closes", async () => {
    // Opens the record that is erased last, so that there is a page of its own to close.
    await run(`Quovane.util.openPreviewPage("Contact", { recordId: "00000007-0000-4000-8000-000000000000" })`);
    await settle();
    // Replaced on the prototype, so that proxies which exist already use it too. It reports
    // success and calls back in the same turn, without erasing anything; what the list and the
    // page do afterwards is their own reaction to the success.
    await run(`Quovane.GalleryProxy.prototype.destroy = (operation, callback, scope) => {
      operation.setSuccessful();
      callback.call(scope, operation);
    }; 0`);
    // Erases a record the way the list does and gives the titles that are left. The record it
    // creates has just an Id.
    const erase = async (id: string) => {
      // Puts back the plain title first. "Contacts, read anew" in the result then proves a new
      // reading after this erasure, not one left over from the erasure before.
      await run(`Quovane.ComponentRegistry.get("GalleryDesk").navigationPanel.setConfig({ title: "Contacts" }) && 0`);
      await run(`Quovane.create("Quovane.ActionDelete", { name: "Delete" }).execute(
        Quovane.getModelClass("Contact").create({ Id: "${id}" }), { pageType: "Grid" })`);
      // The action asks before it erases, and goes on after this answer.
      await press("Yes");
      return (await titles()).sort();
    };
    // Another record goes first: the page of Andrea Lindqvist has to stay open, as it isn't hers
    // that was erased.
    expect(await erase("00000008-0000-4000-8000-000000000000")).toEqual([
      "Contact Andrea Lindqvist",
      "Contacts, read anew",
    ]);
    expect(await erase("00000007-0000-4000-8000-000000000000")).toEqual(["Contacts, read anew"]);
  });
});

describe("on a phone", () => {
  // Without a third argument, unlike above; a single page is visible at a time here, which the
  // comparisons with title rely on.
  openGalleryEach("editPage", show);

  describe("saving", () => {
    test("of several ways to reach a contact none is marked as required once one is filled", async () => {
      // Reads the mark from the label, not from the input: the two differ once one of the ways is
      // filled, as the check of aria-required below shows.
      const marked = () => page.locator(".x-form-label[data-mark]:visible").allInnerTexts();
      const ways = ["Mobile phone", "Business phone", "Email"];
      await press("New contact");
      expect(await marked()).toEqual(ways);
      await type("Business phone", "+47 1");
      // Leaving the field ends the input, so that the rule gets to see the number. The marks
      // change some time after that, hence the poll.
      await field("Full name").focus();
      await expect.poll(marked).toEqual([]);
      // The mark is gone from the label, but the filled field itself still counts as required:
      // emptying it would break the rule.
      expect(await field("Business phone").getAttribute("aria-required")).toBe("true");
      // The way back: with the one number gone, all three are marked again.
      await type("Business phone", "");
      await field("Full name").focus();
      await expect.poll(marked).toEqual(ways);
    });

    test("of a detail's record what its rule finds filled isn't marked as required from the start", async () => {
      // Takes the requirement off both columns, so that the OneOf rule alone decides about the
      // marks. The label of Number is made visible because a hidden one would not be counted
      // below. All this is set up before the page opens, as the test is about its first
      // appearance.
      await run(`(() => {
        const { ColumnConfigs } = Quovane.getModelClass("ContactCommunication");
        for (const name of ["Number", "CommunicationType"]) ColumnConfigs.get(name).isRequired = false;
        Quovane.sdk.Model.addBusinessRule("ContactCommunication", { name: "OneOf", requireType: Quovane.RequirementTypes.OneOf,
          ruleType: Quovane.RuleTypes.Requirement, triggeredByColumns: ["Number", "CommunicationType"] });
        const { columns } = Quovane.sdk.RecordPage.getColumnSets("Contact").get("Communications");
        columns.get("Number").columnConfig.hideLabel = false;
      })()`);
      await press("Change Andrea");
      const labels = (mark = "") =>
        page.locator(`#Contact_Edit_Communications_ColumnSet .x-form-label${mark}:visible`).count();
      // Andrea has two numbers, which gives two labels. Neither may carry a mark, since both
      // records are filled; counting all labels first keeps a page without labels from passing.
      expect([await labels(), await labels("[data-mark]")]).toEqual([2, 0]);
    });

    test("writes what was changed, and leads back; without a change there is nothing to write", async () => {
      await press("Change Andrea");
      expect([await title(), await record("JobTitle")]).toEqual(["Contact", "Head of purchasing"]);
      await type("Job title", "Managing director");
      await press("Save");
      // The columns of the write are those that were changed, so JobTitle stands alone.
      expect([await title(), await isBusy(), await writes()]).toEqual([
        "Contacts, read anew",
        false,
        [["update", "Contact", "JobTitle"]],
      ]);
      await press("Change Andrea");
      expect(await record("JobTitle")).toBe("Managing director");
      await press("Save");
      // The length is that of the log: it still holds the one write from the first save, so the
      // second save added none.
      expect([await title(), await writes()]).toMatchObject(["Contacts, read anew", { length: 1 }]);
    });

    test("leads from a new record to its own page, with the values that its opener wanted", async () => {
      // JobTitle is overwritten by the user further down, while Notes is left alone; the two show
      // which value wins.
      await run(`Quovane.util.openEditPage("Contact", { defaultRecordData: { JobTitle: "Driver", Notes: "New" } })`);
      await settle();
      expect(await title()).toBe("New contact");
      await type("Full name", "Ole Brun");
      await type("Job title", "Head driver");
      await type("Business phone", "+47 1");
      await press("Save");
      // The page of the new record takes the place of the edit page some time after the save, so
      // the title is polled.
      await expect.poll(title).toBe("Contact Ole Brun");
      const written = await run(`Quovane.GalleryProxy.writes[0].record.data`);
      // Notes was never typed and comes from the opener; for JobTitle the typed "Head driver"
      // beats the opener's "Driver".
      expect(written).toMatchObject({ Name: "Ole Brun", JobTitle: "Head driver", Notes: "New" });
    });

    test("that is refused leaves the page as it is, for another try that writes nothing twice", async () => {
      await press("Change Andrea");
      await type("Job title", "Managing director");
      // A new picture makes the save consist of two writes: one that creates the SysImage, then
      // one that updates the contact. The trailing 0 keeps a component from being the result of
      // the script.
      await run(
        `Quovane.ComponentRegistry.get("Contact_Edit_primaryColumnSet_ColumnSet").getItems()[0].setValue("a.jpg") && 0`,
      );
      await hold();
      await press("Save");
      // This success is for the picture. The update of the contact starts after it, so the page
      // has to settle before the next answer finds something in held.
      await answer();
      await settle();
      // Refuses the second write, the contact, at a time when the picture has been stored already.
      await answer("No rights");
      await page.getByText("No rights").waitFor();
      await press("OK");
      expect([await title(), await isBusy(), await page.getByLabel("Job title").inputValue()]).toEqual([
        "Contact",
        false,
        "Managing director",
      ]);
      // The writes are still held, but one answer is enough this time: the picture isn't written
      // again.
      await type("Job title", "Director");
      await press("Save");
      await answer();
      await settle();
      // The refused update is missing from the log. SysImage appears once, and the update that
      // succeeds carries Photo along with JobTitle, so nothing of the first try is lost.
      expect([await title(), await writes()]).toEqual([
        "Contacts, read anew",
        [
          ["create", "SysImage", "Data,Name"],
          ["update", "Contact", "Photo,JobTitle"],
        ],
      ]);
    });

    test("waits for a number that the browser can't read, on the page and in the row of a detail", async () => {
      await run(`Quovane.util.openEditPage("Deal", { recordId: "00000008-0000-4000-8000-000000000000" })`);
      await settle();
      const message = page.getByText("Invalid value");
      // Leaves text in the input that is no number. For such text a number input reports an empty
      // value, so a script can't tell it from an empty field by the value alone.
      const confuse = async (input: Locator) => {
        await input.press("Home");
        await input.pressSequentially("1-2-");
      };
      const amount = field("Amount, £");
      // A proper change, so that there would be something to write. The empty log below then shows
      // that the save was held back, not that it had nothing to do.
      await type("Probability, %", "75");
      // First a field of the page itself, then one in the last row of a detail.
      for (const input of [amount, page.getByLabel("Quantity").last()]) {
        await confuse(input);
        // Others may have saved the record meanwhile.
        await run(`(() => {
          const page = Quovane.PageNavigator.getLastPageController();
          page.getView().panel.setRecord(page.record);
        })()`);
        await press("Save");
        // The input has to be brought into view, so that the user finds what stops the save.
        await expect.poll(() => input.evaluate((element) => element.getBoundingClientRect().top > 0)).toBe(true);
        expect([await message.count(), await title(), await isBusy(), await writes()]).toEqual([1, "Deal", false, []]);
        // Repairs the input, so that the next round counts one message again and not two.
        await input.fill("9");
      }
      // What a rule has hidden asks for nothing.
      await confuse(amount);
      await press("Save");
      // The save before this was stopped by the unreadable amount. Hiding the field takes that
      // obstacle away although its text is still wrong, and the next save goes through.
      await run(`Quovane.PageNavigator.getLastPageController().record.changeProperty("Amount", { hidden: true })`);
      await press("Save");
      expect([await title(), (await writes()).length]).toEqual(["Contacts, read anew", 1]);
    });

    test("is followed by another one of what was typed meanwhile", async () => {
      await saveHeld();
      // What else was under way has ended, and the mask with it.
      await run("Quovane.Mask.hide({ force: true }) ?? 0");
      // Typed after the first write has started with JobTitle alone, and before its answer.
      await type("Notes", "Likes pallets");
      await answer();
      await settle();
      // The first answer doesn't lead back, since Notes is still unsaved. A second write has
      // started by now and waits as well, because hold is still in force.
      expect([await title(), await writes()]).toEqual(["Contact", [["update", "Contact", "JobTitle"]]]);
      await answer();
      await settle();
      // The second write carries Notes alone: what the first one stored counts as saved.
      expect([await title(), await isBusy(), (await writes())[1]]).toEqual([
        "Contacts, read anew",
        false,
        ["update", "Contact", "Notes"],
      ]);
    });

    test("writes what the user was typing while others saved the record and a rule filled in the same column", async () => {
      await press("Change Andrea");
      // On its first run the rule parks the rest of its work in the global goOn, and so stays
      // unfinished until the test calls it. On later runs goOn exists and the rule succeeds at
      // once, so the save isn't blocked.
      await rule(
        ["Name"],
        `if (globalThis.goOn) answers.success(true);
        else goOn = () => {
          for (const column of ["JobTitle", "Notes"]) record.set(column, "By a rule", {});
          answers.success(true);
        };`,
      );
      await type("Full name", "Andrea Lind");
      // Puts the cursor at the end of the field and keeps the focus there; the typing must still
      // be going on while the scripts run.
      await field("Job title").press("End");
      // The first script plays another user's save, which brings a MobilePhone to all pages. The
      // second lets the parked rule set JobTitle and Notes.
      for (const script of [
        `(() => {
          const record = Quovane.PageNavigator.getLastPageController().record.clone();
          record.set("MobilePhone", "+47 1");
          Quovane.PageNavigator.refreshAllPages({ action: "update", record, useSourceRecord: true });
        })()`,
        "goOn() ?? 0",
      ]) {
        // One mark is typed before each script, so "Head of purchasing" ends with two, and either
        // script could overwrite what isn't finished yet.
        await field("Job title").pressSequentially("!");
        await run(script);
      }
      // Where the user isn't typing, the value of the rule does arrive.
      expect(await field("Notes").inputValue()).toBe("By a rule");
      await press("Save");
      const columns = ["Name", "JobTitle", "MobilePhone"];
      const written = await run(
        `${JSON.stringify(columns)}.map((name) => Quovane.GalleryProxy.writes[0].record.get(name))`,
      );
      // All three sources survive in one write: the user's name and job title, and the others'
      // phone number. The rule's "By a rule" loses in JobTitle, as the user was at work there.
      expect(written).toEqual(["Andrea Lind", "Head of purchasing!!", "+47 1"]);
    });

    test("that misses a detail which others have deleted takes it off the page, with what was typed there", async () => {
      await press("Change Andrea");
      // Reads the values from the inputs themselves, in the order of the rows, since the point is
      // what the user sees.
      const numbers = () =>
        page
          .locator("#Contact_Edit_Communications_ColumnSet")
          .getByRole("textbox")
          .evaluateAll((inputs) => (inputs as HTMLInputElement[]).map(({ value }) => value));
      await page.getByLabel("Number").last().fill("lindqvist.no");
      await field("Job title").focus();
      // From here on a reading gives back the contact with its first number alone, as if others
      // had deleted the rest. Removed records are cleared, or the store would take the cut for
      // deletions that it still has to write. Each write fails with ItemNotFoundException.
      await run(`const { read } = Quovane.GalleryProxy.prototype;
        Quovane.GalleryProxy.prototype.read = function (operation, callback, scope) {
          read.call(this, operation, () => {
            for (const record of operation.records) {
              const numbers = record.associations.get("Communications") && record.getAssociationStore("Communications");
              numbers?.remove(numbers.getRange().slice(1));
              numbers?.clearRemovedRecords();
            }
            callback.call(scope, operation);
          });
        };
        Quovane.GalleryProxy.answer = (finish) => finish(new Quovane.ItemNotFoundException({ message: "Not found" })); 0`);
      await field("Job title").blur();
      // Reads the record anew before the save. The second number is missing in what comes back,
      // but the user has changed it, so it has to stay on the page for now.
      await run("Quovane.PageNavigator.getLastPageController().loadData().then(() => 0)");
      const before = await numbers();
      await press("Save");
      await press("OK");
      // The typed number outlives the reading, and goes after the save has found out that its
      // record no longer exists.
      expect([before, await numbers()]).toEqual([
        ["office@lindqvist.example", "lindqvist.no"],
        ["office@lindqvist.example"],
      ]);
    });

    test("leads back when a script writes the record in its own way, or says that it can't", async () => {
      await press("Change Andrea");
      // Each call of doSaveData puts the next behaviour in place. The first throws after a turn of
      // the event loop, the second reports a failure through onDataSavingFailed, and the third
      // completes the save.
      await run(`(() => {
        const page = Quovane.PageNavigator.getLastPageController();
        const fail = () => {
          page.doSaveData = () => page.completeDataSaving();
          page.onDataSavingFailed(Quovane.Exception.create({ message: "Out of office" }));
        };
        page.doSaveData = async () => {
          page.doSaveData = fail;
          await null;
          throw new Error("Out of order");
        };
      })()`);
      await type("Job title", "Director");
      await press("Save");
      await press("OK");
      await press("Save");
      await press("OK");
      // After two failures of different kinds the page is still there and not masked; otherwise
      // the third try could not be made.
      expect([await title(), await isBusy()]).toEqual(["Contact", false]);
      await press("Save");
      expect([await title(), await isBusy()]).toEqual(["Contacts, read anew", false]);
    });

    test("goes on when the user leaves the page, and closes no other one", async () => {
      await saveHeld();
      await run("Quovane.Router.back()");
      await settle();
      // A fresh page of the same kind is on top when the answer arrives; a save that simply closed
      // the topmost page would close this one.
      await run(`Quovane.util.openEditPage("Contact", {})`);
      await settle();
      await answer();
      await settle();
      // The write is logged even though the page that began it was left.
      expect([await title(), await isBusy(), await writes()]).toEqual([
        "New contact",
        false,
        [["update", "Contact", "JobTitle"]],
      ]);
    });
  });

  describe("optimistic saving", () => {
    // The text of config is placed inside the object after recordId; left out, it leaves a
    // trailing comma, which is allowed.
    const open = (page: string, config = "") =>
      run(`Quovane.util.open${page}Page("Contact", { recordId: "00000007-0000-4000-8000-000000000000", ${config} })`);

    test("waits for no answer; after a refusal the other pages show what there really is", async () => {
      await run("Quovane.ApplicationConfig.manifest = { UseOptimisticEditing: true }; 0");
      // The preview lies beneath the edit page, so that there is another page which shows the new
      // name too early and has to take it back.
      await open("Preview");
      await settle();
      await open("Edit");
      await settle();
      await type("Full name", "Andrea Lind");
      await hold();
      await press("Save");
      // The write is still waiting: nothing is logged, yet the page has closed without a mask and
      // the preview shows the new name.
      expect([await title(), await isBusy(), await writes()]).toEqual(["Contact Andrea Lind", false, []]);
      await answer("No rights");
      await page.getByText("No rights").waitFor();
      await press("OK");
      // What was typed comes back, for another try.
      expect([await title(), await field("Full name").inputValue()]).toEqual(["Contact", "Andrea Lind"]);
      await press("Cancel");
      // Cancel drops what was typed, and the preview beneath has returned to the stored name.
      await expect.poll(title).toBe("Contact Andrea Lindqvist");
    });

    test("brings back a new record that is refused, in place of the page that shows it", async () => {
      await run("Quovane.ApplicationConfig.manifest = { UseOptimisticEditing: true }; 0");
      await press("New contact");
      await type("Full name", "Ole Brun");
      await type("Business phone", "+47 1");
      await hold();
      await press("Save");
      await answer("No rights");
      await page.getByText("No rights").waitFor();
      await press("OK");
      expect([await title(), await field("Full name").inputValue()]).toEqual(["New contact", "Ole Brun"]);
      await type("Full name", "Ole Braun");
      await press("Save");
      await answer();
      await settle();
      expect([await title(), (await writes()).length]).toEqual(["Contact Ole Braun", 1]);
      // The list and the page of the contact. The page that showed the refused record must not
      // remain in between, or going back would lead to it.
      expect(await run("Quovane.PageNavigator.getAllHistoryItems().length")).toBe(2);
    });

    // Two new contacts are under way: Ole Brun is saved and waits for an answer, while Kari Brun
    // is typed but not saved.
    test("brings it back over the record that the user has begun by then, which is there afterwards", async () => {
      await run("Quovane.ApplicationConfig.manifest = { UseOptimisticEditing: true }; 0");
      await hold();
      for (const name of ["Ole Brun", "Kari Brun"]) {
        await press("New contact");
        await type("Full name", name);
        if (name === "Kari Brun") break;
        await type("Business phone", "+47 1");
        await press("Save");
        // Leaves the page that shows the new record at once, to get back to the list and its "New
        // contact".
        await run("Quovane.Router.back() ?? 0");
        await settle();
      }
      await answer("No rights");
      await press("OK");
      // After the refusal the page on top is that of Ole Brun again, so this changes his name and
      // not Kari's.
      await type("Full name", "Ole Braun");
      await press("Save");
      await answer();
      await settle();
      // With the second try saved, the page of Ole gives way to the one beneath, where Kari Brun
      // is as the user left her.
      expect([await title(), await field("Full name").inputValue()]).toEqual(["New contact", "Kari Brun"]);
    });

    test("leads back to what was begun on a page beneath, such as one that a notification has covered", async () => {
      await press("New contact");
      await type("Full name", "Ole Brun");
      await open("Preview");
      await settle();
      // Three pages now lie on the list: the unsaved Ole Brun, the preview of Andrea, and this new
      // one.
      await run(`Quovane.util.openEditPage("Contact", {})`);
      await settle();
      await type("Full name", "Kari Brun");
      await type("Business phone", "+47 1");
      await press("Save");
      // The save leads to the page directly beneath, the preview, and not to a page of the new
      // record. One more step back reaches Ole Brun with what was typed.
      expect([await title(), (await writes()).length]).toEqual(["Contact Andrea Lindqvist", 1]);
      await run("Quovane.Router.back()");
      await settle();
      expect([await title(), await field("Full name").inputValue()]).toEqual(["New contact", "Ole Brun"]);
    });

    test("shows a new record at once, and later as it was saved", async () => {
      await run("Quovane.ApplicationConfig.manifest = { UseOptimisticEditing: true }; 0");
      await press("New contact");
      await type("Full name", "Ole Brun");
      await type("Business phone", "+47 1");
      await hold();
      await press("Save");
      expect([await title(), await writes()]).toEqual(["Contact Ole Brun", []]);
      await answer();
      // Gives the shown record a name that was never written. The commit that follows makes it
      // look saved, so the refresh has no unsaved change to protect and must bring back the stored
      // "Ole Brun".
      await run("Quovane.PageNavigator.getLastPageController().record.set('Name', 'Given first'); 0");
      await run("Quovane.PageNavigator.getLastPageController().record.commit(); 0");
      await run("Quovane.PageNavigator.refreshAllPages()");
      await expect.poll(title).toBe("Contact Ole Brun");
    });
  });

  test("a record that the device keeps is read there, and goes back there when it was saved", async () => {
    // Plays a store on the device that has any record and logs the requests in asked. As push
    // returns the new length, getIsRecordCached gives true each time.
    await run(`asked = []; (() => {
      const manager = {
        getIsRecordCached: async (id) => asked.push("is " + id.slice(0, 8)) > 0,
        shouldPutToCache: () => true,
        putRecord: async (record) => void asked.push("put " + record.get("JobTitle")),
      };
      Object.assign(Quovane.ModelCache, { isEnabled: () => true, getManager: () => manager });
    })()`);
    await press("Change Andrea");
    const proxyType = () => run("Quovane.PageNavigator.getLastPageController().record.getProxyType()");
    // The record has been put into the store on opening, with its job title still unchanged.
    expect([await proxyType(), await run("asked.at(-2)")]).toEqual([2, "put Head of purchasing"]);
    await type("Job title", "Director");
    await press("Save");
    // The last entry holds the new job title, so the saved record was put there and not just the
    // one that was read.
    expect(await run("asked.at(-1)")).toBe("put Director");
    await press("New contact");
    expect(await proxyType()).toBe(null);
    await type("Full name", "Ole Brun");
    await type("Business phone", "+47 1");
    await press("Save");
    // The proxy type of a new record is null until it is saved; the written one has the same type
    // as the record that was read from the store above.
    expect(await run("Quovane.GalleryProxy.writes.at(-1).record.getProxyType()")).toBe(2);
  });

  test.each([
    ["onEmbeddedDetailItemApplied", "controller"],
    ["doEmbeddedDetailItemAdd", "controller"],
    ["onEmbeddedDetailItemApplied", "view"],
  ])("a script's %s of the %s hears of each record of a detail at once", async (operation, kind) => {
    // The override comes before the page opens, so that the page is made with it. It calls the
    // base method with the same arguments, which keeps the usual work going beside the script's.
    await run(`heard = new Set(); Quovane.override("Quovane.${kind}.BaseEditPage", {
      ${operation}(record) {
        heard.add(record.getId());
        this.callBase(...arguments);
      },
    })`);
    await press("Change Andrea");
    // Forgets the records that were heard while the page opened, so that the ones given next are
    // counted alone.
    await run("heard.clear()");
    // No place is -1, so all 300 numbers are filled. Their ids run from n0 to n299, and the set
    // counts a record once even if it is heard twice.
    await giveNumbers(300, -1);
    expect(await run("heard.size")).toBe(300);
  });

  test("a script that listens to a detail hears of each record at once", async () => {
    await press("Change Andrea");
    // Listens on the component of the open page, in contrast to the override above, which has to
    // be there before.
    await run(`heard = new Set(); Quovane.ComponentRegistry.get("Contact_Edit_Communications_ColumnSet")
      .on("itemapplied", (record) => heard.add(record.getId())) && 0`);
    await giveNumbers(30, -1);
    expect(await run("heard.size")).toBe(30);
  });

  test("a detail leads to the list of all its records", async () => {
    await press("Change Andrea");
    // Catches the configuration in the global opened instead of opening a list, so the page stays
    // where it is.
    await run(`Quovane.util.getMainController().openPage = (config) => (opened = config);
      Quovane.ComponentRegistry.get("Contact_Edit_Communications_ColumnSet").fire("expandbuttontap", {
        name: "Communications" }) && 0`);
    // Picks out plain values in the browser: the parent record is a live model object, which isn't
    // fit to be handed over whole.
    const { detailConfig, type } = await run(`({ type: opened.type, detailConfig: { name: opened.detailConfig.name,
      parent: opened.detailConfig.parentRecord.get("Name"), property: opened.detailConfig.parentFilter.property,
      value: opened.detailConfig.parentFilter.value } })`);
    // The list is filtered by the contact: the property is the detail's column that points to it,
    // and the value is the contact's id.
    expect([type, detailConfig]).toEqual([
      "Grid",
      {
        name: "Communications",
        parent: "Andrea Lindqvist",
        property: "Contact",
        value: expect.stringMatching(/^00000007/),
      },
    ]);
  });

  describe("rules", () => {
    test("keep an invalid record from being saved, and show the user why", async () => {
      await press("Change Andrea");
      await type("Email", "andrea at home");
      await run(`Quovane.PageNavigator.getLastPageController().getView().getScroller().scrollTo(0, 900)`);
      await press("Save");
      await page.getByText("This is no email address").waitFor();
      await expect.poll(() => field("Email").isVisible()).toBe(true);
      expect([await isBusy(), await writes()]).toEqual([false, []]);
      await type("Email", "andrea@home.example");
      await press("Save");
      // The refused try left nothing in the log, so the corrected address is written once.
      expect([await title(), await writes()]).toEqual(["Contacts, read anew", [["update", "Contact", "Email"]]]);
    });

    test("find what is missing in a detail's record far below, and lead the user there", async () => {
      await press("Change Andrea");
      // 300 numbers, of which the one at index 200 is empty; it lies far below what the page shows
      // at first.
      await giveNumbers(300, 200);
      const numbers = page.locator("#Contact_Edit_Communications_ColumnSet .x-edetail-item");
      await type("Job title", "Managing director");
      await press("Save");
      await expect(await writes()).toEqual([]);
      const missing = numbers.locator("[aria-invalid=true]");
      // True when the whole height of the input lies inside the window, not just a part of it.
      const isSeen = () =>
        missing.evaluate((input) => {
          const { top, bottom } = input.getBoundingClientRect();
          return top > 0 && bottom < innerHeight;
        });
      await expect.poll(isSeen).toBe(true);
      // Fewer than 100 of the 300 rows are in the document, so the missing one isn't found by
      // drawing them all.
      expect([await missing.count(), (await numbers.count()) < 100]).toEqual([1, true]);
      await missing.fill("+47 200");
      await press("Save");
      expect(await title()).toBe("Contacts, read anew");
    });

    test("open the folded detail in which something is missing, though another has records of the same model", async () => {
      // A second detail with the same model. The model's name alone can't tell in which of the two
      // the faulty record is.
      await run(`Quovane.sdk.RecordPage.addEmbeddedDetail("Contact", { name: "Former", modelName: "ContactCommunication",
        primaryKey: "Id", foreignKey: "Contact" }, [{ name: "Number" }]) ?? 0`);
      await press("Change Andrea");
      await giveNumbers(2, 1);
      const set = "Contact_Edit_Communications_ColumnSet";
      // Folded after the numbers are given, so that the faulty second one is out of sight when the
      // save looks for it.
      await run(`void Quovane.ComponentRegistry.get("${set}").setConfig({ isCollapsed: true })`);
      await type("Job title", "Managing director");
      await press("Save");
      await page.locator(`#${set} [aria-invalid=true]`).waitFor();
    });

    test("show what another one has hidden when a save needs it", async () => {
      // Need requires a job title, and Hide ties the visibility of that same column to Notes,
      // which is empty in a new contact. The user would be stuck if the required field stayed
      // hidden.
      await run(`for (const rule of [
        { name: "Need", ruleType: Quovane.RuleTypes.Requirement, triggeredByColumns: ["JobTitle"] },
        { name: "Hide", ruleType: Quovane.RuleTypes.Visibility, conditionalColumns: ["Notes"], dependentColumnNames: ["JobTitle"] },
      ]) Quovane.sdk.Model.addBusinessRule("Contact", rule)`);
      await press("New contact");
      await type("Full name", "Ole Brun");
      await type("Business phone", "+47 1");
      expect(await field("Job title").count()).toBe(0);
      // This save fails for want of a job title, and brings up the field that the next line types
      // into.
      await press("Save");
      await type("Job title", "Driver");
      await press("Save");
      expect(await title()).toBe("Contact Ole Brun");
    });

    test("that find nothing wrong leave the mark of one that does", async () => {
      // Declares the address valid whatever it is, and runs on the same column as the rule that
      // checks it. Its verdict must not wipe out the other rule's message.
      await rule(["Email"], `record.changeProperty("Email", { isValid: { value: true } }); answers.success(true)`);
      await press("Change Andrea");
      await type("Email", "andrea at home");
      await press("Save");
      expect(await page.getByText("This is no email address").isVisible()).toBe(true);
      await type("Email", "andrea@home.example");
      await page.getByLabel("Job title").focus();
      // The mark does go once the address is right, so it isn't simply stuck.
      await expect.poll(() => page.getByText("This is no email address").count()).toBe(0);
    });

    test("that fail are told, and the page goes on; what they set is shown, and the next change is the user's", async () => {
      // "Nobody" makes the rule fail. Any other job title empties Language and derives Address
      // from it: "Driver" gives "Driver's office".
      await rule(
        ["JobTitle", "Notes"],
        `if (record.get("JobTitle") === "Nobody") answers.failure(Quovane.Exception.create({ message: "No such job" }));
       else { record.set("Language", null, {}); record.set("Address", record.get("JobTitle") + "'s office", {}); answers.success() }`,
      );
      await press("Change Andrea");
      await type("Job title", "Nobody");
      await press("Save");
      await page.getByText("No such job").waitFor();
      await press("OK");
      // Once for the change, and once for the save.
      if (await page.getByText("No such job").isVisible()) await press("OK");
      expect([await title(), await isBusy(), await writes()]).toEqual(["Contact", false, []]);
      await type("Job title", "Driver");
      // Moves the focus on, so that the rule runs for the change alone, without a save.
      await field("Email").focus();
      await expect.poll(() => record("Address")).toBe("Driver's office");
      await type("Job title", "Pilot");
      await press("Save");
      // Save follows the typing of "Pilot" directly, so the write has to wait for the rule: it
      // holds "Pilot's office" and not the address derived from "Driver". Language was set to null
      // and isn't among the written columns.
      expect(await writes()).toEqual([["update", "Contact", "JobTitle,Address"]]);
      expect(await run(`Quovane.GalleryProxy.writes[0].record.get("Address")`)).toBe("Pilot's office");
    });
  });

  describe("what the user has typed", () => {
    const choose = async (field: string) => {
      await page.locator(`#ContactEditPage_Edit_${field}_Column`).tap();
      await settle();
    };

    test.each([{ isKept: false }, { isKept: true }])(
      "stays while a record is added from a lookup, on a page of the same kind, which is kept: $isKept",
      async ({ isKept }) => {
        // Switches the page cache on or off and answers false for all other features, so the two
        // runs differ in nothing else.
        await run(`Quovane.Features.getIsEnabled = (code) => code === "UseMobilePageCache" && ${isKept}; 0`);
        // Copies the owner's name to Notes, which shows that a choice made by way of a new record
        // sets off rules like any other.
        await rule(["Owner"], `record.set("Notes", record.get("Owner.Name"), {}); answers.success()`);
        await press("Change Andrea");
        await type("Job title", "Managing director");
        await choose("Owner");
        // Opens a second contact page over the first. Both are of the same kind, so they must not
        // share what is typed, even where pages are kept.
        await page.getByRole("dialog").getByRole("button", { name: "Add" }).tap();
        await settle();
        expect(await title()).toBe("New contact");
        await type("Full name", "Ole Brun");
        await type("Business phone", "+47 1");
        await press("Save");
        await expect.poll(title).toBe("Contact");
        await settle();
        expect([await page.getByLabel("Job title").inputValue(), await record("Owner.Name")]).toEqual([
          "Managing director",
          "Ole Brun",
        ]);
        await press("Save");
        // Notes is there without having been typed, set by the rule. The order also tells that the
        // new owner exists before the contact refers to it.
        expect(await writes()).toEqual([
          ["create", "Contact", expect.anything()],
          ["update", "Contact", "JobTitle,Owner,Notes"],
        ]);
      },
    );

    test("stays when a new detail can't be begun, and when another record is saved or erased", async () => {
      await press("Change Andrea");
      await type("Job title", "Managing director");
      // Makes the default values of a new detail fail, so that the first "Add" gives a message and
      // no row.
      await run(`Quovane.ApplicationConfig.getModelConfig("ContactCommunication").defaultValuesFunc =
      ({ failure }) => failure(Quovane.Exception.create({ message: "No defaults" })); 0`);
      await press("Add");
      await page.getByText("No defaults").waitFor();
      await press("OK");
      await run(`Quovane.ApplicationConfig.getModelConfig("ContactCommunication").defaultValuesFunc = undefined; 0`);
      await press("Add");
      // Two numbers from the start and one new row; the failed try has left none behind.
      expect(await page.getByLabel("Number or address").count()).toBe(3);
      // The page in this text is the constant of the script below that it is pasted into, not the
      // imported one. The account has the id of the contact's own and a new name.
      const account = `Quovane.getModelClass("Account").create({ Id: page.record.get("Account").getId(), Name: "Südwind" })`;
      // A refresh that names no record, then one for an erased account, then one for a changed
      // account.
      for (const config of [
        "",
        `{ action: "destroy", record: ${account} }`,
        `{ action: "update", record: ${account} }`,
      ]) {
        await run(`const page = Quovane.PageNavigator.getLastPageController(); void page.refreshDirtyData(${config})`);
        await settle();
      }
      expect([await record("JobTitle"), await page.getByLabel("Number or address").count()]).toEqual([
        "Managing director",
        3,
      ]);
      // The new name of the account gets through, though the page is keeping unsaved changes at
      // the same time.
      expect(await page.getByRole("combobox", { name: "Account" }).inputValue()).toBe("Südwind");
    });

    test("stays without a connection; a page that can't get its record is left", async () => {
      await press("Change Andrea");
      await type("Job title", "Managing director");
      const lose = async () => {
        await run(`Quovane.RequestManager.fire("connectionlost") && 0`);
        await page.getByText("you need to have the Internet connection").waitFor();
        await press("OK");
      };
      await lose();
      expect([await title(), await field("Job title").inputValue()]).toEqual(["Contact", "Managing director"]);
      // From now on a reading is never answered, so the preview opened next stays without its
      // record.
      await run("Quovane.GalleryProxy.prototype.read = () => {}; 0");
      await run(`Quovane.util.openPreviewPage("Contact", { recordId: "00000007-0000-4000-8000-000000000000" })`);
      await settle();
      await lose();
      // The loss of the connection has closed the preview, and the edit page beneath still holds
      // what was typed.
      expect([await title(), await field("Job title").inputValue()]).toEqual(["Contact", "Managing director"]);
      // Its rules go on, too.
      await type("Email", "andrea at home");
      await field("Job title").focus();
      await page.getByText("This is no email address").waitFor();
    });

    test("stays when its record comes twice while a rule still looks at it", async () => {
      await press("Change Andrea");
      // Keeps the answers of each load instead of giving them, so that a load stays unfinished
      // until the test lets it go. The page is open already, so its first load isn't held.
      await run(`held = []; Quovane.sdk.Model.addBusinessRule("Contact", { name: "Slow", ruleType: Quovane.RuleTypes.Custom,
        events: ["load"], triggeredByColumns: ["Name"],
        executeFn(record, rule, column, data, answers) { held.push(answers); } }) ?? 0`);
      // The promise is dropped on purpose with void: waiting for it would wait for the rule, which
      // is released further down.
      const read = () => run("void Quovane.PageNavigator.getLastPageController().loadData()");
      await read();
      // The first load must have reached the rule before the second begins, or the two would not
      // overlap there.
      await expect.poll(() => run("held.length")).toBe(1);
      await read();
      await settle();
      await type("Job title", "Director");
      await field("Job title").blur();
      await run("held.shift().success(); Quovane.sdk.Model.getBusinessRules?.length ?? 0");
      await settle();
      // The second load may not have been handed to the rule, hence the optional call.
      await run("held.shift()?.success()");
      await settle();
      expect([await field("Job title").inputValue(), await record("JobTitle")]).toEqual(["Director", "Director"]);
    });

    // The middle value is the script that ends the reading, the last one how many messages the
    // user gets: none when the reading fails, one when it finds no record.
    test.each([
      ["fails", `operation.setError(Quovane.Exception.create({ message: "Cut off" }))`, 0],
      ["finds nothing", "operation.setSuccessful()", 1],
    ])("stays when its record is read anew while the user types, and that %s", async (_how, end, messages) => {
      await press("Change Andrea");
      await run(`Quovane.GalleryProxy.prototype.read = (operation, callback, scope) => {
        ${end};
        callback.call(scope, operation);
      }; 0`);
      // The focus stays in the field during the reading, so the "!" may not have reached the
      // record yet when the answer comes.
      await field("Job title").press("End");
      await field("Job title").pressSequentially("!");
      await run("Quovane.PageNavigator.getLastPageController().loadData().then(() => 0)");
      await field("Job title").blur();
      await settle();
      expect(await page.getByRole("button", { name: "OK" }).count()).toBe(messages);
      if (messages > 0) await press("OK");
      expect([await title(), await field("Job title").inputValue()]).toEqual(["Contact", "Head of purchasing!"]);
    });

    test("is gone from a page that is kept for the next record", async () => {
      await run(`Quovane.Features.getIsEnabled = (code) => code === "UseMobilePageCache"; 0`);
      await press("Change Andrea");
      await type("Email", "andrea at home");
      // The save is refused because of the address, which leaves a mark on the page before it is
      // put aside.
      await press("Save");
      await press("Cancel");
      await press("New contact");
      // The kept page now serves a new contact: neither the mark nor the address of the one before
      // may show.
      expect([await page.locator(".x-invalid").count(), await field("Email").inputValue()]).toEqual([0, ""]);
      await press("Cancel");
      await press("Change Andrea");
      // Andrea's own record must be clean as well: the address is the stored one, not the one that
      // was typed and cancelled.
      expect([await title(), await field("Email").inputValue()]).toEqual(["Contact", "andrea@lindqvist.example"]);
      expect(await page.locator(".x-invalid").count()).toBe(0);
    });
  });
});
