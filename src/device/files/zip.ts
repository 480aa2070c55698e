/*
 * Creates and unpacks archives through the QVZip plugin. The singleton published as Quovane.Zip is
 * a facade that names the two calls, and HybridZipManager carries them out natively. Both
 * operations run inside answer, which takes the caller's config, and both reach the plugin through
 * one private method that turns a failure into a localized exception.
 */
import { Exception } from "#core/failures/exceptions";
import { type TextKey, text } from "#core/texts/texts";
import { objectFacade } from "#device/facades/facade";
import { callPlugin } from "#device/plugins/bridge";
import { type Answers, answer } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";

interface ZipManager {
  /** Turns a file that exists into an archive that holds one text under a name. */
  createZip(config: Answers & { path: string; data: string; name: string }): void;
  /** Unpacks an archive; answers the folder with its content. */
  unpackZip(config: Answers<[string]> & { fileDirPath: string; fileName: string }): void;
}

class Zip extends objectFacade<ZipManager>({ calls: ["createZip", "unpackZip"] }) {}
export const zip = singleton(Zip, "Quovane.Zip");

class HybridZipManager extends Base implements ZipManager {
  createZip(config: Parameters<ZipManager["createZip"]>[0]): void {
    answer(config, async () => {
      // The plugin's result is awaited so that a failure surfaces, but success answers with an
      // empty list.
      await this.call("Sys.Exception.QVZip.CreateZipError", "createZip", config.path, config.data, config.name);
      return [];
    });
  }

  unpackZip(config: Parameters<ZipManager["unpackZip"]>[0]): void {
    answer(config, async () => [
      await this.call<string>("Sys.Exception.QVZip.UnpackZipError", "unpackZip", config.fileDirPath, config.fileName),
    ]);
  }

  createException(message: string) {
    return Exception.create({ message });
  }

  private async call<T>(message: TextKey, action: string, ...args: unknown[]): Promise<T> {
    try {
      // The await has to stay: a promise returned without it would reject after the try block was
      // left, and the catch would miss it.
      return await callPlugin<T>("QVZip", action, ...args);
    } catch {
      // The plugin's own reason is dropped here; the exception carries just the text for the
      // operation.
      throw this.createException(text(message));
    }
  }
}
singleton(HybridZipManager, "Quovane.HybridZipManager");
