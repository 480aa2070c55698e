import type { Exception } from "#core/failures/exception";
import { ServerException } from "#core/failures/exceptions";
import type { ServiceResponse } from "#core/responses/serviceUtils";
import { text } from "#core/texts/texts";
import { Base, type ClassOf, further } from "#toolkit/classes/base";
import { service } from "#toolkit/classes/service";

/** Tells the kinds of refusals apart; made from a failed answer. */
export interface ServiceResponseParser {
  getServiceFailureException(): Exception;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.ServiceResponseParser": ClassOf<Base & ServiceResponseParser>;
  }
}

class PlainParser extends Base implements ServiceResponseParser {
  getServiceFailureException(): Exception {
    return ServerException.create({ response: this.initialConfig, message: text("Sys.Exception.Server.General") });
  }
}

const parserClass = service("Quovane.ServiceResponseParser", PlainParser);

export function parseResponse(response: ServiceResponse): ServiceResponseParser {
  return Base.create.call(parserClass(), further({ ...response })) as Base & ServiceResponseParser;
}
