/*
 * Passes links opened on the phone from the QVLinks service to a handler, and sends addresses to
 * the browser.
 */
import type { DynamicLinkManager } from "#device/facades/dynamicLink";
import { run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { callWebView, followWebView } from "./webView";

type Subscription = Parameters<DynamicLinkManager["subscribeOpenEvent"]>[0];

/** The phone hands links of the server's own site to the application. */
class HybridDynamicLinkManager extends Base implements DynamicLinkManager {
  isSupported(): boolean {
    return true;
  }

  subscribeOpenEvent({ handler, scope }: Subscription): void {
    // The handler may run many times, once for each event, with the link's data as its single
    // argument.
    followWebView<Record<string, unknown>>("QVLinks", "openEvent", (data) => run(handler, scope, [data]));
  }

  unsubscribeOpenEvent(): void {
    // The empty catch keeps a failed call from becoming an unhandled rejection.
    callWebView("QVLinks", "unsubscribe").catch(() => {});
  }

  openInBrowser(url: string): void {
    callWebView("QVLinks", "openInBrowser", url).catch(() => {});
  }
}

singleton(HybridDynamicLinkManager, "Quovane.nativeApi.HybridDynamicLinkManager");
