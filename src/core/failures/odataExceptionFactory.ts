/*
 * Maps an OData error answer to an exception. The body is read first, as an object or as text to
 * decode; its error code, message and, for one code, the HTTP status then choose the class and the
 * text. The decoded body and the untouched response both travel with the exception, so handlers
 * can still look into them.
 */
import { decode } from "#core/texts/json";
import { text } from "#core/texts/texts";
import { DBSystemError } from "#core/vocabulary/enums";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { checkDbSystemError, createException } from "./create";
import type { Exception } from "./exception";

export interface ODataResponse {
  body?: unknown;
  statusCode?: number | string;
}

interface ErrorBody {
  error?: { code?: number | string; message?: { value?: string } };
}

type Text = string | null | undefined;

/** Turns a refusal of the server's OData endpoint into the exception that its error code stands for. */
class ODataExceptionFactory extends Base {
  /** Makes the exception of an answer; the default message stands in for an error without text. */
  create(response: ODataResponse, defaultMessage?: Text): Exception {
    const body = readBody(response.body);
    const error = body?.error && typeof body.error === "object" ? body.error : undefined;
    // Only a missing message gives way to the default; an empty text from the server is kept.
    const message = error?.message?.value ?? defaultMessage;
    // The status is handed on only when the body holds an error object. Without one the code is
    // undefined too, and the general exception results.
    const { xclass, ...config } = this.getExceptionConfig(error?.code, message, error && response.statusCode);
    return createException(xclass, { ...config, response: body, rawResponse: response });
  }

  getExceptionConfig(
    code: number | string | undefined,
    message: Text,
    httpStatusCode?: number | string,
  ): { xclass: string; message: Text } {
    // Codes may be numbers or texts: 2 and "2" choose the same case. A missing code parses to NaN,
    // which matches no case and falls to the default.
    switch (Number.parseInt(String(code), 10)) {
      case 1:
        return { xclass: "Quovane.ODataItemNotFoundException", message };
      case 2:
        return { xclass: this.getODataDbOperationExceptionTypeName(message), message };
      case 3:
        return { xclass: "Quovane.ODataRequiredColumnsEmptyValuesException", message };
      case 4: {
        const info = this.getODataDataServiceExceptionInfo(httpStatusCode);
        // With status 404 the server's message is replaced by the application's own text for a
        // missing record; other statuses keep it.
        return { xclass: info.exceptionTypeName, message: info.message ?? message };
      }
      case 5:
        return { xclass: "Quovane.ODataSecurityException", message };
      default:
        return { xclass: "Quovane.ODataException", message };
    }
  }

  getODataDbOperationExceptionTypeName(message: Text): string {
    return this.isChildConstraintException(message)
      ? "Quovane.ODataDeleteConstraintException"
      : "Quovane.ODataDbOperationException";
  }

  getODataDataServiceExceptionInfo(httpStatusCode?: number | string): { exceptionTypeName: string; message?: string } {
    return Number.parseInt(String(httpStatusCode), 10) === 404
      ? {
          exceptionTypeName: "Quovane.ODataItemNotFoundException",
          message: text("Sys.Exception.RecordNotFoundException"),
        }
      : { exceptionTypeName: "Quovane.ODataDataServiceException" };
  }

  /** Whether the server refused to delete a record that others refer to. */
  isChildConstraintException(message: Text): boolean {
    // The only sign of this refusal is the message text, so an empty or missing message counts as
    // a general database failure.
    return Boolean(message) && checkDbSystemError(DBSystemError.ChildForeignKey, message as string);
  }
}

function readBody(body: unknown): ErrorBody | null {
  // `typeof null` is "object" as well, so a null body passes through here undecoded and is
  // answered as null.
  const decoded = typeof body === "object" ? body : decode(String(body), true);
  return typeof decoded === "object" ? (decoded as ErrorBody | null) : null;
}

export const odataExceptionFactory = singleton(ODataExceptionFactory, "Quovane.core.ODataExceptionFactory", {
  also: ["Quovane.ODataExceptionFactory"],
});
