/*
 * Tells the kind of connection by reading what the network module knows and narrowing it in two
 * steps, first to a known network type and then to none, WiFi or other. Reading asks nothing of
 * the phone anew; a refresh has to be requested for that.
 */
import { logger } from "#core/log/logger";
import { networkKind, refreshNetwork } from "#core/platform/network";
import { type ConnectionType, ConnectionTypes, NetworkConnectionType } from "#core/vocabulary/enums";
import { run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { pluginException } from "./pluginCall";

/**
 * Serves to recognize the kinds that the enumeration knows.
 */
const kinds = new Set<string>(Object.values(NetworkConnectionType));

/** The connection as the phone tells it. */
@published("Quovane.nativeApi.HybridConnectionManager", { also: ["Quovane.HybridConnectionManager"] })
export class HybridConnectionManager extends Base {
  static getType(): ConnectionType {
    const kind = this.getNetworkType();
    if (kind === NetworkConnectionType.None) return ConnectionTypes.None;
    return kind === NetworkConnectionType.WiFi ? ConnectionTypes.WiFi : ConnectionTypes.Other;
  }

  static getNetworkType(): NetworkConnectionType {
    const kind = networkKind();
    // A kind outside the enumeration becomes Unknown, which getType reports as Other, so isOnline
    // then gives true.
    return kinds.has(kind) ? (kind as NetworkConnectionType) : NetworkConnectionType.Unknown;
  }

  static isOnline(): boolean {
    return this.getType() !== ConnectionTypes.None;
  }

  /** A failed refresh is logged, and what was known stays. */
  static updateConnectionInfo(callback?: (...info: unknown[]) => void, scope?: unknown): void {
    refreshNetwork().then(
      (kind) => run(callback, scope, [kind]),
      (error) => {
        logger.error(pluginException("QVConnection", "updateConnectionInfo", JSON.stringify(error)));
        // The callback runs after a failure as well, but without the kind, so whoever waits for it
        // can go on.
        run(callback, scope, []);
      },
    );
  }
}
