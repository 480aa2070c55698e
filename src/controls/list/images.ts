/*
 * Describes what image lookups must offer and registers plain defaults for it under a service
 * name. The defaults work from the record's value alone and keep no files.
 */
import { ImageCachingMode } from "#core/vocabulary/enums";
import { service } from "#toolkit/classes/service";
import type { RecordModel } from "#toolkit/records/record";
import { encodeHtml } from "#toolkit/text/html";

/** Where images come from. */
interface Images {
  getCachingMode(): number;
  getImageUrl(record: RecordModel, column: string): unknown;
  formatUrlForBackgroundImage(url: string, encodeQuotes?: boolean): string;
  getImageStyleByUrl(url: string): string;
  requireFileSystemImage(record: RecordModel, path: string): Promise<{ isChanged: boolean; isAsync?: boolean }>;
}

/** While nobody serves images, a record's value is the image's address. */
export const images = service<Images>("Quovane.util.Image", {
  getCachingMode: () => ImageCachingMode.Default,
  getImageUrl: (record, column) => record.get(column),
  formatUrlForBackgroundImage: (url, encodeQuotes) => {
    // Encoding turns a double quote within the address into %22, so it can't close the surrounding
    // quotes early.
    const quoted = `"${encodeURI(url)}"`;
    return encodeQuotes ? encodeHtml(quoted) : quoted;
  },
  // Expects an address already quoted by formatUrlForBackgroundImage: "a b.png" ends up as
  // url("a%20b.png").
  getImageStyleByUrl: (url) => `background-image: url(${url});`,
  requireFileSystemImage: async () => ({ isChanged: false }),
});
