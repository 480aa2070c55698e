/*
 * Makes a server client available under a service name; the default given here offers only the
 * making of an exception from a response, which it passes straight to `serviceUtils`.
 */
import { type ServiceResponse, serviceUtils } from "#core/responses/serviceUtils";
import { service } from "#toolkit/classes/service";

/** The client of the server's records and files. */
export interface EntityDataService {
  readonly prototype: { createExceptionFromResponse(response: ServiceResponse): unknown };
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.service.EntityData": EntityDataService;
  }
}

export const entityDataService = service("Quovane.service.EntityData", {
  prototype: { createExceptionFromResponse: (response) => serviceUtils.getExceptionFromResponse(response) },
});
