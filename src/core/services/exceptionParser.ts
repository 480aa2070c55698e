/*
 * Declares the service that turns native errors into exceptions; its default keeps the error as
 * data.
 */
import { Exception } from "#core/failures/exception";
import { service } from "#toolkit/classes/service";

/** Knows what the kinds of native failures mean. */
export interface ExceptionParserService {
  getException(error: unknown): Exception;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.NativeExceptionParser": ExceptionParserService;
  }
}

export const exceptionParserService = service("Quovane.NativeExceptionParser", {
  // An error without a message is itself made into text: "lost" gives "lost", and null gives
  // "null".
  getException: (error) =>
    Exception.create({ message: String((error as Error | null)?.message ?? error), data: error }),
});
