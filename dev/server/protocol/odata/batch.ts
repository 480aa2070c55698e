import type { Answer } from "../../frame";
import { unreadable } from "./values";

/** One request within a batch. */
export interface Part {
  readonly method: string;
  /** As it is written, perhaps with blanks; relative to the endpoint or whole. */
  readonly address: string;
  readonly body: string;
  /** By which later parts of the same change set refer to the record that this one creates. */
  readonly contentId?: string;
}

/** A change set's parts, or one that stands alone. */
export type Entry = Part | readonly Part[];

export function readBatch(body: string, type: string | undefined): Entry[] {
  return split(body, type).map((part) => {
    const { headers, content } = readPart(part);
    const partType = headers.get("content-type");
    return partType?.startsWith("multipart/") ? split(content, partType).map(readRequest) : readRequest(part);
  });
}

function split(body: string, type = ""): string[] {
  const [, quoted, plain] = /boundary=(?:"([^"]+)"|([^\s;]+))/i.exec(type) ?? [];
  const boundary = quoted ?? plain;
  if (!boundary) throw unreadable("The batch names no boundary");
  const lines = `\n${body}`.split(`\n--${boundary}`);
  const end = lines.findIndex((part) => part.startsWith("--"));
  if (end < 0) throw unreadable("The batch has no end");
  // What stands before the first boundary is no part, and neither is what follows the last.
  return lines.slice(1, end).map((part) => part.replace(/^[^\n]*\n/, ""));
}

function readPart(text: string): { headers: Map<string, string>; content: string } {
  const gap = /(?:^|\r?\n)\r?\n/.exec(text);
  const [head, content] = gap ? [text.slice(0, gap.index), text.slice(gap.index + gap[0].length)] : [text, ""];
  const lines = [...head.matchAll(/^([^:\r\n]+):[ \t]*(.*?)\s*$/gm)];
  return { headers: new Map(lines.map(([, name = "", value = ""]) => [name.toLowerCase(), value])), content };
}

function readRequest(text: string): Part {
  const { headers, content } = readPart(text);
  const [first = "", rest = ""] = content.trimStart().split(/\r?\n(.*)/s);
  const [, method = "", address = ""] = /^([A-Z]+) (.*) HTTP\/1\.1\s*$/.exec(first) ?? [];
  if (!method) throw unreadable("A part of the batch is no request");
  const request = readPart(rest);
  return {
    method,
    address,
    body: request.content,
    contentId: headers.get("content-id") ?? request.headers.get("content-id"),
  };
}

const statusTexts: Readonly<Record<number, string>> = {
  200: "OK",
  201: "Created",
  204: "No Content",
  400: "Bad Request",
  403: "Forbidden",
  404: "Not Found",
};

/** Writes the answers in the order of the requests; those of a change set stand together. */
export function writeBatch(answers: readonly (Answer | readonly Answer[])[]): Answer {
  const parts = answers.map((answer, index) =>
    "status" in answer
      ? writePart(answer)
      : `Content-Type: multipart/mixed; boundary=changes_${index}\r\n\r\n${join(answer.map(writePart), `changes_${index}`)}`,
  );
  return {
    status: 202,
    headers: { "content-type": "multipart/mixed; boundary=answers" },
    body: join(parts, "answers"),
  };
}

const join = (parts: readonly string[], boundary: string) =>
  `${parts.map((part) => `--${boundary}\r\n${part}\r\n`).join("")}--${boundary}--\r\n`;

function writePart({ status, headers = {}, body = "" }: Answer): string {
  const lines = Object.entries(headers).map(([name, value]) => `${name}: ${value}\r\n`);
  return (
    "Content-Type: application/http\r\nContent-Transfer-Encoding: binary\r\n\r\n" +
    `HTTP/1.1 ${status} ${statusTexts[status] ?? "Error"}\r\n${lines.join("")}\r\n${body}`
  );
}
