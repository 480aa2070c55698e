import type { Exception } from "#core/failures/exception";
import { type ODataResponse, odataExceptionFactory } from "#core/failures/odataExceptionFactory";
import { type ServiceResponse, serviceUtils } from "#core/responses/serviceUtils";
import { decode } from "#core/texts/json";
import { type BatchAnswer, type PartAnswer, responseParser } from "./responseParser";

/** A change that was refused while others of its set were made. */
export interface ChangeError {
  /** Its place in the set, from 0. */
  position: number;
  error: unknown;
  exception: Exception;
}

interface ErrorBody {
  error?: { code?: unknown; innererror?: { type?: string; message?: string } };
}

const readBody = (body: unknown) => decode(String(body), true) as ErrorBody | null;

/** A refusal in the words of entity data, or what any service of the server may fail with. */
export function exceptionOf(response: ServiceResponse): Exception {
  const body = response.body ?? response.responseText;
  if (Number.isNaN(Number.parseInt(String(readBody(body)?.error?.code), 10))) {
    return serviceUtils.getExceptionFromResponse(response);
  }
  const statusCode = (response.statusCode ?? response.status) as number;
  return odataExceptionFactory.create({ ...response, body, statusCode });
}

/** The first refusal in a batch, or in the change set with which it begins. */
export function findRefusal(answer: BatchAnswer): PartAnswer | undefined {
  const parts = responseParser.getBatchResponses(answer, true) ?? responseParser.getBatchResponses(answer);
  return parts.find(({ message }) => message);
}

export function exceptionOfPart({ response, message }: PartAnswer): Exception {
  return odataExceptionFactory.create(response as ODataResponse, message);
}

const aggregateError = "Quovane.Core.Entities.Services.ServiceContext+AggregateErrorsException";

/** The changes that were refused alone; none where the set failed as a whole. */
export function changeErrorsOf({ response }: PartAnswer): ChangeError[] {
  const { type, message } = readBody((response as ODataResponse).body)?.error?.innererror ?? {};
  if (type !== aggregateError) return [];
  const { errors = [] } = (decode(String(message), true) ?? {}) as { errors?: ChangeError[] };
  return errors.map((error) => ({ ...error, exception: odataExceptionFactory.create({ body: error }) }));
}
