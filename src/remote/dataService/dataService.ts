/*
 * Sends one select query to the server and brings the decoded answer back through the caller's
 * callbacks. The static entry makes an object for the call, and that object hands its own sending
 * function to the request manager instead of calling Ajax itself. The caller's config is shared
 * along the whole way: it carries the query, receives the abort function once a request exists,
 * and is asked for its callbacks when the answer arrives.
 */
import { Exception, ServerException } from "#core/failures/exceptions";
import { type ServiceResponse, serviceUtils } from "#core/responses/serviceUtils";
import { EntitySchemaQuerySerializer } from "#core/serializing/serializers";
import { decode } from "#core/texts/json";
import type { EntitySchemaQuery } from "#data/dataService/entitySchemaQuery";
import { Ajax, type AjaxConfig } from "#remote/requests/ajax";
import type { SendingConfig } from "#remote/requests/requestItem";
import { requestManager } from "#remote/requests/requestManager";
import { run, setCallback } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { DataServiceMethods, dataServiceHeaders, dataServiceUrl, serviceRequest } from "./serviceRequest";

export interface DataServiceCall extends SendingConfig {
  query: EntitySchemaQuery;
}

const unreadable = () => Exception.create({ message: "Data service error" });

/** Asks the server's data service right from the page. Each call is an object of this class. */
@published("Quovane.service.Data", { also: ["Quovane.DataService"] })
export class DataService extends Base {
  serviceUrl = dataServiceUrl;

  static sendRequest(config: DataServiceCall): void {
    DataService.create().sendRequest(config);
  }

  sendRequest(config: DataServiceCall): void {
    // The function is passed unbound, so scope has to be this object: doSendRequest reaches
    // buildRequest and callFailure through it.
    requestManager.issueRequest({
      requestFn: this.doSendRequest,
      requestFnConfig: config,
      // Failures other than a ServerException have no status code to offer and give null.
      responseToStatusCodeFn: (error) =>
        error instanceof ServerException ? serviceUtils.getStatusCodeFromException(error) : null,
      scope: this,
    });
  }

  /** The callbacks are read when the answer comes: the queue may have put others in their place. */
  doSendRequest(config: DataServiceCall): void {
    const call = Ajax.request({
      ...this.buildRequest(config.query),
      success: ({ responseText }) => {
        // A body that decodes to null ends in the failure callback, even though the request itself
        // succeeded.
        const data = decode(responseText, true);
        if (data === null) this.callFailure(config.failure, config.scope, unreadable());
        else run(config.success, config.scope, [data]);
      },
      failure: (response) => this.callFailure(config.failure, config.scope, this.createExceptionFromResponse(response)),
    });
    // Set after the request is made, because the function aborts the very call that Ajax returned.
    setCallback(config, "abortFn", (done) => call.abort(done));
  }

  buildRequest(query: EntitySchemaQuery): AjaxConfig {
    const request = serviceRequest(DataServiceMethods.Select, this.getDataFromQuery(query));
    return { ...request, url: this.getRequestUrl(), headers: this.getHeaders() };
  }

  getRequestUrl(): string {
    return serviceRequest(DataServiceMethods.Select, null).url;
  }

  getHeaders(): ReturnType<typeof dataServiceHeaders> {
    return dataServiceHeaders();
  }

  getDataFromQuery(query: EntitySchemaQuery): object {
    return EntitySchemaQuerySerializer.serialize(query);
  }

  createExceptionFromResponse(response: ServiceResponse): Exception {
    return serviceUtils.getExceptionFromResponse(response);
  }

  /**
   * A missing or null exception is replaced by the general one, so a failure callback can count on
   * getting an exception.
   */
  callFailure(failure: DataServiceCall["failure"], scope: unknown, exception?: Exception | null): void {
    run(failure, scope, [exception ?? unreadable()]);
  }
}
