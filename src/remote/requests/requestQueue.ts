import { logger } from "#core/log/logger";
import { ResponseStatusCodes } from "#core/vocabulary/enums";
import { run } from "#toolkit/answer";
import { Delay } from "#toolkit/timers";

/** A request, as the queue moves it. */
export interface QueuedRequest {
  readonly id: string;
  /** How many of its sends failed so far. */
  numberOfRetries: number;
  /** The failure after so many others is the last one. */
  readonly maxNumberOfRetries: number;
  /** Sends; what comes of it is told to the queue. */
  send(): void;
}

/** The signing in that the queue does while requests wait, and who hears of requests that it gives up. */
export interface Surroundings<R> {
  /** Milliseconds until a sign-out without an answer counts as done. */
  readonly LogoutTimeout: number;
  /** Ends the session; none where signing in does without. */
  signOut(): Promise<void> | null;
  signIn(): Promise<void>;
  /** Whether a sign-in failed for who the user is, or by the user's own will: another try would end in the same way. */
  isRefusal(exception: unknown): boolean;
  /** The request has left the queue, since nobody could be signed in for it. */
  onSignInFailed(request: R, exception: unknown): void;
}

export function isRefused(status: unknown): boolean {
  return status === ResponseStatusCodes.Unauthorized || status === ResponseStatusCodes.Forbidden;
}

/**
 * The requests that haven't ended. Each is either under way, its answer may still come, or it waits for the sign-in that
 * runs. Only what waits is sent, so that the server gets nothing twice without need.
 */
export class RequestQueue<R extends QueuedRequest> {
  /** By their ids, in the order in which they came. */
  readonly requests = new Map<string, R>();
  isSigningIn = false;
  /** The sign-ins that have ended, by a success or a refusal. */
  private signIns = 0;
  /** Why the last one was refused: it speaks for all requests that were sent before it. */
  private refusal: { readonly exception: unknown } | null = null;
  /** Ends with the sign-in that runs. */
  private signingIn: Promise<unknown> = Promise.resolve();
  /** What is under way, each with the number of sign-ins before it was sent. */
  private readonly underWay = new Map<R, number>();

  constructor(private readonly surroundings: Surroundings<R>) {}

  /** Takes up a request and sends it, after a new sign-in where it needs one. */
  add(request: R, needsNewSession = false): void {
    this.requests.set(request.id, request);
    if (needsNewSession) this.renewSession(request);
    else this.send(request);
  }

  /** Ends a request; answers false for one that has ended before. */
  end(request: R): boolean {
    this.underWay.delete(request);
    return this.requests.get(request.id) === request && this.requests.delete(request.id);
  }

  /**
   * A send has failed, with status 0 where the connection was lost. Answers true when that ends the request; else it is sent
   * again, or waits.
   */
  fail(request: R, status: unknown): boolean {
    const signInsBefore = this.underWay.get(request);
    if (signInsBefore === undefined) return false;
    this.underWay.delete(request);
    const isLast = request.numberOfRetries++ >= request.maxNumberOfRetries;
    const isNews = signInsBefore === this.signIns;
    if (!isLast && isRefused(status) && isNews) this.renewSession(request);
    else if (isRefused(status) && !isNews && this.refusal) this.giveUp(request, this.refusal.exception);
    else if (!isLast && (isRefused(status) || status === ResponseStatusCodes.ConnectionFailure)) this.send(request);
    else return this.end(request);
    return false;
  }

  private send(request: R): void {
    if (this.isSigningIn) {
      logger.info("Can't start request because login in progress");
      return;
    }
    this.underWay.set(request, this.signIns);
    request.send();
  }

  private findWaiting(): R[] {
    return [...this.requests.values()].filter((request) => !this.underWay.has(request));
  }

  private sendWaiting(): void {
    // What is told of one may end another, or send it.
    for (const request of this.findWaiting()) {
      if (this.requests.has(request.id) && !this.underWay.has(request)) this.send(request);
    }
  }

  private async renewSession(request: R): Promise<void> {
    if (this.isSigningIn) {
      logger.info("Can't relogin because another login in progress");
      return;
    }
    const signIn = async () => {
      await this.signOut();
      await this.surroundings.signIn();
    };
    await this.holdDuring(signIn).catch((exception) => {
      const isRefusal = this.surroundings.isRefusal(exception);
      if (isRefusal) {
        this.signIns++;
        this.refusal = { exception };
      }
      for (const each of isRefusal ? this.findWaiting() : [request]) this.giveUp(each, exception);
    });
    this.sendWaiting();
  }

  private giveUp(request: R, exception: unknown): void {
    if (this.end(request)) run(this.surroundings.onSignInFailed, this.surroundings, [request, exception]);
  }

  async signInBefore<T>(signIn: () => Promise<T>): Promise<T> {
    while (this.isSigningIn) await this.signingIn;
    try {
      return await this.holdDuring(signIn);
    } finally {
      this.sendWaiting();
    }
  }

  private async holdDuring<T>(signIn: () => Promise<T>): Promise<T> {
    this.isSigningIn = true;
    const signedIn = signIn();
    this.signingIn = signedIn.catch(() => {});
    try {
      const result = await signedIn;
      this.signIns++;
      this.refusal = null;
      return result;
    } finally {
      this.isSigningIn = false;
    }
  }

  /** Goes on however the sign-out ends, and when it doesn't. */
  private async signOut(): Promise<void> {
    const signedOut = this.surroundings.signOut();
    if (!signedOut) return;
    await new Promise<void>((done) => {
      const limit = new Delay(done);
      limit.start(this.surroundings.LogoutTimeout);
      const end = () => {
        limit.cancel();
        done();
      };
      signedOut.then(end, end);
    });
  }
}
