import { readdirSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { root } from "../../scripts/install.js";
import { findBarriers } from "./accessibility";
import { openGalleryEach } from "./phone";

const groups = readdirSync(join(root, "dev/gallery/groups")).map((name) => name.replace(/\.ts$/, ""));

describe.each(["phone", "tablet"] as const)("on a %s", (size) => {
  let page: Page;
  openGalleryEach("empty", (opened) => (page = opened), size);

  test.each(groups)("every control of the group %s can be read, named and reached by everybody", async (group) => {
    await page.evaluate((group) => stage.show(group), group);
    expect(await findBarriers(page)).toEqual([]);
  });
});
