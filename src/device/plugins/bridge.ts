import { promised } from "#toolkit/answer";
import { environment } from "#toolkit/environment";
import type { Method } from "./calls";
import { faces } from "./faces";
import { softKeyBoard } from "./ownFaces";

export { callHost } from "./calls";

const globals = globalThis as unknown as Record<string, Record<string, Method> | undefined>;
Object.assign(globals, faces);

environment.deviceEvents.addEventListener("deviceready", () =>
  globals.QVSoftKeyBoard?.init?.((message: unknown) => softKeyBoard.onMessage(message)),
);

/** The global object of a native service, as scripts may have changed it. */
export function plugin(service: string): Record<string, Method> {
  const face = globals[service];
  if (!face) throw new Error(`The device has no service ${service}`);
  return face;
}

/**
 * Calls a method of a native service's global object, whether it answers through callbacks or a promise. Give all of its
 * arguments: the callbacks come behind them.
 */
export function callPlugin<T = unknown>(service: string, method: string, ...args: unknown[]): Promise<T> {
  return promised<T>(({ success, failure }) => {
    const face = plugin(service);
    if (!face[method]) throw new Error(`The device has no action ${service}.${method}`);
    const outcome = face[method](...args, success, failure);
    if (outcome instanceof Promise) outcome.then(success, failure);
  });
}
