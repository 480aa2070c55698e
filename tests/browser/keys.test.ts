/*
 * Works the application by keyboard and checks after the steps where the focus went, in the words
 * a screen reader would use. `open` signs in without a connection on the chosen size of device and
 * ends with the focus in the menu, where the walks begin. From there `tabTo` moves the focus,
 * `press` acts on what has it, and polls on `focused` wait for the page to follow. `look` checks
 * in between that the controls within reach are named and uncovered. The last test covers touch
 * and bare clicks, where the focus must behave differently.
 */
import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { readPressable } from "./accessibility";
import { Phone, type PhoneOptions } from "./phone";
import { openSignedIn } from "./signedIn";
import { rest } from "./user";

let phone: Phone;
let page: Page;
afterEach(() => phone.close());

/**
 * Must run first in a test, since the other helpers work with the `phone` and `page` that it
 * assigns.
 */
const open = async (size: PhoneOptions["size"]) => {
  phone = new Phone({ size });
  page = await openSignedIn(phone, "offline");
  await menuOpens();
};
/** Beneath a mask no key is heard. */
const isHeard = () =>
  [...document.querySelectorAll("[data-item-marker=mobile-mask-active]")].every(
    (mask) => !mask.checkVisibility() || !mask.parentElement?.contains(document.activeElement),
  );
/**
 * Waits before each key, since the one before may have brought up a mask that would swallow the
 * next. It doesn't wait for the effect of the last key, so callers poll for that.
 */
const press = async (...keys: string[]) => {
  for (const key of keys) {
    await page.waitForFunction(isHeard);
    await page.keyboard.press(key);
  }
};
const menuOpens = () => expect.poll(focused).toContain("navigation");
/** What has the focus, as a screen reader tells it: `button "Add"`. */
const focused = async () => {
  // `all()` gives an empty list at once when nothing has the focus, and the result is then "".
  // Asking the locator itself for a snapshot would wait for an element instead.
  const elements = await page.locator(":focus").all();
  const told = await Promise.all(elements.map((element) => element.ariaSnapshot()));
  // Keeps the first two lines, the element and the start of its content, and joins them with a
  // comma. Being one line, the result can be matched by patterns such as /listitem.*Proposal/.
  return told.join().split("\n", 2).join();
};
/** Goes on with Tab to something that is told with these words. */
const tabTo = async (name: string, key = "Tab") => {
  const passed: string[] = [];
  // With nothing passed yet the condition holds, so at least one key is pressed even if the focus
  // is already on a match. A part of the text is enough to match.
  while (!passed.at(-1)?.includes(name)) {
    // Gives up after 41 presses without a match, and the error lists what was passed on the way.
    if (passed.length > 40) throw new Error(`No "${name}" among ${passed.join(", ")}`);
    await press(key);
    passed.push(await focused());
  }
};
/** All that can be pressed has a name, and nothing lies over it. */
const look = async () => {
  // Kept outside the poll so that the list returned is the very reading in which no fault was
  // found.
  let found: string[] = [];
  const findFaults = async () => {
    found = await readPressable(page);
    return found.filter((control) => /(WITHOUT A NAME|COVERED)$/.test(control));
  };
  await rest(page);
  // A page may still be masked until its record is there.
  await expect.poll(findFaults).toEqual([]);
  return found;
};

test("by keys alone a user chooses a section, and on a tablet opens a record there and comes back to it", async () => {
  await open("tablet");
  await tabTo("Contacts");
  await press("Enter");
  await expect.poll(focused).toContain('heading "Contacts"');

  // What lies beneath the open menu is out of reach, and Escape leads back there.
  await tabTo("Select Section", "Shift+Tab");
  await press("Enter");
  await menuOpens();
  // The first control within reach belongs to the menu, not to the page that it covers.
  expect((await look())[0]).toContain("Activities");
  await press("Escape");
  await expect.poll(focused).toContain("Select Section");

  await look();
  await tabTo("Aisha Quigley");
  await press("Enter");
  await expect.poll(focused).toContain('heading "Contact"');
  await look();
  await tabTo("Edit – Account");
  await press("Enter");
  await expect.poll(focused).toContain('dialog "Account"');
  await tabTo("Ballyfern Stores");
  await press("Enter");
  // The choice closes the dialog and gives the focus back to the control that opened it.
  await expect.poll(focused).toContain("Edit – Account");
  // A question asked from a sheet outlives that.
  await tabTo('button "Actions"');
  await press("Enter");
  await expect.poll(focused).toContain('dialog "Actions"');
  await tabTo("Delete");
  await press("Enter");
  await expect.poll(focused).toContain("Delete record?");
  // Escape declines the deletion. The sheet that held "Delete" is gone by then, so the focus goes
  // to the button that had opened the sheet.
  await press("Escape");
  await expect.poll(focused).toContain('button "Actions"');
  await tabTo("Edit – Account", "Shift+Tab");
  const values = page.locator(".x-draggable-actions-component").filter({ hasText: "Ballyfern Stores" });
  await tabTo("Ballyfern Stores");
  await rest(page);
  // `e` is the horizontal shift in the row's transform. Zero means that moving the focus through
  // the row hasn't swiped it aside.
  expect(await values.first().evaluate((row) => new DOMMatrix(getComputedStyle(row).transform).e)).toBe(0);
  await tabTo("Back", "Shift+Tab");
  await press("Enter");
  await expect.poll(focused).toContain("Aisha Quigley");
});

test("by keys alone a user moves a deal on, is led to what a save refuses, and answers a question", async () => {
  await open("phone");
  await tabTo("Deals");
  await press("Enter");
  // Finds the deal by the stage that its row tells; once it is moved on, the same row tells
  // "Proposal".
  await tabTo("Qualification");
  await press("Enter");
  await expect.poll(focused).toContain('heading "Deal"');
  await look();
  await tabTo('combobox "Stage"');
  await press("Enter");
  await expect.poll(focused).toContain('dialog "Stage"');
  await look();
  await tabTo("Proposal");
  await press("Enter");
  await expect.poll(focused).toContain('combobox "Stage": Proposal');
  await tabTo('button "Back"', "Shift+Tab");
  await press("Enter");
  await expect.poll(focused).toMatch(/listitem.*Proposal/);
  // The list has arrived, and marks no record as opened any more.
  await page.locator(".x-list-item:focus:not([aria-current])").waitFor();
  await press("Enter");
  await expect.poll(focused).toContain('heading "Deal"');

  await tabTo('button "Edit"');
  await press("Enter");
  await expect.poll(focused).toContain('heading "Deal"');
  await look();
  await tabTo('textbox "Name"');
  // An empty name is what the save refuses, and the focus then has to land in that field.
  await press("Control+A", "Backspace");
  await tabTo('button "Save"', "Shift+Tab");
  await press("Enter");
  await expect.poll(focused).toContain('textbox "Name"');
  await tabTo('button "Cancel"', "Shift+Tab");
  await press("Enter");
  await expect.poll(focused).toContain('button "Edit"');

  // What was changed is still to be sent.
  await tabTo("Select Section", "Shift+Tab");
  await press("Enter");
  await menuOpens();
  await tabTo("Log out");
  await press("Enter");
  const question = page.getByRole("dialog", { description: /not synchronized data will be lost/i });
  await question.and(page.locator(":focus")).waitFor();
  // Exactly two controls are left within reach, so neither the menu nor the page can be pressed
  // behind the question.
  expect(await look()).toEqual(["button Yes", "button No"]);
  await press("Escape");
  await question.waitFor({ state: "hidden" });
  await expect.poll(focused).toContain("Select Section");
  await look();
});

test("by keys alone a user makes an appointment and moves it", async () => {
  await open("phone");
  await tabTo("Activities");
  await press("Enter");
  await expect.poll(focused).toContain('heading "Activities"');
  await look();
  await tabTo('button "Add"');
  await press("Enter");
  await expect.poll(focused).toContain('heading "New activity"');
  await look();
  await tabTo('textbox "Subject"');
  // Text goes through `type`, because `press` takes its argument as the name of a key.
  await page.keyboard.type("Made by keys");
  await tabTo('button "Save"', "Shift+Tab");
  await press("Enter");
  await expect.poll(focused).toContain('heading "Activity"');
  await look();
  await tabTo('combobox "Start"');
  await press("Enter");
  await expect.poll(focused).toContain('dialog "Start"');
  await look();
  await tabTo('listbox "Hour"');
  // Home goes to hour 00 and the arrow to 01. With the minutes at their first value the field
  // reads 01:00.
  await press("Home", "ArrowDown");
  await tabTo('listbox "Min"');
  await press("Home");
  await tabTo('button "Select"', "Shift+Tab");
  await press("Enter");
  await expect.poll(focused).toMatch(/combobox "Start".* 01:00$/);
  await tabTo('button "Back"', "Shift+Tab");
  await press("Enter");
  await expect.poll(focused).toContain('button "Add"');
  await tabTo("Made by keys, 01:00");
  await press("Enter", "Enter");
  await expect.poll(focused).toContain('heading "Activity"');
  await tabTo('combobox "Start"');
  await press("Enter");
  await expect.poll(focused).toContain('dialog "Start"');
  await tabTo('listbox "Hour"');
  // The list starts at the hour chosen before, so one step leads from 01 to 02 and the minutes
  // stay.
  await press("ArrowDown");
  await tabTo('button "Select"', "Shift+Tab");
  await press("Enter");
  await expect.poll(focused).toMatch(/combobox "Start".* 02:00$/);
  await tabTo('button "Back"', "Shift+Tab");
  await press("Enter");
  // The focus is on the appointment at its new time, not where it stood when it was opened.
  await expect.poll(focused).toContain("Made by keys, 02:00");
});

test("a finger isn't led anywhere, also where the back button answers; VoiceOver's press is, and back to the row", async () => {
  await open("phone");
  await page.getByText("Contacts").tap();
  const row = page.getByRole("listitem").filter({ hasText: "Aisha Quigley" });
  await row.tap();
  const heading = page.getByRole("heading", { name: "Contact", exact: true });
  await heading.waitFor();
  await rest(page);
  await page.evaluate(`Quovane.MessageBox.showMessage("Saved")`);
  const message = page.getByRole("dialog");
  await message.and(page.locator(":focus")).waitFor();
  // Stands for the device's back button, which here closes the message and leaves the page open.
  await page.evaluate(() => document.dispatchEvent(new Event("backbutton")));
  await message.waitFor({ state: "hidden" });
  // The button itself takes a second press only after a pause.
  await page.evaluate("Quovane.Router.back()");
  await heading.waitFor({ state: "hidden" });
  await rest(page);
  // Empty means that no element has the focus, neither the list's heading nor the row that was
  // tapped.
  expect(await focused()).toBe("");

  // It gives the focus to nothing that it presses.
  await tabTo("Select Section");
  await press("Enter");
  await menuOpens();
  await press("Escape");
  // Sends a click with no touch before it, which is what sets this press apart from the taps
  // above.
  await row.dispatchEvent("click");
  await expect.poll(focused).toContain('heading "Contact"');
  await rest(page);
  await page.getByRole("button", { name: "Back" }).dispatchEvent("click");
  await expect.poll(focused).toContain("Aisha Quigley");
});
