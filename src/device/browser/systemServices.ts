import { openUrl } from "#core/addresses/leaving";
import { ConnectionTypes, NetworkConnectionType } from "#core/vocabulary/enums";
import { type Answers, run } from "#toolkit/answer";
import { type Definition, define } from "#toolkit/classes/define";
import { environment } from "#toolkit/environment";
import { succeed, tell } from "./fixedAnswers";

const nothing = () => {};

function log({ message, description }: { message: string; description: string }): void {
  // biome-ignore lint/suspicious/noConsole: this is the browser's log
  console.log(`${message}: ${description}`);
}

/** What a browser does in place of the phone's services: next to nothing. */
const managers: Record<string, Definition> = {
  "Quovane.WebKitStatusBarManager": { styleDefault: nothing, styleLightContent: nothing, show: nothing, hide: nothing },
  "Quovane.WebKitBackgroundModeManager": { start: nothing, stop: nothing },
  "Quovane.WebKitLocalNotificationManager": {
    hasPermission: succeed(false),
    promptForPermission: nothing,
    isScheduled: tell(true),
    getAllScheduledItems: tell([]),
    add: nothing,
    cancel: nothing,
    cancelAll: nothing,
    onClick: nothing,
    onClear: nothing,
  },
  "Quovane.nativeApi.WebKitCalendarManager": {
    hasReadWritePermission: tell(false),
    getCalendarOptions: () => ({}),
    getCalendarsList: tell([]),
    findEventWithOptions: tell(),
    modifyEventWithOptions: tell(),
    createEventWithOptions: tell(),
  },
  "Quovane.nativeApi.WebKitDynamicLinkManager": {
    isSupported: () => false,
    unsubscribeOpenEvent: nothing,
    openInBrowser: (url: string) => openUrl(url, true),
  },
  "Quovane.WebKitAnalyticsManager": { trackEvent: tell() },
  "Quovane.WebKitNativeUtilsManager": {
    log,
    hasNetworkConnection: ({ failure, scope }: Answers) => run(failure, scope, []),
    getCertificatePaths: succeed(["file"]),
    getDisplayCutout: async () => undefined,
    clearFeaturesCache: async () => undefined,
    clearApplicationData: async () => undefined,
  },
  "Quovane.WebKitTaskSchedulerManager": { add: succeed(), remove: succeed() },
  "Quovane.WebKitLocationServiceManager": { run: succeed(), stop: succeed() },
  "Quovane.nativeApi.WebKitConnectionManager": {
    also: "Quovane.WebKitConnectionManager",
    isOnline: () => environment.isOnline,
    updateConnectionInfo: (callback: () => void, scope?: unknown) => run(callback, scope, []),
    getType: () => ConnectionTypes.Unknown,
    getNetworkType: () => NetworkConnectionType.Unknown,
  },
};
for (const [name, manager] of Object.entries(managers)) define(name, { singleton: true, ...manager });
