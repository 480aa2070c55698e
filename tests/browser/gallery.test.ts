import { afterAll, describe, expect, test } from "vitest";
import { findBarriers } from "./accessibility";
import { Phone, type PhoneOptions } from "./phone";

const sizes = ["phone", "tablet"] as const satisfies readonly PhoneOptions["size"][];

describe.each(sizes)("on a %s", (size) => {
  const phone = new Phone({ size });
  afterAll(() => phone.close());

  test("every control of the gallery can be read, named and reached by everybody", async () => {
    const contents = await phone.open("gallery.html");
    const links = await contents.locator("nav a").evaluateAll((all) => all.map((link) => link.getAttribute("href")));
    expect(links.length).toBeGreaterThan(3);
    for (const link of links) {
      const page = await phone.open(`gallery.html${link}`);
      expect(await findBarriers(page), `in ${link}`).toEqual([]);
      await page.close();
    }
    expect(phone.errors).toEqual([]);
  });
});
