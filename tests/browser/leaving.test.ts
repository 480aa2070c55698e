/*
 * Types into pages of the gallery, leaves them in many ways, and checks whether the user is asked,
 * what is written and what is still shown afterwards. `back`, `press` and `field` stand for the
 * user, while `isAsked`, `title` and `writes` read the outcome. Scripts in the page replace the
 * server's answers or hold back those of business rules, through the page's globals `answer` and
 * `late`. The groups cover edit pages, preview pages, lists of details, unreadable lists, deleted
 * records and a list beside its record.
 */
import type { Locator } from "playwright-core";
import { describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { field, page, press, run, settle, show, type } from "./shown";
import { drag, editInPlace, middleOf, tapTwice } from "./touch";

// Nothing that the user has done on a page goes with it unless he says so.

/** Presses the device's back button, twice in a row where a finger is hasty. */
const back = async (times = 1) => {
  for (let time = 0; time < times; time++) await run("Quovane.Router.Manager.onDeviceBackButtonTap()");
  await settle();
};
const andrea = "00000007-0000-4000-8000-000000000000";
/**
 * Answers at once without waiting, so the step before must have settled.
 */
const isAsked = () => page.getByText("Discard changes?").isVisible();
/**
 * The list's title reads "Contacts, read anew" once it was loaded again after a write, and plain
 * "Contacts" otherwise. A check of the title thus tells this, too.
 */
const title = async () => (await page.locator(".x-titlebar .x-title:visible").allInnerTexts()).join();
/**
 * Gives pairs such as ["update", "JobTitle"] in the order of writing, which add up over a test.
 */
const writes = () => run("Quovane.GalleryProxy.writes.map(({ action, columns }) => [action, columns.join()])");
/**
 * Holds for the writes that follow until `answer` is replaced again. The closing 0 gives
 * `evaluate` a plain value instead of the function just assigned.
 */
const refuse = (message: string) =>
  run(`Quovane.GalleryProxy.answer = (finish) => finish(Quovane.Exception.create({ message: "${message}" })); 0`);

/**
 * The rule calls the global `answer` when it runs, not when it is added, so `mend` can change what
 * happens later.
 */
const silentRule = (event: string) =>
  `Quovane.sdk.Model.addBusinessRule("Contact", { name: "Silent", ruleType: "Quovane.CustomRule",
    triggeredByColumns: ["JobTitle"], events: [Quovane.BusinessRuleEvents.${event}],
    executeFn: (...[, , , , { success }]) => answer(success) })`;
/** Scripts of the configuration that leave out the answer until they are mended; `late` gives it after all. */
const silent = {
  handler: `Quovane.sdk.Model.setModelEventHandler("Contact", "Updating", ({ success }) => answer(success))`,
  rule: silentRule("Save"),
  step: `{
    const page = Quovane.PageNavigator.getLastPageController();
    page.onBeforeDataSave = (callback) => answer(() => callback.call(page));
  }`,
};
/**
 * Keeps the latest callback in `late` instead of calling it. An earlier one that is still open is
 * overwritten and can't be given any more.
 */
const silence = (script: string) => run(`answer = (success) => void (late = success); ${script}; 0`);
/** Seconds go by like moments. */
const hasten = () => run("{ const wait = setTimeout; setTimeout = (work, time) => wait(work, time / 100); }");
/**
 * From here on answers are given at once. The replaced `onBeforeDataSave` of a page stays in place
 * and works again because it goes through `answer`, while the handler and the rule are taken out.
 */
const mend = () =>
  run(`answer = (success) => success();
    Quovane.sdk.Model.removeModelEventHandler("Contact", "Updating");
    Quovane.sdk.Model.removeBusinessRule("Contact", "Silent"); 0`);

describe("an edit page", () => {
  openGalleryEach("editPage", show);
  // The mask has a Cancel of its own, which ends the waiting; the page's Cancel is a different
  // button.
  const end = () => page.getByRole("status").getByRole("button", { name: "Cancel" }).tap();

  test.each(Object.entries(silent))(
    "is there again for who ends a script that never answers: a %s",
    async (_, script) => {
      await press("Change Andrea");
      await silence(script);
      await field("Job title").fill("Pilot");
      await hasten();
      await press("Save");
      await end();
      // An answer after the user has ended the wait must count for nothing: the page stays,
      // "Pilot" is still in its field and nothing is written.
      await run("late() ?? 0");
      await settle();
      expect([await title(), await field("Job title").inputValue(), await writes()]).toEqual(["Contact", "Pilot", []]);
      await mend();
      await press("Save");
      // The change that was held up is written once, as if the first try had not been.
      expect([await title(), await writes()]).toEqual(["Contacts, read anew", [["update", "JobTitle"]]]);
    },
  );

  test.each(["Load", "ValueChanged"])(
    "can be left, and comes again, whatever a rule does not answer: %s",
    async (event) => {
      // Turns on the keeping of pages, so the second opening may meet the same page that was left
      // with a rule unanswered.
      await run(`Quovane.Features.getIsEnabled = (code) => code === "UseMobilePageCache"; 0`);
      await silence(silentRule(event));
      await hasten();
      await press("Change Andrea");
      // A rule on loading blocks the page before it can be used, so the mask's button is the way
      // out. A rule on a changed value leaves the page usable, and its own Cancel has to work.
      if (event === "Load") await end();
      else {
        await field("Job title").fill("Pilot");
        await press("Cancel");
      }
      await settle();
      expect(await title()).toBe("Contacts");
      await mend();
      await press("Change Andrea");
      // Neither "Pilot" nor the unanswered rule may cling to the page when it comes again.
      expect(await field("Job title").inputValue()).toBe("Head of purchasing");
    },
  );

  test("is there again for who ends a script that never lets another record be deleted", async () => {
    await press("Change Andrea");
    await field("Job title").fill("Pilot");
    // The handler calls nothing back, so the deletion of the other record can't finish. Both
    // belong to the same model, yet the page open here has to keep what was typed.
    await run(`Quovane.sdk.Model.setModelEventHandler("Contact", "Deleting", () => {});
      const other = Quovane.PageNavigator.getLastPageController().modelClass.create({ Name: "Bo" });
      Quovane.create("Quovane.ActionDelete", { name: "Delete" }).execute(other, {}) ?? 0`);
    await hasten();
    await press("Yes");
    await end();
    await run(`Quovane.sdk.Model.removeModelEventHandler("Contact", "Deleting")`);
    expect([await title(), await field("Job title").inputValue()]).toEqual(["Contact", "Pilot"]);
    await press("Save");
    expect(await writes()).toEqual([["update", "JobTitle"]]);
  });

  test("that has gone offers to end no script over whatever is waited for next", async () => {
    await press("Change Andrea");
    await hasten();
    await press("Save");
    // Long enough for a wait left over from the save to run out: with time hastened, 20,000 ms
    // take 200.
    await run("new Promise((end) => setTimeout(end, 20_000))");
    await run("Quovane.Mask.showImmediately()");
    // The text of the whole status is compared, so an offer to cancel would show up as further
    // words.
    expect(await page.getByRole("status").innerText()).toBe("Loading...");
    await run("Quovane.Mask.hide()");
  });

  test("asks before it goes with what was typed, even if the field has the focus still", async () => {
    await press("Change Andrea");
    // Puts the caret at the end by a key, so the field keeps the focus and the typed "!" has not
    // been confirmed by leaving it.
    await field("Job title").press("End");
    await field("Job title").pressSequentially("!");
    // Of two presses in a row the first brings the question, and the second must not answer it.
    await back(2);
    expect(await isAsked()).toBe(true);
    // As "No" does.
    await back(2);
    expect([await isAsked(), await title(), await field("Job title").inputValue()]).toEqual([
      false,
      "Contact",
      "Head of purchasing!",
    ]);
    await back();
    await press("Yes");
    expect([await title(), await writes()]).toEqual(["Contacts", []]);
    await press("Change Andrea");
    await press("Delete");
    await back();
    // The "Delete" pressed on the page counts as a change, although nothing was typed this time.
    expect(await isAsked()).toBe(true);
    await press("Yes");
  });

  test("asks nothing where only default values and rules have changed something, nor when the user cancels", async () => {
    await run(`Quovane.util.openEditPage("Contact", { defaultRecordData: { JobTitle: "Driver" } })`);
    await settle();
    // Sets the value as a script would, without a field. Neither this nor the default job title is
    // the user's own work, so there is nothing to ask about.
    await run(`Quovane.PageNavigator.getLastPageController().record.set("Notes", "New", {})`);
    await back();
    expect([await isAsked(), await title()]).toEqual([false, "Contacts"]);
    await press("Change Andrea");
    await field("Job title").fill("Director");
    // Cancel already says that the changes may go, so "Director" is dropped without a question.
    await press("Cancel");
    expect([await isAsked(), await title()]).toEqual([false, "Contacts"]);
  });

  test.each(["Close", "Reset"])("stays when a finger comes once more where a picker was left by %s", async (name) => {
    await run(`Quovane.util.openEditPage("Contact", { recordId: "${andrea}" })`);
    await settle();
    await field("Job title").fill("Director");
    const lookup = page.locator(".x-field-lookup", { hasText: "Account" }).filter({ visible: true });
    // Both taps fall on the same spot, measured while the picker is open. The second one therefore
    // hits what lies there on the edit page after the picker has closed.
    const leaveTwice = async (apart: number) => {
      await lookup.tap();
      await settle();
      const way = page.getByRole("dialog").getByRole("button", { name, exact: true });
      await tapTwice(page, await middleOf(way), undefined, apart);
      await settle();
    };
    // At 900 the second tap is taken for a slip and the page stays; at 1500 below it is meant, and
    // the page is left.
    await leaveTwice(900);
    expect([await title(), await field("Job title").inputValue()]).toEqual(["Contact", "Director"]);
    await leaveTwice(1500);
    expect(await title()).toContain("Contacts");
  });

  test("stays when the user thinks better of what he chose from the menu, which stays as well", async () => {
    await press("Change Andrea");
    await field("Job title").fill("Director");
    await run("Quovane.util.getMainController().getView().toggleMenu()");
    await settle();
    const settings = page.locator("[data-item-marker=Settings]").first();
    await settings.tap();
    await press("No");
    const menu = "Quovane.util.getMainController().getView()";
    // The menu is still open and marks no entry, since the section that was chosen wasn't opened.
    expect(await run(`[${menu}.isMenuClosed, ${menu}.getSelectedMenuItem()]`)).toEqual([false, null]);
    // This press closes the menu; the page beneath keeps its input.
    await back();
    expect([await title(), await field("Job title").inputValue()]).toEqual(["Contact", "Director"]);
  });
});

describe("a preview page", () => {
  openGalleryEach("previewPage", show);

  // Waits for the action to finish and passes on a plain 0, not the action's own result.
  const act = async (name: string) => {
    await run(`Quovane.PageNavigator.getLastPageController().executeAction({ name: "${name}" }).then(() => 0)`);
    await settle();
  };

  test("asks once where the rules refuse something, and saves all else as it goes", async () => {
    // An empty name is refused by the rules. That makes the page ask, while the valid job title
    // alone would be saved unasked.
    await field("Full name").fill("");
    await field("Job title").fill("Director");
    await back();
    await press("No");
    expect([await field("Full name").inputValue(), await field("Job title").inputValue()]).toEqual(["", "Director"]);
    await back();
    await press("Yes");
    // "Yes" lets go of the valid job title as well: nothing is written.
    expect([await title(), await writes()]).toEqual(["Contacts", []]);
    await run(`Quovane.util.openPreviewPage("Contact", { recordId: "${andrea}" })`);
    await settle();
    await field("Job title").fill("Pilot");
    await back();
    expect([await isAsked(), await title(), await writes()]).toEqual([
      false,
      "Contacts, read anew",
      [["update", "JobTitle"]],
    ]);
  });

  test("waits for a script before the record is written, and asks who goes once more", async () => {
    await silence(silent.handler);
    await field("Job title").fill("Pilot");
    await back();
    // Leaving has begun but waits for the handler, so the page is still there and no question is
    // shown.
    expect([await isAsked(), await title(), await writes()]).toEqual([false, "Contact", []]);
    await run("late() ?? 0");
    await settle();
    const written = [["update", "JobTitle"]];
    expect([await title(), await writes()]).toEqual(["Contacts, read anew", written]);
    await run(`Quovane.util.openPreviewPage("Contact", { recordId: "${andrea}" })`);
    await settle();
    await field("Job title").fill("Director");
    // The first press starts the save, which the handler holds up again. The second shows that the
    // user doesn't want to wait, and that brings the question.
    await back();
    await back();
    expect(await isAsked()).toBe(true);
    await press("Yes");
    // The answer comes after the user has given the change up, so the list of writes must stay as
    // it was.
    await run("late() ?? 0");
    await mend();
    expect([await title(), await writes()]).toEqual(["Contacts, read anew", written]);
  });

  test("asks before a number goes that the browser can't read, also that of a detail's new record", async () => {
    const open = async () => {
      await run(`Quovane.util.openPreviewPage("Deal", { recordId: "00000008-0000-4000-8000-000000000000" })`);
      await settle();
    };
    const confuse = async (input: Locator) => {
      // Puts "1-2-" before the digits. For text that is no number a number field has an empty
      // value in the browser, so the page must not take it for a field that was cleared.
      await input.press("Home");
      await input.pressSequentially("1-2-");
      await back();
      expect([await isAsked(), await writes()]).toEqual([true, []]);
    };
    await open();
    await run(`Quovane.PageNavigator.getLastPageController().doActionAddEmbeddedDetailRecord({
      settings: { detailName: "Products" } })`);
    await settle();
    // The quantity belongs to a product that was just added in place, so the deal's own fields
    // hold no change here.
    await confuse(page.locator(".x-in-place-editor").getByLabel("Quantity"));
    await press("Yes");
    await open();
    const amount = field("Amount, £");
    await confuse(amount);
    await press("No");
    // Declining leaves the field marked, so the user can see what kept the page open.
    expect(await page.getByText("Invalid value").isVisible()).toBe(true);
    // With a readable number the same press of back saves and goes without asking.
    await amount.fill("9");
    await back();
    expect([await isAsked(), await writes()]).toEqual([false, [["update", "Amount"]]]);
  });

  test("that is kept shows the next record, though a rule has never answered for the one before", async () => {
    await run(`Quovane.Features.getIsEnabled = (code) => code === "UseMobilePageCache"; 0`);
    // Leaves the page first, so that the next opening meets a kept one.
    await back();
    await silence(silentRule("Load"));
    const open = () => run(`Quovane.util.openPreviewPage("Contact", { recordId: "${andrea}" })`);
    await open();
    await page.getByRole("status").getByText("Loading").waitFor();
    // Nobody has to wait for a record that they don't want.
    await press("Back");
    expect(await title()).toBe("Contacts");
    await mend();
    await open();
    await settle();
    // The rule's missing answer belonged to the opening before, and must not keep this one
    // waiting.
    expect(await field("Job title").inputValue()).toBe("Head of purchasing");
  });

  test("shows the next record with no row swiped aside, though it is kept", async () => {
    await run(`Quovane.Features.getIsEnabled = (code) => code === "UseMobilePageCache"; 0`);
    // Without a box the start would be 0, 0. The drag would then open no row, and the wait for the
    // opened one would fail.
    const { x, y } = (await page.getByText("Nordwind Logistics").first().boundingBox()) ?? { x: 0, y: 0 };
    // Moves 180 to the left in steps, from x + 200 to x + 20, which swipes the row aside.
    await drag(page, [x + 200, y + 10], [x + 180, y + 10], [x + 100, y + 10], [x + 20, y + 10]);
    const opened = page.locator(".x-draggable-actions-open");
    await opened.waitFor();
    await back();
    await run(`Quovane.util.openPreviewPage("Contact", { recordId: "${andrea}" })`);
    await settle();
    // Counts hidden rows as well, so the swiped row may not linger anywhere in the document.
    expect([await title(), await opened.count()]).toEqual(["Contact", 0]);
  });

  test("keeps no detail's record in which nothing was typed, and none that the rules refuse", async () => {
    const numbers = () => run("Quovane.PageNavigator.getLastPageController().record.Communications().getCount()");
    // Adds a number with nothing in it. Back drops it without a question and without a write.
    await act("AddNumber");
    await back();
    expect([await isAsked(), await title(), await writes()]).toEqual([false, "Contacts", []]);
    // As after each start: the type gets its field, and the rule that asks for it, with the first record that is added.
    await run(`while (Quovane.sdk.Model.removeBusinessRule("ContactCommunication", () => true)); 0`);
    await run(`Quovane.util.openPreviewPage("Contact", { recordId: "${andrea}" })`);
    await settle();
    await act("AddNumber");
    // Typing makes the record the user's work, so it isn't dropped silently although the rules
    // refuse it.
    await page.locator(".x-in-place-editor").getByRole("textbox").last().fill("+49 1");
    await back();
    await press("No");
    // After "No" the new number is still among the three records and its editor is still open.
    expect([await numbers(), await page.locator(".x-in-place-editor").count()]).toEqual([3, 1]);
    // Goes by the router instead of the device's button. The page is left without an answer from
    // the user, and the refused number isn't written on the way either.
    await run("Quovane.Router.back() ?? 0");
    await settle();
    expect([await title(), await writes()]).toEqual(["Contacts", []]);
  });

  test("saves what is being typed when the user leaves the application, and waits with a number that isn't begun", async () => {
    const leave = async () => {
      await run("void document.dispatchEvent(new Event('pause'))");
      await settle();
    };
    const editor = page.locator(".x-in-place-editor");
    await field("Job title").fill("Pilot");
    // `fill` leaves the focus in the field, so it is the pause that has to save here, not the
    // leaving of the field.
    await leave();
    expect(await writes()).toEqual([["update", "JobTitle"]]);
    await editInPlace(page, "office@lindqvist.example");
    await editor.getByRole("textbox").last().fill("new@lindqvist.example");
    await leave();
    expect((await writes()).length).toBe(2);
    await act("AddNumber");
    await leave();
    // A number with nothing typed stays open in its editor for when the user comes back.
    expect(await editor.count()).toBe(1);
    await back();
  });

  test("keeps what is written beside an emptied name when the user leaves the application, and that name", async () => {
    const leave = async () => {
      await run("void document.dispatchEvent(new Event('pause'))");
      await settle();
      return [await field("Full name").inputValue(), await field("Job title").inputValue(), await writes()];
    };
    const name = await field("Full name").inputValue();
    await field("Full name").fill("");
    // They may have gone to look up the new one.
    expect(await leave()).toEqual(["", "Head of purchasing", []]);
    await field("Job title").fill("Pilot");
    // Now there is something to save: "Pilot" is written alone, and the name goes back to what it
    // was, since an empty one would be refused.
    expect(await leave()).toEqual([name, "Pilot", [["update", "JobTitle"]]]);
    expect(await page.getByText("Required field").isVisible()).toBe(false);
    // The same when another page comes to lie over this one.
    await field("Full name").fill("");
    await field("Job title").fill("Captain");
    // Opens another page over this one without leaving it, which has to save in the same way as
    // the pause did.
    await run(`Quovane.util.openEditPage("Contact", { isStartRecord: false }) ?? 0`);
    await settle();
    expect((await writes()).length).toBe(2);
    await back();
    expect([await field("Full name").inputValue(), await field("Job title").inputValue()]).toEqual([name, "Captain"]);
  });

  test("has what is written beside an emptied name on the edit page, too", async () => {
    const name = await field("Full name").inputValue();
    await field("Full name").fill("");
    await field("Job title").fill("Pilot");
    // A tap beside the fields takes the focus from them, so the page handles both changes before
    // Edit is pressed.
    await page.locator(".x-titlebar .x-title:visible").tap();
    await settle();
    await press("Edit");
    const shown = [await field("Full name").inputValue(), await field("Job title").inputValue()];
    // Both pages have these fields. The count makes sure that the edit page is the one that was
    // read.
    expect([await page.locator(".x-edit-page:visible").count(), shown]).toEqual([1, [name, "Pilot"]]);
  });

  test("sends once more what couldn't be saved, and opens it again if that fails, too", async () => {
    await refuse("No such job");
    await field("Job title").fill("Nobody");
    // Moving on to the next field triggers the save, which fails with the first message.
    await field("Full name").focus();
    await press("OK");
    // A different message tells the second attempt, made on leaving, from the first.
    await refuse("Still none");
    await back();
    await page.getByText("Still none").waitFor();
    await press("OK");
    // The page had been left by then, so it has to be opened again, with the value that wasn't
    // saved.
    expect([await title(), await field("Job title").inputValue()]).toEqual(["Contact", "Nobody"]);
  });

  test("sends it without replacing what was typed on the edit page since, where the user stays", async () => {
    await refuse("Not now");
    await field("Job title").fill("Nobody");
    await page.locator(".x-preview-page .x-title").first().tap();
    await press("OK");
    // From here on writes succeed, so what was refused can go through when it is sent again.
    await run("Quovane.GalleryProxy.answer = (finish) => finish(); 0");
    await page.locator("[data-item-marker=edit]").tap();
    await settle();
    // Newer than the "Nobody" that still waits to be sent. The success of that older value must
    // not put it back into this field.
    await field("Job title").fill("Pilot");
    await run("Quovane.util.getMainController().getView().toggleMenu()");
    await settle();
    await page.locator("[data-item-marker=Settings]").first().tap();
    // The user stays, so the edit page is still in use when the waiting value has been sent.
    await press("No");
    expect([await field("Job title").inputValue(), await writes()]).toEqual(["Pilot", [["update", "JobTitle"]]]);
  });

  test("comes back with what couldn't be saved also when a lost connection has closed all pages meanwhile", async () => {
    // The function keeps the callback as a property of itself, so the test can finish the write
    // later through `GalleryProxy.answer.finish`.
    await run("Quovane.GalleryProxy.answer = function hold(finish) { hold.finish = finish; }; 0");
    await field("Job title").fill("Nobody");
    await back();
    await run("Quovane.RequestManager.fire('connectionlost') && 0");
    // This button shows that the pages have gone, so the failure that follows finds no page of its
    // own.
    await page.getByRole("button", { name: "Try again" }).waitFor();
    await settle();
    await run("Quovane.GalleryProxy.answer.finish(Quovane.Exception.create({ message: 'Lost' })); 0");
    await press("OK");
    expect([await title(), await field("Job title").inputValue()]).toEqual(["Contact", "Nobody"]);
  });

  test("comes back with what couldn't be saved also when the page that was opened next can't be read", async () => {
    await run("Quovane.GalleryProxy.answer = function hold(finish) { hold.finish = finish; }; 0");
    await field("Job title").fill("Nobody");
    await back();
    // Opens the same record while its write is still unanswered, so two failures meet in the next
    // step.
    await run(`Quovane.util.openPreviewPage("Contact", { recordId: "${andrea}" })`);
    await settle();
    // The write fails first and the reading of the new page right after it, in one script, so
    // nothing can settle between them.
    await run(`Quovane.GalleryProxy.answer.finish(Quovane.Exception.create({ message: "No such job" }));
      const next = Quovane.PageNavigator.getLastPageController();
      next.defaultExceptionHandler(Quovane.Exception.create({ message: "Unreadable" })) ?? 0`);
    await page.getByText("Unreadable").waitFor();
    await press("OK");
    expect([await title(), await field("Job title").inputValue()]).toEqual(["Contact", "Nobody"]);
    // The value that came back still counts as unsaved, so leaving brings the question.
    await back();
    await press("Yes");
    expect(await title()).toMatch(/^Contacts/);
  });

  test("isn't left while a message is shown: back answers that, as if nothing was meant", async () => {
    await act("Delete");
    await page.getByText("delete", { exact: false }).first().waitFor();
    // The first press closes the message. The second one in the row must not go on to leave the
    // page.
    await back(2);
    expect([await title(), await page.getByRole("dialog").count()]).toEqual(["Contact", 0]);
    await run("Quovane.MessageBox.showLockMessage('Please wait') && 0");
    await back();
    // A lock message can't be answered, so back neither closes it nor leaves the page.
    expect(await page.getByText("Please wait").isVisible()).toBe(true);
    await run("Quovane.MessageBox.getBox().hide() && 0");
    await back();
    expect(await title()).toBe("Contacts");
  });
});

describe("the list of a detail", () => {
  openGalleryEach("section", show);

  test("and the pages of its records begin new ones that belong to the same record", async () => {
    // The account exists in the page's memory alone, so its name can reach a new contact only
    // through the parent record handed over here.
    await run(`Quovane.util.openStandardDetail({
      detailConfig: { model: "Contact", parentColumnName: "Account" },
      parentRecord: Quovane.getModelClass("Account").create({ Name: "Nordwind" }),
    })`);
    await settle();
    await page.locator(".x-list-item:visible", { hasText: "Andrea" }).tap();
    await settle();
    // The action runs on the contact's page, not on the list. The link to the account has to be
    // passed on from one to the other.
    await run(`Quovane.PageNavigator.getLastPageController().executeAction({ name: "add" }).then(() => 0)`);
    await settle();
    expect([await title(), await field("Account").inputValue()]).toEqual(["New contact", "Nordwind"]);
  });
});

describe("a list that can't be read", () => {
  openGalleryEach("section", show);

  test("says so where it is seen, and is read again when the user comes back", async () => {
    // Queues the answers in `reads`. Calling an entry fails that read, at a moment which the test
    // chooses.
    await run(`reads = []; Quovane.GalleryProxy.prototype.read = function (operation, callback, scope) {
      reads.push(() => {
        operation.setError(Quovane.Exception.create({ message: "No list" }));
        callback.call(scope, operation);
      });
    }; 0`);
    const isTold = () => page.getByRole("dialog").getByText("No list").isVisible();
    await run("void Quovane.PageNavigator.getLastPageController().loadData()");
    await expect.poll(() => run("reads.length")).toBe(1);
    // The answer comes while the list makes way for a record.
    await run(`Quovane.util.openPreviewPage("Contact", { recordId: "${andrea}" }); reads.shift()(); 0`);
    await settle();
    expect(await isTold()).toBe(false);
    // Forgets what was asked for so far, so the next entry can only come from the return to the
    // list.
    await run("reads = []; 0");
    await back();
    await expect.poll(() => run("reads.length")).toBe(1);
    await run("reads.shift()() ?? 0");
    expect(await isTold()).toBe(true);
    await press("OK");
  });
});

describe("a record that others have deleted", () => {
  openGalleryEach("section", show);

  // Goes by what is visible, so it reads the list's rows once its page is in front.
  const rows = () => page.locator(".x-list-title:visible").allInnerTexts();
  const open = async (name: string) => {
    await page.locator(".x-list-item:visible", { hasText: name }).tap();
    await settle();
  };
  /** From now on there is no such contact. */
  const erase = (name: string) =>
    run(`const { read } = Quovane.GalleryProxy.prototype;
      Quovane.GalleryProxy.prototype.read = function (operation, callback, scope) {
        read.call(this, operation, () => {
          const records = operation.records.filter((record) => record.get("Name") !== "${name}");
          operation.updateResultSet({ records, total: records.length });
          callback.call(scope, operation);
        });
      };
      Quovane.GalleryProxy.answer = (finish) => finish(new Quovane.ItemNotFoundException({ message: "Not found" })); 0`);

  test("lets go of whoever changes it, and of the list", async () => {
    await open("Andrea");
    // From now on reads leave the contact out, and writes are told that it isn't found.
    await erase("Andrea Lindqvist");
    // So says the server where something was added to the record.
    await refuse("The INSERT statement conflicted with the FOREIGN KEY constraint");
    await field("Job title").fill("Pilot");
    await page.locator(".x-preview-page .x-title").first().tap();
    await page.getByText("Record not found").waitFor();
    await press("OK");
    // What was typed stays to be copied, also while another page is opened.
    await run("Quovane.util.openEditPage('Contact', {}) ?? 0");
    await settle();
    await press("Cancel");
    expect(await field("Job title").inputValue()).toBe("Pilot");
    await back();
    // The text can't be saved any more, but it is still the user's, so the page asks before it
    // goes.
    await press("Yes");
    expect([await title(), await rows(), await page.getByRole("dialog").count()]).toEqual([
      "Contacts",
      ["Tomasz Zieliński"],
      0,
    ]);
    await open("Tomasz");
    await page.locator("[data-item-marker=edit]").tap();
    await settle();
    // Wraps the reading a second time. The first filter stays in force, which is why the list ends
    // up empty.
    await erase("Tomasz Zieliński");
    await type("Job title", "Director");
    await type("Email", "tomasz@example.com");
    await press("Save");
    await press("OK");
    // The message alone doesn't close the edit page: what was typed can still be read there.
    expect([await title(), await field("Job title").inputValue()]).toEqual(["Contact", "Director"]);
    await press("Cancel");
    expect([await title(), await rows(), await page.getByRole("dialog").count()]).toEqual(["Contacts", [], 0]);
  });

  test("comes back with what was typed where the page was left before the server said so", async () => {
    // Lets the edit page go on before the server has answered, so the refusal can come after the
    // user has left.
    await run("Quovane.ApplicationConfig.manifest = { UseOptimisticEditing: true }; 0");
    await open("Andrea");
    await page.locator("[data-item-marker=edit]").tap();
    await settle();
    await type("Job title", "Pilot");
    await erase("Andrea Lindqvist");
    // Has to follow `erase`, which sets an answer of its own. The `refuse` assigned here is a
    // global in the page, not the helper above.
    await run("Quovane.GalleryProxy.answer = (finish) => { refuse = finish; }; 0");
    await press("Save");
    await back();
    await run("refuse(new Quovane.ItemNotFoundException({ message: 'Not found' })) ?? 0");
    await page.getByText("Record not found").waitFor();
    await press("OK");
    // The list was already in front, and the page is opened again over it with the text.
    expect([await title(), await field("Job title").inputValue()]).toEqual(["Contact", "Pilot"]);
    expect(await page.getByRole("dialog").count()).toBe(0);
    await press("Cancel");
    expect([await title(), await rows()]).toEqual(["Contacts", ["Tomasz Zieliński"]]);
  });
});

describe("a list beside its record", () => {
  openGalleryEach("section", show, "tablet");

  // Joins the names, so two marked rows would show as such, and none gives "".
  const marked = async () => (await page.locator(".x-list-item.x-item-selected .x-list-title").allInnerTexts()).join();
  const choose = async (name: string) => {
    await page.locator(".x-list-item", { hasText: name }).tap();
    await settle();
  };

  test("shows another record only when the user lets go of what he has typed", async () => {
    await choose("Andrea");
    // Makes the record one that can't be saved, so choosing another row has to ask first.
    await field("Full name").fill("");
    await choose("Tomasz");
    await press("No");
    // The mark must not run ahead to the row that was tapped but not opened.
    expect([await marked(), await field("Full name").inputValue()]).toEqual(["Andrea Lindqvist", ""]);
    await choose("Tomasz");
    await press("Yes");
    expect([await marked(), await field("Full name").inputValue()]).toEqual(["Tomasz Zieliński", "Tomasz Zieliński"]);
    await press("Edit");
    await field("Full name").fill("Tom");
    await choose("Andrea");
    await press("Yes");
    expect([await marked(), await isAsked()]).toEqual(["Andrea Lindqvist", false]);
  });

  test("marks the one that is shown, whatever led there", async () => {
    // Takes the list's controller from the page cache, since the last page here is the one beside
    // the list.
    const list = `Quovane.PageCache.getItem("ContactGrid").controller`;
    const search = async (text: string) => {
      await page.getByPlaceholder("Search").fill(text);
      await page.getByPlaceholder("Search").press("Enter");
      await settle();
    };
    // The steps build on each other. The way back after the link leads to the contact touched
    // first. The search hides its row, so nothing is marked until the search is cleared and the
    // row returns. A new record has no row.
    const steps: [step: string, does: () => Promise<unknown>, marked: string][] = [
      ["a touch", () => choose("Tomasz"), "Tomasz Zieliński"],
      ["a link", () => run(`Quovane.util.openPreviewPage("Contact", { recordId: "${andrea}" })`), "Andrea Lindqvist"],
      ["the way back", () => back(), "Tomasz Zieliński"],
      ["a search for others", () => search("Andrea"), ""],
      ["no search", () => search(""), "Tomasz Zieliński"],
      ["a new record", () => run(`${list}.executeAction({ name: "add" }).then(() => 0)`), ""],
      ["the way back", () => back(), ""],
    ];
    for (const [step, does, expected] of steps) {
      await does();
      await settle();
      // The step's name stands on both sides, so a failure tells which one it was.
      expect([step, await marked()]).toEqual([step, expected]);
    }
  });
});
