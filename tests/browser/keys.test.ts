import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { readPressable } from "./accessibility";
import { Phone, type PhoneOptions } from "./phone";
import { openSignedIn } from "./signedIn";
import { rest } from "./user";

let phone: Phone;
let page: Page;
afterEach(() => phone.close());

const open = async (size: PhoneOptions["size"]) => {
  phone = new Phone({ size });
  page = await openSignedIn(phone, "offline");
};
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
/** What has the focus, as it is called. */
const focused = () =>
  page.evaluate(() => {
    const element = document.activeElement as HTMLInputElement;
    return element.ariaLabel ?? element.labels?.[0]?.textContent ?? element.textContent.trim();
  });
/** Goes on with Tab until what has the focus begins with such a name. */
const tabTo = async (name: string, key = "Tab") => {
  const passed: string[] = [];
  while (!passed.at(-1)?.startsWith(name)) {
    if (passed.length > 40) throw new Error(`No "${name}" among ${passed.join(", ")}`);
    await press(key);
    passed.push(await focused());
  }
};
/** All that can be pressed has a name, and nothing lies over it. */
const look = async () => {
  await rest(page);
  const found = await readPressable(page);
  expect(found.filter((control) => /(WITHOUT A NAME|COVERED)$/.test(control))).toEqual([]);
  return found;
};

test("by keys alone a user chooses a section, and on a tablet opens a record there and comes back to it", async () => {
  await open("tablet");
  await tabTo("Contacts");
  await press("Enter");
  await expect.poll(focused).toBe("Contacts");

  // What lies beneath the open menu is out of reach, and Escape leads back there.
  await tabTo("Select Section", "Shift+Tab");
  await press("Enter");
  await expect.poll(async () => (await look())[0]).toBe("listitem Activities");
  await press("Escape");
  await expect.poll(focused).toBe("Select Section");

  await look();
  await tabTo("Aisha Quigley");
  await press("Enter");
  await expect.poll(focused).toBe("Contact");
  await look();
  await tabTo("Edit – Account");
  await tabTo("Back", "Shift+Tab");
  await press("Enter");
  await expect.poll(focused).toContain("Aisha Quigley");
});
