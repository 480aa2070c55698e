import type { Answers } from "#toolkit/answer";
import { service } from "#toolkit/classes/service";

/** Runs the scripts of the application's structure, each once and when it is needed. */
export interface StructureLoaderService {
  /** Loads models, and those that they name. A broken structure is given up for the one before: then it never answers. */
  loadModelsWithDependencies(config: { modelNames: string[] } & Answers): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.StructureLoader": StructureLoaderService;
  }
}

export const structureLoaderService = service("Quovane.StructureLoader", {
  loadModelsWithDependencies: ({ success }) => success?.(),
});
