/*
 * Describes the native synchronization service, adds its name to the `Services` registry, and
 * passes `service` two operations: an export that only reports cancellation and an import that
 * resolves to `undefined`.
 */
import type { Answers } from "#toolkit/answer";
import { service } from "#toolkit/classes/service";

/** Synchronization by the phone's native side, of models that the device keeps. */
export interface NativeSynchronizationService {
  export(config: { itemSynchronized?: unknown } & Answers<[unknown?]>): void;
  importEntity(config: { modelName: string } & Record<string, unknown>): Promise<unknown>;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.NativeSynchronization": NativeSynchronizationService;
  }
}

export const nativeSynchronization = service("Quovane.NativeSynchronization", {
  // Neither `success` nor `failure` is called, so a caller that waits through `promised` ends
  // silently and not with an error.
  export: ({ cancelled, scope }) => cancelled?.call(scope),
  importEntity: async () => undefined,
});
