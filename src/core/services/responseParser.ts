/*
 * Makes a parser out of a failed answer and lets it choose the exception. The service provides a
 * class and not an object, so each answer gets a parser of its own. The default class reports a
 * general server failure whatever the answer says.
 */
import type { Exception } from "#core/failures/exception";
import { ServerException } from "#core/failures/exceptions";
import type { ServiceResponse } from "#core/responses/serviceUtils";
import { text } from "#core/texts/texts";
import { Base, type ClassOf, further } from "#toolkit/classes/base";
import { service } from "#toolkit/classes/service";

/** Tells the kinds of refusals apart; made from a failed answer. */
export interface ResponseParserService {
  getServiceFailureException(): Exception;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.ServiceResponseParser": ClassOf<Base & ResponseParserService>;
  }
}

class PlainParser extends Base implements ResponseParserService {
  getServiceFailureException(): Exception {
    // The answer goes along as the response, from which the status can be read later.
    return ServerException.create({ response: this.initialConfig, message: text("Sys.Exception.Server.General") });
  }
}

const responseParserService = service("Quovane.ServiceResponseParser", PlainParser);

export function parseResponse(response: ServiceResponse): ResponseParserService {
  // The spread is shallow: a body that is an object is still shared with the caller's response.
  return Base.create.call(responseParserService(), further({ ...response })) as Base & ResponseParserService;
}
