import { environment } from "./environment";

/** How a caller wants its answer: `success` or `failure`, and `callback` after either, all run on `scope`. */
export interface Answers<Results extends unknown[] = []> {
  success?: ((...results: Results) => void) | null;
  // biome-ignore lint/suspicious/noExplicitAny: each operation documents its failures
  failure?: ((exception: any) => void) | null;
  callback?: ((...results: Partial<Results>) => void) | null;
  scope?: unknown;
}

class Silence extends Error {}

/** Thrown by work that ends without an answer: cancelled, vetoed, or overtaken by the end of its owner. */
export function endSilently(): never {
  throw new Silence("ended without an answer");
}

let asFailure = (error: unknown): unknown => error;

/** Says what a caller's `failure` gets for an error of the work; the failures of our system do that later. */
export function convertFailures(convert: (error: unknown) => unknown): void {
  asFailure = convert;
}

/**
 * Joins work written with values and promises to a caller that passed callbacks. It answers once: within the call when
 * the work was done within the call. What the caller's own callback throws is an uncaught error and no failure.
 */
export function answer<Results extends unknown[] | []>(
  answers: Answers<Results>,
  work: () => Promise<Results> | Results,
): void {
  const succeed = (results: Results) => {
    run(answers.success, answers.scope, results);
    run(answers.callback, answers.scope, results);
  };
  const fail = (error: unknown) => {
    if (error instanceof Silence) return;
    if (!answers.failure && !answers.callback) environment.reportUncaught(error);
    if (answers.failure) run(answers.failure, answers.scope, [asFailure(error)]);
    run(answers.callback, answers.scope, []);
  };
  let outcome: Promise<Results> | Results;
  try {
    outcome = work();
  } catch (error) {
    fail(error);
    return;
  }
  if (isPromise(outcome)) outcome.then(succeed, fail);
  else succeed(outcome);
}

/** True for promises of another script context too. */
function isPromise<T>(value: Promise<T> | T): value is Promise<T> {
  return typeof (value as Promise<T> | undefined)?.then === "function";
}

/** Calls a callback on its scope; what it throws is reported as uncaught. */
// biome-ignore lint/suspicious/noExplicitAny: callbacks take any arguments
export function run(callback: ((...args: any[]) => void) | null | undefined, scope: unknown, args: unknown[]): void {
  if (!callback) return;
  try {
    callback.apply(scope, args);
  } catch (error) {
    environment.reportUncaught(error);
  }
}

/** Turns an operation that takes `success` and `failure` into a promise of its first result. */
export function promised<T>(
  // biome-ignore lint/suspicious/noExplicitAny: each operation documents its failures
  start: (answers: { success: (result: T) => void; failure: (exception: any) => void }) => void,
): Promise<T> {
  return new Promise((success, failure) => start({ success, failure }));
}
