import type { Exchange } from "../server";

/** What a service answers at the paths of this form; the pattern's groups follow the exchange. */
export interface Route {
  readonly method: "GET" | "POST" | "PUT" | "MERGE" | "DELETE";
  readonly path: RegExp;
  readonly answer: (exchange: Exchange, ...parts: string[]) => void | Promise<void>;
}
