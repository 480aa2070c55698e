import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import vm from "node:vm";
import type { Environment } from "#toolkit/environment";
import { fetchWith } from "../dev/host/cookies";
import { Device, type Page } from "../dev/host/device";
import { hostObjects, readiness } from "../dev/host/page/objects";
import type { ToPage } from "../dev/host/protocol";
import { serverOf } from "../dev/host/requests";
import { listen } from "../dev/server/listen";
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
  TextDecoderStream,
};

export interface ScriptOptions {
  /** The page that the context stands for. */
  page?: string;
  clock?: TestClock;
  environment?: Partial<Environment>;
  /** Stands before all that the context fetches, from its device and from elsewhere; `fetch` does it. */
  reach?: (address: URL, request: RequestInit | undefined, fetch: () => Promise<Response>) => Promise<Response>;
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
  /** The context's own, which gives data with that context's prototypes. */
  private readonly parse: (text: string) => unknown;
  private readonly page: Page;
  private readonly waiting = new Map<number, [((value?: unknown) => void)?, ((value: unknown) => void)?]>();
  private count = 0;
  private isAlive = true;
  private lastScript: Promise<unknown> = Promise.resolve();

  static async start(device: Device, options: ScriptOptions = {}): Promise<ScriptContext> {
    script ??= buildScript().then((code) => new vm.Script(code, { filename: "client.js" }));
    return new ScriptContext(device, await script, options);
  }

  private constructor(device: Device, code: vm.Script, options: ScriptOptions) {
    const { page = "MobileMainPage", clock, environment, reach = (_address, _request, fetch) => fetch() } = options;
    const timers = clock?.parts ?? {
      setTimeout: (work: () => void, milliseconds: number) => setTimeout(work, milliseconds),
    };
    const whileAlive = (work: () => void) => () => this.isAlive && work();
    const callHost: Environment["callHost"] = (success, failure, service, action, args) => {
      const id = ++this.count;
      this.waiting.set(id, [success ?? undefined, failure ?? undefined]);
      if (this.isAlive) void this.page.call({ id, service, action, args: JSON.parse(JSON.stringify(args)) });
    };
    const address = `http://127.0.0.1/${device.name}/${page}.html`;
    const fetchFromDevice = (path: string, request?: RequestInit) =>
      reach(new URL(path, address), request, () => fetchByName(path, request));
    const fetchByName = async (path: string, request?: RequestInit) => {
      const { pathname, search, host, hostname } = new URL(path, address);
      const isOffline = host !== hostname && !device.isConnected;
      if (hostname !== "127.0.0.1" || isOffline) throw new TypeError(`No network: ${path}`);
      if (host !== hostname) return fetchWith(device.cookies, path, request);
      const server = await addressOf(device);
      return fetch(server + pathname + search, { ...request, referrer: server + new URL(address).pathname });
    };
    const parts: Partial<Environment> = {
      userAgent: "Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 Mobile Safari/537.36",
      address,
      deviceEvents: this.deviceEvents,
      windowEvents: new EventTarget(),
      ...clock?.parts,
      setTimeout: (work, milliseconds) => timers.setTimeout?.(whileAlive(work), milliseconds),
      reportUncaught: (error) => this.uncaught.push(error),
      callHost,
      ...environment,
      fetch: async (address, request) => {
        const [, culture] = /\/resources\/([\w-]+)\.js$/.exec(address) ?? [];
        if (culture) return new Response(resourceFile(culture));
        return (environment?.fetch ?? fetchFromDevice)(address, request);
      },
      loadScript: (path) => {
        const text = fetchFromDevice(path).then((answer) =>
          answer.ok ? answer.text() : Promise.reject(answer.status),
        );
        // They are fetched together, and run in the order in which they were asked for.
        const ran = Promise.allSettled([text, this.lastScript]).then(async () => this.runScript(await text, path));
        this.lastScript = ran;
        return ran;
      },
      runScript: (text) => this.runScript(text),
    };
    const objects = hostObjects(callHost, fetchFromDevice);
    this.context = vm.createContext({
      ...{ ...globals, ...objects, QVEnvironment: parts },
      RunInSyncService: page === "SyncServicePage",
    });
    this.page = device.connect(page, (message) => setImmediate(() => this.receive(message)));
    const raiseReady = readiness(this.deviceEvents);
    code.runInContext(this.context);
    setImmediate(() => this.isAlive && raiseReady());
    this.Quovane = vm.runInContext("Quovane", this.context);
    this.parse = vm.runInContext("JSON.parse", this.context);
  }

  /** A value as the context's own plain data. */
  private copy(value: unknown): unknown {
    return value === undefined ? undefined : this.parse(JSON.stringify(value));
  }

  /** Takes a message into the context, where plain data has that context's own prototypes. */
  private receive(message: ToPage): void {
    if (!this.isAlive) return;
    if ("event" in message) this.deviceEvents.dispatchEvent(new Event(message.event));
    else if ("kill" in message) this.kill();
    else if ("slot" in message) {
      const face = vm.runInContext(message.service, this.context);
      face?.[message.slot]?.(...message.values.map((value) => this.copy(value)));
    } else if ("id" in message) {
      const [success, failure] = this.waiting.get(message.id) ?? [];
      if (!("more" in message && message.more)) this.waiting.delete(message.id);
      if ("failure" in message) failure?.(this.copy(message.failure));
      else success?.(this.copy(message.value));
    }
  }

  /** Runs a text in the context. */
  // biome-ignore lint/suspicious/noExplicitAny: whatever the text gives
  run(text: string): any {
    return vm.runInContext(text, this.context);
  }

  /** Runs a script as a page does; answers what it threw. */
  private runScript(text: string, filename?: string): { error: unknown } | undefined {
    if (!this.isAlive) return;
    try {
      vm.runInContext(text, this.context, { filename });
    } catch (error) {
      return { error };
    }
  }

  kill(): void {
    this.isAlive = false;
    this.page.close();
  }
}

const servers = new WeakMap<Device, { address: Promise<string>; close(): void }>();

/** Where the device's files are answered, by a server that starts when somebody asks for it. */
function addressOf(device: Device): Promise<string> {
  const server = servers.get(device) ?? serve(device);
  servers.set(device, server);
  return server.address;
}

function serve(device: Device) {
  const server = createServer((request, response) => {
    const path = request.url?.split("?")[0]?.slice(`/${device.name}/`.length) ?? "";
    const answer = serverOf(path);
    if (answer) answer(device, path, request, response, device).catch(() => response.destroy());
    else response.writeHead(404).end();
  });
  server.unref();
  return { address: listen(server), close: () => server.close() };
}

/** A device with an empty folder of its own, for one test. */
export function testDevice(): Device & { remove(): void } {
  const folder = mkdtempSync(join(tmpdir(), "quovane-device-"));
  return Object.assign(new Device("test", folder), {
    remove(this: Device) {
      this.close();
      servers.get(this)?.close();
      rmSync(folder, { recursive: true, force: true });
    },
  });
}
