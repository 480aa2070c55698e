import { environment } from "./environment";

/** How a caller wants its answer: `success` or `failure`, and `callback` after either; all run on `scope`. */
export interface Answers<Results extends unknown[] = []> {
  success?: ((...results: Results) => void) | null;
  // biome-ignore lint/suspicious/noExplicitAny: each operation documents its failures
  failure?: ((exception: any) => void) | null;
  callback?: ((...results: Partial<Results>) => void) | null;
  /**
   * Runs in place of the others when the work ended without an answer: cancelled, vetoed, or its owner gone. It gets a failure
   * where there was one of which the application itself tells the user.
   */
  cancelled?: ((toldFailure?: unknown) => void) | null;
  scope?: unknown;
}

class Silence extends Error {
  override readonly name = "Silence";

  constructor(readonly toldFailure?: unknown) {
    super("ended without an answer");
  }
}

/** Ends work that answers nobody: cancelled, vetoed, or overtaken by the end of its owner. */
export function endSilently(): never {
  throw new Silence();
}

/** Whether this is such an end, and no failure. A `catch` around work that can be cancelled throws it on. */
export function isSilence(error: unknown): boolean {
  return error instanceof Silence;
}

/** Why work ended without an answer, where the application itself tells the user of that. */
export function toldFailureOf(error: unknown): unknown {
  return error instanceof Silence ? error.toldFailure : undefined;
}

// Where nobody waits for such work, nothing is uncaught.
environment.windowEvents.addEventListener("unhandledrejection", (event) => {
  if (!isSilence((event as PromiseRejectionEvent).reason)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
});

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
    if (isSilence(error)) {
      run(answers.cancelled, answers.scope, [toldFailureOf(error)]);
      return;
    }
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

/** What `promised` hands to the operation. */
export type PromiseAnswers<T> = {
  success: (result: T) => void;
  // biome-ignore lint/suspicious/noExplicitAny: each operation documents its failures
  failure: (exception: any) => void;
  cancelled: (toldFailure?: unknown) => void;
};

/**
 * Turns an operation that answers through callbacks into a promise of its first result. Work that ends without an answer
 * ends whoever waits for it in the same way: no line after the `await` runs, but every `finally`.
 */
export function promised<T>(start: (answers: PromiseAnswers<T>) => void): Promise<T> {
  return new Promise((success, failure) =>
    start({ success, failure, cancelled: (told) => failure(new Silence(told)) }),
  );
}

/**
 * Gives a call's configuration a callback of the call's own. Engines expect a function that is written behind `object.name =`
 * to stay for good: it would keep the call's whole answer until memory runs short.
 */
export function setCallback<C extends object, K extends keyof C>(
  config: C,
  name: K,
  callback: NonNullable<C[K]>,
): void {
  config[name] = callback;
}

/**
 * Calls a function of a script, which answers through the callbacks that it gets. One that throws instead has failed, also if it
 * has waited before; what it throws after its answer is an uncaught error.
 */
export function callScript(
  answers: PromiseAnswers<unknown>,
  call: (answers: PromiseAnswers<unknown>) => unknown,
): void {
  let hasAnswered = false;
  const noting =
    <Args extends unknown[]>(callback: (...args: Args) => void) =>
    (...args: Args) => {
      hasAnswered = true;
      callback(...args);
    };
  const { success, failure, cancelled } = answers;
  const given = { success: noting(success), failure: noting(failure), cancelled: noting(cancelled) };
  const thrown = (error: unknown) => (hasAnswered ? environment.reportUncaught(error) : failure(error));
  answer({ failure: thrown, cancelled }, () => call(given) as []);
}
