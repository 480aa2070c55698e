import type { Route } from "./service";

/** Tells clients that a server of ours answers here, and that it is well. */
export const reachability: readonly Route[] = [
  {
    method: "GET",
    path: /^Mobile\/Services\/MobileCodeService\.ashx$/,
    answer: ({ query, response }) => {
      // Without a question the answer is empty: by that a client knows the server.
      response.writeHead(query.size === 0 ? 200 : 404).end();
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
