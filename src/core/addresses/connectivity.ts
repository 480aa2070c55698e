import { applicationInfoService } from "#core/services/applicationInfo";
import { connectionService } from "#core/services/connection";
import { messageBoxService } from "#core/services/messageBox";
import { text } from "#core/texts/texts";
import { replaceable } from "#toolkit/classes/replaceable";

interface Reachability {
  url: string;
  /** Gets the address that answered, or the given one with what the check failed with. */
  callback: (isReachable: boolean, url: string, exception?: unknown) => void;
  scope?: unknown;
}

function checkConnectionNow(): boolean;
function checkConnectionNow(callback: (isConnected: boolean) => void, scope?: unknown): void;
function checkConnectionNow(callback?: (isConnected: boolean) => void, scope?: unknown): boolean | undefined {
  if (typeof callback !== "function") {
    const isOnline = connectionService().isOnline();
    handleInternetAvailability(isOnline);
    return isOnline;
  }
  connectionService().isConnected((isConnected) => {
    handleInternetAvailability(isConnected);
    callback.call(scope, isConnected);
  });
  return undefined;
}

export const { isUrlReachable, checkConnection, handleInternetAvailability } = replaceable("Quovane.util", {
  isUrlReachable({ url, callback, scope }: Reachability): void {
    applicationInfoService().validateUrl({
      url,
      success: (answering) => callback.call(scope, true, answering),
      failure: (exception) => callback.call(scope, false, url, exception),
    });
  },

  /** Tells the user when there is no connection. With a callback it asks the device; else it answers what is known. */
  checkConnection: checkConnectionNow,

  handleInternetAvailability(isAvailable: boolean): void {
    if (!isAvailable) messageBoxService().showMessage(text("Sys.Exception.NoInternetConnection.Message"));
  },
});
