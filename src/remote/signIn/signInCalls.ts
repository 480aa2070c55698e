import {
  type Exception,
  ServerException,
  ServerNotReachableException,
  ServiceUnavailableException,
} from "#core/failures/exceptions";
import { serviceUtils } from "#core/responses/serviceUtils";
import { decode } from "#core/texts/json";
import { serverReach } from "#data/application/serverReach";
import { promised } from "#toolkit/answer";
import { environment } from "#toolkit/environment";
import { isPlainObject } from "#toolkit/objects";
import { Ajax, type AjaxConfig } from "../requests/ajax";
import type { HttpResponse } from "../requests/httpRequest";
import type { ServerFailure } from "../requests/serviceResponseParser";

/** Asks a sign-in service, whatever becomes of the page that wants it. A refusal is thrown as it came. */
export function call(url: string, config: Partial<AjaxConfig> = {}): Promise<HttpResponse> {
  return promised((answers) => Ajax.request({ url, method: "POST", isCancelable: false, ...config, ...answers }));
}

/** Why a sign-in service couldn't be asked. */
export function failureOf(response: HttpResponse): Exception {
  const exception = serviceUtils.getExceptionFromResponse(response);
  const isGeneral = exception.constructor === ServerException;
  return isGeneral && serverReach.isMissedBy(exception) ? ServiceUnavailableException.create({ response }) : exception;
}

interface Refusal {
  readonly Code: number;
  readonly Exception?: ServerFailure;
}

/**
 * What a sign-in service refused; none when it signed in, which it may also say with an empty answer. Whatever else comes
 * isn't from our server: networks that want a sign-in of their own answer in its place.
 */
export function refusalIn({ responseText }: HttpResponse): Refusal | undefined {
  if (!responseText.trim()) return undefined;
  const answer = decode(responseText, true);
  if (!isPlainObject(answer) || typeof answer.Code !== "number") throw ServerNotReachableException.create();
  return answer.Code === 0 ? undefined : (answer as unknown as Refusal);
}

/** Minutes from local time to that of Greenwich. */
export function timeZoneOffset(): number {
  return new Date(environment.now()).getTimezoneOffset();
}
