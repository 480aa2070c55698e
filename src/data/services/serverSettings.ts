/*
 * Declares the lookup of one setting by its code; the function given here calls success with null
 * straight away and never calls failure.
 */
import type { Answers } from "#toolkit/answer";
import { service } from "#toolkit/classes/service";

/** Asks the server for its settings, through the native side. */
export interface ServerSettingsService {
  querySysSettings(config: { code: string } & Answers<[unknown]>): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.nativeApi.DataService": ServerSettingsService;
  }
}

export const serverSettingsService = service("Quovane.nativeApi.DataService", {
  querySysSettings: ({ success }) => success?.(null),
});
