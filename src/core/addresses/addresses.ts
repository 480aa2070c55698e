import { platform } from "#core/platform/platform";
import { replaceable } from "#toolkit/classes/replaceable";

const halfPair = /[\ud800-\udbff](?![\udc00-\udfff])|(?<![\ud800-\udbff])[\udc00-\udfff]/g;

export const { getAuthHeader, encodeURI: encodeAddress } = replaceable("Quovane.util", {
  /** The value of the header `Authorization` of every request to the server: its cookie tells who asks. */
  getAuthHeader(): string {
    return "Cookie";
  },

  /** Percent-encodes a whole address, except in a browser, which does so itself. */
  encodeURI(uri: string): string {
    return platform.isWebKit ? uri : encodeURI(uri.replace(halfPair, "\ufffd"));
  },
});

/** Percent-encodes a text that is part of an address. */
export function encodeAddressPart(text: string): string {
  return encodeURIComponent(text.replace(halfPair, "\ufffd"));
}
