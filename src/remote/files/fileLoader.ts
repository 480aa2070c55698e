import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import {
  BaseFileLoadProvider,
  type FileDownloadConfig,
  type FileLoadProviderClass,
  type FileUploadConfig,
} from "./fileLoadProvider";
import { ODataFileLoadProvider } from "./odataFileLoadProvider";

/** Moves files between records on the server and the device, by whatever provider is in use. */
class FileLoader extends Base {
  provider: FileLoadProviderClass | null = null;

  isProvider(provider: unknown): provider is FileLoadProviderClass {
    return typeof provider === "function" && provider.prototype instanceof BaseFileLoadProvider;
  }

  /** Anything that is no provider clears the one in use. */
  setProvider(provider: unknown): void {
    this.provider = this.isProvider(provider) ? provider : null;
  }

  getProvider(provider?: unknown): FileLoadProviderClass {
    if (this.isProvider(provider)) return provider;
    this.provider ??= ODataFileLoadProvider;
    return this.provider;
  }

  upload(config: FileUploadConfig): void {
    this.getProvider(config.provider).upload(config);
  }

  download(config: FileDownloadConfig): void {
    this.getProvider(config.provider).download(config);
  }
}

export const fileLoader = singleton(FileLoader, "Quovane.core.FileLoader", { also: ["Quovane.FileLoader"] });
