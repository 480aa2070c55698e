import type { Answers } from "#toolkit/answer";
import { service } from "#toolkit/classes/service";

/** Knows which files lie on the device though nobody may need them. */
export interface LeftFilesService {
  /** A folder among the downloads was made for a photo, which no record has yet. */
  notePhoto(config: Answers & { folder: string }): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.core.LeftFiles": LeftFilesService;
  }
}

export const leftFilesService = service("Quovane.core.LeftFiles", { notePhoto: ({ success }) => success?.() });
