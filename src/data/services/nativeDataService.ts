/*
 * Declares the query for one system setting by its code; the implementation given here asks nobody
 * and answers null at once, so success must expect null.
 */
import type { Answers } from "#toolkit/answer";
import { service } from "#toolkit/classes/service";

/** Asks the server through the native side. */
export interface NativeDataService {
  querySysSettings(config: { code: string } & Answers<[unknown]>): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.nativeApi.DataService": NativeDataService;
  }
}

export const nativeDataService = service("Quovane.nativeApi.DataService", {
  querySysSettings: ({ success }) => success?.(null),
});
