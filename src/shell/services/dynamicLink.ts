/*
 * Ties the name of the link service to its type, and gives service an object whose two methods do
 * nothing.
 */
import { service } from "#toolkit/classes/service";

/** Opens the links that lead into the application. */
export interface DynamicLinkService {
  initialize(): void;
  unsubscribeFromEvents(): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.nativeApi.DynamicLink": DynamicLinkService;
  }
}

export const dynamicLinkService = service("Quovane.nativeApi.DynamicLink", {
  initialize: () => {},
  unsubscribeFromEvents: () => {},
});
