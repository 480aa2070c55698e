import { service } from "#toolkit/classes/service";

/** The state of the device's connection. */
export interface ConnectionService {
  isOnline(): boolean;
  /** Asks the device anew. */
  isConnected(callback: (isConnected: boolean) => void): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.nativeApi.Connection": ConnectionService;
  }
}

export const connectionService = service("Quovane.nativeApi.Connection", {
  isOnline: () => false,
  isConnected: (callback) => callback(false),
});
