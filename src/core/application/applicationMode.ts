import { service } from "#toolkit/classes/service";

/** In which mode the application works: what rooms below the one that knows ask. */
export const applicationMode = service<{ isOnlineMode(): boolean }>("Quovane.ApplicationUtils", {
  isOnlineMode: () => false,
});
