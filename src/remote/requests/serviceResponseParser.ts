import {
  AbortRequestException,
  type Exception,
  NoInternetConnectionException,
  PasswordExpiredException,
  ServerException,
  ServiceUnavailableException,
  TimeoutException,
  UnauthorizedServerException,
} from "#core/failures/exceptions";
import { dataServiceUtils } from "#core/responses/dataServiceUtils";
import type { ServiceResponse } from "#core/responses/serviceUtils";
import { decode } from "#core/texts/json";
import { text } from "#core/texts/texts";
import { ResponseStatusCodes } from "#core/vocabulary/enums";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";

/** What the server's own exceptions are told by in an answer. */
export interface ServerFailure {
  readonly Type?: unknown;
  readonly Message?: unknown;
}

/** Finds out what a failed answer of the server means. */
@published("Quovane.ServiceResponseParser")
export class ServiceResponseParser extends Base {
  private response: ServiceResponse & { timedout?: unknown; aborted?: unknown } = {};
  private status: unknown;
  private body: unknown;

  override construct(response: ServiceResponse): void {
    super.construct({});
    if (!response || typeof response !== "object") return;
    this.response = response;
    this.status = response.statusCode ?? response.status;
    this.body = decode(String(response.body ?? response.responseText), true);
  }

  getServiceFailureException(): Exception {
    const { response } = this;
    if (this.isTimeoutException()) return TimeoutException.create();
    if (this.isPasswordExpiredException()) {
      return PasswordExpiredException.create({ message: text("Sys.PasswordExpiredException.Text") });
    }
    if (this.isNoInternetConnectionException()) return NoInternetConnectionException.create();
    if (this.isRequestAborted()) return AbortRequestException.create();
    if (this.isServiceUnavailableException()) return ServiceUnavailableException.create({ response });
    if (this.isServerUnauthorizedException()) return UnauthorizedServerException.create({ response });
    const message = [text("Sys.Exception.Server.General"), this.getMissingColumns()].join("\n").trim();
    return ServerException.create({ response, message });
  }

  /** What the data service says of required columns that are empty. */
  private getMissingColumns(): string | undefined {
    const { ErrorCode, Message } = dataServiceUtils.getResponseStatus(this.response) ?? {};
    return String(ErrorCode).startsWith("RequiredColumn") ? Message : undefined;
  }

  isTimeoutException(): boolean {
    return Boolean(this.response.timedout) || this.status === ResponseStatusCodes.Timeout;
  }

  isPasswordExpiredException(): boolean {
    return this.hasException("Quovane.Common.PasswordExpiredException");
  }

  isNoInternetConnectionException(): boolean {
    const { status, statusCode } = this.response;
    return [status, statusCode].includes(ResponseStatusCodes.ConnectionFailure);
  }

  isRequestAborted(): boolean {
    return Boolean(this.response.aborted);
  }

  isServiceUnavailableException(): boolean {
    return this.status === ResponseStatusCodes.ServiceUnavailable;
  }

  isServerUnauthorizedException(): boolean {
    return this.status === ResponseStatusCodes.Unauthorized;
  }

  /** Whether the answer names a class of the server's exceptions, which comes as a text or as a record with its type. */
  hasException(name: string): boolean {
    const { Exception } = Object(this.body) as { Exception?: string | ServerFailure };
    const told = isPlainObject(Exception) ? Exception.Type : Exception;
    return typeof told === "string" && told.includes(name);
  }
}
