import { escapePattern } from "#toolkit/text/patterns";
import type { BatchBody, EntityRequest } from "./requests";
import type { BatchAnswer, PartAnswer } from "./responseParser";

// Batches as they travel: each request, and each answer, is a part of one text.

const lineBreak = "\r\n";
export const jsonType = "application/json;odata=verbose";

/** The text of a batch. No boundary may begin like another: that of a change set begins with its place. */
export function writeBatch({ __batchRequests: parts }: BatchBody, boundary: string): string {
  // Joined once, at the end: a batch can have thousands of lines.
  const lines: string[] = [];
  for (const [place, part] of parts.entries()) {
    lines.push(`--${boundary}`);
    if (!("__changeRequests" in part)) {
      writePart(lines, part);
      continue;
    }
    const inner = `${place}_${boundary}`;
    lines.push(`Content-Type: multipart/mixed; boundary=${inner}`, "");
    for (const change of part.__changeRequests) {
      lines.push(`--${inner}`);
      writePart(lines, change);
    }
    lines.push(`--${inner}--`, "");
  }
  lines.push(`--${boundary}--`, "");
  return lines.join(lineBreak);
}

function writePart(lines: string[], { method, requestUri, headers = {}, data }: EntityRequest): void {
  lines.push("Content-Type: application/http", "Content-Transfer-Encoding: binary");
  for (const name in headers) lines.push(`${name}: ${headers[name]}`);
  lines.push("", `${method} ${requestUri} HTTP/1.1`, `Accept: ${jsonType},*/*;q=0.1`);
  if (data === undefined) lines.push("", "");
  else lines.push(`Content-Type: ${jsonType}`, "", JSON.stringify(data));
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
  const [head, content] = divide(text);
  const [, type] = /^content-type:[ \t]*(.*?)\s*$/im.exec(head) ?? [];
  if (type?.startsWith("multipart/")) {
    return { __changeResponses: split(content, type).map(readPart) as PartAnswer[] };
  }
  const [, status = "0", statusText = "", rest = ""] = /^HTTP\/\S+ (\d+) ?([^\r\n]*)\r?\n(.*)$/s.exec(content) ?? [];
  const statusCode = Number(status);
  if (statusCode >= 200 && statusCode < 300) return { statusCode, data: readData(divide(rest)[1]) };
  const answer = readHeaders(rest);
  const response = { statusCode, statusText, headers: answer.headers, body: answer.content };
  return { message: `${statusCode} ${statusText}`, response };
}

function divide(text: string): [head: string, content: string] {
  const gap = /(?:^|\r?\n)\r?\n/.exec(text);
  return gap ? [text.slice(0, gap.index), text.slice(gap.index + gap[0].length)] : [text, ""];
}

function readHeaders(text: string): { headers: Record<string, string>; content: string } {
  const [head, content] = divide(text);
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
