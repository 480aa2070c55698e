import type { IncomingMessage, ServerResponse } from "node:http";
import { routes } from "./services";

/** One request to a business server, with the parts that its route took out of the path. */
export interface Exchange {
  readonly server: BusinessServer;
  readonly request: IncomingMessage;
  readonly response: ServerResponse;
  /** Below the server's address and without the workspace. */
  readonly path: string;
  readonly query: URLSearchParams;
}

/** Stands in for the business server: each service is a file of routes over the state that is kept here. */
export class BusinessServer {
  /** Values of binary columns, by "model/id/column". */
  readonly binaries = new Map<string, Buffer>();

  /** Answers a request; the path begins behind the server's address. */
  async serve(path: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams } = new URL(path, "http://server/");
    const known = readPath(pathname);
    const exchange = { server: this, request, response, path: known ?? "", query: searchParams };
    for (const { method, path: pattern, answer } of routes) {
      const parts = request.method === method && pattern.exec(exchange.path);
      if (parts) return answer(exchange, ...parts.slice(1));
    }
    response.writeHead(known === null ? 400 : 404).end();
  }
}

/** The path without the workspace: there is one, which an address may name or leave out. Null for a broken address. */
function readPath(pathname: string): string | null {
  try {
    return decodeURIComponent(pathname).replace(/^\/(0\/)?/, "");
  } catch {
    return null;
  }
}

const servers = new Map<string, BusinessServer>();

/** The business server of that name; each begins as new. */
export function businessServer(name: string): BusinessServer {
  const server = servers.get(name) ?? new BusinessServer();
  servers.set(name, server);
  return server;
}
