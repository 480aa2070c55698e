/*
 * Checks that a chosen folder, its conditions and the list's reactions stay in step while the
 * server answers, fails or is overtaken. `openList` puts a real `FolderChoice` on a bare page
 * whose effects push words to the shared `steps`, so an expected array shows which effects came
 * and in what order. Requests for conditions pile up in `asked`, and a test answers them by index,
 * in whatever order it needs.
 */
import { beforeEach, expect, test } from "vitest";
import { ItemNotFoundException, ServerException } from "#core/failures/exceptions";
import { FolderType } from "#core/vocabulary/pages";
import type { FolderFiltersConfig } from "#data/application/listProviders";
import { define, override } from "#toolkit/classes/define";
import { FolderChoice } from "./folderChoice";

let isOnline: boolean;
// Reads the variable at the time of the call, so a test can go offline midway.
override("Quovane.nativeApi.Connection", { statics: { isOnline: () => isOnline } });
define("Quovane.MessageBox", {
  singleton: true,
  showException: (exception: { getMessage(): string }) => steps.push(`error ${exception.getMessage()}`),
});

const steps: string[] = [];
beforeEach(() => {
  isOnline = true;
  steps.length = 0;
});

/** A page without a screen, whose server answers when the test wants it to. */
function openList() {
  const asked: FolderFiltersConfig[] = [];
  const page = {
    isDestroyed: false,
    isMasked: false,
    setMasked: (isMasked: boolean) => Object.assign(page, { isMasked }),
    // The way leads from `choose` through the page back to the choice. `choice` is declared
    // further down, which works because this runs only once a folder is chosen.
    initializeFolderFilters: () => choice.askForFilters(),
    getFoldersDataInstance: () => ({ getFilters: (config: FolderFiltersConfig) => void asked.push(config) }),
    getCancellationId: (key: string) => key,
    saveFolderProfileData: () => steps.push(`keep ${choice.folder?.id ?? "none"}`),
    updateResultPanel: () => steps.push("name"),
    loadData: () => steps.push(`read ${choice.filters ?? "all"}`),
  };
  const choice = new FolderChoice(page);
  const choose = (id: string | null) =>
    choice.choose(id === null ? null : { id, name: id, type: FolderType.Static, parent: null });
  return { page, choice, choose, asked };
}

const follow = (id: string) => ["name", `read of ${id}`, `keep ${id}`];

test("the list follows once the server has said what is in the folder, and at once when there is none", async () => {
  const { page, choose, asked } = openList();
  const chosen = choose("a");
  expect([steps, page.isMasked]).toEqual([[], true]);
  asked[0]?.success?.("of a");
  await chosen;
  expect([steps.splice(0), page.isMasked]).toEqual([follow("a"), false]);
  await choose(null);
  // No folder needs no question: `asked` still has just the one request for "a".
  expect([steps.splice(0), asked.length]).toEqual([["name", "read all", "keep none"], 1]);
  // Offline the folder "b" is dropped before anything is asked, hence the same steps as for null.
  isOnline = false;
  await choose("b");
  expect(steps).toEqual(["name", "read all", "keep none"]);
});

// With a folder that is gone "keep none" comes twice: `askForFilters` saves when it drops the
// folder, and `choose` saves again after the reading. With the other failure `choose` returns
// early, so the list is not read anew.
test.each([
  ["gone is forgotten", ItemNotFoundException, ["keep none", "name", "read all", "keep none"], undefined],
  ["out of reach leaves the one before in force", ServerException, ["error closed"], "a"],
])("a folder that is %s", async (_case, Failure, expected, left) => {
  const { page, choice, choose, asked } = openList();
  const chosen = choose("a");
  asked[0]?.success?.("of a");
  await chosen;
  steps.length = 0;
  const next = choose("b");
  asked[1]?.failure(Failure.create({ message: "closed" }));
  await next;
  expect([steps, choice.folder?.id, choice.filters, page.isMasked]).toEqual([
    expected,
    left,
    left ? "of a" : null,
    false,
  ]);
});

test("a choice that was changed meanwhile is passed over, whatever becomes of it", async () => {
  const { page, choice, choose, asked } = openList();
  const overtaken = choose("a");
  const chosen = choose("b");
  // The late failure shows no message and leaves the mask on, because the request for "b" is still
  // under way.
  asked[0]?.failure(ServerException.create({ message: "closed" }));
  await expect(overtaken).rejects.toThrow("without an answer");
  expect([steps, page.isMasked]).toEqual([[], true]);
  asked[1]?.success?.("of b");
  await chosen;
  expect(steps.splice(0)).toEqual(follow("b"));

  const cleared = choose("c");
  // Cancels the choice and its request, so the answer that follows can't bring "c" or its
  // conditions back.
  choice.forget();
  asked[2]?.success?.("of c");
  await expect(cleared).rejects.toThrow("without an answer");
  expect([steps, choice.folder, choice.filters, page.isMasked]).toEqual([[], null, null, false]);
});
