import type { IncomingMessage, ServerResponse } from "node:http";
import { buffer } from "node:stream/consumers";
import type { BusinessServer } from "./server";

/** Answers a request over the network; the address begins behind the server's own. */
export async function serve(
  server: BusinessServer,
  address: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { method = "", url = "", headers } = request;
  const body = await buffer(request);
  // There is one workspace, which an address may name or leave out.
  const answer = await server.answer({ method, address: address.replace(/^0\//, ""), headers, body });
  if (answer === "cut") return void response.destroy();
  const cookies = answer.headers?.["set-cookie"];
  if (cookies)
    response.setHeader(
      "set-cookie",
      [cookies].flat().map((cookie) => `${cookie}; Path=${siteOf(url, address)}`),
    );
  for (const [name, value] of Object.entries(answer.headers ?? {}))
    if (name !== "set-cookie") response.setHeader(name, value);
  response.writeHead(answer.status).end(answer.body);
}

/** Cookies belong to the folder in which the server lies: that of the pages which use it. */
const siteOf = (url: string, address: string) =>
  url.slice(0, url.length - address.length).replace(/[^/]+\/$/, "") || "/";
