import { randomBytes } from "node:crypto";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer, type IncomingHttpHeaders } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { company } from "./company";
import { serve } from "./http";
import { listen } from "./listen";
import { BusinessServer, type ServerOptions } from "./server";

/** With which users sign in where nobody says otherwise: a new one for each run of the program, unless PASSWORD names it. */
export const password = process.env.PASSWORD || randomBytes(6).toString("base64url");

/** The business servers of one host, each with a folder of its own below the host's. */
export class Servers {
  private readonly servers = new Map<string, BusinessServer>();

  constructor(private readonly folder: string) {}

  /** The server of that name. It costs nothing until somebody signs in. */
  get(name: string): BusinessServer {
    const folder = join(this.folder, name, "server");
    const server = this.servers.get(name) ?? new BusinessServer({ company, folder, password });
    this.servers.set(name, server);
    return server;
  }
}

export interface StartedServer {
  readonly server: BusinessServer;
  /** Ends in "/". */
  readonly address: string;
  close(): Promise<void>;
}

/** Starts a server alone, which leaves nothing behind. After the first one this takes a few milliseconds. */
export async function startServer(options: Partial<ServerOptions> = {}): Promise<StartedServer> {
  const folder = mkdtempSync(join(tmpdir(), "quovane-server-"));
  const server = new BusinessServer({ company, folder, password, ...options });
  const listener = createServer((request, response) => {
    if (!isLocal(request.headers)) return void response.writeHead(403).end();
    serve(server, request.url?.slice(1) ?? "", request, response).catch(() => response.destroy());
  });
  const address = await listen(listener);
  return {
    server,
    address: `${address}/`,
    async close() {
      listener.closeAllConnections();
      await new Promise((resolve) => listener.close(resolve));
      server.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

/**
 * Only this server's own pages may ask, programs of this machine, and people who type the address or open it from a
 * program. A request of another site has its origin or, such as one for an image or a frame, tells where it comes from.
 */
export function isLocal(headers: IncomingHttpHeaders): boolean {
  const { host = "", origin, "sec-fetch-site": site = "none" } = headers;
  const isOwnPage = (!origin || origin === `http://${host}`) && (site === "none" || site === "same-origin");
  return isOwnPage && /^(127\.0\.0\.1|localhost|\[::1\])(:\d+)?$/.test(host);
}
