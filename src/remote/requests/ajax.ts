import { Cancellable } from "#core/operations/cancellable";
import { performanceCounter } from "#core/usage/performanceCounter";
import { CookieName } from "#core/vocabulary/enums";
import { SysLogManager } from "#database/usage/sysLogManager";
import { cookie } from "#device/facades/signInServices";
import { run, setCallback } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { mix } from "#toolkit/classes/mixin";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { type HttpConfig, HttpRequest, type HttpResponse, setDefaultTimeout, unanswered } from "./httpRequest";
import { requestManager } from "./requestManager";

export interface AjaxConfig extends Omit<HttpConfig, "method" | "headers"> {
  method?: string | null;
  headers?: Record<string, string | boolean> | null;
  /** False lets the call answer whatever happens to the page that started it. */
  isCancelable?: boolean | null;
  /** Runs in place of the others when the call was cancelled. */
  cancelled?: (() => void) | null;
  cancellationId?: string | null;
  /** The call is one of the request queue's, which cancels it as a whole. */
  isQueued?: boolean;
  /** Set by the call: aborts it, and calls back when that is done. */
  abortFn?: ((callback?: () => void) => void) | null;
}

/** A call's request on its way. */
@published("Quovane.ajax.Request", { also: ["Quovane.AjaxRequest"] })
export class AjaxRequest extends options(Base, { requestData: null as HttpRequest | null }) {
  get id(): number | undefined {
    return this.requestData?.id;
  }
}

const json = "application/json";

/** One call of the server, with the headers that the server expects. Each call is an object of this class. */
@published("Quovane.Ajax")
export class Ajax extends mix(Base, Cancellable) {
  /** The caller's own object: its callbacks may be replaced until the answer comes. */
  requestConfig: AjaxConfig = { url: "" };
  /** None before the request is sent and after its answer. */
  ajaxRequest: AjaxRequest | null = null;
  performanceCounterKey = "";
  private operation: ReturnType<Cancellable["startCancellableOperation"]>;
  private isAborted = false;
  private abortCallbacks: (() => void)[] = [];

  /** Works without its class too: senders are handed on as plain functions. */
  static request(config: AjaxConfig): Ajax {
    const ajax = Ajax.create();
    ajax.request(config);
    return ajax;
  }

  static abort(request: AjaxRequest | null): void {
    request?.requestData?.abort();
  }

  /** Says how long later calls may take that don't say so themselves. */
  static setTimeout(milliseconds: number): void {
    setDefaultTimeout(milliseconds);
  }

  request(config: AjaxConfig): void {
    this.requestConfig = config;
    setCallback(config, "abortFn", (callback) => this.abort(callback));
    const method = config.method ?? "GET";
    const headers = withDefaults(config.headers);
    const started = () => {
      if (method === "GET") this.send(method, headers);
      else
        cookie.getCSRF((value = "") => {
          headers.set(CookieName.CSRF, value);
          this.send(method, headers);
        });
    };
    this.operation = this.startCancellableOperation({
      started,
      notStarted: () => this.tellCancelled(),
      cancellationFn: (done) => this.abort(done),
    });
  }

  /** Calls back when the request has ended, at once where none is under way. */
  abort(callback?: () => void): void {
    this.isAborted = true;
    if (!this.ajaxRequest) {
      callback?.();
      return;
    }
    if (callback) this.abortCallbacks.push(callback);
    Ajax.abort(this.ajaxRequest);
  }

  private tellCancelled(): void {
    run(this.requestConfig.cancelled, this.requestConfig.scope, []);
  }

  override getCancellationId(): string | null | undefined {
    const { isQueued, cancellationId } = this.requestConfig;
    return isQueued ? null : cancellationId;
  }

  override isCancellable(): boolean | null | undefined {
    const { isQueued, isCancelable } = this.requestConfig;
    return !isQueued && isCancelable;
  }

  private send(method: string, headers: Headers): void {
    const { url } = this.requestConfig;
    if (this.isAborted) {
      this.end("failure", unanswered("aborted"));
      return;
    }
    this.performanceCounterKey = performanceCounter.start();
    SysLogManager.write({ message: url, scope: this });
    const requestData = HttpRequest.send({
      ...this.requestConfig,
      method,
      headers,
      success: (response) => this.end("success", response),
      failure: (response) => this.end("failure", response),
    });
    this.ajaxRequest = AjaxRequest.create({ requestData });
  }

  private end(outcome: "success" | "failure", response: HttpResponse): void {
    const { url } = this.requestConfig;
    const { status, statusText } = response;
    const duration = performanceCounter.getDuration(this.performanceCounterKey);
    this.ajaxRequest = null;
    this.finishCancellableOperation({
      operation: this.operation,
      finished: () => run(this.requestConfig[outcome], this.requestConfig.scope, [response]),
      cancelled: () => this.tellCancelled(),
    });
    const isRefused = status < 200 || status > 300;
    SysLogManager.write({ message: isRefused ? `${url}: ${status}: ${statusText}` : url, duration, scope: this });
    for (const callback of this.abortCallbacks.splice(0)) run(callback, null, []);
  }
}

/** The caller's headers, and those of every call where the caller gave none. */
function withDefaults(own: AjaxConfig["headers"]): Headers {
  const headers = new Headers((own ?? {}) as Record<string, string>);
  const defaults = { Accept: json, "Content-Type": json, ...requestManager.getDefaultHeaders() };
  for (const [name, value] of Object.entries(defaults)) if (!headers.has(name)) headers.set(name, String(value));
  return headers;
}
