import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { allowedRecords } from "./allowed";
import { beginningOf, fileOf, forgetBeginnings } from "./beginnings";
import type { Company, CompanyOptions, User } from "./company/company";
import { Controls } from "./controls/controls";
import { pass } from "./controls/pass";
import type { Answer, Exchange, Incoming } from "./frame";
import { Rights } from "./rights";
import { routes } from "./services";
import { Sessions } from "./sessions";
import { Files } from "./store/files";
import { Models } from "./store/models";
import type { Records } from "./store/query";
import { Refusal } from "./store/refusal";
import { Store } from "./store/store";
import { initialSwitches, type Switches } from "./switches";
import { translatedRecords } from "./translated";

export interface ServerOptions {
  readonly company: Company;
  /** Where the server's database lies. It is made when it is first asked for. */
  readonly folder: string;
  /** With which all users sign in. */
  readonly password: string;
}

/** Stands in for the business server: services answer over the state that is kept here. */
export class BusinessServer {
  readonly company: Company;
  readonly folder: string;
  readonly switches: Switches = structuredClone(initialSwitches);
  readonly rights = new Rights(this.switches);
  readonly sessions = new Sessions();
  /** By the names of the users. */
  readonly passwords: Map<string, string>;
  readonly controls = new Controls(this);
  private opened?: Store;

  constructor(options: ServerOptions) {
    this.company = options.company;
    this.folder = options.folder;
    this.passwords = new Map(options.company.users.map(({ name }) => [name, options.password]));
  }

  /** The server's time: of all stamps, of "today", and of what it tells clients. */
  now(): number {
    return Date.now() + this.switches.clockOffset;
  }

  /** The records. A server that nobody signs in to never makes them. */
  get store(): Store {
    this.opened ??= this.open();
    return this.opened;
  }

  private open(): Store {
    const { folder, company } = this;
    mkdirSync(folder, { recursive: true });
    const file = join(folder, "server.db");
    const store = new Store({
      file,
      models: new Models(company.models),
      files: new Files(join(folder, "files"), (text) => fileOf(company, text)),
      now: () => this.now(),
    });
    if (!store.isReady) store.restore(this.beginning({}));
    return store;
  }

  /** The store follows what is switched of the models. */
  updateModels(): void {
    const { models } = this.switches.structure;
    const changed = new Map([...this.company.models, ...models].map((model) => [model.name, model]));
    this.store.changeModels(new Models(changed.values()));
  }

  /** Begins anew with the company's records. */
  begin(options: Partial<CompanyOptions> = {}): void {
    this.store.restore(this.beginning(options));
  }

  private beginning(options: Partial<CompanyOptions>): string {
    return beginningOf(this.company, { seed: 1, size: "small", now: new Date(), ...options });
  }

  close(): void {
    this.opened?.close();
    this.opened = undefined;
    forgetBeginnings(this.company);
  }

  /** Answers a request, or says that its connection is to be cut. */
  answer(incoming: Incoming): Promise<Answer | "cut"> {
    return pass(this, incoming, () => this.route(incoming).catch(refuse));
  }

  private recordsFor(user: User): Records {
    const { translate } = this.company;
    const records = allowedRecords(this.store, this.rights, user);
    const culture = String(this.switches.userValues[user.name]?.CultureName ?? user.culture);
    return translate ? translatedRecords(records, (name) => translate(name, culture)) : records;
  }

  private async route(incoming: Incoming): Promise<Answer> {
    const [path = "", text] = incoming.address.split(/\?(.*)/s);
    const decoded = decode(path);
    if (decoded === undefined) return { status: 400 };
    const query = new URLSearchParams(text);
    const session = this.sessions.find(incoming.headers.cookie);
    for (const { method, path, isOpen, withoutToken, answer } of routes) {
      const parts = method === incoming.method && path.exec(decoded);
      if (!parts) continue;
      if (!isOpen) {
        if (typeof session === "number") return { status: session };
        const isSafe = method === "GET" || withoutToken || incoming.headers.orvcsrf === session.token;
        if (!isSafe) return { status: 403 };
      }
      const known = typeof session === "number" ? undefined : { ...session, records: this.recordsFor(session.user) };
      const exchange = { server: this, incoming, query, ...known } as Exchange;
      const answered = await answer(exchange, ...parts.slice(1));
      if (answered) return answered;
    }
    return { status: 404 };
  }
}

/** What no service has words for. */
function refuse(error: Error): Answer {
  if (!(error instanceof Refusal)) console.error(error);
  return { status: 500, headers: { "content-type": "text/plain; charset=utf-8" }, body: error.message };
}

function decode(path: string): string | undefined {
  try {
    return decodeURIComponent(path);
  } catch {
    return undefined;
  }
}
