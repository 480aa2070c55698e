import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { Beginnings } from "./beginnings";
import { Clock } from "./clock";
import type { Company, CompanyOptions } from "./company/company";
import type { Answer, Exchange, Incoming } from "./frame";
import { Rights } from "./rights";
import { routes } from "./services";
import { type Session, Sessions } from "./sessions";
import { Files } from "./store/files";
import { Models } from "./store/models";
import { Store } from "./store/store";

export interface ServerOptions {
  readonly company: Company;
  readonly beginnings: Beginnings;
  /** Where the server's database lies. It is made when it is first asked for. */
  readonly folder: string;
  /** With which all users sign in. */
  readonly password: string;
}

export interface Authentication {
  readonly type: "Internal" | "Certificate" | "Federated" | "Extended";
  /** The page on which users sign in, below the server's address. */
  readonly authUrl?: string;
}

/** What wraps every request, from before its sign-in is looked at; "cut" breaks the connection instead of an answer. */
export type Pass = (incoming: Incoming, answer: () => Promise<Answer>) => Promise<Answer | "cut">;

/** Stands in for the business server: services answer over the state that is kept here. */
export class BusinessServer {
  readonly company: Company;
  readonly clock = new Clock();
  readonly rights = new Rights();
  readonly sessions = new Sessions();
  /** By the names of the users. */
  readonly passwords: Map<string, string>;
  version = "7.14.2";
  authentication: Authentication = { type: "Internal" };
  pass: Pass = (_incoming, answer) => answer();
  private opened?: Store;

  constructor(private readonly options: ServerOptions) {
    this.company = options.company;
    this.passwords = new Map(options.company.users.map(({ name }) => [name, options.password]));
  }

  /** The records. A server that nobody signs in to never makes them. */
  get store(): Store {
    this.opened ??= this.open();
    return this.opened;
  }

  private open(): Store {
    const { folder, beginnings, company } = this.options;
    mkdirSync(folder, { recursive: true });
    const file = join(folder, "server.db");
    const store = new Store({
      file,
      models: new Models(company.models),
      files: new Files(join(folder, "files"), beginnings.files),
      now: () => this.clock.now(),
    });
    if (!store.isReady) store.restore(this.beginning({}));
    return store;
  }

  /** Begins anew with the company's records. */
  begin(options: Partial<CompanyOptions> = {}): void {
    this.store.restore(this.beginning(options));
  }

  private beginning(options: Partial<CompanyOptions>): string {
    return this.options.beginnings.of(this.company, { seed: 1, size: "small", now: new Date(), ...options });
  }

  close(): void {
    this.opened?.close();
    this.opened = undefined;
  }

  /** Answers a request, or says that its connection is to be cut. */
  answer(incoming: Incoming): Promise<Answer | "cut"> {
    return this.pass(incoming, () => this.route(incoming));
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
      const exchange: Exchange = { server: this, incoming, query, ...(session as Session) };
      const answered = await answer(exchange, ...parts.slice(1));
      if (answered) return answered;
    }
    return { status: 404 };
  }
}

function decode(path: string): string | undefined {
  try {
    return decodeURIComponent(path);
  } catch {
    return undefined;
  }
}
