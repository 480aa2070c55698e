import type { IncomingMessage, ServerResponse } from "node:http";
import { json } from "node:stream/consumers";
import { serve } from "../server/http";
import { businessServer } from "./businessServer";
import { Controls } from "./controls";
import type { Device } from "./device";
import { serveFile } from "./files/serve";
import { serveTransfer } from "./files/transfers";

/** The last argument is the device whose page asks; other clients have none. */
type Serve = (
  device: Device,
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
  asking?: Device,
) => Promise<unknown>;

/** What a device answers over HTTP, by the beginning of the path. */
const served: readonly [prefix: string, serve: Serve][] = [
  ["files/", serveFile],
  ["transfer", serveTransfer],
  ["controls/", control],
  ["server/", serveBusiness],
];

async function serveBusiness(
  device: Device,
  _path: string,
  request: IncomingMessage,
  response: ServerResponse,
  asking?: Device,
) {
  const { headers, url = "" } = request;
  const address = `http://${headers.host}${url}`;
  const path = url.slice(`/${device.name}/server/`.length);
  // Tests reach the server's controls through pages of devices without a connection, too.
  if (!path.startsWith("__dev/")) asking?.checkConnection();
  if (asking) headers.cookie = asking.cookies.headerFor(address);
  await serve(businessServer(device), path, request, response);
  asking?.cookies.take(address, [response.getHeader("set-cookie") ?? []].flat().map(String));
}

/** How a device answers a path; none where it is no matter of the device. */
export function serverOf(path: string): Serve | undefined {
  return served.find(([prefix]) => path.startsWith(prefix))?.[1];
}

/** Runs a control for a test that isn't in this process: the arguments come as a list, the answer goes as JSON. */
async function control(device: Device, path: string, request: IncomingMessage, response: ServerResponse) {
  const name = path.slice("controls/".length);
  const controls = new Controls(device) as unknown as Record<string, (...args: unknown[]) => unknown>;
  try {
    if (!Object.hasOwn(Controls.prototype, name)) throw new Error(`There is no control "${name}"`);
    if (request.method !== "POST") throw new Error("Controls are used by POST");
    const answer = controls[name]?.(...((await json(request)) as unknown[]));
    response.writeHead(200, { "content-type": "application/json" }).end(JSON.stringify(answer ?? null));
  } catch (error) {
    response.writeHead(400, { "content-type": "text/plain" }).end((error as Error).message);
  }
}
