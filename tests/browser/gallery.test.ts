import { readdirSync } from "node:fs";
import { join } from "node:path";
import { afterAll, describe, expect, test } from "vitest";
import { root } from "../../scripts/install.js";
import { findBarriers } from "./accessibility";
import { Phone } from "./phone";

const groups = readdirSync(join(root, "dev/gallery/groups")).map((name) => name.replace(/\.ts$/, ""));

describe.each(["phone", "tablet"] as const)("on a %s", (size) => {
  const phone = new Phone({ size });
  afterAll(() => phone.close());

  test.each(groups)("every control of the group %s can be read, named and reached by everybody", async (group) => {
    const page = await phone.open(`gallery.html#${group}`);
    expect(await findBarriers(page)).toEqual([]);
    expect(phone.errors).toEqual([]);
    await page.close();
  });
});
