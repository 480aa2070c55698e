import type { Route } from "./service";

const code = /^Mobile\/Services\/MobileCodeService\.ashx$/;

/** What the server says of itself; clients decide by its version what they may ask of it. */
const productInfo = {
  ProductName: "Quovane",
  ProductEdition: "Development",
  CustomerId: "1",
  Version: { Major: 7, Minor: 14, Build: 2, Revision: 0 },
};

/** Tells clients that a server of ours answers here, what it is, and that it is well. */
export const system: readonly Route[] = [
  {
    method: "GET",
    path: code,
    answer: ({ query, response }) => {
      // Without a question the answer is empty: by that a client knows the server.
      if (query.size === 0) response.writeHead(200).end();
      else if (query.get("functionName") !== "getSystemInfo") response.writeHead(404).end();
      else {
        response.writeHead(200, { "content-type": "application/json" });
        response.end(JSON.stringify({ ProductInfo: productInfo }));
      }
    },
  },
  {
    method: "GET",
    path: /^ServiceModel\/MsgUtilService\.svc\/Ping$/,
    answer: ({ response }) => {
      response.writeHead(200, { "content-type": "application/json" }).end("true");
    },
  },
];
