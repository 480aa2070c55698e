import type { Page } from "../device";

/** One action of a native service: gets the calling page and the arguments; throws a text or a record to fail. */
// biome-ignore lint/suspicious/noExplicitAny: the client's arguments are plain data of the service's own form
export type Action = (page: Page, ...args: any[]) => unknown;

export type Service = Record<string, Action>;

/** Answered by an action that answers later, and more than once, with `emit`. */
export const repeats = Symbol("repeats");
