import { encodeServiceUrl } from "#core/addresses/serverAddress";
import { servicePaths } from "#core/addresses/servicePaths";
import { convertDateToCurrentTimeZone, convertISOStringToDate } from "#core/dates/isoDates";
import { type Exception, ServerException } from "#core/failures/exceptions";
import { serviceUtils } from "#core/responses/serviceUtils";
import { decode } from "#core/texts/json";
import { type TextKey, text } from "#core/texts/texts";
import { ResponseStatusCodes } from "#core/vocabulary/enums";
import { answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import type { HttpResponse } from "../requests/httpRequest";
import { type Asked, ask, isNothing, isReport } from "./ask";

/** What the answer took to come: the server's clock was read that much earlier. */
const travelTime = 1000;

/** The system's own data, and the server's time. */
@published("Quovane.service.MobileDataService", { also: ["Quovane.MobileDataService"] })
export class MobileDataService extends Base {
  /** Milliseconds by which the server's clock is ahead of the device's; none before it was asked. */
  static serverTimeDiff: number | null = null;

  /** Rows by model; nothing where the server tells none. */
  static loadSysData(config: Asked & { sysSettingsImportConfig?: readonly string[] | null }): void {
    const { sysSettingsImportConfig: names } = config;
    const message = "Sys.Exception.GetSysDataFailed";
    answer(config, async () => {
      const response = await load(config, "loadSysData", message, names && { settingsNames: names.join(",") });
      const { responseText } = response;
      const data = decode(responseText, true) ?? undefined;
      const hasRows = Object.values(Object(data)).some(Array.isArray);
      const isMeant = data === undefined ? isNothing(responseText) : hasRows || !isReport(data, "ProductInfo");
      if (!isMeant) throw failureOf(response, message);
      return [data];
    });
  }

  static getCurrentTimeInUTC(config: Asked<Date>): void {
    const message = "Sys.Exception.GetCurrentTimeFailed";
    answer(config, async () => {
      const response = await load(config, "getCurrentTimeInUTC", message);
      const time = convertDateToCurrentTimeZone(convertISOStringToDate(response.responseText));
      if (!time) throw failureOf(response, message);
      return [time];
    });
  }

  /** The server's time by the device's clock: the server is asked once. */
  static async getNormalizedServerDate(): Promise<Date> {
    if (typeof this.serverTimeDiff !== "number") {
      const time = await promised<Date>((answers) => this.getCurrentTimeInUTC(answers));
      this.serverTimeDiff = time.getTime() - environment.now();
    }
    return new Date(environment.now() + this.serverTimeDiff + travelTime);
  }
}

function load(
  { suppressRequestEvents }: Pick<Asked, "suppressRequestEvents">,
  functionName: string,
  message: TextKey,
  params?: Record<string, string> | null,
): Promise<HttpResponse> {
  return ask({
    url: `${encodeServiceUrl(servicePaths.MobileDataServiceUrl)}?${new URLSearchParams({ functionName, ...params })}`,
    isCancelable: false,
    suppressRequestEvents,
    statusOf: ({ timedout, status }) => (timedout ? ResponseStatusCodes.Timeout : status),
    failureOf: (response) => failureOf(response, message),
  });
}

/** What the server refused is told by what it was asked for; lost connections and the like tell of themselves. */
function failureOf(response: HttpResponse, message: TextKey): Exception {
  const exception = serviceUtils.getExceptionFromResponse(response);
  if (exception instanceof ServerException) exception.message = text(message);
  return exception;
}
