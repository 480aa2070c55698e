/*
 * Drives the communications page of the gallery by touch and checks what the sheets offer and what
 * a choice hands on. The calling function and the mail manager are replaced in the page, so both
 * kinds of choice end up in one list, `heard`, in the order in which they were made. The second
 * test needs no taps: it builds components in the page, reads their text and destroys them.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openGalleryEach } from "./phone";

let page: Page;
openGalleryEach("communications", (opened) => {
  page = opened;
});

test("a number chosen is dialled, an address is written to, and columns without a number aren't offered", async () => {
  await page.evaluate(`(() => {
    heard = [];
    Quovane.util.callByPhone = (number) => heard.push(number);
    Quovane.EmailManager.Manager = { sendEmail: ({ to }) => heard.push(to) };
  })()`);
  const sheet = page.getByRole("dialog");
  // The labels are read before the choice and the closing tap, while the sheet still shows them.
  // `exact` keeps "Call" from also matching "Call the office".
  const choose = async (opening: string, choice: string) => {
    await page.getByRole("button", { name: opening, exact: true }).first().tap();
    await page.evaluate(() => stage.settle());
    const labels = await sheet.locator("label:visible").allInnerTexts();
    await sheet.getByRole("button", { name: choice, exact: true }).first().tap();
    await sheet.getByRole("button", { name: "Close" }).tap();
    await page.evaluate(() => stage.settle());
    return labels;
  };
  // Array elements are awaited from left to right, so `heard` is read after the three choices.
  expect([
    await choose("Call", "+49 721 55500"),
    await choose("Write", "Send email"),
    await choose("Call the office", "Call"),
    await page.evaluate("heard"),
  ]).toEqual([
    ["Mobile phone", "Work phone"],
    ["E-mail"],
    ["Business Phone", "Fax"],
    ["+49 721 55500", "andrea@lindqvist.example", "+49 721 55500"],
  ]);
});

test("what is given as a picker or a strip of totals is made shows, whatever the order of its options", async () => {
  const shown = await page.evaluate(`(() => {
    const { CommunicationPicker, SummariesPanel } = Quovane;
    const way = { get: (name) => ({ Kind: "Fax", Number: "112" })[name] };
    const actionConfig = { name: "Phone", labelColumn: "Kind", valueColumn: "Number" };
    const made = [
      new CommunicationPicker({ data: [way], viewFieldViewType: "phone", actionConfig }),
      new CommunicationPicker({ actionConfig, viewFieldViewType: "phone", data: [way] }),
      new SummariesPanel({ data: [{ caption: "Amount", value: "" }], noDataLabel: "none" }),
    ];
    const texts = made.map(({ element }) => element.dom.textContent);
    for (const component of made) component.destroy();
    return texts;
  })()`);
  const picker = expect.stringMatching(/Phone Numbers.*Fax.*112/);
  // The empty value gives way to `noDataLabel`, hence "Amount" followed by "none".
  expect(shown).toEqual([picker, picker, "Amountnone"]);
});
