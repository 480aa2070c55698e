/*
 * Declares the service that loads simple lookups by model name; the implementation given here
 * loads nothing and calls success at once in the caller's scope.
 */
import type { Answers } from "#toolkit/answer";
import { service } from "#toolkit/classes/service";

/** Holds all records of the simple lookups in memory. */
export interface LookupCacheService {
  load(config: { modelNames: string[]; proxy: string | null; cancellationId?: string | null } & Answers): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.LookupCache": LookupCacheService;
  }
}

export const lookupCacheService = service("Quovane.LookupCache", {
  load: ({ success, scope }) => success?.call(scope),
});
