import { platform } from "#core/platform/platform";
import { run } from "#toolkit/answer";
import { define } from "#toolkit/classes/define";
import { callWebView, followWebView, type WebViewService } from "./webView";

/** Calls that answer nothing: a phone that refuses them has nobody to tell. */
function calls(service: WebViewService, ...actions: string[]): Record<string, () => void> {
  return Object.fromEntries(actions.map((action) => [action, () => void callWebView(service, action).catch(() => {})]));
}

define("Quovane.HybridStatusBarManager", {
  singleton: true,
  ...calls("QVStatusBar", "styleDefault", "styleLightContent", "show", "hide"),
});

/** Its global object is the phone's own; only iOS has it. */
function background(operation: "start" | "stop"): () => void {
  return () => {
    const { QVBackgroundMode } = globalThis as { QVBackgroundMode?: Record<typeof operation, () => void> };
    if (platform.isIOS) QVBackgroundMode?.[operation]();
  };
}

define("Quovane.HybridBackgroundModeManager", {
  singleton: true,
  start: background("start"),
  stop: background("stop"),
});

type Callback = (answer?: unknown) => void;
type Request = { id?: unknown; options?: object; callback?: Callback; scope?: unknown };

/** The caller gives a record with its callback; an identifier alone will do where one is wanted. */
function notifications(action: string, ...wanted: ("id" | "options")[]): (given?: unknown) => void {
  return (given) => {
    const request: Request = typeof given === "object" && given ? given : { id: given };
    const done = (...answers: unknown[]) => run(request.callback, request.scope, answers);
    callWebView("QVLocalNotification", action, ...wanted.map((name) => request[name])).then(done, () => done());
  };
}

/** Tells a handler, or the callback of a record, of every notification tapped or cleared. */
function notified(event: "click" | "clear"): (handler: Callback | Request) => void {
  return (handler) => {
    const { callback, scope } = typeof handler === "function" ? { callback: handler, scope: null } : handler;
    followWebView("QVLocalNotification", event, (notification) => run(callback, scope, [notification]));
  };
}

define("Quovane.HybridLocalNotificationManager", {
  singleton: true,
  hasPermission: notifications("hasPermission"),
  promptForPermission: notifications("registerPermission"),
  isScheduled: notifications("isScheduled", "id"),
  getAllScheduledItems: notifications("getAll"),
  add: notifications("schedule", "options"),
  cancel: notifications("cancel", "id"),
  cancelAll: notifications("cancelAll"),
  onClick: notified("click"),
  onClear: notified("clear"),
});
