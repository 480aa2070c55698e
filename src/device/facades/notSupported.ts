/** What a call gets where the platform has no such service. */
export function notSupported(className: string, methodName: string): Error {
  return new Error(`${className}.${methodName} is not available on this platform`);
}
