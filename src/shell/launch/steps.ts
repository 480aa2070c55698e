import { asyncManager } from "#core/collections/asyncManager";

/** Starts the next step. A step that doesn't call it ends the whole. */
export type Next = () => void;
/** The names of an object's steps. */
export type StepOf<O> = { [Name in keyof O]: O[Name] extends (next: Next) => void ? Name : never }[keyof O];

/** Runs operations of an object by name, one after the other. The browser's timeline shows how long each has taken. */
export function runSteps<O extends object>(object: O, names: readonly StepOf<O>[], done?: Next): void {
  const steps = names.map((name) => (next: Next) => {
    const start = performance.now();
    (object[name] as (next: Next) => void)(() => {
      performance.measure(String(name), { start });
      next.call(object);
    });
  });
  asyncManager.callInOrder(done ? [...steps, done] : steps, object);
}
