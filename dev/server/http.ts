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
  const { status, headers: told = {} } = answer;
  const content = Buffer.from(answer.body ?? "");
  for (const [name, value] of Object.entries(told)) {
    const values = typeof value === "string" ? [value] : value;
    const site = name === "set-cookie" ? `; Path=${siteOf(url, address)}` : "";
    response.setHeader(name, site ? values.map((cookie) => cookie + site) : value);
  }
  if (status !== 204) response.setHeader("content-length", content.length);
  response.writeHead(status).end(content);
}

/** Cookies belong to the folder in which the server lies: that of the pages which use it. */
const siteOf = (url: string, address: string) =>
  url.slice(0, url.length - address.length).replace(/[^/]+\/$/, "") || "/";
