import { Exception } from "#core/failures/exceptions";
import { type Answers, promised } from "#toolkit/answer";
import { Ajax } from "../requests/ajax";
import type { HttpResponse } from "../requests/httpRequest";
import { requestManager } from "../requests/requestManager";

/** What every operation of a service may be told. */
export interface Asked<Result = unknown> extends Answers<[Result]> {
  /** True: the application isn't told of a lost connection or an ended sign-in. */
  suppressRequestEvents?: boolean;
}

/** Whoever stands between client and server may answer with a page of its own; the services never do. */
export const isPage = (text: string): boolean => /^\s*</.test(text);

interface Question {
  url: string;
  isCancelable: boolean;
  suppressRequestEvents?: boolean;
  /** The status by which the queue goes on. */
  statusOf(response: HttpResponse): number;
  /** What the caller is told of an answer that is none. */
  failureOf(response: HttpResponse): Exception;
}

/** Asks a service of the server in the name of the signed-in user. */
export function ask({
  url,
  isCancelable,
  suppressRequestEvents,
  statusOf,
  failureOf,
}: Question): Promise<HttpResponse> {
  return promised((answers) => {
    // What never came to an answer is an exception already.
    const failure = (failed: HttpResponse | Exception) =>
      answers.failure(failed instanceof Exception ? failed : failureOf(failed));
    requestManager.issueRequest({
      requestFn: Ajax.request,
      requestFnConfig: { ...answers, failure, url, isCancelable },
      responseToStatusCodeFn: statusOf,
      loginFailure: answers.failure,
      suppressRequestEvents,
    });
  });
}
