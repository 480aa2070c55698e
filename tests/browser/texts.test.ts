/*
 * Checks on a real page that the text files of two cultures can be fetched and begin as expected,
 * and that markup is turned into plain text without its handlers running.
 */
import { expect, test } from "vitest";
import { Phone } from "./phone";

type Script = any;

test("each culture's texts stand beside the entry pages", async () => {
  const phone = new Phone();
  const page = await phone.open();
  const heads = await page.evaluate(async () => {
    const answers = ["en-GB", "vi-VN"].map((culture) => fetch(`resources/${culture}.js`));
    const texts = (await Promise.all(answers)).map((answer) => answer.text());
    return (await Promise.all(texts)).map((text) => text.slice(0, 67));
  });
  // The expected beginning is 67 characters long, just what `slice` keeps. Equal beginnings fall
  // together in the set, so one entry stands for both files.
  expect(new Set(heads)).toEqual(new Set(["Quovane.Globalization.GlobalizationManager.LocalizableResources = {"]));
  await phone.close();
});

test("the text of markup is read without running it", async () => {
  const phone = new Phone();
  const page = await phone.open();
  const result = await page.evaluate(async () => {
    const { Quovane } = globalThis as Script;
    const text = Quovane.String.getTextFromHtml(
      '<p> a &amp; <b>b</b></p><img src="x" onerror="globalThis.ran = true"> ',
    );
    // An image fails to load only some time later, so a handler that was going to run gets 50 ms
    // to do so.
    await new Promise((resolve) => setTimeout(resolve, 50));
    return [text, (globalThis as Script).ran, Quovane.String.getTextFromHtml("")];
  });
  expect(result).toEqual(["a & b", undefined, ""]);
  await phone.close();
});
