/*
 * Opens the phone's share sheet for a message or a set of options. Both public methods go through
 * `open`, which holds back the next pause event, calls the plugin and turns a failure into a named
 * exception.
 */
import type { Exception } from "#core/failures/exceptions";
import { application } from "#core/startup/application";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { messageOf, pluginException } from "./pluginCall";
import { callWebView } from "./webView";

/** The share sheet covers the application a moment, which is no pause. */
class HybridSocialSharing extends Base {
  share(message: string): Promise<unknown> {
    return this.open("share", { message });
  }

  shareWithOptions(options: object): Promise<unknown> {
    return this.open("shareWithOptions", options);
  }

  private async open(method: string, options: object): Promise<unknown> {
    // Must come before the call, because the sheet may pause the application as soon as it opens.
    application.suspendNextPauseEvent();
    try {
      // Both ways use the action "share"; `method` only names the failure. Without `await` a
      // rejection would slip past the catch.
      return await callWebView("QVShare", "share", options);
    } catch (error) {
      throw this.getException(method, error);
    }
  }

  getException(methodName: string, error: unknown): Exception {
    return pluginException("SocialSharing", methodName, messageOf(error));
  }
}

singleton(HybridSocialSharing, "Quovane.nativeApi.HybridSocialSharing", { also: ["Quovane.HybridSocialSharing"] });
