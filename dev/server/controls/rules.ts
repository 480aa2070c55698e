import type { Answer, Incoming } from "../frame";

/** Which requests a rule is about: those whose address, below the server's and without the workspace, and body hold these texts. */
export interface Match {
  readonly method?: string;
  readonly path?: string;
  readonly body?: string;
  /** The first of them that the rule acts on, counted from 1; and on how many, which is 1 where nothing is said. */
  readonly nth?: number;
  readonly times?: number | "always";
}

/** What happens to a request: it may wait, and then be answered by the rule, be lost, or go its way. */
export interface Deed {
  readonly delay?: number;
  /** Waits until `release` of that name. */
  readonly hold?: string;
  /** The same once it is handled: the answer says how things were by then. */
  readonly holdAnswer?: string;
  /** Answers in the server's place. */
  readonly status?: number;
  readonly body?: unknown;
  readonly headers?: Readonly<Record<string, string>>;
  /** Cuts the connection before the request is handled, or after: then all is written, and the answer lost. */
  readonly drop?: "before" | "after";
}

export interface Rule {
  readonly match: Match;
  readonly do: Deed;
}

/** Something that happens once, and can be waited for. */
class Moment {
  hasCome = false;
  come!: () => void;
  readonly coming = new Promise<void>((resolve) => {
    this.come = () => {
      this.hasCome = true;
      resolve();
    };
  });
}

/** A name under which requests wait. */
interface Latch {
  readonly reached: Moment;
  readonly released: Moment;
}

interface Counted extends Rule {
  /** How many requests it was about so far. */
  seen: number;
}

/** What tests have set for requests to come. */
export class Rules {
  private rules: Counted[] = [];
  private latches = new Map<string, Latch>();

  add(rule: Rule): void {
    // A name that was released before holds again.
    for (const name of [rule.do.hold, rule.do.holdAnswer]) {
      if (name && this.latch(name).released.hasCome) this.latches.delete(name);
    }
    this.rules.push({ ...rule, seen: 0 });
  }

  /** Lets go on what waits under the name, and whatever comes later. */
  release(name: string): void {
    this.latch(name).released.come();
  }

  /** Resolves when a request waits under the name. */
  held(name: string): Promise<void> {
    return this.latch(name).reached.coming;
  }

  copy(): readonly Counted[] {
    return this.rules.map((rule) => ({ ...rule }));
  }

  /** Goes on with other rules. What waits belongs to what was before: it never reaches the server. */
  restore(rules: readonly Counted[]): void {
    this.rules = rules.map((rule) => ({ ...rule }));
    const { latches } = this;
    this.latches = new Map();
    for (const { released } of latches.values()) released.come();
  }

  /** Answers a request by the first rule that acts on it, else by the server. */
  async apply(request: Incoming, serve: () => Promise<Answer>): Promise<Answer | "cut"> {
    const deed = this.find(request);
    if (!deed) return serve();
    const { latches } = this;
    await this.wait(deed.hold);
    if (deed.delay) await new Promise((resolve) => setTimeout(resolve, deed.delay));
    if (deed.drop === "before" || latches !== this.latches) return "cut";
    if (deed.status) return { status: deed.status, headers: { ...deed.headers }, body: textOf(deed.body) };
    const answer = await serve();
    await this.wait(deed.holdAnswer);
    return deed.drop === "after" ? "cut" : answer;
  }

  private async wait(name: string | undefined): Promise<void> {
    if (!name) return;
    const { reached, released } = this.latch(name);
    reached.come();
    await released.coming;
  }

  private find(request: Incoming): Deed | undefined {
    let found: Deed | undefined;
    for (const rule of this.rules) {
      if (!matches(rule.match, request)) continue;
      const { nth = 1, times = 1 } = rule.match;
      const place = ++rule.seen - nth;
      if (place >= 0 && (times === "always" || place < times)) found ??= rule.do;
    }
    return found;
  }

  private latch(name: string): Latch {
    const latch = this.latches.get(name) ?? { reached: new Moment(), released: new Moment() };
    this.latches.set(name, latch);
    return latch;
  }
}

function matches({ method, path = "", body = "" }: Match, request: Incoming): boolean {
  return (
    (!method || method === request.method) &&
    decoded(request.address).includes(path) &&
    (!body || request.body.includes(body))
  );
}

function decoded(address: string): string {
  try {
    return decodeURIComponent(address);
  } catch {
    return address;
  }
}

function textOf(body: unknown): string {
  if (body === undefined || body === null) return "";
  return typeof body === "string" ? body : JSON.stringify(body);
}
