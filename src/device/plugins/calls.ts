import { promised } from "#toolkit/answer";
import { environment } from "#toolkit/environment";

// biome-ignore lint/suspicious/noExplicitAny: each action has arguments and callbacks of its own
export type Method = (...args: any[]) => any;

/** Makes the method of a face that stands for one native action. */
export type Style = (service: string, action: string) => Method;

/** One call of a native action; it fails with the very value that the native side gave. */
export function callHost<T = unknown>(service: string, action: string, args: readonly unknown[] = []): Promise<T> {
  return promised<T>(({ success, failure }) =>
    environment.callHost(success as (value?: unknown) => void, failure, service, action, args),
  );
}

/** A method that takes so many arguments, then a success and a failure callback. */
export const callbacks =
  (count: number): Style =>
  (service, action) =>
  (...args) =>
    environment.callHost(args[count], args[count + 1], service, action, take(count, args));

/** A method that takes so many arguments and answers a promise, of its value as `convert` gives it. */
export const promise =
  (count: number, convert: (value: unknown) => unknown = (value) => value): Style =>
  (service, action) =>
  (...args) =>
    callHost(service, action, take(count, args)).then(convert);

/** A method that takes so many arguments and never hears of an answer. */
export const oneWay =
  (count: number, otherAction?: string): Style =>
  (service, action) =>
  (...args) =>
    environment.callHost(null, null, service, otherAction ?? action, take(count, args));

/** Exactly so many arguments: those left out are sent as null. */
function take(count: number, args: readonly unknown[]): unknown[] {
  return Array.from({ length: count }, (_, index) => args[index] ?? null);
}
