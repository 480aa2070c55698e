/*
 * Gives callers one place to load and save the settings row, both answered through callbacks. The
 * operations registered here touch no storage: loading answers null and saving simply succeeds.
 */
import type { SettingsRecord } from "#core/user/currentUserInfo";
import type { Answers } from "#toolkit/answer";
import { service } from "#toolkit/classes/service";

/** Keeps the row of the application's settings. */
export interface SettingsManagerService {
  load(config: Answers<[SettingsRecord | null]>): void;
  /** Writes the columns given. */
  save(config: { data: Record<string, unknown> } & Answers): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.MobileSettingsManager": SettingsManagerService;
  }
}

export const settingsManagerService = service("Quovane.MobileSettingsManager", {
  // Callers must cope with null, and may leave out the callback.
  load: ({ success }) => success?.(null),
  save: ({ success }) => success?.(),
});
