/*
 * Declares the service that takes usage events by name with optional properties; its default drops
 * them without a word.
 */
import { service } from "#toolkit/classes/service";

/** Sends usage events. */
export interface AnalyticsService {
  trackEvent(event: { eventName: string; properties?: Record<string, unknown> }): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.Analytics": AnalyticsService;
  }
}

export const analyticsService = service("Quovane.Analytics", { trackEvent: () => {} });
