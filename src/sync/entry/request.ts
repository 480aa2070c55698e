import { busyMaskService } from "#core/services/busyMask";
import { startup } from "#core/startup/startup";
import type { SyncStep } from "#core/vocabulary/enums";
import { run } from "#toolkit/answer";
import { namespace } from "#toolkit/classes/registry";
import { replaceable } from "#toolkit/classes/replaceable";
import type { RunType } from "../runs/syncRun";

/** How a page wants the application synchronized. */
export interface SyncRequest {
  /** False spares the question whether a synchronization goes on already. */
  checkIfSyncStarted?: boolean;
  /** False reads anew where synchronizations run. */
  useCachedSettings?: boolean;
  /** `Service` runs in the background or not at all. */
  runType?: RunType;
  /** All of them when it is missing. */
  syncSteps?: readonly SyncStep[];
  syncOptions?: Record<string, unknown>;
  checkForPredefinedDatabase?: boolean;
  exportOnly?: boolean;
  /** A later request may stop the run. */
  isCancelable?: boolean;
  ignoreNotifications?: boolean;
  /** What the page shows isn't on the device any more: the page is left after a failure, too. */
  isPageVoid?: boolean;
  /** The run has been handed on, or there is nothing to run. */
  start?: (() => void) | null;
  /** It has ended, whatever came of it. */
  finish?: (() => void) | null;
  /** After a success: a function, or true for the main page. */
  redirect?: (() => void) | boolean | null;
  scope?: unknown;
}

const published = namespace("Quovane.util.Sync") as { initialConfig?: SyncRequest | null };
published.initialConfig = null;

/** Scripts find the latest request in the table; each run goes on with its own. */
export function keepLatest(request: SyncRequest): void {
  published.initialConfig = request;
}

export const latest = (): SyncRequest => published.initialConfig ?? {};

export const { callFinish, callRedirect } = replaceable("Quovane.util.Sync", {
  callFinish(request: SyncRequest = latest()): void {
    run(request.finish, request.scope, []);
  },

  /** Leaves the page as the request wants it, saying why. */
  callRedirect(message?: string | null, request: SyncRequest = latest()): void {
    const { redirect, scope } = request;
    const mask = busyMaskService();
    if (message && mask.isMasked()) mask.setMessage(message);
    else if (message) mask.showImmediately({ message });
    if (typeof redirect === "function") run(redirect, scope, []);
    else if (redirect === true) startup.redirectToMainPage();
    else mask.hide();
  },
});
