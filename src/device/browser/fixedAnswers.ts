import { type Answers, run } from "#toolkit/answer";

/** Operations that answer at once with what holds for a browser: through `success`, or through `callback`. */
export const succeed =
  (...values: unknown[]) =>
  ({ success, scope }: Answers<unknown[]> = {}) =>
    run(success, scope, values);
export const tell =
  (...values: unknown[]) =>
  ({ callback, scope }: Answers<unknown[]> = {}) =>
    run(callback, scope, values);
