import type { IncomingHttpHeaders } from "node:http";
import type { BusinessServer } from "./server";
import type { Session } from "./sessions";
import type { Records } from "./store/query";

/** A request as a value, so that it can be logged, matched and answered without its connection. */
export interface Incoming {
  readonly method: string;
  /** The path below the server's address, without the workspace, and the query as it came. */
  readonly address: string;
  readonly headers: Readonly<IncomingHttpHeaders>;
  readonly body: Buffer;
}

export interface Answer {
  readonly status: number;
  readonly headers?: Readonly<Record<string, string | readonly string[]>>;
  readonly body?: string | Uint8Array;
}

/** One request to a business server, and who asks: these parts are there wherever a route isn't open. */
export interface Exchange extends Session {
  /** As the user may use them. */
  readonly records: Records;
  readonly server: BusinessServer;
  readonly incoming: Incoming;
  readonly query: URLSearchParams;
}

type Answered = Answer | undefined | Promise<Answer | undefined>;

/** What a service answers at the paths of this form; the pattern's groups follow the exchange. */
export interface Route {
  readonly method: "GET" | "POST" | "PUT" | "MERGE" | "DELETE";
  /** Fits the decoded path. */
  readonly path: RegExp;
  /** Answers without a sign-in, too. */
  readonly isOpen?: boolean;
  /** Takes requests without the value against forgery: from clients that can't send headers. */
  readonly withoutToken?: boolean;
  /** Undefined where the request is no matter of this route: the next that fits is asked. */
  readonly answer: (exchange: Exchange, ...parts: string[]) => Answered;
}

export const json = (value: unknown, status = 200): Answer => ({
  status,
  headers: { "content-type": "application/json; charset=utf-8" },
  body: JSON.stringify(value),
});
