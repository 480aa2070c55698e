import { isSilence, run } from "#toolkit/answer";
import { Choices } from "./choices";
import type { FullRun } from "./fullRun";

export type Step = (sync: FullRun) => Promise<void>;
/** A step as scripts know it: it is given what comes next. `cancelled` runs in its place where the run ends with the step. */
export type PublishedStep = (next: () => void, cancelled?: () => void) => void;

/** The module of the full run with its steps, which scripts may replace by name. */
export function withSteps<Steps extends Record<string, Step>>(steps: Steps) {
  class Module extends Choices {}
  for (const [name, step] of Object.entries(steps)) {
    const publishedStep = function (this: typeof Module, next: () => void, cancelled?: () => void) {
      const sync = this.latestSync as FullRun;
      step(sync).then(
        () => run(next, this, []),
        async (error) => {
          if (!isSilence(error)) await sync.fail(error);
          run(cancelled, this, []);
        },
      );
    };
    Object.defineProperty(Module, name, { value: publishedStep, writable: true, configurable: true });
  }
  return Module as typeof Module & Record<keyof Steps, PublishedStep>;
}
