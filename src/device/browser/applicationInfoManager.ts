import { ServerNotReachableException, ServiceUnavailableException } from "#core/failures/exceptions";
import { text } from "#core/texts/texts";
import { NativeSystemFeature, ResponseStatusCodes, WebRequestTimeouts } from "#core/vocabulary/enums";
import { ajax, type WebResponse } from "#device/facades/webRequests";
import { type Answers, run } from "#toolkit/answer";
import { define } from "#toolkit/classes/define";

const probe = "0/Mobile/Services/MobileCodeService.ashx";

/** Answers at once with what holds for a browser. */
const fixed =
  (...values: unknown[]) =>
  ({ success, scope }: Answers<unknown[]>) =>
    run(success, scope, values);

define("Quovane.nativeApi.WebKitApplicationInfoManager", {
  singleton: true,
  getIsActive: fixed(true),
  getVersion: fixed("7.x"),
  getSystemFeatures: fixed({ [NativeSystemFeature.Telephony]: true }),
  getApplicationProperties: fixed({ RootAppDirectory: "Pellium700" }),
  getCarrierCountryCode: fixed(),

  /** A server of ours answers the probe with nothing at all; anything else is another server. */
  validateUrl({ url, success, failure, scope }: { url: string } & Answers<[string]>) {
    ajax().request({
      url: url + probe,
      timeout: WebRequestTimeouts.Ajax,
      success: ({ status, responseText }) => {
        if (status === ResponseStatusCodes.OK && !responseText) run(success, scope, [url]);
        else run(failure, scope, []);
      },
      failure: ({ status }: WebResponse) => {
        const exception =
          status === ResponseStatusCodes.ServiceUnavailable
            ? ServiceUnavailableException.create({ message: text("Sys.Exception.ServiceUnavailableException", url) })
            : ServerNotReachableException.create();
        run(failure, scope, [exception]);
      },
    });
  },
});
