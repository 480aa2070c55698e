import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { Cookies } from "./cookies";
import { removeRemains } from "./files/replace";
import type { ToHost, ToPage } from "./protocol";
import { services } from "./services";
import { type Action, repeats } from "./services/service";
import { defaults, type Settings } from "./settings";

interface Call {
  /** The page that made it. */
  readonly page: string;
  readonly service: string;
  readonly action: string;
  readonly args: unknown[];
}

type Answer = { value: unknown } | { failure: unknown };

/** A call as the log keeps it. */
export interface LoggedCall extends Call {
  answer?: Answer;
}

/** An answer that a test sets in place of the service's own. */
export interface SetAnswer {
  readonly value?: unknown;
  readonly failure?: unknown;
  readonly silent?: boolean;
  readonly delay?: number;
  /** How many calls it answers; all of them when it is missing. */
  times?: number;
}

/** One phone: its folder, its services' state, and the script contexts that run on it. */
export class Device {
  readonly files: string;
  readonly pages = new Set<Page>();
  readonly calls: LoggedCall[] = [];
  readonly cookies = new Cookies();
  /** Keeps what services share between pages and reloads, by service. */
  readonly state = new Map<string, unknown>();
  settings: Settings = defaults();
  /** Hear of each script context that begins. */
  readonly arrivals = new Set<(page: Page) => void>();
  private readonly answers = new Map<string, SetAnswer[]>();

  constructor(
    readonly name: string,
    readonly folder: string,
  ) {
    this.files = join(folder, "persistent");
  }

  /** A device keeps nothing until a page connects to it. */
  makeFolders(): void {
    for (const name of ["persistent", "temporary"]) mkdirSync(join(this.folder, name), { recursive: true });
  }

  get isConnected(): boolean {
    return this.settings.connection !== "none";
  }

  /** Services call it before they ask a server. */
  checkConnection(): void {
    if (!this.isConnected) throw new Error("The device has no connection");
  }

  /** Connects a script context; `send` takes what the host has to tell it. */
  connect(name: string, send: (message: ToPage) => void): Page {
    this.makeFolders();
    removeRemains(this);
    const page = new Page(this, name, send);
    this.pages.add(page);
    // It begins with the application open.
    if (name === "Shell") this.settings.isActive = true;
    for (const greet of this.arrivals) greet(page);
    return page;
  }

  /** State that a service shares between all pages, made on first use. */
  shared<T>(service: string, make: () => T): T {
    if (!this.state.has(service)) this.state.set(service, make());
    return this.state.get(service) as T;
  }

  /** Raises a device event in every page. What runs in the background has no back button. */
  event(name: string): void {
    if (name === "pause" || name === "resume") this.settings.isActive = name === "resume";
    for (const page of this.pages) {
      if (name !== "backbutton" || page.name !== "SyncServicePage") page.send({ event: name });
    }
  }

  /** Answers the open calls of an action once more; answers whether there are any. */
  emit(service: string, action: string, value: unknown): boolean {
    return [...this.pages].filter((page) => page.emit(service, action, value)).length > 0;
  }

  /** Calls an operation of a service's global object in every page. */
  slot(service: string, slot: string, ...values: unknown[]): void {
    for (const page of this.pages) page.send({ slot, service, values });
  }

  /** Has a service do its work, or answers in its place as a test wants it; none where no answer is to come now. */
  async perform(call: Call, work: () => unknown): Promise<Answer | undefined> {
    const entry = this.keep(call);
    const set = this.takeAnswer(call.service, call.action);
    if (set?.delay) await new Promise((resolve) => setTimeout(resolve, set.delay));
    if (set?.silent) return undefined;
    try {
      if (set && "failure" in set) throw set.failure;
      const value = set ? set.value : await work();
      if (value === repeats) return undefined;
      entry.answer = { value: secretive.has(call.service) ? "***" : summary(value, 2000) };
      return { value };
    } catch (error) {
      const failure = error instanceof Error ? { message: error.message, stack: error.stack ?? "" } : error;
      entry.answer = { failure };
      return { failure };
    }
  }

  /** Writes a call into the log, which forgets the oldest when it grows long. */
  private keep(call: Call): LoggedCall {
    const entry = { ...call, args: withoutSecrets(call).map((value) => summary(value, 10_000)) };
    this.calls.push(entry);
    if (this.calls.length > 20_000) this.calls.splice(0, 10_000);
    return entry;
  }

  answer(service: string, action: string, answer: SetAnswer): void {
    const key = `${service}.${action}`;
    this.answers.set(key, [...(this.answers.get(key) ?? []), { ...answer }]);
  }

  takeAnswer(service: string, action: string): SetAnswer | undefined {
    const waiting = this.answers.get(`${service}.${action}`);
    const next = waiting?.[0];
    if (next?.times !== undefined && --next.times <= 0) waiting?.shift();
    return next;
  }

  clearAnswers(): void {
    this.answers.clear();
  }

  close(): void {
    for (const page of [...this.pages]) page.close();
  }
}

/** One script context on a device: it ends with every reload, and what it held open ends with it. */
export class Page {
  private readonly releases: (() => void)[] = [];
  /** Repeated answers, by service and action. */
  private readonly repeated = new Map<string, number>();
  isClosed = false;

  constructor(
    readonly device: Device,
    readonly name: string,
    private readonly transport: (message: ToPage) => void,
  ) {}

  send(message: ToPage): void {
    if (!this.isClosed) this.transport(message);
  }

  async call({ id, service, action, args = [] }: ToHost): Promise<void> {
    if (this.isClosed) return;
    try {
      if (!Array.isArray(args)) throw new Error(`The arguments of ${service}.${action} are no list`);
      this.repeated.set(`${service}.${action}`, id);
      const call = { page: this.name, service, action, args };
      const answer = await this.device.perform(call, () => actionOf(service, action)(this, ...args));
      if (answer) this.send({ id, ...answer });
    } catch (error) {
      // Such as an answer that is too large to be sent: no other call is to suffer from it.
      this.send({ id, failure: (error as Error).message });
    }
  }

  /** Answers a repeated call once more; answers whether there is one. */
  emit(service: string, action: string, value: unknown): boolean {
    const id = this.repeated.get(`${service}.${action}`);
    if (id !== undefined) this.send({ id, value, more: true });
    return id !== undefined;
  }

  /** Nobody waits for further answers to a call. */
  forget(service: string, action: string): void {
    this.repeated.delete(`${service}.${action}`);
  }

  /** Has something given back when the page goes. */
  own(release: () => void): void {
    this.releases.push(release);
  }

  close(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    this.device.pages.delete(this);
    for (const release of this.releases.reverse()) release();
  }
}

function actionOf(service: string, action: string): Action {
  const actions = Object.hasOwn(services, service) ? services[service] : undefined;
  const found = actions && Object.hasOwn(actions, action) ? actions[action] : undefined;
  if (!found) throw `The device has no action ${service}.${action}`;
  return found;
}

/** Services that are given or answer secrets: the log leaves them out. */
const secretive = new Set(["QVKeyStore", "QVClientCertificatePlugin", "QVCookie"]);

function withoutSecrets({ service, args }: Call): unknown[] {
  return secretive.has(service) ? args.map((arg, index) => (index === 0 ? arg : "***")) : args;
}

/** The log keeps small values whole and says of large ones that they were. */
function summary(value: unknown, allowance: number): unknown {
  return weigh(value, allowance) < 0 ? "A large value" : value;
}

/** What is left of an allowance after a value's texts and members; below 0 as soon as it is used up, or very deep. */
function weigh(value: unknown, left: number, depth = 0): number {
  if (typeof value === "string") return left - value.length;
  if (typeof value !== "object" || value === null) return left - 1;
  if (depth > 100) return -1;
  for (const key in value) {
    left = weigh((value as Record<string, unknown>)[key], left - 1, depth + 1);
    if (left < 0) break;
  }
  return left;
}
