/*
 * Checks when a question still hears its answer and what becomes of the mask. The owner made here
 * can be changed between asking and settling, and `ask` goes through a turn as real callers do:
 * begin, wait, end. What it hears is recorded, with silence told apart from a failure.
 */
import { expect, test } from "vitest";
import { isSilence } from "./answer";
import { Turns } from "./turns";

/** Somebody who asks, and what can't be touched meanwhile. */
function makeOwner() {
  const owner = { isDestroyed: false, served: "first", getServed: () => owner.served, isMasked: false };
  const masked = { setMasked: (isMasked: boolean) => Object.assign(owner, { isMasked }) };
  const questions = new Turns(owner);
  const heard: unknown[] = [];
  const ask = async (answer: Promise<unknown>) => {
    const turn = questions.begin(masked);
    try {
      heard.push(await turn.wait(answer));
    } catch (error) {
      heard.push(isSilence(error) ? "silence" : error);
    } finally {
      // Runs after silence too, but takes the mask off only while the turn is current.
      turn.end();
    }
  };
  return { owner, questions, heard, ask };
}

// The last column is the mask afterwards: a newer question, still pending, keeps it on, while
// cancelling takes it off at once.
test.each<[string, (page: ReturnType<typeof makeOwner>) => unknown, heard: unknown, isMasked: boolean]>([
  ["nothing else has happened", () => {}, "answer", false],
  ["a newer one was asked", ({ ask }) => void ask(new Promise(() => {})), "silence", true],
  ["nobody wants it any more", ({ questions }) => questions.cancel(), "silence", false],
  ["its owner serves something else", ({ owner }) => Object.assign(owner, { served: "second" }), "silence", true],
  ["its owner is gone", ({ owner }) => Object.assign(owner, { isDestroyed: true }), "silence", true],
])("when %s, a question is answered as follows", async (_case, happen, expected, isMasked) => {
  // A failure is recorded as its value, "answer", so both rounds share one expectation; an
  // outdated turn must turn either into silence.
  for (const fails of [false, true]) {
    const page = makeOwner();
    let settle = () => {};
    const asked = page.ask(
      new Promise((succeed, fail) => {
        settle = () => (fails ? fail : succeed)("answer");
      }),
    );
    // The mask is on before `ask` first awaits.
    expect(page.owner.isMasked).toBe(true);
    happen(page);
    settle();
    await asked;
    expect([page.heard, page.owner.isMasked]).toEqual([[expected], isMasked]);
  }
});

test("a callback runs only while its answer is wanted", () => {
  const { questions } = makeOwner();
  const heard: number[] = [];
  // Both turns begin before either callback runs, so the first is already outdated when it gets 1.
  const [first, second] = [1, 2].map(() => questions.begin().only((answer: number) => heard.push(answer)));
  first?.(1);
  second?.(2);
  expect(heard).toEqual([2]);
});
