import { Exception } from "#core/failures/exceptions";
import { decode } from "#core/texts/json";
import { type Answers, promised } from "#toolkit/answer";
import { isPlainObject } from "#toolkit/objects";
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

/** Or with data that have nothing of what was asked for, such as a gateway's word that there are too many requests. */
export const isReport = (data: unknown, ...asked: string[]): boolean =>
  isPlainObject(data) && Object.keys(data).length > 0 && !asked.some((name) => Object.hasOwn(data, name));

export const isNothing = (text: string): boolean => ["", "null"].includes(text.trim());

/** What the server tells of itself and its user; older ones tell nothing, but none tells half of it. */
export function isSystemInfo(text: string): boolean {
  const info = decode(text, true);
  return isNothing(text) || (isPlainObject(info) && !isReport(info, "ProductInfo", "UserInfo"));
}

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
