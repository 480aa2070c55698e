import { getAuthHeader } from "#core/addresses/addresses";
import { applicationUtils } from "#data/application/applicationUtils";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";

/** What all requests to the server have in common. */
class RequestManager extends Base {
  /** The headers of every request: who asks, and in which time its dates are. */
  getDefaultHeaders(): Record<string, string | boolean> {
    return {
      Authorization: getAuthHeader(),
      "X-Quovane-Mobile": true,
      ...(applicationUtils.useUTC() && { UseUTC: true }),
    };
  }
}

export const requestManager = singleton(RequestManager, "Quovane.RequestManager");
