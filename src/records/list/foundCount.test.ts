/*
 * Checks what the panel shows of the chosen conditions and of the number of records found, and
 * that late answers don't overwrite newer ones. The page keeps all of this in the single string
 * `shown`, so whatever wrote last is what a test sees. Counts wait in `counts` until a test
 * answers them by index.
 */
import { expect, test } from "vitest";
import { type CountedPage, FoundCount } from "./foundCount";

/** A page without a screen, with two conditions; it counts when the test wants it to. */
function openList() {
  const counts: Parameters<CountedPage["getTotalCount"]>[0][] = [];
  const page = {
    isDestroyed: false,
    folder: null as { name: string } | null,
    extendedFilters: { filters: { subfilters: [1, 2] } },
    isFiltered: true,
    shown: "",
    hasExtendedFilters: () => page.isFiltered,
    hasFolderFilters: () => page.folder !== null,
    getSummariesCount: async () => 3,
    getTotalCount: (config: (typeof counts)[0]) => void counts.push(config),
    getView: () => ({
      hideResultPanel: () => void Object.assign(page, { shown: "the search" }),
      // The numbers are those of filters, folders and summaries: "2,0,3" is two filters, no folder
      // and three summaries.
      showResultPanel: (...numbers: unknown[]) => {
        page.shown = numbers.join();
        return {
          setConfig: ({ title }: { title: string }) => Object.assign(page, { shown: `${page.shown} ${title}` }),
        };
      },
      setFoundResultCount: (count: number | null) => void Object.assign(page, { shown: `found ${count}` }),
    }),
  };
  return { page, found: new FoundCount(page), counts };
}

test("the panel has the numbers of what is chosen by now, and the folder's name", async () => {
  const { page, found } = openList();
  await found.show();
  expect(page.shown).toBe("2,0,3");
  page.folder = { name: "Mine" };
  await found.show();
  expect(page.shown).toBe("2,1,3 Mine");
  // Still waits for the summaries when the next call begins a newer turn. That one has no
  // conditions left and hides the panel at once, and the overtaken one is rejected before it could
  // show its numbers again.
  const late = found.show();
  Object.assign(page, { folder: null, isFiltered: false });
  await found.show();
  await expect(late).rejects.toThrow("without an answer");
  expect(page.shown).toBe("the search");
});

test("only the newest count is shown, and none where a folder was chosen or nobody could count", async () => {
  const { page, found, counts } = openList();
  const [old, newest] = [found.update(), found.update()];
  counts[1]?.success?.(7);
  await newest;
  counts[0]?.success?.(9);
  await expect(old).rejects.toThrow("without an answer");
  expect(page.shown).toBe("found 7");
  const failed = found.update();
  counts[2]?.failure(new Error("closed") as never);
  await failed;
  expect(page.shown).toBe("found null");
  // Puts a number back first, so the null that follows can only come from the cancelled count.
  const again = found.update();
  counts[3]?.success?.(7);
  await again;
  const told = found.update();
  counts[4]?.cancelled?.(new Error("of which the user was told"));
  await told;
  expect(page.shown).toBe("found null");
  const named = found.update();
  page.folder = { name: "Mine" };
  // Marks the folder as named before the count is answered, so the 8 doesn't replace "Mine".
  await found.show();
  counts[5]?.success?.(8);
  await named;
  expect(page.shown).toBe("2,1,3 Mine");
});
