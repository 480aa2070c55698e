import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import vm from "node:vm";
import type { Environment } from "#toolkit/environment";
import { Device, type Page } from "../dev/host/device";
import type { ToPage } from "../dev/host/protocol";
import { buildScript } from "../scripts/build.js";
import { resourceFile } from "../scripts/resources.js";
import type { TestClock } from "./clock";

let script: Promise<vm.Script> | undefined;

const globals = {
  console,
  crypto,
  URL,
  URLSearchParams,
  TextEncoder,
  TextDecoder,
  AbortController,
  EventTarget,
  Event,
  setTimeout,
  clearTimeout,
  queueMicrotask,
  performance,
  Headers,
  Request,
  Response,
  Blob,
};

const noNetwork = async (address: string): Promise<Response> => {
  throw new TypeError(`No network: ${address}`);
};

export interface ScriptOptions {
  /** The page that the context stands for. */
  page?: string;
  clock?: TestClock;
  environment?: Partial<Environment>;
}

/**
 * The client below the screen in a script context of its own, on a device's host in this process: a page load without a
 * page. Several may run side by side; `kill` ends one the way a phone does, between any two of its steps.
 */
export class ScriptContext {
  // biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
  readonly Quovane: any;
  readonly deviceEvents = new EventTarget();
  readonly uncaught: unknown[] = [];
  private readonly context: vm.Context;
  private readonly page: Page;
  private readonly waiting = new Map<number, [((value?: unknown) => void)?, ((value: unknown) => void)?]>();
  private count = 0;
  private isAlive = true;

  static async start(device: Device, options: ScriptOptions = {}): Promise<ScriptContext> {
    script ??= buildScript().then((code) => new vm.Script(code, { filename: "client.js" }));
    return new ScriptContext(device, await script, options);
  }

  private constructor(device: Device, code: vm.Script, { page = "MobileMainPage", clock, environment }: ScriptOptions) {
    const timers = clock?.parts ?? {
      setTimeout: (work: () => void, milliseconds: number) => setTimeout(work, milliseconds),
    };
    const whileAlive = (work: () => void) => () => this.isAlive && work();
    const parts: Partial<Environment> = {
      userAgent: "Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 Mobile Safari/537.36",
      address: `http://127.0.0.1/${device.name}/${page}.html`,
      deviceEvents: this.deviceEvents,
      windowEvents: new EventTarget(),
      ...clock?.parts,
      setTimeout: (work, milliseconds) => timers.setTimeout?.(whileAlive(work), milliseconds),
      reportUncaught: (error) => this.uncaught.push(error),
      callHost: (success, failure, service, action, args) => {
        const id = ++this.count;
        this.waiting.set(id, [success ?? undefined, failure ?? undefined]);
        if (this.isAlive) void this.page.call({ id, service, action, args: JSON.parse(JSON.stringify(args)) });
      },
      ...environment,
      fetch: async (address, request) => {
        const [, culture] = /\/resources\/([\w-]+)\.js$/.exec(address) ?? [];
        if (culture) return new Response(resourceFile(culture));
        return (environment?.fetch ?? noNetwork)(address, request);
      },
    };
    this.context = vm.createContext({ ...globals, QVEnvironment: parts });
    this.page = device.connect(page, (message) => setImmediate(() => this.receive(message)));
    code.runInContext(this.context);
    this.Quovane = vm.runInContext("Quovane", this.context);
  }

  /** Takes a message into the context, where plain data has that context's own prototypes. */
  private receive(message: ToPage): void {
    if (!this.isAlive) return;
    if ("event" in message) this.deviceEvents.dispatchEvent(new Event(message.event));
    else if ("id" in message) {
      const [success, failure] = this.waiting.get(message.id) ?? [];
      if (!("more" in message && message.more)) this.waiting.delete(message.id);
      const copy = (value: unknown) =>
        value === undefined ? undefined : vm.runInContext(`(${JSON.stringify(value)})`, this.context);
      if ("failure" in message) failure?.(copy(message.failure));
      else success?.(copy(message.value));
    }
  }

  /** Runs a text in the context. */
  // biome-ignore lint/suspicious/noExplicitAny: whatever the text gives
  run(text: string): any {
    return vm.runInContext(text, this.context);
  }

  kill(): void {
    this.isAlive = false;
    this.page.close();
  }
}

/** A device with an empty folder of its own, for one test. */
export function testDevice(): Device & { remove(): void } {
  const folder = mkdtempSync(join(tmpdir(), "quovane-device-"));
  return Object.assign(new Device("test", folder), {
    remove(this: Device) {
      this.close();
      rmSync(folder, { recursive: true, force: true });
    },
  });
}
