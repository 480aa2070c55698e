import { escapePattern } from "#toolkit/text/patterns";
import type { BatchBody, EntityRequest } from "./requests";
import type { BatchAnswer, PartAnswer } from "./responseParser";

// Batches as they travel: each request, and each answer, is a part of one text.

const lineBreak = "\r\n";
export const jsonType = "application/json;odata=verbose";

/** The text of a batch. No boundary may begin like another: that of a change set begins with its place. */
export function writeBatch({ __batchRequests: parts }: BatchBody, boundary: string): string {
  const texts = parts.map((part, place) => {
    if (!("__changeRequests" in part)) return writePart(part);
    const inner = `${place}_${boundary}`;
    const changes = join(part.__changeRequests.map(writePart), inner);
    return [`Content-Type: multipart/mixed; boundary=${inner}`, "", changes].join(lineBreak);
  });
  return join(texts, boundary);
}

const join = (parts: readonly string[], boundary: string) =>
  [...parts.flatMap((part) => [`--${boundary}`, part]), `--${boundary}--`, ""].join(lineBreak);

function writePart({ method, requestUri, headers = {}, data }: EntityRequest): string {
  return [
    "Content-Type: application/http",
    "Content-Transfer-Encoding: binary",
    ...Object.entries(headers).map(([name, value]) => `${name}: ${value}`),
    "",
    `${method} ${requestUri} HTTP/1.1`,
    `Accept: ${jsonType},*/*;q=0.1`,
    ...(data === undefined ? [] : [`Content-Type: ${jsonType}`]),
    "",
    data === undefined ? "" : JSON.stringify(data),
  ].join(lineBreak);
}

/** Reads the answer to a batch; a text that is none, or isn't whole, is an error. */
export function readBatch(text: string, contentType: string | undefined): BatchAnswer {
  return { __batchResponses: split(text, contentType).map(readPart) };
}

function split(text: string, contentType = ""): string[] {
  const [, quoted, plain] = /boundary=(?:"([^"]+)"|([^\s;]+))/i.exec(contentType) ?? [];
  const boundary = quoted ?? plain;
  if (!boundary) throw new SyntaxError("An answer names no boundary");
  const pieces = `\n${text}`.split(new RegExp(`\\n--${escapePattern(boundary)}(?=--|\\s)`));
  const end = pieces.findIndex((piece) => piece.startsWith("--"));
  if (end < 0) throw new SyntaxError("An answer has no end");
  return pieces.slice(1, end).map((piece) => piece.replace(/^[^\n]*\n/, "").replace(/\r$/, ""));
}

function readPart(text: string): BatchAnswer["__batchResponses"][number] {
  const { headers, content } = readHeaders(text);
  const type = headers["content-type"];
  if (type?.startsWith("multipart/")) {
    return { __changeResponses: split(content, type).map(readPart) as PartAnswer[] };
  }
  const [, status = "0", statusText = "", rest = ""] = /^HTTP\/\S+ (\d+) ?([^\r\n]*)\r?\n(.*)$/s.exec(content) ?? [];
  const answer = readHeaders(rest);
  const statusCode = Number(status);
  if (statusCode >= 200 && statusCode < 300) return { statusCode, data: readData(answer.content) };
  const response = { statusCode, statusText, headers: answer.headers, body: answer.content };
  return { message: `${statusCode} ${statusText}`, response };
}

function readHeaders(text: string): { headers: Record<string, string>; content: string } {
  const gap = /(?:^|\r?\n)\r?\n/.exec(text);
  const [head, content] = gap ? [text.slice(0, gap.index), text.slice(gap.index + gap[0].length)] : [text, ""];
  const lines = [...head.matchAll(/^([^:\r\n]+):[ \t]*(.*?)\s*$/gm)];
  return {
    headers: Object.fromEntries(lines.map(([, name = "", value = ""]) => [name.toLowerCase(), value])),
    content,
  };
}

/** An entity or a list of them, without what stands around them; a count as text; nothing of an empty answer. */
export function readData(text: string): unknown {
  const plain = text.trim();
  if (!plain) return undefined;
  if (/^\d+$/.test(plain)) return plain;
  const { d } = JSON.parse(plain) as { d?: unknown };
  if (d === undefined) throw new SyntaxError("An answer holds no data");
  return d;
}
