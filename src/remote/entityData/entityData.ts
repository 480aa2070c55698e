/*
 * Sends requests for records, alone or in batches, and moves files, all through the queue of
 * `requestManager`. A request gets its headers first; then the queue calls `doSendRequest` for
 * each try, which exchanges it with the server, cuts a long batch into slices, checks the joined
 * answer for refusals and hands the outcome to the callbacks of the config. Failed responses
 * become exceptions on the way. Files take a shorter path: `fileTransfer` moves them, and its
 * failures are explained by what the server said. The key of the performance counter is kept on
 * the object between the start of a try and the logging of its duration.
 */
import { encodeServiceUrl } from "#core/addresses/serverAddress";
import { servicePaths } from "#core/addresses/servicePaths";
import {
  Exception,
  FileTransferException,
  InvalidParameterException,
  ODataBatchException,
  ODataSecurityException,
  ServerNotReachableException,
} from "#core/failures/exceptions";
import { json } from "#core/failures/json";
import { logger } from "#core/log/logger";
import { type ServiceResponse, serviceUtils } from "#core/responses/serviceUtils";
import { performanceCounter } from "#core/usage/performanceCounter";
import { CookieName, WebRequestTimeouts } from "#core/vocabulary/enums";
import { SysLogManager } from "#database/usage/sysLogManager";
import { cookie } from "#device/facades/signInServices";
import { type DownloadConfig, fileTransfer, type UploadConfig } from "#device/transfer/fileTransfer";
import { isAnswerLost } from "#remote/requests/lostAnswers";
import type { SendingConfig } from "#remote/requests/requestItem";
import { requestManager } from "#remote/requests/requestManager";
import { answer, run, setCallback } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import type { Delivery } from "./delivery";
import { Sending } from "./exchange";
import { jsonType } from "./multipart";
import { changeErrorsOf, exceptionOf, exceptionOfPart, findRefusal } from "./refusals";
import { type BatchBody, type EntityRequest, methods } from "./requests";
import type { BatchAnswer } from "./responseParser";

type Headers = Record<string, string | boolean>;

export interface EntityRequestConfig extends SendingConfig {
  request: EntityRequest;
  headers?: Headers | null;
  isBatchRequest?: boolean;
  /** Of a change set, what can be changed is changed; the answer's `errors` tell the rest. */
  continueIfError?: boolean;
  suppressRequestEvents?: boolean | undefined;
  /** Learns what becomes of the request on its way. */
  delivery?: Delivery;
}

type Queued = Pick<SendingConfig, "isCancelable" | "cancellationId"> & { suppressRequestEvents?: boolean | undefined };
export type FileDownload = DownloadConfig & Queued;
export type FileUpload = UploadConfig & Queued;

/** Asks the server for records and files, and has it change them. Each call is an object of this class. */
@published("Quovane.service.EntityData", { also: ["Quovane.EntityDataService"] })
export class EntityData extends Base {
  /** The server takes no more requests in one batch; a change set counts as one. */
  maxQueriesPerBatch = 100;
  /**
   * Set anew by each try and read by `logDuration`. The static methods make an object per call, so
   * calls that run side by side don't overwrite each other's key.
   */
  performanceCounterKey = "";

  static sendRequest(config: EntityRequestConfig): void {
    EntityData.create().sendRequest(config);
  }

  static downloadFile(config: FileDownload): void {
    EntityData.create().downloadFile(config);
  }

  static uploadFile(config: FileUpload): void {
    EntityData.create().uploadFile(config);
  }

  sendRequest(config: EntityRequestConfig): void {
    // The headers are written into the caller's own request and replace what stood there;
    // additional ones belong in `config.headers`, which win over the defaults. Later tries use
    // them as they are set here.
    config.request.headers = { ...this.getHeaders(false, config), ...config.headers };
    requestManager.issueRequest({
      requestFn: this.doSendRequest,
      requestFnConfig: config,
      responseToStatusCodeFn: serviceUtils.getStatusCodeFromException,
      suppressRequestEvents: config.suppressRequestEvents,
      scope: this,
    });
  }

  /**
   * `ContinueIfError` is left out altogether unless it was asked for, rather than sent as false.
   */
  getHeaders(isBinary: boolean, config?: Pick<EntityRequestConfig, "continueIfError">): Headers {
    return {
      MaxDataServiceVersion: "3.0",
      ForceUseSession: true,
      ...requestManager.getDefaultHeaders(),
      Accept: isBinary ? `application/octet-stream,${jsonType}` : jsonType,
      ...(config?.continueIfError && { ContinueIfError: true }),
    };
  }

  /** Sends the request once: the queue calls this for each try. */
  doSendRequest(config: EntityRequestConfig): void {
    // A new one for each try, since an aborted `Sending` stays aborted. `abortFn` is set before
    // any waiting begins, so an abort while the cookie is being read is remembered, and the
    // request fails without being sent.
    const sending = new Sending();
    setCallback(config, "abortFn", (done) => {
      sending.abort();
      done?.();
    });
    // The check of the batch runs inside as well, so that a refusal it throws reaches the failure
    // callback like a failed exchange does.
    answer(config, async () => {
      const data = await this.exchange(config, sending);
      return [config.isBatchRequest ? this.checkBatch(data as BatchAnswer, config) : data];
    });
  }

  /**
   * One try from log entry to result. `delivery` hears of an answer only where the server has
   * surely given one, be it a refusal; an empty answer that wasn't announced or a lost one is not
   * reported.
   */
  private async exchange({ request, isBatchRequest, delivery }: EntityRequestConfig, sending: Sending) {
    const info = this.getRequestInfoForLog(request);
    this.performanceCounterKey = performanceCounter.start();
    SysLogManager.write({ message: info, scope: this });
    request.timeoutMS = WebRequestTimeouts.OData;
    // The proof goes into a copy. `request` itself stays without it, and so do the log and
    // exceptions that carry the request.
    const headers = { ...request.headers, ...(await this.getProof(request)) };
    delivery?.send();
    try {
      const data = isBatchRequest
        ? await this.sendBatchRequest({ ...request, headers }, sending)
        : await sending.exchange({ ...request, headers });
      if (!sending.isAnswerMissing) delivery?.answer();
      this.logDuration(info);
      return data;
    } catch (error) {
      // An exception, unlike a response, doesn't come from the server: it passes on unchanged, and
      // `delivery` isn't told of an answer.
      if (error instanceof Exception) throw error;
      const response = error as ServiceResponse & { statusText?: string };
      if (!isAnswerLost(response.status)) delivery?.answer();
      this.logDuration(`${info}: ${response.status}: ${response.statusText}`);
      throw this.createExceptionFromResponse(response);
    }
  }

  /** What shows the server that a change comes from its own client: read for each try, and kept nowhere. */
  private getProof({ method }: EntityRequest): Promise<Headers> | Headers {
    // Reading changes nothing, so the cookie isn't even asked for.
    if (method === methods.read) return {};
    // Where the cookie gives undefined the header is still sent, with an empty value.
    return new Promise((resolve) => cookie.getCSRF((value = "") => resolve({ [CookieName.CSRF]: value })));
  }

  /** A long batch goes in slices, one after the other, and has one answer. */
  async sendBatchRequest(request: EntityRequest, sending: Sending): Promise<BatchAnswer> {
    const { __batchRequests: parts } = request.data as BatchBody;
    const answers: BatchAnswer["__batchResponses"] = [];
    // The first condition lets an empty batch go out once. With 250 parts the slices start at 0,
    // 100 and 200, and the last has 50. When one fails the loop ends by its exception, and the
    // answers already collected are dropped, though the server has dealt with those slices.
    for (let start = 0; start === 0 || start < parts.length; start += this.maxQueriesPerBatch) {
      const data = { __batchRequests: parts.slice(start, start + this.maxQueriesPerBatch) };
      const answer = (await sending.exchange({ ...request, data }, true)) as BatchAnswer;
      // Behind a refusal there may be nothing more.
      const isWhole = answer.__batchResponses.length >= data.__batchRequests.length || findRefusal(answer);
      // Fewer answers than parts, and no refusal to account for it, means that the answer was cut
      // short: it is treated as none at all.
      if (!isWhole) throw ServerNotReachableException.create();
      answers.push(...answer.__batchResponses);
    }
    return { __batchResponses: answers };
  }

  /**
   * Judges the joined answer. Without a refusal it passes, with an empty `errors` if
   * `continueIfError` is set. With one it passes only if `continueIfError` is set and changes are
   * what was refused; `errors` then lists them. Otherwise the refusal is thrown.
   */
  private checkBatch(answer: BatchAnswer, { request, continueIfError }: EntityRequestConfig): BatchAnswer {
    const refusal = findRefusal(answer);
    const errors = refusal && continueIfError ? changeErrorsOf(refusal) : [];
    if (!refusal || errors.length > 0) return continueIfError ? Object.assign(answer, { errors }) : answer;
    let exception = exceptionOfPart(refusal);
    if (continueIfError) {
      // Whoever asked to continue learns by this class that the batch as a whole failed; the
      // refusal itself is the inner exception.
      exception = ODataBatchException.create({ request, rawResponse: answer, innerException: exception });
    }
    logger.error(exception);
    throw exception;
  }

  /** Works without an object: whoever transfers files asks the prototype. */
  createExceptionFromResponse(response: ServiceResponse): Exception {
    return exceptionOf(response);
  }

  /** An address of another server, or of an earlier one, becomes that of the current one. */
  downloadFile(config: FileDownload): void {
    const path = servicePaths.EntityDataServiceUrl;
    const [before, ...below] = config.url.split(path);
    // Takes what follows the service path, or the whole text where the path isn't in it. Joining
    // puts back further occurrences of the path, which belong to the address. An empty address, or
    // one that ends with the path, leaves nothing to load.
    const address = below.length > 0 ? below.join(path) : before;
    if (!address) {
      // Thrown inside `answer`, the exception goes to the failure callback and not to the caller
      // of `downloadFile`; nothing is queued.
      answer(config, () => {
        throw InvalidParameterException.create({ parameter: "url" });
      });
      return;
    }
    this.transfer("download", { ...config, url: encodeServiceUrl(path) + address });
  }

  uploadFile(config: FileUpload): void {
    // The address is used as given, unlike that of a download. Method and type stand last, so the
    // config can't change them.
    this.transfer("upload", { ...config, httpMethod: "PUT", mimeType: "application/octet-stream" });
  }

  private transfer<Kind extends "download" | "upload">(
    kind: Kind,
    config: { download: FileDownload; upload: FileUpload }[Kind],
  ): void {
    const { failure, scope, suppressRequestEvents } = config;
    requestManager.issueRequest({
      requestFn: fileTransfer[kind] as (config: object) => void,
      requestFnConfig: {
        ...config,
        headers: this.getHeaders(true) as Record<string, string>,
        timeout: WebRequestTimeouts.File,
        // Takes the place of the caller's failure callback, which is then run in its own scope
        // with the explained exception. Success goes to the caller directly.
        failure: (exception: unknown) => run(failure, scope, [this.explain(exception)]),
      },
      // A user without the right to a file is signed in all the same.
      responseToStatusCodeFn: (exception: unknown) =>
        this.explain(exception) instanceof ODataSecurityException
          ? null
          : fileTransfer.getStatusCodeFromException(exception),
      suppressRequestEvents,
      scope: fileTransfer,
    });
  }

  /** What the server said when it refused a transfer. */
  private explain(exception: unknown): unknown {
    // Without a response, or for another kind of exception, there is nothing to explain and the
    // exception is returned as it came.
    const response = exception instanceof FileTransferException && (exception.response as ServiceResponse | null);
    if (!response) return exception;
    const explained = this.createExceptionFromResponse(response);
    // Keeps the failure of the transfer reachable behind the server's reason.
    explained.innerException = exception;
    return explained;
  }

  /** Neither what was sent nor what proves who sent it. */
  getRequestInfoForLog({ requestUri, method, headers }: EntityRequest): string {
    // Picks the members by name, so `data` stays out. `exchange` calls this before it adds the
    // proof to its copy of the headers.
    return json({ requestUri, method, headers });
  }

  private logDuration(message: string): void {
    const duration = performanceCounter.getDuration(this.performanceCounterKey);
    SysLogManager.write({ message, duration, scope: this });
  }
}
