import { servicePaths } from "#core/addresses/servicePaths";
import { ServerNotReachableException, ServiceUnavailableException } from "#core/failures/exceptions";
import { text } from "#core/texts/texts";
import { NativeSystemFeature, ResponseStatusCodes, WebRequestTimeouts } from "#core/vocabulary/enums";
import { ajaxService, type WebResponse } from "#device/services/ajax";
import { type Answers, run } from "#toolkit/answer";
import { define } from "#toolkit/classes/define";
import { succeed } from "./fixedAnswers";

const probe = `0/${servicePaths.MobileCodeServiceUrl}`;

define("Quovane.nativeApi.WebKitApplicationInfoManager", {
  singleton: true,
  getIsActive: succeed(true),
  getVersion: succeed("7.x"),
  getSystemFeatures: succeed({ [NativeSystemFeature.Telephony]: true }),
  getApplicationProperties: succeed({ RootAppDirectory: "Pellium700" }),
  getCarrierCountryCode: succeed(),

  /** A server of ours answers the probe with nothing at all; anything else is another server. */
  validateUrl({ url, success, failure, scope }: { url: string } & Answers<[string]>) {
    ajaxService().request({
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
