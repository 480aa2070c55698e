import { type Exception, PluginException } from "#core/failures/exceptions";

/** What a call gets where the platform has no such service. */
export function notSupported(className: string, method: string): Exception {
  return PluginException.create({ className, method, message: "not available on this platform" });
}
