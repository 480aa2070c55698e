import { json, type Route } from "../frame";

/** Tells clients that a server of ours answers here, and that it is well. */
export const system: readonly Route[] = [
  {
    method: "GET",
    path: /^Mobile\/Services\/MobileCodeService\.ashx$/,
    isOpen: true,
    // Without a question the answer is empty: by that a client knows the server.
    answer: ({ query }) => (query.size === 0 ? { status: 200 } : undefined),
  },
  {
    method: "GET",
    path: /^ServiceModel\/MsgUtilService\.svc\/Ping$/,
    isOpen: true,
    answer: () => json(true),
  },
];
