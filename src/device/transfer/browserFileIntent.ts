/*
 * Hands a stored file to the user by reading all of it into memory, wrapping the bytes in an
 * object URL and clicking a link made for it. `answer` reports the end or the failure of this to
 * the callbacks in the config.
 */
import { File } from "#device/files/file";
import { fileNames } from "#device/files/fileNames";
import { toRelativeUrl } from "#device/files/filePaths";
import { answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { decodeText } from "#toolkit/text/decode";
import type { OpenFileConfig } from "./fileIntent";

/** A browser hands a file to the user as a download. */
class WebKitFileIntentManager extends Base {
  open(config: OpenFileConfig): void {
    answer(config, async () => {
      const name = decodeText(toRelativeUrl(config.path));
      const content = await promised<ArrayBuffer>((answers) => File.readToEnd({ name, isBinary: true, ...answers }));
      const address = URL.createObjectURL(new Blob([content], { type: "application/octet-stream" }));
      // The link is never put into the document; `download` makes the click save the content under
      // the file's bare name.
      const link = document.createElement("a");
      link.href = address;
      link.download = fileNames.getNameFromPath(name);
      link.click();
      URL.revokeObjectURL(address);
      return [];
    });
  }
}

singleton(WebKitFileIntentManager, "Quovane.WebKitFileIntentManager");
