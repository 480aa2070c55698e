import type { Environment } from "#toolkit/environment";
import { Controls } from "../../dev/host/controls";
import { readTexts } from "../../scripts/resources.js";
import { ScriptContext, testDevice } from "../scriptContext";

// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
export type Script = any;

/** A client on a device of its own, wherever it runs: what a contract needs to try a service. */
export interface Client {
  /** Runs a function in the client's script context; only plain data goes in and out. */
  run<T, A = undefined>(work: (argument: A) => T | Promise<T>, argument?: A): Promise<T>;
  /** A control of the device, by name. */
  control<T = unknown>(name: keyof Controls, ...args: unknown[]): Promise<T>;
  /** Loads the page anew. */
  reload(): Promise<void>;
  close(): Promise<void>;
}

export type Variant = "native" | "browser";

/** The client in Node.js. */
export async function scriptClient(variant: Variant, environment: Partial<Environment> = {}): Promise<Client> {
  const device = testDevice();
  const controls = new Controls(device) as unknown as Record<string, (...args: unknown[]) => unknown>;
  const address = `http://127.0.0.1/test/MobileMainPage.html${variant === "browser" ? "?platform=webkit" : ""}`;
  const start = async () => {
    const context = await ScriptContext.start(device, { environment: { address, ...environment } });
    // The log writes to the console; what fails here is wanted.
    context.run("console = { log() {}, warn() {}, error() {} }");
    Object.assign(context.Quovane.LS, readTexts("en-GB"));
    return context;
  };
  let context = await start();
  return {
    async run(work, argument) {
      const result = await context.run(`(${work})(${JSON.stringify(argument)})`);
      return result === undefined ? result : JSON.parse(JSON.stringify(result));
    },
    async control<T>(name: string, ...args: unknown[]) {
      return controls[name]?.(...args) as T;
    },
    async reload() {
      context.kill();
      context = await start();
    },
    async close() {
      context.kill();
      device.remove();
    },
  };
}
