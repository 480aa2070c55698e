import { service } from "#toolkit/classes/service";

/** The application as a whole: its mode, its state, its end. */
export interface ApplicationUtilsService {
  isOnlineMode(): boolean;
  /** Whether no structure has been downloaded yet. */
  isAppEmpty(): boolean;
  isAppSynchronized(): boolean;
  exitApplication(): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.ApplicationUtils": ApplicationUtilsService;
  }
}

export const applicationUtils = service("Quovane.ApplicationUtils", {
  isOnlineMode: () => false,
  isAppEmpty: () => true,
  isAppSynchronized: () => false,
  exitApplication: () => {},
});
