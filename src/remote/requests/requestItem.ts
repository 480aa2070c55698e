import { TimeoutException } from "#core/failures/exceptions";
import { AsyncOperation } from "#core/operations/asyncOperation";
import { Cancellable } from "#core/operations/cancellable";
import { platform } from "#core/platform/platform";
import { ResponseStatusCodes, WebRequestTimeouts } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { type Answers, run } from "#toolkit/answer";
import { mix } from "#toolkit/classes/mixin";
import { published } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";
import { Delay } from "#toolkit/timers";

// biome-ignore lint/suspicious/noExplicitAny: each sending function has answers of its own
type Callback<Result = void> = (...args: any[]) => Result;

/**
 * What a sending function gets: an object of the caller, in which the queue has put its own callbacks. The function calls the
 * one that stands there when the answer comes. `failure` takes the error and, where the function knows it, the status.
 */
export interface SendingConfig extends Answers<Parameters<Callback>> {
  failure?: Callback | null;
  /** Under a key a later request cancels an earlier one. */
  cancellationId?: string | null;
  /** The page's queue with which the request is cancelled, else the current one. */
  asyncQueueId?: string | null;
  isCancelable?: boolean | null;
  /** Milliseconds after which there will be no answer, where these are more than usual. */
  timeout?: number;
  /** A request whose address begins with the server's. */
  request?: { requestUri: string };
  /** Set by a function that can abort its request: does so, and calls back when that is done. */
  abortFn?: ((callback?: () => void) => void) | null;
  /** Set by the queue, which cancels the call itself: the function's own calls needn't. */
  isQueued?: boolean;
}

export interface RequestConfig<C extends SendingConfig = SendingConfig> {
  requestFn: (config: C) => unknown;
  requestFnConfig: C;
  /** The status behind the error of a failure that came without one. */
  responseToStatusCodeFn?: Callback<number | null | undefined> | null;
  /** Hears when nobody could be signed in for the request; without it `failure` does. */
  loginFailure?: Callback | null;
  /** True: the request fails in silence where the whole application would be told. */
  suppressRequestEvents?: boolean;
  /** The same; what it says counts more. */
  supressRequestEvents?: boolean;
  /** Failures after which the request is given up. */
  maxNumberOfRetries?: number;
  id?: string | null;
  groupId?: string | null;
  /** The native side sends it, and may sign in by itself. */
  isNativeRequest?: boolean;
  /** Of `requestFn`, `responseToStatusCodeFn` and `loginFailure`. */
  scope?: unknown;
}

const names = ["success", "failure", "callback", "cancelled"] as const;
type Callbacks = { [name in (typeof names)[number]]?: Callback | null };

/** The callers' functions, by those that the queue has put in their places. */
const callersOwn = new WeakMap<Callback, Callback | null | undefined>();

/** One request in the queue. Its caller hears once of it: an answer, a failure, or that there will be neither. */
@published("Quovane.RequestItem")
export class RequestItem extends mix(Evented, Cancellable) {
  declare requestConfig: RequestConfig;
  declare id: string;
  declare groupId: string | null | undefined;
  /** How many of its sends failed so far. */
  numberOfRetries = 0;
  /** After so many failures the next one is the last. */
  declare maxNumberOfRetries: number;
  private readonly callers: Callbacks = {};
  private fail: Callback = () => {};
  private operation: ReturnType<Cancellable["startCancellableOperation"]>;
  private readonly silence = new Delay(() => {
    this.overdue++;
    this.fail(TimeoutException.create(), ResponseStatusCodes.Unauthorized);
  });
  /** Answers that weren't waited for any longer. Those that come after all mustn't count for the send that followed. */
  private overdue = 0;

  override construct(config: Pick<RequestItem, "requestConfig" | "id" | "groupId" | "maxNumberOfRetries">): void {
    super.construct({});
    // The callers' own objects, not copies of them.
    Object.assign(this, config);
  }

  getRequestConfig(): RequestConfig {
    return this.requestConfig;
  }

  /** Begins the request's time in the queue; answers false when it was cancelled before. */
  start(success: Callback, failure: Callback): boolean {
    this.fail = failure;
    this.takePlaces({
      success,
      failure: (...answer) => {
        if (this.overdue > 0) this.overdue--;
        else failure(...answer);
      },
      callback: () => {},
      cancelled: () => this.fire("cancelled"),
    });
    let isAccepted = true;
    this.operation = this.startCancellableOperation({
      notStarted: () => {
        isAccepted = false;
      },
      cancelled: () => this.fire("cancelled"),
      cancellationFn: (done) => this.abort(done),
    });
    return isAccepted;
  }

  /** An object may have been through the queue before: its caller's functions are those of then. */
  private takePlaces(own: Required<Callbacks>): void {
    const config: SendingConfig & Callbacks = this.requestConfig.requestFnConfig;
    for (const name of names) {
      const given = config[name];
      this.callers[name] = given && callersOwn.has(given) ? callersOwn.get(given) : given;
      callersOwn.set(own[name] as Callback, this.callers[name]);
      config[name] = own[name];
    }
    config.isQueued = true;
  }

  send(): void {
    const { requestFn, requestFnConfig, scope } = this.requestConfig;
    // A phone may let connections die without a word.
    if (platform.isIOS) this.silence.start(Math.max(WebRequestTimeouts.Ajax, requestFnConfig.timeout ?? 0));
    try {
      requestFn.call(scope, requestFnConfig);
    } catch (error) {
      this.fail(error);
    }
  }

  /** Calls back when the request is aborted, at once where its sender can't do so. */
  abort(callback?: () => void): void {
    const { abortFn } = this.requestConfig.requestFnConfig;
    if (typeof abortFn === "function") abortFn(callback);
    else callback?.();
  }

  /** An answer has come, or none is waited for any more. */
  stopWaiting(): void {
    this.silence.cancel();
  }

  override isCancelled(): boolean {
    const { operation } = this;
    return operation instanceof AsyncOperation ? operation.isCanceled() : operation?.isCancelled === true;
  }

  /** Tells the caller the outcome, or that the request was cancelled. */
  finish(tell: () => void): void {
    this.stopWaiting();
    this.finishCancellableOperation({
      operation: this.operation,
      finished: tell,
      cancelled: () => this.tell("cancelled"),
    });
  }

  tell(outcome: "success" | "failure" | "cancelled", args: unknown[] = []): void {
    const { scope } = this.requestConfig.requestFnConfig;
    run(this.callers[outcome], scope, args);
    if (outcome !== "cancelled") run(this.callers.callback, scope, outcome === "success" ? args : []);
  }

  callLoginFailureHandler(exception: unknown): void {
    const { loginFailure, scope } = this.requestConfig;
    if (loginFailure) run(loginFailure, scope, [exception]);
    else this.tell("failure", [exception]);
  }

  /** Whether the application may be told of what happens to this request. */
  shouldFireEvent(): boolean {
    const { supressRequestEvents, suppressRequestEvents } = this.requestConfig;
    return applicationUtils.isOnlineMode() && !(supressRequestEvents ?? suppressRequestEvents);
  }

  override getCancellationId() {
    return this.requestConfig.requestFnConfig.cancellationId;
  }

  override getAsyncQueueId() {
    return this.requestConfig.requestFnConfig.asyncQueueId;
  }

  override isCancellable() {
    return this.requestConfig.requestFnConfig.isCancelable;
  }
}
