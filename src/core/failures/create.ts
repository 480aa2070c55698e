import { DBSystemErrorMessageRegExpRule, valueNamed } from "#core/vocabulary/enums";
import { convertFailures } from "#toolkit/answer";
import { createByName, namespace, root } from "#toolkit/classes/registry";
import { replaceable } from "#toolkit/classes/replaceable";
import { createExceptionByError, type Exception } from "./exception";
import { stackTrace } from "./stackTrace";

/** Makes an exception by the name of its class, with the current call stack unless the configuration has one. */
export function createException(name: string, config?: Record<string, unknown> | null): Exception {
  const given = config ?? {};
  given.stackTrace ??= stackTrace.getStackTrace().slice(1);
  return createByName<Exception>(name, given);
}

export function createDefaultException(config?: Record<string, unknown> | null): Exception {
  return createException("Quovane.Exception", config);
}

convertFailures((error) => (isScriptError(error) ? createExceptionByError(error) : error));

function isScriptError(error: unknown): error is { message?: string; stack?: string } {
  return typeof (error as { stack?: unknown } | null)?.stack === "string";
}

export const { checkDbSystemError } = replaceable("Quovane.util", {
  /** Whether a message of the server tells of this kind of database error. */
  checkDbSystemError(error: string, message: string): boolean {
    const rule = valueNamed(DBSystemErrorMessageRegExpRule, error);
    return rule !== undefined && new RegExp(rule).test(message);
  },
});

// Modules call these directly: the call stack that an exception records begins with whoever makes it.
Object.assign(root, { createException, createDefaultException, createExceptionByError });
Object.assign(namespace("Quovane.util"), { createException });
