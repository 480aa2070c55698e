/*
 * Tests Totals against a hand-made page, without a real view or data provider. openList wires the
 * two together in both directions, as Totals calls page methods that lead back to it. Values stay
 * pending until a test settles them through `asked`, which makes the order of answers
 * controllable.
 */
import { expect, test } from "vitest";
import type { SummaryItem } from "#data/application/listProviders";
import { Totals } from "./totals";

/** A page without a screen, whose totals come when the test wants them to. */
function openList() {
  // One entry for each call of getSummariesValues, in the order of the calls.
  const asked: { resolve(values: readonly SummaryItem[]): void; reject(error: Error): void }[] = [];
  const panel = {
    shown: {} as { hidden?: boolean; data?: readonly SummaryItem[] },
    isMasked: false,
    setMasked: (isMasked: boolean) => void Object.assign(panel, { isMasked }),
    setConfig: (config: object) => void Object.assign(panel.shown, config),
  };
  const button = { text: "", setConfig: (config: { text: string }) => Object.assign(button, config) };
  const page = {
    isDestroyed: false,
    count: 2,
    kept: null as boolean | null,
    getSummariesCount: async () => page.count,
    getSummariesValues: () =>
      new Promise<readonly SummaryItem[]>((resolve, reject) => void asked.push({ resolve, reject })),
    getSummariesDataInstance: () => ({ getValues: async () => [{ caption: "Amount" }] }),
    // `totals` is declared further down, which works because these functions run only after
    // openList has created it.
    showSummariesPanel: (tapped: never, isVisible: boolean) => totals.show(tapped, isVisible),
    updateSummaries: () => totals.update(),
    saveSummariesProfileData: () => Object.assign(page, { kept: totals.areEnabled }),
    // The null stands for a button that a view lacks; Totals.show has to skip it.
    getView: () => ({ getSummariesPanel: () => panel, getSummaryButtons: () => [button, null] }),
  };
  const totals = new Totals(page);
  return { page, totals, panel, button, asked };
}

test("totals are switched on and off, and a button says how many there are", async () => {
  const { page, totals, panel, button, asked } = openList();
  totals.toggle(button as never);
  // No waiting is needed here: masking, asking for values and saving the profile all happen before
  // toggle returns.
  expect([panel.isMasked, asked.length, page.kept]).toEqual([true, 1, true]);
  await expect.poll(() => [button.text, panel.shown.hidden]).toEqual(["2", false]);
  totals.toggle(button as never);
  // Nobody wants to know any more how many there are.
  totals.toggle(button as never);
  // Off, on, off: the count asked for in between is still pending when the last turn begins. Were
  // it let through, the text would end as "2".
  totals.toggle(button as never);
  await expect.poll(() => [button.text, panel.shown.hidden, page.kept]).toEqual(["", true, false]);
  page.count = 0;
  await totals.show(null, true);
  // A count of 0 is still written on the button, but the panel is hidden.
  expect([button.text, panel.shown.hidden]).toEqual(["0", true]);
});

test("they are those of the newest records, or captions alone where they can't be worked out", async () => {
  const { totals, panel, asked } = openList();
  const [old, newest] = [totals.update(), totals.update()];
  asked[0]?.resolve([{ caption: "Amount", value: 1 }]);
  await expect(old).rejects.toThrow("without an answer");
  // The overtaken answer neither fills the panel nor lifts the mask, which now belongs to the
  // second update.
  expect([panel.shown.data, panel.isMasked]).toEqual([undefined, true]);
  asked[1]?.reject(new Error("closed"));
  // Resolves although the values failed, since Totals then asks the provider with useEmptyValues
  // and gets the caption alone.
  await newest;
  expect([panel.shown.data, panel.isMasked]).toEqual([[{ caption: "Amount" }], false]);
});
