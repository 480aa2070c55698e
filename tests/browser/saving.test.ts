/*
 * Pins down the order in which a record page runs its operations while it saves. Once a page is
 * open, follow wraps its operations so that each call leaves its name in a list, and holds back
 * the answers to writes. A test then types and presses, compares the names with expectHeard, and
 * lets a write succeed or fail with answer. Edit pages save by a button, preview pages as soon as
 * a field is left.
 */
import { describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { page, press, run, settle, show, type } from "./shown";
import { editInPlace } from "./touch";

// Scripts replace the operations of record pages, which run where they always did.

const operations = {
  page: [
    ...["doChangeField", "executeRulesForRecord", "onValueChangeBusinessRuleExecuted", "onSaveButtonTap"],
    ...["executeAllRulesBeforeSave", "executeAllRules", "processRulesAfterSave", "onBeforeDataSave", "doSaveData"],
    ...["setUseCache", "getQueryConfigForSave", "onDataSavingRequestSend", "onDataSavedSuccessfully"],
    ...["onDataSavingFailed", "completeDataSaving", "createPageOperationConfig", "putToCacheIfAvailable"],
    ...["doAfterSaving", "shouldOpenPreviewPageOnSave", "enableSaveButton", "trackAnalyticsEvent"],
    ...["startInPlaceEditingComponent", "stopInPlaceEditingComponent", "doStopInPlaceEditingComponent"],
    ...["completeInPlaceEditingComponent", "completeEmbeddedDetailItemInPlaceEditingCallback"],
  ],
  "Quovane.PageNavigator": ["refreshPreviousPages", "markPreviousPagesAsDirty"],
  "Quovane.Router": ["back"],
  "Quovane.Mask": ["show", "hide"],
  "Quovane.MessageBox": ["showException"],
};

/** Notes from now on what runs of the page that is open, and of what it calls. The answers to its writes wait. */
const follow = () =>
  run(`heard = []; held = []; Quovane.GalleryProxy.answer = (finish) => held.push(finish);
    for (const [name, operations] of Object.entries(${JSON.stringify(operations)})) {
      const owner = name === "page" ? Quovane.PageNavigator.getLastPageController() : eval(name);
      for (const operation of operations.filter((operation) => owner[operation])) {
        const original = owner[operation];
        owner[operation] = function (...args) {
          heard.push(operation);
          return original.apply(this, args);
        };
      }
    }`);
/**
 * Answers the write that has waited longest, with an error if a text is given. Without a waiting
 * write the call throws, and the test fails there. The text is put between double quotes in the
 * script, so it can't contain any.
 */
const answer = async (error?: string) => {
  await run(`held.shift()(${error ? `Quovane.Exception.create({ message: "${error}" })` : ""}) ?? 0`);
  await settle();
};
/**
 * Empties the list as it reads it, so each call covers what has run since the one before. It can't
 * be used to expect silence: an empty text splits into one empty name.
 */
const expectHeard = async (operations: string) =>
  expect(await run("heard.splice(0)")).toEqual(operations.trim().split(/\s+/));

const change = "doChangeField executeRulesForRecord onValueChangeBusinessRuleExecuted";
/**
 * These three run whether the check passes or not; what follows them tells the difference.
 */
const check = "executeAllRulesBeforeSave executeAllRules processRulesAfterSave";
const send = "getQueryConfigForSave onDataSavingRequestSend";
/**
 * Comes after the server's answer in a plain save, but directly after sending in an optimistic
 * one.
 */
const complete = "completeDataSaving createPageOperationConfig putToCacheIfAvailable";

describe("on an edit page", () => {
  openGalleryEach("editPage", show);

  test("a save is checked and sent, fails, is tried again and ends", async () => {
    await press("Change Andrea");
    // Has to come after the edit page has opened, because it wraps the operations of the page that
    // is last at that moment.
    await follow();
    await type("Email", "andrea at home");
    await press("Save");
    // The address has no @ and is refused: nothing of sending is heard, and the button is enabled
    // again.
    await expectHeard(`${change} onSaveButtonTap show executeAllRulesBeforeSave executeAllRules
      processRulesAfterSave enableSaveButton hide`);
    await type("Email", "andrea@home.example");
    await press("Save");
    await expectHeard(`${change} onSaveButtonTap show ${check} onBeforeDataSave doSaveData ${send}`);
    await answer("No rights");
    await expectHeard("onDataSavingFailed hide showException markPreviousPagesAsDirty enableSaveButton");
    await press("OK");
    await press("Save");
    // Nothing was typed since the failure, so no change is heard, yet the whole check runs again.
    await expectHeard(`onSaveButtonTap show ${check} onBeforeDataSave doSaveData ${send}`);
    await answer();
    await expectHeard(`onDataSavedSuccessfully ${complete} trackAnalyticsEvent hide markPreviousPagesAsDirty
      doAfterSaving shouldOpenPreviewPageOnSave back`);
  });

  test("an optimistic save ends as it is sent, and can still fail", async () => {
    await run("Quovane.ApplicationConfig.manifest = { UseOptimisticEditing: true }; 0");
    await press("New contact");
    await type("Full name", "Ole Brun");
    await type("Business phone", "+47 1");
    await follow();
    await press("Save");
    // The change heard first is that of the last field, which is reported when Save is pressed.
    // The rest runs to its end while the answer is still held.
    await expectHeard(`${change} onSaveButtonTap show ${check} onBeforeDataSave doSaveData ${send} ${complete}
      hide refreshPreviousPages doAfterSaving shouldOpenPreviewPageOnSave`);
    await answer("No rights");
    await expectHeard("onDataSavingFailed showException enableSaveButton");
    await press("OK");
  });
});

describe("on a preview page", () => {
  openGalleryEach("previewPage", show);

  const edited = "startInPlaceEditingComponent";
  const left = "stopInPlaceEditingComponent doStopInPlaceEditingComponent completeInPlaceEditingComponent";
  // A tap on the title takes the finger out of the field, which ends its editing and starts the
  // save.
  const leave = async () => {
    await page.locator(".x-preview-page .x-title").first().tap();
    await settle();
  };

  test("each change is checked, sent and told to other pages", async () => {
    await follow();
    await type("Job title", "Director");
    await leave();
    // Unlike on an edit page, doSaveData comes before the check, and the editor goes while the
    // check is under way.
    await expectHeard(`${edited} ${change} doSaveData executeAllRulesBeforeSave executeAllRules ${left}
      processRulesAfterSave ${send}`);
    await answer();
    await expectHeard(`onDataSavedSuccessfully ${complete} trackAnalyticsEvent hide refreshPreviousPages`);
    await run("Quovane.ApplicationConfig.manifest = { UseOptimisticEditing: true }; 0");
    await type("Job title", "Pilot");
    await leave();
    await expectHeard(`${edited} ${change} doSaveData executeAllRulesBeforeSave executeAllRules ${left}
      processRulesAfterSave ${send} ${complete} hide refreshPreviousPages`);
    await answer("No rights");
    await expectHeard("onDataSavingFailed showException markPreviousPagesAsDirty");
    await press("OK");
  });

  test("a script's own check only has to call back", async () => {
    // Replaced before follow, so that the script's function is wrapped too and its name still
    // heard. It calls back at once, which is why sending comes before the editor goes.
    await run(`void (Quovane.PageNavigator.getLastPageController().executeAllRulesBeforeSave = function (success) {
      success.call(this);
    })`);
    await follow();
    await type("Job title", "Director");
    await leave();
    await expectHeard(`${edited} ${change} doSaveData executeAllRulesBeforeSave ${send} ${left}`);
    await answer();
    await expectHeard(`onDataSavedSuccessfully ${complete} trackAnalyticsEvent hide refreshPreviousPages`);
  });

  test("a detail's record is checked before its editor goes, and again before it is sent", async () => {
    await follow();
    await editInPlace(page, "office@lindqvist.example");
    await expectHeard(`${edited} executeRulesForRecord trackAnalyticsEvent`);
    await page.locator(".x-in-place-editor").getByRole("textbox").last().fill("new@lindqvist.example");
    await leave();
    const end = "doStopInPlaceEditingComponent";
    // The editor's stop is heard twice: it is held up by the first check and goes on when that has
    // passed. The second check belongs to doSaveData.
    await expectHeard(`doChangeField executeRulesForRecord stopInPlaceEditingComponent ${end}
      executeAllRulesBeforeSave executeAllRules ${end} processRulesAfterSave completeInPlaceEditingComponent
      completeEmbeddedDetailItemInPlaceEditingCallback doSaveData ${check} ${send}`);
    await answer();
    await expectHeard(`onDataSavedSuccessfully ${complete} trackAnalyticsEvent hide refreshPreviousPages`);
  });
});
