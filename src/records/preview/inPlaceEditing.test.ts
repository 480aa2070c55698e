import { expect, test } from "vitest";
import { type Editing, type EditingEvent, InPlaceEditing } from "./inPlaceEditing";

/**
 * The editing only passes components along, so a name is enough; the cast lets it stand in for any
 * parameter type.
 */
const component = (name: string) => ({ name }) as never;

/** A page without a screen, whose rules answer when the test wants them to. */
function openPage() {
  const steps: string[] = [];
  const answers: ((isValid: boolean) => void)[] = [];
  // These closures use the editing before its declaration below, which works because none of them
  // runs until it has been made.
  const page = {
    completeInPlaceEditingComponent: (isRejected?: boolean) => editing.complete(isRejected),
    doStopInPlaceEditingComponent: () => editing.end(),
    updateInPlaceEditingConfig: (changes?: Partial<Editing> | null) => editing.update(changes),
    stopInPlaceEditingComponent: (changes?: Partial<Editing> | null) => editing.stop(changes),
    // Nothing is answered here: the request waits in the queue, and the editing stays open until a
    // test calls for the answer.
    executeAllRulesBeforeSave: (success: () => void, failure?: (() => void) | null) =>
      answers.push((isValid) => (isValid ? success() : failure?.())),
    showEditor: ({ editComponent }: Editing) => steps.push(`show ${(editComponent as { name: string }).name}`),
    hideEditor: ({ editComponent }: Editing) => steps.push(`hide ${(editComponent as { name: string }).name}`),
    rejectChanges: () => steps.push("reject"),
  };
  const editing = new InPlaceEditing(page);
  const start = (name: string, flags: Partial<Editing> = {}) =>
    editing.start({
      editComponent: component(name),
      replacedComponent: component(`${name}'s view`),
      shouldExecuteRulesBeforeSave: true,
      completeEditingCallback: () => steps.push(`save ${name}`),
      cancelEditingCallback: () => steps.push(`forget ${name}`),
      ...flags,
    });
  // Takes the oldest request first and does nothing when none is waiting, so the table can call it
  // for every outcome.
  const answer = (isValid: boolean) => answers.shift()?.(isValid);
  return { editing, steps, answers, start, answer };
}

/** "ends" is the end without rules, "checked" the one that waits for them. */
test.each<[events: EditingEvent[], outcome: "open" | "ends" | "checked"]>([
  [["fieldLeft"], "checked"],
  [["touchedElsewhere"], "checked"],
  [["lookupClosed"], "ends"],
  [["lookupTapped", "lookupClosed"], "open"],
  [["lookupTapped", "lookupKept"], "ends"],
  [["lookupTapped", "lookupChanges", "lookupKept", "lookupClosed"], "open"],
  [["lookupTapped", "lookupChanges", "lookupChosen"], "checked"],
  [["lookupChanges", "lookupCleared"], "open"],
  [["lookupChanges", "lookupCleared", "touchedElsewhere"], "open"],
  [["lookupChanges", "lookupCleared", "lookupChanges", "lookupChosen"], "checked"],
  [["lookupAwaited", "lookupClosed"], "open"],
  [["lookupAwaited", "lookupClosed", "lookupKept"], "ends"],
  [["lookupAwaited", "lookupChanges", "lookupChosen", "lookupKept"], "checked"],
  [["detailEntered", "detailLeft"], "open"],
  [["detailEntered", "touchedElsewhere"], "open"],
  [["detailEntered", "touchedElsewhere", "detailLeft"], "checked"],
  [["detailEntered", "touchedElsewhere", "detailEntered", "detailLeft"], "open"],
  [["detailEntered", "detailChanges", "detailLeft", "touchedElsewhere"], "open"],
  [["detailEntered", "detailChanges", "detailLeft", "touchedElsewhere", "detailChanged"], "checked"],
  [["detailEntered", "detailChanges", "detailChanged"], "open"],
  [["detailEntered", "detailDeleted"], "checked"],
  [["detailEntered", "detailChanges", "pageLeft"], "checked"],
])("after %j an editor is: %s", (events, outcome) => {
  const { editing, steps, answers, start, answer } = openPage();
  start("editor");
  for (const event of events) editing.hear(event);
  // One touch elsewhere reaches the end twice, from the update and again from the stop, yet the
  // rules are asked once because the editing remembers which end is pending.
  expect(answers.length).toBe(outcome === "checked" ? 1 : 0);
  answer(true);
  const end = ["hide editor", "save editor"];
  expect(steps).toEqual(["show editor", ...(outcome === "open" ? [] : end)]);
  expect(editing.current === null).toBe(outcome !== "open");
});

test("an editor stays open with what the rules refuse, and ends once they agree", () => {
  const { editing, steps, start, answer } = openPage();
  start("number");
  editing.hear("touchedElsewhere");
  // A refusal clears the pending end but leaves the wish to close set. Entering the detail takes
  // that wish back, so the finished detail change doesn't end the editor; the next touch asks the
  // rules anew.
  answer(false);
  expect(steps).toEqual(["show number"]);
  for (const event of ["detailEntered", "detailChanges", "detailChanged", "touchedElsewhere", "detailLeft"] as const) {
    editing.hear(event);
  }
  answer(true);
  expect(steps).toEqual(["show number", "hide number", "save number"]);
});

test("the next editor takes the place of one that is open, and has the changes of one that is closing saved", () => {
  const { editing, steps, start, answer } = openPage();
  start("account");
  start("owner");
  // Splicing empties the log as it reads it, so the next check sees only later steps.
  expect(steps.splice(0)).toEqual(["show account", "hide account", "reject", "forget account", "show owner"]);
  editing.hear("touchedElsewhere");
  start("number");
  // The touch marked the owner as closing, so its successor completes it at once with a save,
  // without waiting for the rules.
  expect(steps.splice(0)).toEqual(["hide owner", "save owner", "show number"]);
  // The rules answer for an editor that is gone.
  answer(true);
  expect(steps).toEqual([]);
  expect(editing.current?.editComponent).toEqual({ name: "number" });
});

test("a plain field neither takes the place of an editor nor gives up what was typed", () => {
  const { editing, steps, start } = openPage();
  const field: Editing = { editComponent: component("name") };
  editing.start(field);
  editing.hear("fieldLeft");
  expect(editing.current).toBeNull();
  editing.start(field);
  start("account");
  editing.start(field, false);
  // The log has no reject although the account displaced the focused field: completing returns
  // early where nothing was replaced.
  expect([steps, editing.current?.editComponent]).toEqual([["show account"], { name: "account" }]);
});
