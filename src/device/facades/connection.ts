import { published } from "#toolkit/classes/publish";
import { staticFacade } from "./facade";

/** Whether and how the device is connected, as `Quovane.ConnectionTypes`. */
export type ConnectionKind = 0 | 1 | 2;

export interface ConnectionManager {
  isOnline(): boolean;
  getType(): ConnectionKind;
  /** A value of `Quovane.NetworkConnectionType`, such as "wifi". */
  getNetworkType(): string;
  /** Asks the device anew and then calls back. */
  updateConnectionInfo(callback?: (...info: unknown[]) => void, scope?: unknown): void;
}

export interface PingConfig {
  serverUrl?: string;
  success?: () => void;
  failure?: () => void;
  scope?: unknown;
}

/** The state of the device's connection. */
@published("Quovane.nativeApi.Connection", { also: ["Quovane.Connection"] })
export class Connection extends staticFacade<ConnectionManager>({
  calls: ["isOnline", "getType", "getNetworkType", "updateConnectionInfo"],
}) {
  /** Asks the device whether it is connected; where it can't tell, `isOnline` does. */
  static isConnected(callback: (isConnected: boolean) => void, scope?: unknown): void {
    callback.call(scope, this.isOnline());
  }

  /** Asks whether the server answers. */
  static ping(_config: PingConfig): void {}
}
