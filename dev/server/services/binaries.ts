/*
 * Hands out and takes in the bytes of single binary columns, writing straight to the response.
 * Both routes share one address pattern and one key, so what is put under an address is what a
 * later get finds.
 */
import { buffer } from "node:stream/consumers";
import type { Route } from "./service";

const path = /^ServiceModel\/EntityDataService\.svc\/(\w+)Collection\(guid'([\da-fA-F-]{36})'\)\/(\w+)$/;
/**
 * Identifiers may come in either letter case, and must lead to the same entry.
 */
const keyOf = (model: string, id: string, column: string) => `${model}/${id.toLowerCase()}/${column}`;

/** Files of records: the values of their binary columns. */
export const binaries: readonly Route[] = [
  {
    method: "GET",
    path,
    answer: ({ server, response }, model = "", id = "", column = "") => {
      // A column without a value is answered with 200 and no bytes, not with 404.
      const value = server.binaries.get(keyOf(model, id, column)) ?? Buffer.alloc(0);
      response
        .writeHead(200, { "content-type": "application/octet-stream", "content-length": value.length })
        .end(value);
    },
  },
  {
    method: "PUT",
    path,
    answer: async ({ server, request, response }, model = "", id = "", column = "") => {
      server.binaries.set(keyOf(model, id, column), await buffer(request));
      response.writeHead(204).end();
    },
  },
];
