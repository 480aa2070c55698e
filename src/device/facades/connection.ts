import { encodeServiceUrl } from "#core/addresses/serverAddress";
import { servicePaths } from "#core/addresses/servicePaths";
import {
  type ConnectionType,
  type NetworkConnectionType,
  ResponseStatusCodes,
  WebRequestTimeouts,
} from "#core/vocabulary/enums";
import { ajaxService } from "#device/services/ajax";
import { type Answers, run } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { staticFacade } from "./facade";
import { nativeUtils } from "./nativeUtils";

export interface ConnectionManager {
  isOnline(): boolean;
  getType(): ConnectionType;
  getNetworkType(): NetworkConnectionType;
  /** Asks the device anew and then calls back. */
  updateConnectionInfo(callback?: (...info: unknown[]) => void, scope?: unknown): void;
}

/** The state of the device's connection. */
@published("Quovane.nativeApi.Connection", { also: ["Quovane.Connection"] })
export class Connection extends staticFacade<ConnectionManager>({
  calls: ["isOnline", "getType", "getNetworkType", "updateConnectionInfo"],
}) {
  /** Asks the device whether it is connected; where it can't tell, `isOnline` does. */
  static isConnected(callback: (isConnected: boolean) => void, scope?: unknown): void {
    nativeUtils.hasNetworkConnection({
      success: (isConnected) => callback.call(scope, isConnected),
      failure: () => callback.call(scope, this.isOnline()),
    });
  }

  /** Asks whether the server answers. */
  static ping({ serverUrl, success, failure, cancelled, scope }: { serverUrl?: string } & Answers): void {
    ajaxService().request({
      url: `${encodeServiceUrl(servicePaths.MsgUtilServiceUrl, false, serverUrl)}Ping`,
      timeout: WebRequestTimeouts.Ajax,
      success: ({ status, responseText }) => {
        const isAlive = status === ResponseStatusCodes.OK && responseText === "true";
        run(isAlive ? success : failure, scope, []);
      },
      failure: () => run(failure, scope, []),
      cancelled: () => run(cancelled, scope, []),
    });
  }
}
