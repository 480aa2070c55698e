import { platform } from "#core/platform/platform";
import { namespace } from "#toolkit/classes/registry";
import * as connectivity from "./connectivity";
import * as leaving from "./leaving";
import * as searchPatterns from "./searchPatterns";
import * as serverAddress from "./serverAddress";

/** The value of the header `Authorization` of every request to the server: its cookie tells who asks. */
export function getAuthHeader(): string {
  return "Cookie";
}

const halfPair = /[\ud800-\udbff](?![\udc00-\udfff])|(?<![\ud800-\udbff])[\udc00-\udfff]/g;

/** Percent-encodes a whole address, except in a browser, which does so itself. */
export function encodeAddress(uri: string): string {
  return platform.isWebKit ? uri : encodeURI(uri.replace(halfPair, "\ufffd"));
}

Object.assign(namespace("Quovane.util"), connectivity, leaving, searchPatterns, serverAddress, {
  getAuthHeader,
  encodeURI: encodeAddress,
});
