import { service } from "#toolkit/classes/service";

/** A model class, as far as records are made below the room of the models. */
export interface RecordClass {
  create(values: Record<string, unknown>): object;
}

export interface ModelUtilsService {
  /** The model class of that name; a missing one is logged. */
  getClass(modelName: string): RecordClass | undefined;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.util.Model": ModelUtilsService;
  }
}

export const modelUtilsService = service("Quovane.util.Model", { getClass: () => undefined });
