import {
  type ClientRequest,
  type IncomingMessage,
  request as plainRequest,
  type RequestOptions,
  type ServerResponse,
} from "node:http";
import { request as secureRequest } from "node:https";
import { Transform } from "node:stream";
import { json, text } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import type { Device } from "../device";
import type { TransferMessage, TransferOrder } from "../protocol";
import { findFileAsWritten } from "./addresses";
import { isFileProblem, type Place } from "./paths";
import { replace } from "./replace";
import { readFrom, writeTo } from "./streams";

const failures = { notFound: 1, badAddress: 2, noConnection: 3 };

/**
 * Moves a file between the device and a server. The answer is a line of JSON for each step, the last one without progress.
 */
export async function serveTransfer(device: Device, _path: string, request: IncomingMessage, response: ServerResponse) {
  const order = (await json(request)) as TransferOrder;
  const { kind, address, path } = order;
  const tell = (message: TransferMessage) => response.write(`${JSON.stringify(message)}\n`);
  response.writeHead(200, { "content-type": "application/x-ndjson", "cache-control": "no-cache" });
  const gone = new AbortController();
  response.on("close", () => gone.abort());

  const page = /([^/]*)\.html/.exec(request.headers.referer ?? "")?.[1] ?? "";
  const args = kind === "upload" ? [path, address] : [address, path];
  const answer = await device.perform({ page, service: "QVFileTransfer", action: kind, args }, async () => {
    try {
      const url = addressOf(address);
      device.checkConnection();
      const cookie = device.cookies.headerFor(address);
      const complete = { ...order, headers: { ...order.headers, ...(cookie && { cookie }) } };
      if (kind === "upload") await upload(device, url, complete, gone.signal);
      else await download(device, url, complete, tell, gone.signal);
    } catch (error) {
      throw failureOf(error);
    }
  });
  // Without an answer the page waits on.
  if (!answer) return;
  tell("failure" in answer ? answer : { done: true });
  response.end();
}

function addressOf(text: string): URL {
  if (URL.canParse(text) && /^https?:/.test(text)) return new URL(text);
  throw { code: failures.badAddress };
}

function localFile(device: Device, path: string): Place {
  try {
    return findFileAsWritten(device, path);
  } catch (error) {
    const { code, message } = error as { code: number; message: string };
    throw { code: code === failures.notFound ? code : 0, body: message };
  }
}

async function download(
  device: Device,
  address: URL,
  { path, headers }: TransferOrder,
  tell: (message: TransferMessage) => void,
  signal: AbortSignal,
): Promise<void> {
  const { file } = localFile(device, path);
  const request = open(address, { headers: { ...headers, "accept-encoding": "identity" }, signal });
  request.end();
  const answer = await answerOf(request);
  const total = Number(answer.headers["content-length"] ?? -1);
  const progress = counter((loaded) => tell({ loaded, total }));
  await replace(device, file, (part) => pipeline(answer, progress, writeTo(part)));
}

async function upload(device: Device, address: URL, order: TransferOrder, signal: AbortSignal): Promise<void> {
  const { file, stats } = localFile(device, order.path);
  const headers = { "content-type": "application/octet-stream", ...order.headers, "content-length": stats?.size ?? 0 };
  const request = open(address, { method: order.method ?? "PUT", headers, signal });
  const answer = answerOf(request);
  // A server may refuse before it has read all: then its answer counts, not the cut connection.
  pipeline(readFrom(file), request).catch(() => undefined);
  (await answer).resume();
}

function open(address: URL, options: RequestOptions): ClientRequest {
  return (address.protocol === "https:" ? secureRequest : plainRequest)(address, options);
}

/** The server's answer; it fails with what the server refused, or with what broke the connection. */
function answerOf(request: ClientRequest): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    request.on("error", reject);
    request.on("response", async (answer) => {
      const status = answer.statusCode ?? 0;
      if (status >= 200 && status < 300) return resolve(answer);
      const body = await text(answer).catch(() => "");
      reject({ code: status === 404 ? failures.notFound : 0, http_status: status, body });
    });
  });
}

/** Passes content through and tells, now and then and at the end, how much it was so far. */
function counter(tell: (loaded: number) => void): Transform {
  let loaded = 0;
  let told = 0;
  return new Transform({
    transform(chunk: Buffer, _encoding, done) {
      loaded += chunk.length;
      if (performance.now() - told > 50) {
        told = performance.now();
        tell(loaded);
      }
      done(null, chunk);
    },
    flush(done) {
      tell(loaded);
      done();
    },
  });
}

/** What the client learns: a refusal as the server gave it, a file that isn't there, or a lost connection. */
function failureOf(error: unknown): object {
  if (!(error instanceof Error)) return error as object;
  return isFileProblem(error) ? { code: 0, body: error.message } : { code: failures.noConnection, body: error.message };
}
