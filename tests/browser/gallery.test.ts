/*
 * Runs the shared checks at phone size, then measures single letters of a Hebrew text.
 */
import { expect, test } from "vitest";
import { tryGallery } from "./galleryRules";
import { Phone } from "./phone";

tryGallery("phone");

test("a text runs as its own letters do, and stands where all texts stand", async () => {
  const phone = new Phone();
  const page = await phone.open("gallery.html?culture=he-IL#empty");
  await expect.poll(() => page.evaluate("document.documentElement.lang")).toBe("he-IL");
  const places = await page.evaluate(() => {
    const text = document.body.appendChild(document.createElement("p"));
    text.textContent = "למחוק?";
    const leftOf = (index: number) => {
      const range = new Range();
      range.setStart(text.firstChild as Text, index);
      range.setEnd(text.firstChild as Text, index + 1);
      return range.getBoundingClientRect().left;
    };
    // Read from the right, letter 0 lies to the right of the question mark at 5, whose left edge
    // at 0 shows the text standing at the page's left.
    return { isRead: leftOf(0) > leftOf(5), left: leftOf(5) };
  });
  expect(places).toEqual({ isRead: true, left: 0 });
  await phone.close();
});
