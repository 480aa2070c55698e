import { createReadStream, readFileSync, statSync } from "node:fs";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { extname, join, resolve, sep } from "node:path";
import { pipeline } from "node:stream";
import { type RawData, WebSocketServer } from "ws";
import { listen } from "../server/listen";
import { isLocal } from "../server/servers";
import { Device } from "./device";
import type { ToHost } from "./protocol";
import { serverOf } from "./requests";

interface HostOptions {
  /** The folder with the built client. */
  readonly client: string;
  /** The folder with the built script that each page loads first. */
  readonly page: string;
  /** The folder below which each device has its own. */
  readonly devices: string;
  readonly port?: number;
}

const types: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".map": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".woff2": "font/woff2",
};

/**
 * Serves the client's pages and answers their calls, on this machine only. `/<device>/` is the phone with the application in
 * it; its pages can also be opened by themselves, but then nothing runs in the background.
 */
export class Host {
  private readonly devices = new Map<string, Device>();
  /** Counts what has been built anew: each page says to which build it belongs. */
  private build = 0;
  private readonly server = createServer((request, response) => this.serve(request, response));
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: 256 * 1024 * 1024 });

  constructor(private readonly options: HostOptions) {
    this.server.on("upgrade", (request, socket, head) => {
      const [name, file] = this.split(request.url);
      if (!isLocal(request.headers) || !name || file !== "host" || this.findObstacle(name)) return socket.destroy();
      this.sockets.handleUpgrade(request, socket, head, (connection) => {
        const query = new URLSearchParams(request.url?.split("?")[1]);
        const page = this.device(name).connect(query.get("page") ?? "", (message) =>
          connection.send(JSON.stringify(message)),
        );
        // It was on its way when the others were told.
        if (query.has("build") && query.get("build") !== String(this.build)) page.send({ reload: true });
        connection.on("message", (data) => {
          const call = readCall(data);
          if (call) void page.call(call);
        });
        connection.on("close", () => page.close());
        connection.on("error", () => page.close());
      });
    });
  }

  /** Starts listening; answers the address. */
  listen(): Promise<string> {
    return listen(this.server, this.options.port);
  }

  async close(): Promise<void> {
    for (const device of this.devices.values()) device.close();
    for (const client of this.sockets.clients) client.terminate();
    this.server.closeAllConnections();
    await new Promise((resolve) => this.server.close(resolve));
  }

  /** The device of that name, with a folder of its own. */
  device(name: string): Device {
    const known = this.devices.get(name) ?? new Device(name, join(this.options.devices, name));
    this.devices.set(name, known);
    return known;
  }

  /** The client was built anew. */
  reloadPages(): void {
    this.build++;
    for (const device of this.devices.values()) for (const page of device.pages) page.send({ reload: true });
  }

  /** Why a device can't keep anything: a file lies where its folder belongs. */
  private findObstacle(name: string): string | undefined {
    const places = [this.options.devices, join(this.options.devices, name)];
    const file = places.find((place) => statSync(place, { throwIfNoEntry: false })?.isFile());
    return file && `${file} is a file, but devices keep their files in a folder of that name: move it away.`;
  }

  /** Parts an address into the device's name and the rest of the path. */
  private split(address = "/"): [string | undefined, string] {
    const [path = "/"] = address.split("?");
    const match = /^\/([a-z0-9][a-z0-9-]{0,39})\/(.*)$/.exec(path);
    return match ? [match[1], match[2] ?? ""] : [undefined, ""];
  }

  private serve(request: IncomingMessage, response: ServerResponse): void {
    const [name, path] = this.split(request.url);
    if (!isLocal(request.headers)) return end(response, 403, foreign);
    if (!name) return redirect(response, "/phone/");
    const obstacle = this.findObstacle(name);
    if (obstacle) return end(response, 500, obstacle);
    const serve = serverOf(path);
    if (serve) {
      const { referer = "" } = request.headers;
      const [asking] = this.split(URL.canParse(referer) ? new URL(referer).pathname : "");
      const page = asking ? this.device(asking) : undefined;
      return void serve(this.device(name), path, request, response, page).catch(() => response.destroy());
    }
    if (!path) return this.sendPage(response, shellPage);
    const folder = path === "host.js" || path === "host.js.map" ? this.options.page : this.options.client;
    const file = findFile(folder, path);
    if (!file) return end(response, 404);
    if (extname(file) === ".html") return this.sendPage(response, readFileSync(file, "utf8"));
    // The build names these by their content.
    const cached = path.startsWith("assets/") && { "cache-control": "max-age=31536000, immutable" };
    response.writeHead(200, { ...headers(extname(file)), ...cached });
    pipeline(createReadStream(file), response, () => undefined);
  }

  /** As the phone's shell does, the host puts its own script before the client's. */
  private sendPage(response: ServerResponse, page: string): void {
    const script = `<script src="host.js" data-build="${this.build}"></script>`;
    response.writeHead(200, headers(".html")).end(page.replace("<head>", `<head>${script}`));
  }
}

/** A link from another site asks as that site does: who follows it has to ask for the page. */
const foreign = "This address can't be opened from another site. To open it yourself, press Enter in the address bar.";

/** A call as a page sends it; none where there is nobody to answer. */
function readCall(data: RawData): ToHost | undefined {
  try {
    const call = JSON.parse(data.toString()) as ToHost | null;
    return typeof call?.id === "number" ? call : undefined;
  } catch {
    return undefined;
  }
}

function end(response: ServerResponse, status: number, reason = ""): void {
  response.writeHead(status, { "content-type": "text/plain; charset=utf-8" }).end(reason);
}

function redirect(response: ServerResponse, address: string): void {
  response.writeHead(302, { location: address }).end();
}

/** All else is drawn by the host's script. */
const shellPage = `<!doctype html><html lang="en"><head><meta charset="utf-8" />
<meta name="viewport" content="width=device-width, initial-scale=1, viewport-fit=cover" /></head><body></body></html>`;

const headers = (extension: string) => ({
  "content-type": types[extension] ?? "application/octet-stream",
  "cache-control": "no-cache",
  "x-content-type-options": "nosniff",
  // A page of the client shows itself and its own pages in frames; no other site does.
  "content-security-policy": "frame-ancestors 'self'",
});

/** A file of a folder; nothing outside of it. */
function findFile(folder: string, path: string): string | undefined {
  try {
    const file = resolve(folder, decodeURIComponent(path));
    return file.startsWith(folder + sep) && statSync(file).isFile() ? file : undefined;
  } catch {
    return undefined;
  }
}
