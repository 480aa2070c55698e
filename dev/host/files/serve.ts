import { appendFileSync, statSync, truncateSync } from "node:fs";
import type { IncomingMessage, ServerResponse } from "node:http";
import { extname } from "node:path";
import { buffer } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import type { Device } from "../device";
import { findFile } from "./addresses";
import { asFileError, type Place } from "./paths";
import { streamInto } from "./replace";
import { readFrom } from "./streams";

const images: Record<string, string> = {
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".gif": "image/gif",
  ".webp": "image/webp",
  ".bmp": "image/bmp",
  ".ico": "image/x-icon",
  ".svg": "image/svg+xml",
};

/**
 * Files share the origin of the page, and most come from elsewhere: scripts run from the application's structure only,
 * images are images and run nothing, and all else is a download.
 */
function headersFor({ type, path }: Place): Record<string, string> {
  const extension = extname(path).toLowerCase();
  const isScript = type === "persistent" && extension === ".js" && path.split("/")[2] === "AppStructure";
  const safe = { "x-content-type-options": "nosniff", "cross-origin-resource-policy": "same-origin" };
  if (isScript) return { ...safe, "content-type": "text/javascript; charset=utf-8" };
  const harmless = { ...safe, "content-security-policy": "default-src 'none'; style-src 'unsafe-inline'; sandbox" };
  const image = images[extension];
  if (image) return { ...harmless, "content-type": image };
  return { ...harmless, "content-type": "application/octet-stream", "content-disposition": "attachment" };
}

/** Answers a request for `files/<file system>/<path>`: the content goes through as a stream, both ways. */
export async function serveFile(device: Device, path: string, request: IncomingMessage, response: ServerResponse) {
  try {
    if (request.method === "PUT") {
      await asFileError(() => receive(device, findFile(device, path), request, request.url?.endsWith("?append")));
      response.writeHead(204).end();
    } else if (request.method === "GET" || request.method === "HEAD") {
      const place = await asFileError(() => findFile(device, path));
      const size = place.stats?.size ?? 0;
      response.writeHead(200, { ...headersFor(place), "content-length": size, "cache-control": "no-cache" });
      if (request.method === "HEAD" || size === 0) response.end();
      else await pipeline(readFrom(place.file, size - 1), response);
    } else response.writeHead(405).end();
  } catch (error) {
    if (response.headersSent) return response.destroy();
    const { code } = error as { code: number };
    // The sender hears the answer when it has sent all.
    request.resume();
    response.writeHead(code === 1 ? 404 : 403, { "content-type": "application/json" });
    response.end(JSON.stringify(error));
  }
}

async function receive(device: Device, { file }: Place, content: IncomingMessage, isAppended = false): Promise<void> {
  if (isAppended) append(file, await buffer(content));
  else await streamInto(device, content, file);
}

/** A file grows by all that is added or, where there is no room for it, by nothing. */
function append(file: string, addition: Buffer): void {
  const { size } = statSync(file);
  try {
    appendFileSync(file, addition);
  } catch (error) {
    truncateSync(file, size);
    throw error;
  }
}
