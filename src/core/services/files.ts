/*
 * Declares the service that opens and reads files by name and answers through callbacks. Its
 * default reports failure for both, with undefined as the error.
 */
import type { Answers } from "#toolkit/answer";
import { service } from "#toolkit/classes/service";

export interface OpenFile {
  readonly fileSystemEntry: { getMetadata(): Promise<{ size: number }> };
  /**
   * May return undefined instead of a promise: await it, but don't chain on it unchecked.
   */
  write(config: { text: string; shouldAppend?: boolean; shouldTruncate?: boolean }): Promise<void> | undefined;
}

export interface FileService {
  /** Makes a file, or opens the one that is there. */
  create(config: { name: string } & Answers<[OpenFile]>): void;
  readToEnd(config: { name: string } & Answers<[string]>): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.core.File": FileService;
  }
}

export const filesService = service("Quovane.core.File", {
  create: ({ failure }) => failure?.(undefined),
  readToEnd: ({ failure }) => failure?.(undefined),
});
