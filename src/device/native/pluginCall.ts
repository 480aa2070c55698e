import { type Exception, PluginException } from "#core/failures/exceptions";
import { callPlugin } from "#device/plugins/bridge";

/** Calls a plugin; a failure becomes an exception that names the plugin and the operation. */
export async function callNamed<T = unknown>(
  className: string,
  method: string,
  args: readonly unknown[] = [],
  messageOf: (error: unknown) => string | null = () => null,
): Promise<T> {
  try {
    return await callPlugin<T>(className, method, ...args);
  } catch (error) {
    throw pluginException(className, method, messageOf(error));
  }
}

export function pluginException(className: string, method: string, message: string | null): Exception {
  return PluginException.create({ className, method, message });
}

/** What a failure of the native side says, whether it came as a text or as a record. */
export function messageOf(error: unknown): string {
  if (typeof error === "string") return error;
  const message = (error as { message?: unknown } | null)?.message;
  return typeof message === "string" ? message : (JSON.stringify(error) ?? String(error));
}
