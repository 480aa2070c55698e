/*
 * Passes usage events to the platform's `Manager`, adding the current connection type to their
 * properties. The server's setting is asked on each call, and when it is off the method returns
 * before the network is looked at.
 */
import { systemSettings } from "#core/values/systemSettings";
import { nameOf } from "#core/vocabulary/enumeration";
import { NetworkConnectionType } from "#core/vocabulary/enums";
import { published } from "#toolkit/classes/publish";
import { BasePlatformClass } from "./basePlatformClass";
import { Connection } from "./connection";

export interface AnalyticsEvent {
  /** One of `Quovane.AnalyticsManagerEventNames`. */
  eventName: string;
  properties?: Record<string, unknown>;
  /** Called when the sending is over, however it ended. */
  callback?: () => void;
  scope?: unknown;
}

/** Usage events, sent while the server's settings allow it. */
@published("Quovane.Analytics", { also: ["Quovane.AnalyticsManager"] })
export class Analytics extends BasePlatformClass {
  /**
   * Only narrows the inherited type; `declare` creates no field that could hide the bound manager.
   */
  declare static Manager: { trackEvent(event: AnalyticsEvent): void } | undefined;

  static trackEvent(event: AnalyticsEvent): void {
    if (!systemSettings.getBooleanValue("CanCollectMobileUsageStatistics", true)) return;
    const ConnectionType = nameOf(NetworkConnectionType, Connection.getNetworkType());
    // The event is copied, not changed, and a `ConnectionType` of its own wins over the one found
    // here.
    this.Manager?.trackEvent({ ...event, properties: { ConnectionType, ...event.properties } });
  }
}
