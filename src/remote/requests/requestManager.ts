import { getAuthHeader } from "#core/addresses/addresses";
import { featureUtils } from "#core/application/featureUtils";
import { AuthenticationException, NoInternetConnectionException } from "#core/failures/exceptions";
import { application } from "#core/startup/application";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { genGuid } from "#core/values/guid";
import { AuthenticationType, ResponseStatusCodes } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { serverReach } from "#data/application/serverReach";
import { isSilence, promised } from "#toolkit/answer";
import { singleton } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import { Evented } from "#toolkit/events";
import { escapePattern } from "#toolkit/text/patterns";
import type { loginManager } from "../signIn/loginManager";
import { type RequestConfig, RequestItem, type SendingConfig } from "./requestItem";
import { isRefused, RequestQueue, type Surroundings } from "./requestQueue";

const signInManager = () => find("Quovane.core.LoginManager") as unknown as typeof loginManager;

/**
 * Sends whatever needs the user's session. Requests that lose their connection are sent again; when the session has ended,
 * they wait until the user is signed in anew. Raises "connectionlost" when there is no connection to be had.
 */
class RequestManager extends Evented implements Surroundings<RequestItem> {
  DefaultNumberOfRequestRetries = 5;
  LogoutTimeout = 10_000;
  /** The next request begins with a new session. */
  UseNewSession = false;
  private readonly queue = new RequestQueue<RequestItem>(this);
  /** One refusal may end many requests, some of them later, and the user hears of it once. */
  private toldRefusal: unknown = null;

  get Queue(): ReadonlyMap<string, RequestItem> {
    return this.queue.requests;
  }

  get IsLoginning(): boolean {
    return this.queue.isSigningIn;
  }

  /** The headers of every request: who asks, and in which time its dates are. */
  getDefaultHeaders(): Record<string, string | boolean> {
    return {
      Authorization: getAuthHeader(),
      "X-Quovane-Mobile": true,
      ...(applicationUtils.useUTC() && { UseUTC: true }),
    };
  }

  /** Sends a request by its function. Its caller hears what comes of it through the callbacks in the function's object. */
  issueRequest<C extends SendingConfig>(config: RequestConfig<C>): void {
    const { id, groupId, maxNumberOfRetries } = config;
    const item = RequestItem.create({
      requestConfig: config as unknown as RequestConfig,
      id: id && !this.Queue.has(id) ? id : genGuid(),
      groupId,
      maxNumberOfRetries: maxNumberOfRetries ?? this.DefaultNumberOfRequestRetries,
    });
    item.on("cancelled", () => this.conclude(item, () => item.tell("cancelled")));
    const isAccepted = item.start(
      (...answer: unknown[]) => {
        serverReach.note();
        this.conclude(item, () => item.tell("success", answer));
      },
      (...answer: unknown[]) => this.onRequestFailure(item, answer),
    );
    if (!isAccepted) {
      item.tell("cancelled");
      return;
    }
    const needsNewSession = this.UseNewSession && !featureUtils.useDataService();
    if (needsNewSession) this.UseNewSession = false;
    this.queue.add(item, needsNewSession);
  }

  /** Ends the requests of a group, or all of them. */
  abortRequests(groupId?: string | null): void {
    for (const item of this.activeRequests(groupId)) {
      item.abort();
      this.conclude(item, () => item.tell("cancelled"));
    }
  }

  hasActiveRequests(groupId?: string | null): boolean {
    return this.activeRequests(groupId).length > 0;
  }

  private activeRequests(groupId?: string | null): RequestItem[] {
    return [...this.Queue.values()].filter((item) => !groupId || item.groupId === groupId);
  }

  /** Ends a request, if it hasn't ended before. */
  private conclude(item: RequestItem, tell: () => void): void {
    if (this.queue.end(item)) item.finish(tell);
  }

  private onRequestFailure(item: RequestItem, answer: unknown[]): void {
    if (item.isCancelled()) {
      this.conclude(item, () => {});
      return;
    }
    item.stopWaiting();
    const { responseToStatusCodeFn, isNativeRequest, scope } = item.requestConfig;
    const [error, given] = answer;
    const status = given ?? responseToStatusCodeFn?.call(scope, error);
    const isLost = status === ResponseStatusCodes.ConnectionFailure;
    const isNative = isNativeRequest && featureUtils.useNativeRequestManager();
    if (isNative && this.isAutoLoginNatively() && (isRefused(status) || error instanceof AuthenticationException)) {
      if (this.queue.end(item)) this.onSignInFailed(item, error);
      return;
    }
    serverReach.note(status, error);
    if (isRefused(status)) renewAddress(item);
    // The native side has tried often enough.
    const hasEnded = isNative && isLost ? this.queue.end(item) : this.queue.fail(item, status);
    if (!hasEnded) return;
    if (isLost && item.shouldFireEvent() && !featureUtils.isHybridMode()) this.loseConnection(item);
    else item.finish(() => item.tell("failure", answer));
  }

  private loseConnection(item: RequestItem): void {
    this.endAsTold(item, NoInternetConnectionException.create());
    this.fire("connectionlost", this);
  }

  /** The application tells the user: who asked can explain what is missing, and needn't tell it again. */
  private endAsTold(item: RequestItem, exception: unknown): void {
    item.finish(() => item.tell("cancelled", [exception]));
  }

  /** Sends nothing while somebody signs in: until then nobody knows in whose name it would go. */
  signInBefore<T>(signIn: () => Promise<T>): Promise<T> {
    return this.queue.signInBefore(signIn);
  }

  signOut(): Promise<void> | null {
    if (featureUtils.useDataService() || signInManager().AuthType === AuthenticationType.Federated) return null;
    return promised((answers) => signInManager().logout(answers));
  }

  /** A connection that is lost meanwhile is tried again at once, as that of any request. */
  async signIn(): Promise<void> {
    for (let lost = 0; ; lost++) {
      try {
        return await promised<void>((answers) => signInManager().login({ authOnly: true, ...answers }));
      } catch (exception) {
        const isLost = exception instanceof NoInternetConnectionException;
        if (!isLost || lost === this.DefaultNumberOfRequestRetries) throw exception;
      }
    }
  }

  /** Where the server couldn't be asked, the next try may do better. */
  isRefusal(exception: unknown): boolean {
    return !serverReach.isMissedBy(exception);
  }

  onSignInFailed(item: RequestItem, exception: unknown): void {
    const mayTell = item.shouldFireEvent();
    if (mayTell && exception instanceof NoInternetConnectionException && !featureUtils.isHybridMode()) {
      this.loseConnection(item);
    } else if (mayTell && exception instanceof AuthenticationException) {
      this.endAsTold(item, exception);
      if (exception !== this.toldRefusal) application.handleAuthenticationFailure({ showMessage: true });
      this.toldRefusal = exception;
    } else if (isSilence(exception)) {
      // The user didn't want to go on as who they are.
      this.endAsTold(item, AuthenticationException.create({ message: signInManager().getAuthFailedMessage() }));
    } else item.finish(() => item.callLoginFailureHandler(exception));
  }

  /** Whether the native side signs in again for the requests that it sends. */
  isAutoLoginNatively(): boolean {
    return signInManager().AuthType === AuthenticationType.Internal && featureUtils.useNativeRequestManager();
  }
}

/** The server's address may have changed its letter case since the request was made. */
function renewAddress({ requestConfig }: RequestItem): void {
  const { request } = requestConfig.requestFnConfig;
  const { serverUrl } = currentUserInfo;
  if (!request || !serverUrl) return;
  request.requestUri = request.requestUri.replace(new RegExp(escapePattern(serverUrl), "i"), () => serverUrl);
}

export const requestManager = singleton(RequestManager, "Quovane.RequestManager");
