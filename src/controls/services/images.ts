/*
 * Types the image service under its global name and registers a fallback for it. The fallback
 * builds CSS from addresses without loading anything, and answers a request for a file system
 * image with "unchanged".
 */
import { ImageCachingMode } from "#core/vocabulary/enums";
import { service } from "#toolkit/classes/service";
import type { RecordModel } from "#toolkit/records/record";
import { encodeHtml } from "#toolkit/text/html";

/** Where images come from. */
export interface ImagesService {
  getCachingMode(): number;
  getImageUrl(record: RecordModel, column: string): unknown;
  formatUrlForBackgroundImage(url: string, encodeQuotes?: boolean): string;
  getImageStyleByUrl(url: string): string;
  requireFileSystemImage(record: RecordModel, path: string): Promise<{ isChanged: boolean; isAsync?: boolean }>;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.util.Image": ImagesService;
  }
}

/** While nobody serves images, a record's value is the image's address. */
export const imagesService = service("Quovane.util.Image", {
  getCachingMode: () => ImageCachingMode.Default,
  getImageUrl: (record, column) => record.get(column),
  formatUrlForBackgroundImage: (url, encodeQuotes) => {
    // encodeURI turns a double quote into %22, so the address can't end the quoted string early;
    // "a b.png" becomes "a%20b.png" within quotes.
    const quoted = `"${encodeURI(url)}"`;
    return encodeQuotes ? encodeHtml(quoted) : quoted;
  },
  // No quotes are added here; the address goes in just as given.
  getImageStyleByUrl: (url) => `background-image: url(${url});`,
  requireFileSystemImage: async () => ({ isChanged: false }),
});
