import type { Answer, Exchange, Route } from "../frame";
import { is } from "../store/conditions";
import { Refusal } from "../store/refusal";
import { isLarge } from "../store/values";

/** Pictures by the bytes with which they begin. */
const pictures: readonly (readonly [type: string, begins: RegExp])[] = [
  ["image/png", /^\x89PNG/],
  ["image/jpeg", /^\xff\xd8\xff/],
  ["image/gif", /^GIF8/],
  ["image/webp", /^RIFF.{4}WEBP/s],
  ["image/svg+xml", /^\s*(<\?xml[^>]*>\s*)?<svg\b/],
];

/**
 * A file's content, or none. The pages of clients have the server's origin: so a picture is a picture and runs nothing, and
 * all else is a download.
 */
export function fileAnswer(body: Uint8Array = new Uint8Array()): Answer {
  const beginning = Buffer.from(body.subarray(0, 200)).toString("latin1");
  const [type] = pictures.find(([, begins]) => begins.test(beginning)) ?? [];
  const headers = {
    "content-type": type ?? "application/octet-stream",
    "x-content-type-options": "nosniff",
    "content-security-policy": "default-src 'none'; style-src 'unsafe-inline'; sandbox",
    ...(type ? {} : { "content-disposition": "attachment" }),
  };
  return { status: 200, headers, body };
}

/** The picture of a record, which lies in a column of its own or in a record to which that column refers. */
function pictureOf({ records, asker }: Exchange, model = "", name = "", id = ""): Uint8Array | undefined {
  const { models } = records;
  const { referenceSchemaName: target } = models.column(model, name);
  if (!target) return records.readFile(model, id, name);
  const [row] = records.select({ model, columns: { image: { path: name } }, where: is("Id", id) }, asker);
  const image = models.get(target).columns.find(isLarge);
  return image && typeof row?.image === "string" ? records.readFile(target, row.image, image.name) : undefined;
}

export const images: readonly Route[] = [
  {
    method: "GET",
    path: /^img\/entity\/hash\/(\w+)\/(\w+)\/([\da-fA-F-]{36})$/,
    answer(exchange, ...parts) {
      try {
        const file = pictureOf(exchange, ...parts);
        return file?.length ? fileAnswer(file) : { status: 404 };
      } catch (error) {
        if (error instanceof Refusal) return { status: 404 };
        throw error;
      }
    },
  },
];
