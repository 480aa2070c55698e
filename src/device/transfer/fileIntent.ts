import { logger } from "#core/log/logger";
import { objectFacade } from "#device/facades/facade";
import { type Answers, run } from "#toolkit/answer";
import { singleton } from "#toolkit/classes/publish";

export interface OpenFileConfig extends Answers {
  /** A stored path or a local address. */
  path: string;
  /** The application that must open the file, and its component; on Android only. */
  packageName?: string;
  className?: string;
  /** Hears that the user has come back, with what the device tells of it; on Android only. */
  close?: (...data: unknown[]) => void;
}

interface FileIntentManager {
  open(config: OpenFileConfig): void;
}

/** Opens files in other applications of the device. */
class FileIntent extends objectFacade<FileIntentManager>({ calls: ["open"] }) {
  override open(config: OpenFileConfig): void {
    const failure = (exception: unknown) => {
      logger.error(exception);
      run(config.failure, config.scope, [exception]);
    };
    super.open({ ...config, failure });
  }
}

export const fileIntent = singleton(FileIntent, "Quovane.nativeApi.FileIntent", { also: ["Quovane.FileIntent"] });
