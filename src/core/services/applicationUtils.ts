import type { Answers } from "#toolkit/answer";
import { service } from "#toolkit/classes/service";

/** The application as a whole: its mode, its state, its end. */
export interface ApplicationUtilsService {
  isOnlineMode(): boolean;
  /** Whether no structure has been downloaded yet. */
  isAppEmpty(): boolean;
  isAppSynchronized(): boolean;
  exitApplication(): void;
  /** Wipes all that the device keeps for the signed-in user. */
  clearApplicationData(config: Answers): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.ApplicationUtils": ApplicationUtilsService;
  }
}

export const applicationUtilsService = service("Quovane.ApplicationUtils", {
  isOnlineMode: () => false,
  isAppEmpty: () => true,
  isAppSynchronized: () => false,
  exitApplication: () => {},
  clearApplicationData: ({ success, scope }) => success?.call(scope),
});
