import { service } from "#toolkit/classes/service";

/** Writes the module of a page that the server has none for. */
export interface PageCodeGeneratorService {
  create(config: { modelName: string; pageType: string }): { generate(): string };
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.CodeGeneration.PageCodeGenerator": PageCodeGeneratorService;
  }
}

export const pageCodeGenerator = service("Quovane.CodeGeneration.PageCodeGenerator", {
  create: () => ({ generate: () => "" }),
});
