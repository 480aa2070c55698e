import { enter } from "#toolkit/classes/registry";

// biome-ignore lint/suspicious/noExplicitAny: steps take any arguments and run on any scope
type StepFunction = (this: any, next: (this: unknown) => void, ...args: any[]) => unknown;

/** A step with further arguments; a list of them is spread. */
export interface StepRecord {
  method: StepFunction;
  args?: unknown;
}
export type Step = StepFunction | StepRecord | null | undefined;

interface Chain {
  args: Step[];
  scope: unknown;
}

/** Runs steps that wait: one after another, or one for each item of a list. */
export const asyncManager = {
  /** Takes (steps, scope) or (step, step, …, scope); a list given is the chain's own from then on. */
  convertArguments(...given: unknown[]): Chain {
    if (Array.isArray(given[0])) return { args: given[0], scope: given[1] };
    return { args: given.slice(0, -1) as Step[], scope: given.at(-1) };
  },

  /**
   * Runs the first step and hands it the function that goes on. Later steps run on the scope on which that function was
   * called; the list empties as the chain advances.
   */
  callInOrder(...given: unknown[]): void {
    const { args: steps, scope } = asyncManager.convertArguments(...given);
    const step = steps.shift();
    const next = function (this: unknown) {
      asyncManager.callInOrder(steps, this);
    };
    if (typeof step === "function") step.call(scope, next);
    else if (typeof step?.method === "function") {
      step.method.call(scope, next, ...(Array.isArray(step.args) ? step.args : [step.args]));
    }
  },

  /** Runs the function for every item at once; when each has reported its end, the last function runs. */
  each<T>(
    list: readonly T[],
    visit: (complete: () => void, item: T, index: number) => unknown,
    completeAll: () => unknown,
    scope?: unknown,
  ): void {
    const items = [...list];
    let completed = 0;
    const complete = () => {
      if (++completed === items.length) completeAll.call(scope);
    };
    if (items.length === 0) completeAll.call(scope);
    for (const [index, item] of items.entries()) visit.call(scope, complete, item, index);
  },
};

enter(asyncManager, ["Quovane.AsyncManager"]);
