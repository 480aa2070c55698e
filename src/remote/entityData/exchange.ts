import { ServerNotReachableException } from "#core/failures/exceptions";
import { genGuid } from "#core/values/guid";
import { ResponseStatusCodes } from "#core/vocabulary/enums";
import { HttpRequest, type HttpResponse, unanswered } from "#remote/requests/httpRequest";
import { promised } from "#toolkit/answer";
import { jsonType, readBatch, readData, writeBatch } from "./multipart";
import { type BatchBody, type EntityRequest, methods } from "./requests";

/** A request on its way, which can be given up. */
export class Sending {
  /** Whether the last answer was empty, and didn't say that it would be. */
  isAnswerMissing = false;
  private request: HttpRequest | null = null;
  private isAborted = false;

  abort(): void {
    this.isAborted = true;
    this.request?.abort();
  }

  /**
   * Answers what the server says; fails with its response, or with an exception where that can't be the server's. A weak network
   * answers a single request in its place: what only reads is asked once more before anybody hears of that.
   */
  async exchange(request: EntityRequest, isBatch?: boolean): Promise<unknown> {
    try {
      return await this.send(request, isBatch);
    } catch (error) {
      const isForeign = error instanceof ServerNotReachableException;
      if (!isForeign || !isReading(request, isBatch)) throw error;
      return this.send(request, isBatch);
    }
  }

  private async send(request: EntityRequest, isBatch?: boolean): Promise<unknown> {
    const { requestUri: url, method, headers, data: content, timeoutMS: timeout } = request;
    const boundary = `batch_${genGuid()}`;
    const hasBody = isBatch || content !== undefined;
    const type = isBatch ? `multipart/mixed; boundary=${boundary}` : jsonType;
    const data = isBatch ? writeBatch(content as BatchBody, boundary) : hasBody ? JSON.stringify(content) : null;
    const response = await promised<HttpResponse>((answers) => {
      if (this.isAborted) return answers.failure(unanswered("aborted"));
      const given = { ...(hasBody && { "Content-Type": type }), ...headers } as Record<string, string>;
      this.request = HttpRequest.send({ ...answers, url, method, headers: given, data, timeout });
    });
    const answered = read(response, method, isBatch);
    this.isAnswerMissing = answered === undefined && response.status !== ResponseStatusCodes.NoContent;
    return answered;
  }
}

function isReading({ method, data }: EntityRequest, isBatch?: boolean): boolean {
  const parts = isBatch ? (data as BatchBody).__batchRequests : [{ method }];
  return parts.every((part) => "method" in part && part.method === methods.read);
}

/** Whoever stands between client and server may answer anything, also with success. Only writes need no word of the server. */
function read({ responseText, headers }: HttpResponse, method: string, isBatch?: boolean): unknown {
  try {
    const data = isBatch ? readBatch(responseText, headers["content-type"]) : readData(responseText);
    if (data === undefined ? method !== methods.read : Object.keys(Object(data)).length > 0) return data;
  } catch {
    // below
  }
  throw ServerNotReachableException.create();
}
