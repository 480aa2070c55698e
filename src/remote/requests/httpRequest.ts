import { type AjaxResponseType, AjaxResponseTypes, WebRequestTimeouts } from "#core/vocabulary/enums";
import { run } from "#toolkit/answer";
import { environment } from "#toolkit/environment";
import { Delay } from "#toolkit/timers";

export interface HttpResponse {
  /** 0 when no connection could be made or it broke, -1 when the request was aborted. */
  readonly status: number;
  readonly statusText: string;
  /** By their names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
  /** Empty where the body came as bytes. What a refusal says is always text. */
  readonly responseText: string;
  readonly responseBytes?: ArrayBuffer;
  readonly timedout: boolean;
  readonly aborted: boolean;
}

export interface HttpConfig {
  url: string;
  method?: string;
  headers?: HeadersInit;
  /** A value that is sent as JSON, in place of `data`. */
  jsonData?: unknown;
  data?: BodyInit | null;
  /** Milliseconds until the whole answer must be there. */
  timeout?: number;
  responseType?: AjaxResponseType;
  success?: ((response: HttpResponse) => void) | null;
  failure?: ((response: HttpResponse) => void) | null;
  scope?: unknown;
}

type Ending = "aborted" | "timedout";

let defaultTimeout: number = WebRequestTimeouts.Ajax;
let count = 0;

/** How long requests may take that don't say so themselves. */
export function setDefaultTimeout(milliseconds: number): void {
  defaultTimeout = milliseconds;
}

/** A request that was sent. Its sender gets one response, whatever becomes of it. */
export class HttpRequest {
  readonly id = ++count;
  private readonly ending = new AbortController();

  static send(config: HttpConfig): HttpRequest {
    const request = new HttpRequest();
    const limit = new Delay(() => request.end("timedout"));
    limit.start(config.timeout || defaultTimeout);
    void exchange(config, request.ending.signal).then((response) => {
      limit.cancel();
      run(isSuccess(response) ? config.success : config.failure, config.scope, [response]);
    });
    return request;
  }

  /** Its sender hears of a failure, unless the answer has come already. */
  abort(): void {
    this.end("aborted");
  }

  private end(reason: Ending): void {
    this.ending.abort(reason);
  }
}

const isSuccess = ({ status }: { status: number }) => status >= 200 && status < 300;

async function exchange(config: HttpConfig, signal: AbortSignal): Promise<HttpResponse> {
  const { url, method, headers, jsonData, data, responseType } = config;
  try {
    const body = jsonData == null ? data : JSON.stringify(jsonData);
    const answer = await environment.fetch(url, { method, headers, body, signal });
    const isBinary = responseType === AjaxResponseTypes.ArrayBuffer && isSuccess(answer);
    return {
      status: answer.status,
      statusText: answer.statusText,
      // Outside a browser answers show their cookies, which concern nobody here.
      headers: Object.fromEntries([...answer.headers].filter(([name]) => name !== "set-cookie")),
      responseText: isBinary ? "" : await answer.text(),
      responseBytes: isBinary ? await answer.arrayBuffer() : undefined,
      timedout: false,
      aborted: false,
    };
  } catch (error) {
    return unanswered(signal.reason, String(error));
  }
}

/** What the sender of a request gets that has no answer, or only a part of one. */
export function unanswered(ending?: Ending, statusText: string = ending ?? ""): HttpResponse {
  const aborted = ending === "aborted";
  const timedout = ending === "timedout";
  return { status: aborted ? -1 : 0, statusText, headers: {}, responseText: "", timedout, aborted };
}
