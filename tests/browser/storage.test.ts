/*
 * Follows one user through a damaged database: the test spoils the file on disk, opens the main
 * page again and answers the question that appears. Yes leads to a new sign-in and puts the old
 * file aside, while No only brings the question back.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, inject, test } from "vitest";
import { damage } from "../damage";
import { Phone } from "./phone";
import { openSignedIn, patience } from "./signedIn";
import { button, choose, openSection, signIn } from "./user";

let phone: Phone;
afterEach(() => phone.close());

test("whose database is damaged begins anew when they agree, and the old one lies aside", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "offline");
  const contact = await openSection(page, "Contact", "Contacts");
  const folder = join(inject("devices"), phone.name, "persistent");
  // Matches "damaged-1-client.db" but not "client.db", the one in use.
  const aside = () => readdirSync(folder).filter((name) => /^damaged.*db$/.test(name));
  const question = page.getByText("The data on this device is damaged");
  const spoil = async (table?: string) => {
    await page.goto("about:blank");
    // Which closes the database.
    await phone.control("snapshot");
    damage(join(folder, "client.db"), table);
    await page.goto(phone.address("MobileMainPage.html"));
  };

  // With one table spoiled the page still opens, and the question comes with the synchronization;
  // after the second damage it comes without one.
  await spoil("Contact");
  await choose(page, "Settings");
  await button(page, "Synchronization").tap();
  await question.waitFor();
  await button(page, "Yes").tap();
  await button(page, "Continue").tap();
  await signIn(page, "ann", inject("password"));
  await page.waitForURL(/MobileMainPage/, patience);
  expect(await openSection(page, "Contact", "Contacts")).toBe(contact);

  await spoil();
  await question.waitFor();
  await button(page, "No").tap();
  await page.waitForURL(/LoginPage/);
  await question.waitFor();
  const hasRestarted = page.waitForEvent("load");
  // On the login page No loads the page anew, and the question returns.
  await button(page, "No").tap();
  await hasRestarted;
  await question.waitFor();
  await button(page, "Yes").tap();
  await button(page, "Continue").waitFor();
  // Two files for two times Yes; the refusals in between added none.
  expect(aside()).toEqual(["damaged-1-client.db", "damaged-2-client.db"]);
}, 180_000);
