import { messageBox } from "#controls/messages/messageBox";
import { guardRestart } from "#core/application/newRevision";
import { findTypedInput, isInputTyped } from "#core/application/typedInput";
import { application } from "#core/startup/application";
import { text } from "#core/texts/texts";
import type { BaseModel } from "#data/models/baseModel";
import { hasInput, isUnsaved } from "#data/models/userInput";
import type { PageHistoryItem } from "./pageHistoryItem";
import { pageNavigator } from "./pageNavigator";

/** Where the user has to wait for rules and goes on once more, the question comes at once. */
let isWaiting = false;

/** The pages of which the user has just said that what was typed there may go: what goes on with that asks no more. */
let agreed: readonly PageHistoryItem[] = [];

function holdsInput(item: PageHistoryItem): boolean {
  const page = pageNavigator.getControllerOf(item);
  return page?.holdsInput ? page.holdsInput() : hasInput(item.record as BaseModel);
}

/** The pages on which something was typed that isn't saved: in a record's fields, or in the rows of a list. */
function findHolding(items: readonly PageHistoryItem[]): PageHistoryItem[] {
  const canHold = (item: PageHistoryItem) => item.record || pageNavigator.getControllerOf(item)?.holdsInput;
  const showing = items.filter(canHold);
  // A field takes over what was typed when it is left; this has it do so now.
  if (showing.length > 0) document.activeElement?.dispatchEvent(new Event("change", { bubbles: true }));
  return showing.filter(holdsInput);
}

/** Whether something that was typed would go with these pages. */
export const isTypedOn = (items: readonly PageHistoryItem[]): boolean => findHolding(items).length > 0;

/** What is on its way to be saved outlives its page, but not the application. */
function isUnderWay(item: PageHistoryItem): boolean {
  if (item.record) return isUnsaved(item.record);
  return pageNavigator.getControllerOf(item)?.isSaving?.() === true;
}

/** Whether something was typed on an open page that isn't saved. */
export function isTypedOnPages(): boolean {
  const items = pageNavigator.getAllHistoryItems();
  return isTypedOn(items) || items.some(isUnderWay);
}

findTypedInput(isTypedOnPages);
guardRestart(isInputTyped);

/**
 * The phone may end an application that isn't seen, and not every field hears that the user has left it. What isn't begun stays
 * open: they may come back with what they went to look up.
 */
application.on("pause", () => {
  for (const item of findHolding(pageNavigator.getAllHistoryItems())) {
    if (!item.record || hasInput(item.record)) void saveBeforeEnd(pageNavigator.getControllerOf(item));
  }
});

async function saveBeforeEnd(page: ReturnType<typeof pageNavigator.getControllerOf>): Promise<void> {
  const isLeft = await page?.saveInput?.();
  if (isLeft && page?.restoreEmptied?.()) await page.saveInput?.();
}

/**
 * Answers whether the user can leave pages for good without losing what was typed there. Else the user is asked, and `goOn`
 * runs if that may go. What the application or a script closes asks nobody.
 */
export function canLeave(items: readonly PageHistoryItem[], goOn: () => void): boolean {
  const holding = findHolding(items).filter((item) => !agreed.includes(item));
  if (holding.length > 0) void leave(holding, goOn);
  return holding.length === 0;
}

async function leave(items: readonly PageHistoryItem[], goOn: () => void): Promise<void> {
  const pages = items.map((item) => pageNavigator.getControllerOf(item));
  if (!isWaiting) {
    isWaiting = true;
    const left = await Promise.all(pages.map((page) => page?.saveInput?.() ?? true));
    if (!isWaiting) return;
    isWaiting = false;
    if (!left.includes(true)) {
      goOn();
      return;
    }
  }
  isWaiting = false;
  messageBox.showConfirmation({
    message: text("Sys.MessageBox.Confirmation.DiscardChanges"),
    isLoss: true,
    yesCallback: () => {
      for (const page of pages) page?.dropInput?.();
      agreed = items;
      try {
        goOn();
      } finally {
        agreed = [];
      }
    },
  });
}
